/*
 * Pins down the language of expressions: precedence, literals, lists, variables, messages of
 * errors, limits on size, and what an editor is told about tokens. Most tests are tables of a text
 * and its outcome, which run through check() or checkErrors() on one SeriesParser. A parser keeps
 * its variables between evaluations, so the order of rows matters where a row assigns one. The
 * wording of messages is part of what is tested.
 */
#include "expression/support.h"

TEST(Expression, PrecedenceAndAssociativity)
{
    SeriesParser parser;
    // A power binds before a sign and from the right: -2^2 is -(2^2), and 2^3^2 is 2^9 = 512.
    // Minus and division go from the left, so 1 - 2 - 3 is -4 and 6/3*2 is 4. "not" binds before
    // "and": not 0 and 0 is (not 0) and 0 = 0, where not (0 and 0) would be 1. Of values parted by
    // commas the last one is the result, and an empty text gives no number but no error either.
    check(parser,
        {
            { "", {} },
            { " \t\r\n", {} },
            { "1, 2, 3", { 3 } },
            { "-2^2", { -4 } },
            { "2^3^2", { 512 } },
            { "1 - 2 - 3", { -4 } },
            { "6/3*2", { 4 } },
            { "not 0 and 0", { 0 } },
            { "1 + 2 * 3 = 7 and 2 in {1, 2}", { 1 } },
            { "NOT 1 OR 1 <> 2", { 1 } },
            { "power (2, abs\n(-3))", { 8 } },
            { "not (0) and (1) or(0)", { 1 } },
            { ".5 + 1.", { 1.5 } },
            { ".", { 0 } },
        });
}

TEST(Expression, Literals)
{
    SeriesParser parser;
    // Digits with two hyphens are a date only if they can be one: 2000-60-10 has no month 60 and
    // is a subtraction, 1930. A date becomes a count of days, and 42850 days lie between 1 January
    // 1901 and 27 April 2018. A text after a number sets its units, and one that is no known unit
    // is kept behind CUSTOM.
    check(parser,
        {
            { "1:00:00", { 3600 }, "HHMMSS" },
            { "0:00:01.25", { 1.25 }, "HHMMSS" },
            { "{1:00:00}", {} }, // a range from 1 to 0 inside braces
            { "3600-60-10", { 3530 } },
            { "2000-60-10", { 1930 } },
            { "max(5,3)", { 5 } },
            { "2018-04-27", { 42850 }, "DATE" },
            { "70 \"kg\"", { 70 }, "KG" },
            { "12 \"bananas\"", { 12 }, "CUSTOMbananas" },
        });
    // Commas and digits within quotes belong to the text and part nothing.
    EXPECT_EQ(texts(parser.evaluate("\"Rüdiger, 5 km\"", nullptr, nullptr)),
        std::vector<std::string> { "Rüdiger, 5 km" });
}

