/*
 * Pins down the helpers that split, compare, search, trim, wrap and shorten UTF-8 text and read
 * numbers from it. Strings are stored as bytes but have to be handled as characters, so many cases
 * use accents written in two ways, letters outside ASCII or damaged bytes.
 */
#include "core/text/text.h"

#include "core/text/characters.h"
#include "core/text/numbers.h"

#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::IsEmpty;

TEST(Text, SplitKeepsEmptyPiecesButTheLast)
{
    EXPECT_THAT(splitString("a,,b,", ','), ElementsAre("a", "", "b"));
    EXPECT_THAT(splitString(",a", ','), ElementsAre("", "a"));
    EXPECT_THAT(splitString("", ','), IsEmpty());
    // The limit drops what follows the second piece; "w" is not joined to "v".
    EXPECT_THAT(splitString("k:v:w", ':', 2), ElementsAre("k", "v"));
    EXPECT_EQ(joinStrings(", ", { "a", "", "b" }), "a, , b");
}

TEST(Text, NamesSplitAtCommaSpaceAlsoInPlace)
{
    std::string first = " Smith, Ann, Jr ", second = "old";
    // The source is also the first target, so both pieces must be taken before either is written.
    // The split is at the first comma with a space, which leaves "Ann, Jr" whole.
    splitAtCommaSpace(first, first, second);
    EXPECT_EQ(first, "Smith");
    EXPECT_EQ(second, "Ann, Jr");
    splitAtCommaSpace("Smith,Ann", first, second);
    EXPECT_EQ(first, "Smith,Ann");
    EXPECT_EQ(second, "");
}

TEST(Text, PrefixesAndEquality)
{
    EXPECT_TRUE(startsWith("power", "pow"));
    // An empty prefix is refused here but accepted by startsWithNoCase, so the two cannot be
    // swapped freely.
    EXPECT_FALSE(startsWith("power", ""));
    EXPECT_FALSE(startsWith("pow", "power"));
    EXPECT_TRUE(startsWithNoCase("power", ""));
    // The accented letter has two bytes on the left and three on the right, so byte lengths cannot
    // decide whether a prefix fits.
    EXPECT_TRUE(startsWithNoCase("ÉTAPE 3", "e\u0301tape"));
    EXPECT_FALSE(startsWithNoCase("pow", "POWER"));
    EXPECT_TRUE(equalsIgnoreCase("Run", "RUN"));
    EXPECT_FALSE(equalsIgnoreCase("Run", "Runs"));
    // Accented capitals stay different here, whereas compareNoCase treats them as equal.
    EXPECT_FALSE(equalsIgnoreCase("é", "É"));
}

TEST(Text, OrderIgnoresCaseInEveryScript)
{
    // Each is less than the next; texts in one row are equal.
    const std::vector<std::vector<std::string>> rows = {
        { "" },
        { "_" },
        { "a" },
        { "ab", "AB" },
        { "e" },
        { "ez" },
        { "f" },
        { "Zoe", "ZOE" },
        { "é", "É", "e\u0301", "E\u0301" },
        { "éa" },
        { "σας", "ΣΑΣ" },
        { "привет", "ПРИВЕТ" },
        { "\xFF" },
        { "𐐨", "𐐀" },
    };
    // Comparing all pairs in both directions also shows that the order does not contradict itself,
    // as sorting requires. It is no dictionary order: "é" comes after "Zoe".
    for (size_t i = 0; i < rows.size(); ++i)
        for (size_t j = 0; j < rows.size(); ++j)
            for (const std::string& a : rows[i])
                for (const std::string& b : rows[j]) {
                    // Just the sign counts, so both sides are reduced to -1, 0 or 1.
                    const int order = compareNoCase(a, b);
                    EXPECT_EQ((order > 0) - (order < 0), (i > j) - (i < j)) << a << " and " << b;
                }
}

TEST(Text, FindsTheFirstTagsOfAFile)
{
    EXPECT_TRUE(containsTag("pwx", "<?xml version=\"1.0\"?>\n<PWX version=\"1.0\">"));
    // The tag need not be closed, as the text may be just the beginning of a file.
    EXPECT_TRUE(containsTag("pwx", "<a><pwx"));
    EXPECT_FALSE(containsTag("pwx", "<><pwx>")); // the first '>' is the name that differs
    EXPECT_FALSE(containsTag("pwx", "pwx <pw"));
    EXPECT_FALSE(containsTag("", "<a>"));
    // The search gives up after a limited stretch, so a tag behind 1000 blanks is not found.
    EXPECT_FALSE(containsTag("pwx", std::string(1000, ' ') + "<pwx>"));
    // A zero byte stops the search. The explicit length keeps the literal from ending there.
    EXPECT_FALSE(containsTag("pwx", std::string_view("\0<pwx>", 6)));
}

