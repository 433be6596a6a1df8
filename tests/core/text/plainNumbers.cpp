/*
 * Checks that withPlainNumbers takes the thousands marks of the current language out of table
 * cells and leaves other texts alone. Marks and date texts come from the app, so a case runs only
 * after inPlace has accepted its locale.
 */
#include "core/text/plainNumbers.h"

#include "core/app/PKApp.h"
#include "core/text/text.h"
#include "support/TestApp.h"

#include <gtest/gtest.h>

TEST(PlainNumbers, LoseTheirMarksAndNothingElseDoesInAnyLanguage)
{
    // A cell between tabs or line ends must be one number in proper groups of three:
    // "1,234,567.50" loses its commas, while "1,2", "1,234, 5" and a number with a unit keep
    // theirs.
    const std::tuple<const char*, const char*, const char*> cases[] = {
        { "en_US.UTF-8", "1,234,567.50\t12.345\t1,2\t1,234, 5\n-1,234\t1,234\u2009ft\n",
            "1234567.50\t12.345\t1,2\t1,234, 5\n-1234\t1,234\u2009ft\n" },
        { "de_DE.UTF-8", "12.345.678\t31.12.2026\t12,345\t1.234,5\t# 1.234",
            "12345678\t31.12.2026\t12,345\t1234,5\t# 1.234" },
        { "de_AT.UTF-8", "12 345\t1 234,5\n4 400 m\t5 x 1 000", "12345\t1234,5\n4 400 m\t5 x 1 000" },
        { "de_CH.UTF-8", "12’345.5\t1’2\tl’345", "12345.5\t1’2\tl’345" },
        { "fr_FR.UTF-8", "12 345\t06 07 2026", "12345\t06 07 2026" },
    };
    const PKApp& app = *PKApp::current();
    // Swiss numbers have this apostrophe or the straight one, depending on the version of Qt.
    const auto withLocalMark = [&](std::string text) {
        replaceAll(text, "’", app.thousandsSeparator());
        return text;
    };
    for (const auto& [locale, table, plain] : cases) {
        if (!inPlace(locale))
            continue;
        EXPECT_EQ(withPlainNumbers(withLocalMark(table)), withLocalMark(plain));
        // Dates and times may use the same point or space as grouped numbers, yet have to come
        // back unchanged.
        for (const std::string& moment :
            { app.shortDateText({ 2026, 12, 31 }), app.longTimeText({ 12, 34, 56 }) })
            EXPECT_EQ(withPlainNumbers(moment), moment);
    }
}