TEST(Expression, Lists)
{
    SeriesParser parser;
    parser.give("power", { 100, 200, 300 }, "WATTS");
    // A range includes its end, also where rounding could lose it, as with steps of 0.1 from
    // 43000.2 to 43000.5. A step of 0 or one that leads away from the end gives an empty list
    // instead of an endless one. A count of 2.5 gives three elements. Indexes start at 0, negative
    // ones count from the end, and one past the end gives a missing value rather than an error. In
    // power[:1] the end is included too, hence two elements.
    check(parser,
        {
            { "{}", {} },
            { "{1:3, 10}", { 1, 2, 3, 10 } },
            { "{0:1:0.25}", { 0, 0.25, 0.5, 0.75, 1 } },
            { "{43000.2:43000.5:0.1}", { 43000.2, 43000.3, 43000.4, 43000.5 } },
            { "{5:1:-2}", { 5, 3, 1 } },
            { "{3:1}", {} },
            { "{1:2:0}", {} },
            { "{1:1:0.000000000000000000001}", { 1 } },
            { "{0;2.5}", { 0, 0, 0 } },
            { "{power, 1}", { 100, 200, 300, 1 }, "WATTS" },
            { "{1, \"a\"}", { 1 } },
            { "power[1]", { 200 }, "WATTS" },
            { "power[-1]", { 300 }, "WATTS" },
            { "power[5]", { miss }, "WATTS" },
            { "power[{0, 0}]", { 100, 100 }, "WATTS" },
            { "power[1:]", { 200, 300 }, "WATTS" },
            { "power[:1]", { 100, 200 }, "WATTS" },
            { "power[-2:]", { 200, 300 }, "WATTS" },
            { "power[n]", { 100, 200, 300 }, "WATTS" },
            { "power[], 1:00:00", { 3600 }, "HHMMSS" },
        });
    // The single element still knows the one before it in the series: 200 stands after 100.
    EXPECT_EQ(parser.evaluate("power[1]", nullptr, nullptr)->findVector("y")->previousValue(), 100);
    // Samples keep their x whatever stands between them.
    parser.give("lap", { 5, 6 }, "WATTS", { 1, 2 });
    // The nine elements are 1 + 2 + 2 + 2 + 2, and those that come from plain numbers have no x.
    expectNumbers(numbers(parser.evaluate("{0, lap, 0;2, lap, 1:2}", nullptr, nullptr), "x"),
        { miss, 1, 2, miss, miss, 1, 2, miss, miss }, "x of a list");
    EXPECT_EQ(texts(parser.evaluate("{\"a\";2}", nullptr, nullptr)), (std::vector<std::string> { "a", "a" }));
}

TEST(Expression, Variables)
{
    SeriesParser parser;
    // Names of variables ignore case, as @A is read back as @a. The second row finds the 3 that
    // the first one assigned, since both use the same parser.
    check(parser, { { "@A := 3,2 * @a", { 6 } }, { "@a + 1", { 4 } } });
    // A label belongs to the value it stands after, not to the variable.
    check(parser, { { "@w := 70 \"kg\", @w \"lb\", @w", { 70 }, "KG" } });
    // Only a name with @ can be assigned to. In the last row the left side is a sum, which has no
    // name to show.
    checkErrors(parser,
        {
            { "@never", "Unknown symbol '@never'." },
            { "x := 1", "Unable to assign to \"x\"." },
            { "1 + @a := 2", "Unable to assign to null." },
        });
}

TEST(Expression, SyntaxErrors)
{
    SeriesParser parser;
    // A comma between digits may be a decimal or part two values: round(3*0,5) is refused, while
    // (3*10,5) further down gives 5. The message on an impossible date goes before the one on a
    // missing comma, as in max(1 2018-11-31). A character of several bytes, like ü, is named as a
    // whole. The empty message in the last row means that indexing with nothing is no error.
    checkErrors(parser,
        {
            { "1 +", "Expected number or symbol." },
            { "(1", "Unmatched '('." },
            { ")", "Unexpected ')'." },
            { "1 2", "Unexpected '2' at end." },
            { "*2", "Unexpected operator '*'." },
            { "1 $", "Unexpected '$'." },
            { "1 & 2", "Unexpected '&'." },
            { "1 ü", "Unexpected 'ü'." },
            { "1 \"abc", "Missing matching double quote \"." },
            { "1,5", "Decimals have a point, not a comma." },
            { "max({1, 2}*1,05)", "Decimals have a point, not a comma." },
            { "@k := 0,5, 3*@k", "Decimals have a point, not a comma." },
            { "(3*0,95)/2", "Decimals have a point, not a comma." },
            { "( 0,95)", "Decimals have a point, not a comma." },
            { "{200*0,55, 200*0,75}", "Decimals have a point, not a comma." },
            { "round(3*0,5)", "Decimals have a point, not a comma." },
            { "2018-11-31", "2018-11-31 is no date." },
            { "31/11/2018", "31/11/2018 is no date." },
            { "week(2018-11-31)", "2018-11-31 is no date." },
            { "max(1 2018-11-31)", "2018-11-31 is no date." },
            { "abs(\"1)", "Missing matching double quote \"." },
            { "{:3}", "Unexpected ':'." },
            { "{1:}", "Unexpected '}' after :." },
            { "{1;\"a\"}", "Expected one number after ;" },
            { "{1 2}", "Expected ',' or '}'." },
            { "{1}[0", "Expected ']'." },
            { "nosuch", "Unknown symbol 'nosuch'." },
            { "nosuch(1)", "Unrecognized function 'nosuch'." },
            { "ABS()", "Incorrect number of arguments to 'ABS'." },
            { "sqrt(,)", "Incorrect number of arguments to 'sqrt'." },
            { "abs(", "Expected ')'." },
            { "abs(1", "Expected ',' or ')'." },
            { "abs(1 2)", "Expected ',' or ')'." },
            { "max({1, 2}, 20:00)", "Write a time with its hours: 0:20:00 for instance." },
            { "abs({1}[])", "" },
        });
    // These commas part two values.
    check(parser,
        { { "(1,2)", { 2 } }, { "(3*10,5)", { 5 } }, { "if(1>0,5,6)", { 5 } },
            { "{0,5,3*10,5}", { 0, 5, 30, 5 } } });
}

