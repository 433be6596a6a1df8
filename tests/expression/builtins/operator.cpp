/*
 * Pins what the operators and if() do with units, missing values, texts and series of different
 * rows. Expressions go through a SeriesParser, mostly as tables of text, expected values and
 * units. Operands that have x are joined by it and others by position, and units follow from the
 * operation. The tests on alignment and on conditionals belong together, because if() lines up its
 * condition and branches in the same manner.
 */
#include "expression/support.h"

TEST(Operators, ResultsCarryTheirUnits)
{
    SeriesParser parser;
    parser.give("power", { 200, miss, 300 }, "WATTS", { 1, 2, 3 });
    parser.give("speed", { 30, 0, 40 }, "KPH", { 1, 2, 3 });
    parser.give("balance", { 0.53, miss }, "BALANCE", { 1, 2 });
    // Units come from the pair of operands. 10 km in 1200 seconds, a third of an hour, is 30 km/h,
    // and 20 minutes over 5 miles is 4 minutes a mile. Exactly 60 over a speed makes a pace: 60 /
    // 30 is 2 minutes a kilometre, whereas 60.5 is a plain division. A number less a balance is
    // the other side's share, so it becomes a percentage. Dividing by zero speed gives a missing
    // value.
    check(parser,
        {
            { "power + 1", { 201, miss, 301 }, "WATTS" },
            { "1 - balance", { 0.47, miss }, "PERCENT" },
            { "0.02 + balance", { 0.55, miss }, "BALANCE" },
            { "balance - 0.02", { 0.51, miss }, "BALANCE" },
            { "2018-04-27 - 2018-04-20", { 7 }, "DAYS" },
            { "2018-04-20 + 7", { 42850 }, "DATE" },
            { "7 \"days\" + 2018-04-20", { 42850 } },
            { "power / 70 \"kg\"", { 200 / 70., miss, 300 / 70. }, "WATTSKG" },
            { "power / 154 \"lb\"", { 200 / 154. * 2.204623, miss, 300 / 154. * 2.204623 }, "WATTSKG" },
            { "10 \"km\" / 0:20:00", { 30 }, "KPH" },
            { "0:20:00 / 5 \"mi\"", { 4 }, "PACEMI" },
            { "60 / speed", { 2, miss, 1.5 }, "PACEKM" },
            { "60.5 / speed", { 60.5 / 30, miss, 60.5 / 40 } },
            { "60 / (60 / speed)", { 30, miss, 40 }, "KPH" },
            { "power / power", { 1, miss, 1 } },
            { "power * power", { 40000, miss, 90000 }, "WATTS" },
            { "power * 50 \"%\"", { 10000, miss, 15000 }, "WATTS" },
            { "power ^ 4 ^ 1", { 1.6e9, miss, 8.1e9 }, "WATTS4" },
            { "(power ^ 4) ^ 0.25", { 200, miss, 300 }, "WATTS" },
            { "power ^ 2", { 40000, miss, 90000 } },
            { "1 ^ na", { 1 } },
            { "-power", { -200, miss, -300 }, "WATTS" },
            { "-\"text\"", { miss } },
        });
    EXPECT_EQ(texts(parser.evaluate("\"a\" + \"b\"", nullptr, nullptr)), std::vector<std::string> { "ab" });
    // Combining two series keeps their shared x, which later steps need for joining.
    EXPECT_EQ(
        numbers(parser.evaluate("power + speed", nullptr, nullptr), "x"), (std::vector<double> { 1, 2, 3 }));
}

TEST(Operators, TruthHasThreeValues)
{
    SeriesParser parser;
    // Comparisons allow for rounding errors, so 1.000000000000001 equals 1 and is not greater.
    // Texts compare without regard to case under =, but exactly under in. A number against a text
    // is unknown, not false. With or, a true side outweighs a missing one, while na and 0 stays
    // missing. The limit for truth shows in not: 0.4 gives 1 and 0.5 gives 0. Membership in an
    // empty list is false.
    check(parser,
        {
            { "1 == 1.000000000000001", { 1 } },
            { "1 < 1.000000000000001", { 0 } },
            { "\"Run\" = \"RUN\"", { 1 } },
            { "{1, 5, na} >= 5", { 0, 1, miss } },
            { "0.4 and 1", { 0 } },
            { "0.4 or 0", { 1 } },
            { "{na, na} or {1, 0}", { 1, miss } },
            { "na and 0", { miss } },
            { "1 = \"1\"", { miss } },
            { "not {0.4, 0.5, na}", { 1, 0, miss } },
            { "not \" \"", { 1 } },
            { "{3, 4, na} in {1, 2, 3, na}", { 1, 0, 1 } },
            { "{\"a\", \"A\"} in \"a\"", { 1, 0 } },
            { "3 in \"3\"", { miss } },
            { "3 in {}", { 0 } },
        });
}

TEST(Operators, ATimeComparedWithAPaceCountsInMinutes)
{
    SeriesParser parser;
    parser.give("pace", { 5, 5.5, 6, miss }, "PACEKM", { 1, 2, 3, 4 });
    // 0:05:30 is 330 seconds but a pace is held in minutes, so the time is compared as 5.5. Logic
    // is different: 20 seconds as minutes would be 0.33 and count as false, so and has to leave
    // the time in seconds.
    check(parser,
        {
            { "pace < 0:05:30", { 1, 0, 0, miss } },
            { "0:05:30 <= pace", { 0, 1, 1, miss } },
            { "0:00:20 and pace", { 1, 1, 1, miss } },
        });
}

