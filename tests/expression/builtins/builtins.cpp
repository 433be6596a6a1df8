/*
 * Checks the results of builtin functions: mathematics, interpolation, calendar, unit systems and
 * links. Each test gives a SeriesParser the named series it needs, then evaluates short
 * expressions and compares values, units or error texts. A recurring rule is that an impossible
 * result becomes a missing value in its own row, while a misused argument fails the whole
 * expression with a message.
 */
#include "expression/builtins.h"
#include "expression/documents.h"
#include "expression/linkText.h"

TEST(Builtins, ElementwiseMath)
{
    SeriesParser parser;
    parser.give("speed", { -3, miss, 2.5 }, "KPH", { 1, 2, 3 });
    // The previous value belongs to the moment before the first sample. It has to go through the
    // function like the others, which is checked further down: abs() makes 1 of this -1.
    parser.series["speed"].findVector("y")->setPreviousValue(-1);
    // Results that are not finite become missing: atanh(1) is infinite and sinh(1000) overflows.
    // The poles of tan need care, because pi / 2 is not exact in a double and the library would
    // return a huge finite number. log(8, 1) would divide by ln(1) = 0. Rounding takes halves away
    // from zero, and negative places are decimals.
    check(parser,
        {
            { "abs(speed)", { 3, miss, 2.5 }, "KPH" },
            { "sign(speed)", { -1, miss, 1 } },
            { "sqrt(speed)", { miss, miss, std::sqrt(2.5) } },
            { "abs(\"text\")", { miss } },
            { "{frac(-2.75), trunc(-2.75), floor(-2.75), ceil(-2.75)}", { -0.75, -2, -3, -2 } },
            { "{round(2.5), round(-2.5), round(1234.5678, -2), round(1234.5678, 2)}",
                { 3, -3, 1234.57, 1200 } },
            { "acos({2, 0.5})", { miss, 1.0471975511965979 } },
            { "{atanh(1), acosh(0.5), sinh(1000)}", { miss, miss, miss } },
            { "tan({pi / 2, -pi / 2, pi * 1.5, 0})", { miss, miss, miss, 0 } },
            { "{csc(0), csc(pi), sec(pi / 2), cot(pi / 2)}", { miss, miss, miss, 5.562684646268003e-309 } },
            { "{deg2rad(180), rad2deg(pi), deg2grad(90), grad2deg(100)}",
                { 3.141592653589793, 180, 100, 90 } },
            { "{atan2(1, -1), atan2(1, 0)}", { 2.356194490192345, 1.5707963267948966 } },
            { "atan2(1 \"m\", 1 \"m\")", { 0.7853981633974483 }, "METERS" },
            { "atan2(speed, 0) * 0 + speed", { -3, miss, 2.5 }, "KPH" }, // over the same x
            { "{log(8, 2), log(8, 1), log(0, 2), log(8, 0), ln(e), log10(100)}",
                { 3, miss, miss, miss, 1, 2 } },
        });
    EXPECT_EQ(parser.evaluate("abs(speed)", nullptr, nullptr)->findVector("y")->previousValue(), 1);
    checkErrors(parser,
        {
            { "round(1, 8)", "Places must be between -7 and 7." },
            { "atan2(\"a\", 1)", "Expected numbers." },
            { "li(1, 2)", "Missing data x value." },
        });
}

TEST(Builtins, InterpolationTakesTheFirstStretchThatHoldsThePosition)
{
    SeriesParser parser;
    parser.give("up", { 100, 200, 400 }, "WATTS", { 0, 10, 20 });
    parser.give("down", { 400, 200, 100 }, "WATTS", { 20, 10, 0 });
    // Here x runs back, so 5.5 lies in three stretches. The first, from 1 to 10, wins: 10 * 4.5 /
    // 9 = 5. Only 15 has to wait for the last, from 2 to 20.
    parser.give("backAndForth", { 0, 10, 100, 30 }, "WATTS", { 1, 10, 2, 20 });
    // A position between a value and a gap is missing, but one exactly on a sample still gives
    // that sample.
    parser.give("holes", { 100, miss, 300 }, "WATTS", { 1, 2, 3 });
    parser.series["down"].findVector("x")->setPreviousValue(miss);
    parser.give("window", { 100, 200 }, "WATTS", { 0, 10 });
    // Previous values in both x and y add a stretch before the first sample. It runs from 50 at
    // -10 to 100 at 0, so -5 gives 75.
    parser.series["window"].findVector("x")->setPreviousValue(-10);
    parser.series["window"].findVector("y")->setPreviousValue(50);
    check(parser,
        {
            { "li(up, {5, 10, 25, -5, 15})", { 150, 200, miss, miss, 300 }, "WATTS" },
            { "li(down, {15, 5})", { 300, 150 }, "WATTS" },
            { "li(backAndForth, {5.5, 2, 15})", { 5, 10 / 9., 100 - 70 * 13 / 18. }, "WATTS" },
            { "li(holes, {1.5, 3})", { miss, 300 }, "WATTS" },
            { "li(window, {-5, -10})", { 75, 50 }, "WATTS" },
            { "li(up, {})", {}, "WATTS" },
        });
    // The result lies on the positions asked for, in their order, including those outside the
    // series.
    EXPECT_EQ(
        numbers(parser.evaluate("li(up, {25, 5})", nullptr, nullptr), "x"), (std::vector<double> { 25, 5 }));
}

