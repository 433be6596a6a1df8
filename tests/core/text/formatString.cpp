/*
 * Checks two printf-like formatters by comparing their output with literal text. The first groups
 * digits on request, trims plain %f and tolerates directives that do not match their values. The
 * second is meant for files and writes the same grouping directive without separators.
 */
#include "core/text/formatString.h"

#include "core/text/numbers.h"

#include <gtest/gtest.h>

TEST(FormatString, WritesEveryDirective)
{
    const char* nothing = nullptr;
    // Exact ties go to the even digit, so 2.25 becomes 2.2, while -0.05 lies slightly beyond its
    // tie in binary and becomes -0.1. A result that rounds to zero loses its minus sign.
    const std::pair<std::string, const char*> cases[] = {
        { formatString("%5d|%05d|%-5d|%0-5d|%-05d|", -42, -42, 42, 42, 42),
            "  -42|-0042|42   |00042|42   |" },
        { formatString("%+d %+d %+u %+05d", 7, 0, 5, 42), "+7 0 5 +0042" },
        { formatString("%x %X %02X %llu", 255, 255u, 10, 1ull << 40), "ff FF 0A 1099511627776" },
        { formatString("%u %x %d", -1, -1, INT64_MIN), "4294967295 ffffffff -9223372036854775808" },
        { formatString("%c%c%%", 'a', 98), "ab%" },
        { formatString("%s %s %p", "text", nothing, reinterpret_cast<void*>(0xAB)), "text (null) 0xab" },
        { formatString("%.3s|%8.3s|%-8.3s|%-5s|", "abcdef", "abcdef", "abcdef", "ab"),
            "abc|  abc|abc|ab   |" },
        { formatString("%*d %.*f", 4, 1, 1, 2.25), "   1 2.2" },
        { formatString("%f %f %8f| %8.2f", 2.5, 2.0, 2.5, 2.5), "2.5 2 2.5     |     2.50" },
        { formatString("%.2f %+.1f %.0f %.1f", -0.001, 0.0, -0.5, -0.05), "0.00 +0.0 0 -0.1" },
        { formatString("%'.0f %'.2f %'.1f", 1234567.0, -123.456, 1000.0), "1,234,567 -123.46 1,000.0" },
        { formatString("%.3f %.20f", 2e12, 0.5), "2e+12 0.500000000000000" },
        // A directive that does not fit its value, or has none, does no harm.
        { formatString("%d %s %f %d", 2.5, 7, 3, "x"), "2.5 7 3 x" },
        { formatString("a%d%s%"), "a" },
    };
    for (const auto& [text, expected] : cases)
        EXPECT_EQ(text, expected);
    // Long enough to show whether a fixed buffer would cut the text.
    const std::string longText(1000, 'x');
    EXPECT_EQ(formatString("<%s>%s", longText, longText), "<" + longText + ">" + longText);
}

TEST(FormatString, FilesGetPlainNumbers)
{
    EXPECT_EQ(formatStringLocale("%f %'.1f %08.2f %+d %g %.3e", 2.5, 1234567.0, -2.5, 0, 0.1, 12345.0),
        "2.500000 1234567.0 -0002.50 +0 0.1 1.234e+04");
    // The missing value is a huge number that is written out digit by digit, not replaced by a
    // mark.
    EXPECT_EQ(formatStringLocale("%.0f", missingValue).size(), 309u);
}