TEST(Operators, SeriesAreLinedUpOnTheirX)
{
    SeriesParser parser;
    parser.give("a", { 1, 2, 3 }, "NONE", { 0, 1, 2 }, "SECONDS");
    parser.give("b", { 7, 8 }, "NONE", { 1, 2 }, "SECONDS");
    parser.give("dated", { 7, 8 }, "NONE", { 1, 2 }, "DATE");
    parser.give("plain", { 5, 6, 7 });
    // Only positions present in both series remain: at 1 and 2 the sums are 2 + 7 and 3 + 8. A
    // series without x is matched by position, which requires the same count.
    check(parser,
        {
            { "a + b", { 9, 11 } },
            { "b + a", { 9, 11 } },
            { "a + plain", { 6, 8, 10 } },
            { "a + {}", {} },
        });
    EXPECT_EQ(numbers(parser.evaluate("a + b", nullptr, nullptr), "x"), (std::vector<double> { 1, 2 }));
    // The counter starts from zero here to show that three uses of a cost one conversion in all.
    parser.conversions = 0;
    check(parser, { { "a * a + a", { 2, 6, 12 } } });
    EXPECT_EQ(parser.conversions, 1);
    checkErrors(parser,
        {
            { "a + dated", "Mismatched units \"SECONDS\" and \"DATE\" while merging." },
            { "plain + {1, 2}", "Mismatched count while merging." },
        });

    // Texts as x: what a grouping by sport gives.
    PKDataFrame& sports = parser.series["sports"];
    sports = parser.series["b"];
    sports.deleteVector("x");
    sports.addVector("x", PKVector(std::vector<std::string> { "Bike", "Run" }));
    PKDataFrame& runs = parser.series["runs"];
    runs = *makeNumber(100);
    runs.addVector("x", PKVector(std::vector<std::string> { "run" }));
    // Rows are joined only if the x units agree, and sports still has SECONDS from the series it
    // was copied from.
    runs.addVector("unitsx", unitsVector("SECONDS"));
    // "Run" and "run" meet although their case differs, giving 8 + 100. "Bike" has no partner: the
    // sum drops it, but if() keeps the row of its condition and leaves the value missing.
    check(parser, { { "sports + runs", { 108 } }, { "if(sports < 0, 0, runs)", { miss, 100 } } });
}

TEST(Conditionals, ChooseRowByRow)
{
    SeriesParser parser;
    parser.give("power", { 100, 200, 300 }, "WATTS", { 1, 2, 3 });
    parser.give("part", { 7, 8 }, "WATTS", { 2, 3 });
    parser.series["power"].findVector("y")->setPreviousValue(50);
    // The rows of the condition decide, and a branch without a value there gives a missing one:
    // part has nothing at x = 1. A missing condition gives a missing result. If the condition is a
    // single value, a series in either branch sets the rows, even if the other branch is chosen.
    // In the sum, the rows 5, 200, 5 take their x from power, so part adds 7 and 8 to the last
    // two.
    check(parser,
        {
            { "if(power > 150, power)", { miss, 200, 300 }, "WATTS" },
            { "if(power > 150, 1, 0)", { 0, 1, 1 } },
            { "if(power > 150, 0, part)", { miss, 0, 0 } },
            { "if(power < 250, 0, part)", { 0, 0, 8 } },
            { "if({1, 0, na}, 1, 2)", { 1, 2, miss } },
            { "if(0.4, 1, 2)", { 1 } },
            { "if(1, power, 0)", { 100, 200, 300 }, "WATTS" },
            { "if(0, power, 0)", { 0, 0, 0 }, "WATTS" },
            { "if(1, 5,)", { 5 } },
            { "if(0, 5, \"five\")", { miss } },
            // Neither the condition nor the value says where the rows lie, but the power does.
            { "if({1, 0, 1}, 5, power) + part", { 207, 13 }, "WATTS" },
            // A condition on a channel without samples leaves a series without samples, not one without x.
            { "li(if(power[{}] > 150, power), 2)", { miss }, "WATTS" },
        });
    // With texts, a row without a value is an empty string.
    EXPECT_EQ(texts(parser.evaluate("if({1, 0}, \"yes\")", nullptr, nullptr)),
        (std::vector<std::string> { "yes", "" }));

    // Of two single values against a series, the series decides the rows.
    const auto power = parser.evaluate("power", nullptr, nullptr);
    const auto chosen = parser.evaluate("if(0, 0, power)", nullptr, nullptr);
    for (std::string_view channel : { "y", "x", "unitsx" })
        EXPECT_TRUE(chosen->findVector(channel)->equals(*power->findVector(channel))) << channel;
    // The moment before the first sample has to survive the choice as well.
    EXPECT_EQ(chosen->findVector("y")->previousValue(), 50);
    // The x units must be known even when no values are computed.
    const auto units = parser.evaluateUnits("if(0, 0, power)", nullptr, nullptr);
    EXPECT_EQ(unitsText(*units, "unitsx"), "HHMMSS");
}