TEST(Expression, OutsideInputIsKeptWithinLimits)
{
    SeriesParser parser;
    const std::string deep(100'000, '(');
    const std::string negations(100'000, '-');
    // Powers group from the right, so each ^ opens one more level although the text has no
    // bracket.
    const std::string powers = [] {
        std::string text = "1";
        for (int i = 0; i < 10'000; ++i)
            text += "^1";
        return text;
    }();
    for (const std::string& text : { deep, negations, powers }) {
        EXPECT_FALSE(parser.evaluate(text, nullptr, nullptr));
        EXPECT_EQ(parser.errorText(), "The expression is nested too deeply.");
    }
    parser.evaluate("@a := \"text\"", nullptr, nullptr);
    // The text of 4 characters doubles with each round. Unchecked, 60 rounds would ask for 4 *
    // 2^60 characters, so the loop ends at the first failure.
    for (int i = 0; i < 60 && !parser.hasFailed(); ++i)
        parser.evaluate("@a := @a + @a", nullptr, nullptr);
    EXPECT_EQ(parser.errorText(), "The result is too large.");
    // Too many elements, too small a step and a missing count: here it matters just that there is
    // some message.
    for (const char* text : { "{0:9999999999}", "{0:1:0.00000000000001}", "{0;9999999999}", "{0:1;na}" }) {
        EXPECT_FALSE(parser.evaluate(text, nullptr, nullptr)) << text;
        EXPECT_NE(parser.errorText(), "") << text;
    }
    // A long text repeated in ten thousand rows.
    parser.series["long"] = *makeText(std::string(100'000, 'a'));
    // 200 rows of 100,000 characters are 20 million and still allowed.
    EXPECT_TRUE(parser.evaluate("{long;200} + \"b\"", nullptr, nullptr)) << parser.errorText();
    // Here 10,000 rows of 100,000 characters would make a billion. The last two texts use no long
    // text and fail by their number of rows alone.
    for (const char* text : { "{long;10000}", "long[{0;10000}]", "long = {0;10000}",
             "li(({1, 2}, {long, long}), {2;10000})", "formatdate({0;10000}, long)",
             "repeat({1:10000}, long)", "range({1;3000000}, {1;3000000})", "string({1;9000000})" }) {
        EXPECT_FALSE(parser.evaluate(text, nullptr, nullptr)) << text;
        EXPECT_EQ(parser.errorText(), "The result is too large.") << text;
    }
}

TEST(Expression, TheScannersComplaintStands)
{
    SeriesParser parser;
    // The unclosed quote leaves the parser without a value as well, but the message of the scanner
    // must not be replaced by a later one.
    EXPECT_FALSE(parser.evaluate("\"abc", nullptr, nullptr));
    EXPECT_EQ(parser.errorText(), "Missing matching double quote \".");
}

TEST(Expression, EditorsSeeTokensAndBrackets)
{
    SeriesParser parser;
    parser.evaluate("abs(-1) + repeat({1:3}, {r})[0]", nullptr, nullptr);
    EXPECT_EQ(parser.errorText(), "");
    std::string kinds;
    // Writes a span as the first letter of its kind and its first and last character, both
    // included: f0-2 is "abs". Brackets, commas and colons have no span.
    for (const PKExpressionToken& span : parser.spans())
        kinds += span.name().front() + std::to_string(span.first) + "-" + std::to_string(span.last) + " ";
    EXPECT_EQ(kinds, "f0-2 o4-4 n5-5 o8-8 f10-15 n18-18 n20-20 v25-25 n29-29 ");
    // Pairs come in the order in which they close, so the braces at 24 and 26 stand before the
    // parentheses around them at 16 and 27.
    const std::vector<std::pair<int, int>> pairs { { 3, 6 }, { 17, 21 }, { 24, 26 }, { 16, 27 }, { 28, 30 } };
    EXPECT_EQ(parser.bracketPairs(), pairs);
}

TEST(Expression, UnitsOnlyEvaluationComputesNothing)
{
    SeriesParser parser;
    parser.give("power", { 100, 200 }, "WATTS", { 1, 2 });
    // The units must follow from the operands alone. No condition of if() and no index of repeat()
    // has a value here.
    const std::pair<const char*, const char*> cases[] = {
        { "power / 70 \"kg\"", "WATTSKG" },
        { "power^4", "WATTS4" },
        { "60 / 30 \"mi/h\"", "PACEMI" },
        { "repeat({1:3}, power[r])", "WATTS" },
        { "if(power > 100, power, 0)", "WATTS" },
    };
    for (const auto& [text, units] : cases) {
        const auto value = parser.evaluateUnits(text, nullptr, nullptr);
        ASSERT_TRUE(value) << text << ": " << parser.errorText();
        EXPECT_EQ(unitsText(*value), units) << text;
        EXPECT_TRUE(numbers(value).empty()) << text;
    }
}

TEST(Expression, RepeatGivesOneElementAnIndex)
{
    SeriesParser parser;
    // The body gives one number for each index, and a list of two becomes a missing value. An
    // inner repeat has its own r: its first element is 10, to which the outer r adds 1 and 2.
    // Assignments last from one round to the next, so @sum grows to 1 + 2 + 3 + 4 = 10.
    check(parser,
        {
            { "repeat({1:3}, r * 2)", { 2, 4, 6 } },
            { "repeat({1, 2}, {r, r})", { miss, miss } },
            { "length(repeat({1:0}, 5))", { 0 } },
            { "repeat({1, 2}, repeat({10, 20}, r)[0] + r)", { 11, 12 } },
            { "repeat({1, 2}, round(12.34, -r))", { 12.3, 12.34 } },
            { "@sum := 0, repeat({1:4}, @sum := @sum + r), @sum", { 10 } },
        });
    checkErrors(parser,
        {
            { "repeat(1)", "Expected 2 parameters to repeat()." },
            { "repeat(\"a\", 1)", "Expected indexes for first parameter to repeat()." },
            { "repeat({1}, 1", "Expecting )" },
        });
}

TEST(Expression, XGrid)
{
    SeriesParser parser;
    // Without a range x is empty, not an error.
    EXPECT_TRUE(numbers(parser.evaluate("x", nullptr, nullptr)).empty());
    parser.setXRange(0, 1000);
    const auto grid = numbers(parser.evaluate("x", nullptr, nullptr));
    // 500 steps of 2 with both ends included make 501 points.
    ASSERT_EQ(grid.size(), 501u);
    EXPECT_EQ(grid[499], 998);
    EXPECT_EQ(grid[500], 1000);
}