TEST(Builtins, Calendar)
{
    SeriesParser parser;
    // Dates are days counted from 1 January 1901, which is day 0, and 2099 is the last year
    // accepted: 72684 would be 2100. monthval and yearval count from the same start, with the
    // elapsed part as a fraction. For 16 January 2020 that is 119 * 12 = 1428 months and 15 of 31
    // days; for 2 July 2020 it is 119 years and 183 of 366 days.
    check(parser,
        {
            // A time of day belongs to its day, also after noon.
            { "{day(43494.75), month(43494.75), year(43494.75)}", { 31, 1, 2020 } },
            { "startofmonth({43494.75, na})", { 43464, miss }, "DATE" },
            { "week({2015-06-15, 2016-01-01, 2017-01-01, 2019-12-30, 2020-01-01, 1902-01-01, 1901-06-01})",
                { 25, 53, 52, 53, 1, 1, miss } },
            { "monthval(2020-01-16)", { 1428 + 15 / 31. }, "MONTH" },
            { "yearval(2020-07-02)", { 119.5 }, "YEAR" },
            { "date(floor(monthval(2020-01-16)))", { 43464 }, "DATE" },
            { "date(2024, 2, 29) - 2024-02-28", { 1 }, "DAYS" },
            { "{date(2023, 2, 29), date(1900, 1, 1)}", { miss, miss }, "" },
            { "day(\"text\")", {} },
            { "year({-1, 72683.5, 72684})", { miss, 2099, miss } },
        });
    EXPECT_EQ(texts(parser.evaluate("formatdate({2018-04-27, na}, \"yyyy.MM.dd\")", nullptr, nullptr)),
        (std::vector<std::string> { "2018.04.27", "--" }));
    checkErrors(parser,
        {
            { "formatdate(today, 1)", "Invalid format." },
            { "formatdate(\"today\", \"yy\")", "Invalid date." },
        });
}

TEST(Builtins, WeeksBeginAsTheHomeDocumentSays)
{
    SeriesParser parser;
    const OpenHome home; // Monday
    // With Monday as 0, day 0 was a Tuesday and gives 1. Its week began on day -1, before the
    // calendar starts, so startofweek is missing there. Sunday 29 April 2018 still belongs to the
    // week from Monday the 23rd, day 42846.
    check(parser,
        {
            { "dayofweek({0, 2018-04-27, 2018-04-30})", { 1, 4, 0 } },
            { "startofweek(2018-04-29)", { 42846 }, "DATE" }, // a Sunday
            { "startofweek(2018-04-30 + 0.9)", { 42853 }, "DATE" },
            { "startofweek(0 \"date\")", { miss }, "" },
            { "startofyear(2099-12-31)", { 72319 }, "DATE" },
            { "weekval(0)", { 8 / 7. }, "WEEK" },
        });
    EXPECT_EQ(texts(parser.evaluate("athletes", nullptr, nullptr)),
        (std::vector<std::string> { "Ann Smith", "Bo" }));
}

TEST(Builtins, UnitSystems)
{
    SeriesParser parser;
    // The x values are exactly 1 and 10 miles, so that the conversion of x can be read off below.
    parser.give("ride", { 36, miss }, "KPH", { 1.609344, 16.09344 }, "KM");
    check(parser,
        {
            { "english(20 \"°C\")", { 68 }, "FAHRENHEIT" },
            { "english(250 \"W\")", { 250 }, "WATTS" },
            { "metric(english(ride))", { 36, miss }, "KPH" },
            { "english(\"text\")", { miss }, "" },
        });
    // Converting a series covers x as well as y, units included.
    const auto value = parser.evaluate("english(ride)", nullptr, nullptr);
    EXPECT_EQ(unitsText(*value, "unitsx"), "MI");
    EXPECT_NEAR(numbers(value, "x")[1], 10, 1e-4);
}

TEST(Builtins, LinksTellWhereAValueComesFrom)
{
    // Tabs separate the fields of a link, so tabs and line breaks in the name turn into spaces.
    // Numbers are written without an exponent, even 1e9.
    EXPECT_EQ((PKLinkText { "UNIFORM:a.zeq4", "10 km\trun\n", 0.1, 1e9 }.text()),
        "UNIFORM:a.zeq4\t10 km run \t0.100000\t1000000000.000000");

    SeriesParser parser;
    parser.give("best", { 300, 400 }, "WATTS", { 1, 2 });
    // The last two fields are a start and a length in seconds: from is 60 and to is 60 + 30 = 90.
    // The second link has only one number, so both are missing, yet its name can still be shown.
    parser.series["best"].addVector("link",
        PKVector(
            std::vector<std::string> { "UNIFORM:2018/a.zeq4\tMorning\t60.000000\t30.000000", "a\tb\t1" }));
    check(parser, { { "from(best)", { 60, miss }, "HHMMSS" }, { "to(best)", { 90, miss }, "HHMMSS" } });
    EXPECT_EQ(texts(parser.evaluate("displayname(best)", nullptr, nullptr)),
        (std::vector<std::string> { "Morning", "b" }));
    // Picking a row has to carry its link along, or the name would be lost.
    EXPECT_EQ(
        texts(parser.evaluate("displayname(best[-1])", nullptr, nullptr)), std::vector<std::string> { "b" });
    EXPECT_TRUE(texts(parser.evaluate("displayname(1)", nullptr, nullptr)).empty());
}
