/*
 * Checks text functions that count in UTF-16 units of composed text, though strings are held as
 * UTF-8.
 */
#include "support/TestApp.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {
const PKApp& app()
{
    return *PKApp::current();
}
} // namespace

TEST(Texts, PositionsAreThoseOfTheComposedText)
{
    // Composed, "Café" is 4 units, the rider 2, "Été" 3 and the two spaces 2: 11 in all, with É at
    // 8.
    const std::string text = "Cafe\u0301 🚴 Été";
    EXPECT_EQ(app().characterCount(text), 11);
    EXPECT_EQ(app().find(text, "É"), 8);
    EXPECT_EQ(app().find(text, "été"), -1);
    EXPECT_EQ(app().find(text, ""), 0);
    EXPECT_EQ(app().findNoCase(text, "E\u0301TE\u0301"), 8);
    EXPECT_EQ(app().findNoCase("Alpe d’Huez", "D'HUEZ"), 5);
    EXPECT_EQ(app().findNoCase(text, ""), -1);
    EXPECT_EQ(app().findNoCase("", "a"), -1);
    EXPECT_EQ(app().substring(text, 3, 1), "é");
    EXPECT_EQ(app().substring(text, 8, -1), "Été");
    EXPECT_EQ(app().substring(text, 20, 5), "");
    // Cut at 6, each part gets half of the rider, and joining them must restore it.
    for (int cut = 0; cut <= 12; ++cut) // also in the middle of the rider
        EXPECT_EQ(app().substring(text, 0, cut) + app().substring(text, cut, -1), "Café 🚴 Été") << cut;
    EXPECT_THAT(app().characters("e\u0301🚴a"), ElementsAre("é", "🚴", "a"));
}

TEST(Texts, ReplaceRemoveAndChangeCase)
{
    std::string text = "Cafe\u0301";
    app().replace(text, "é", "e");
    EXPECT_EQ(text, "Cafe");
    EXPECT_EQ(app().removeCharacters("Élan 1🚴", "É1🚴"), "lan ");
    EXPECT_EQ(app().lower("ÉTÉ") + app().upper("été"), "étéÉTÉ");
    EXPECT_TRUE(app().isBlank("\u00A0\u2003\t"));
    EXPECT_FALSE(app().isBlank("\u200C"));
}

TEST(Texts, OrderIsThatOfUtf16)
{
    // The rider's surrogates start at D83D, so it sorts before U+FB01, though its code point is
    // higher. Comparing UTF-8 bytes would reverse the two.
    const char* ordered[] = { "", "A", "AB", "a", "é", "퟿", "🚴", "\uFB01" };
    for (size_t i = 0; i < std::size(ordered); ++i)
        for (size_t j = 0; j < std::size(ordered); ++j) {
            const int order = app().compare(ordered[i], ordered[j]);
            EXPECT_EQ((order > 0) - (order < 0), (i > j) - (i < j)) << ordered[i] << " and " << ordered[j];
        }
}

TEST(Texts, OlderFilesMayHoldWindowsBytes)
{
    // Bytes that are not valid UTF-8 are read singly as Windows-1252, while the valid pair at the
    // end stays é.
    EXPECT_EQ(app().textFromLegacyBytes("Z\xFCrich \x80 5 \x96 Caf\xC3\xA9"), "Zürich € 5 – Café");
}