TEST(Text, ReplacesTrimsAndCuts)
{
    std::string text = "aaa";
    // Inserted text is not searched again, or replacing "a" by "aa" would never end.
    replaceAll(text, "a", "aa");
    EXPECT_EQ(text, "aaaaaa");
    replaceAll(text, "", "b");
    EXPECT_EQ(text, "aaaaaa");

    // No-break and ideographic spaces are trimmed at the ends, but the one inside stays. Trimming
    // the blank itself covers text that has nothing else in it.
    for (std::string blank : { "", " \t", "\u00A0 \u3000" }) {
        std::string padded = blank + "a\u00A0é" + blank;
        trimText(padded);
        EXPECT_EQ(padded, "a\u00A0é");
        trimText(blank);
        EXPECT_EQ(blank, "");
    }

    // The blank after "#12" hides the suffix, so the first name is trimmed but keeps its number.
    // Digits without '#' belong to the name.
    const std::pair<const char*, const char*> names[]
        = { { "  Chart #12 ", "Chart #12" }, { "Chart #12", "Chart" }, { "Chart#", "Chart" }, { "#12", "" },
              { "Chart 2", "Chart 2" }, { "12", "12" } };
    for (auto [name, stripped] : names)
        EXPECT_EQ(stripNumberSuffix(name), stripped) << name;

    // A letter and its combining accent count as one, the cyclist as two.
    EXPECT_EQ(leftCharacters("e\u0301tape", 2), "ét");
    EXPECT_EQ(leftCharacters("a🚴b", 2), "a"); // never half a character
    EXPECT_EQ(leftCharacters("a🚴b", 3), "a🚴");
    EXPECT_EQ(leftCharacters("ab", 9), "ab");
}

TEST(Text, WrapsLines)
{
    const struct {
        const char* text;
        unsigned longest;
        std::vector<std::string> lines;
    } cases[] = {
        { "", 8, {} },
        { "  hello world", 8, { "hello", "world" } },
        { "abcdefghijkl", 4, { "abcde", "fghij", "kl" } },
        { "one\r\ntwo three ", 70, { "one", "two three" } },
        { "ééé", 2, { "éé", "é" } },
    };
    for (const auto& [text, longest, lines] : cases) {
        std::vector<std::string> found;
        // The call changes both numbers: start moves to the next line's text and length becomes
        // that line's length in bytes. So length must be set back to the limit before each call;
        // zero means that no text is left.
        for (unsigned start = 0, length = longest;; start += length, length = longest) {
            nextWrappedLine(text, start, length);
            if (length == 0)
                break;
            found.emplace_back(std::string_view(text).substr(start, length));
        }
        EXPECT_EQ(found, lines) << text;
    }
}

TEST(Text, ReadsNumbersOfFiles)
{
    // Reading stops at the first character that does not fit, so "1,234.5" gives 1. Words and
    // hexadecimal numbers, which strtod would accept, give 0, and a number too large becomes
    // missingValue instead of infinity.
    const std::pair<const char*, double> cases[]
        = { { " 1.5", 1.5 }, { "1,234.5", 1 }, { "+.5e1x", 5 }, { "-2.", -2 }, { "", 0 }, { "W", 0 },
              { "inf", 0 }, { "-nan", 0 }, { "0x10", 0 }, { "1e999", missingValue }, { "1e-999", 0 } };
    for (auto [text, number] : cases)
        EXPECT_EQ(parseDouble(text), number) << text;
    EXPECT_EQ(trimTrailingZeros("1.500"), "1.5");
    EXPECT_EQ(trimTrailingZeros("2.000"), "2");
    EXPECT_EQ(trimTrailingZeros("100"), "100");
}

TEST(Text, DamagedBytesStayApart)
{
    // Cut, overlong, surrogate and stray bytes: each is walked past once and none equals another.
    for (std::string text : { "\xC3", "\xE2\x82", "\xC0\x80", "\xED\xA0\x80", "\xF5\x80", "a\x80" })
        EXPECT_EQ(characterCount(text), text.size()) << text;
    // If both bytes were turned into one replacement character, two different texts would count as
    // equal.
    EXPECT_NE(compareNoCase("\x80", "\x81"), 0);
}
