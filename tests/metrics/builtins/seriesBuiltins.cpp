/*
 * Checks functions that reorder, filter or shift the samples of a series, along with what becomes
 * of their positions. Each expression is evaluated on small literal lists or on named series. The
 * shifts are evaluated within a lap as well, where samples outside the lap have to be reachable.
 */
#include "expression/support.h"
#include "support/ExpressionDocuments.h"

namespace {
constexpr double na = missingValue;
}

TEST(SeriesBuiltins, TransformAndOrderSamples)
{
    SeriesParser parser;
    parser.give("ride", { 3, na, 4 }, "WATTS", { 1, 2, 3 });
    // The positions are out of order on purpose: sortx must give 2, 3, 1 for 10, 20, 30, whereas
    // rev only turns the stored order around. In both sorting directions na comes last.
    parser.give("back", { 1, 2, 3 }, "WATTS", { 30, 10, 20 });
    check(parser,
        {
            { "cumsum({1, na, 2})", { 1, 1, 3 } },
            { "nozero({0, 5, 0.0000001, na})", { na, 5, 1e-7, na } },
            { "noinvalid(ride)", { 3, 4 }, "WATTS" },
            { "xx(noinvalid(ride))", { 1, 3 }, "HHMMSS" },
            { "isvalid(ride)", { 1, 0, 1 } },
            { "isvalid({\"a\", \"b\"})", { na, na } },
            { "rev(back)", { 3, 2, 1 }, "WATTS" },
            { "xx(rev(back))", { 20, 10, 30 }, "HHMMSS" },
            { "sort({2, na, 5, 1})", { 1, 2, 5, na } },
            { "sortd({2, na, 5, 1})", { 5, 2, 1, na } },
            { "xx(sortd(back))", { 20, 10, 30 }, "HHMMSS" },
            { "sortx(back)", { 2, 3, 1 }, "WATTS" },
            { "sortxd(back)", { 1, 3, 2 }, "WATTS" },
            { "sortx({2, 1})", { 2, 1 } },
            { "yx(back)", { 30, 10, 20 }, "HHMMSS" },
            { "xx(yx(back))", { 1, 2, 3 }, "WATTS" },
        });
    checkErrors(parser, { { "yx(5)", "Missing x." }, { "shift(ride, {1, 2})", "Invalid shift amount." } });

    // The sum is grouped by word, so the positions are texts. They have to survive noinvalid, in
    // alphabetical order.
    const auto words = parser.evaluate("noinvalid(sum({1, 2}, {\"Run\", \"Bike\"}))", nullptr, nullptr);
    EXPECT_EQ(texts(words, "x"), (std::vector<std::string> { "Bike", "Run" }));
}

TEST(SeriesBuiltins, ShiftsSamplesIntoALap)
{
    SeriesParser parser;
    parser.give("ride", { 1, 2, 3, 4, 5, 6, 7, 8 }, "WATTS", { 1, 2, 3, 4, 5, 6, 7, 8 });
    // This is the value before the first sample. A shift by 2 in the lap from 0 brings it to the
    // second place, after one na.
    parser.series["ride"].findVector("y")->setPreviousValue(9);
    const struct {
        const char* text;
        double start;
        std::vector<double> y;
    } cases[] = {
        { "shift(ride, 2)", 3, { 2, 3, 4 } },
        { "shift(ride, 2)", 0, { na, 9, 1 } },
        { "shift(ride, 5)", 3, { na, na, 1 } },
        { "shift(ride, 1.5)", 3, { 2, 3, 4 } },
        { "shift(ride, -1.5)", 3, { 6, 7, 8 } },
        { "shift(ride, -3)", 4, { 8, na, na } },
        { "shift(ride, 0)", 3, { 4, 5, 6 } },
        { "shift(ride, 10^300)", 3, { na, na, na } },
        { "shift(ride, -(10^300))", 3, { na, na, na } },
        { "delta(shift(ride, 1))", 3, { 1, 1, 1 } },
        { "delta(rev(ride))", 3, { -1, -1, -1 } },
    };
    // A lap from 3 holds the samples 4, 5 and 6. Shifts round away from zero, so 1.5 acts as 2 and
    // −1.5 as −2, and amounts beyond any integer give na throughout. The deltas have a first value
    // too, because they reach for the neighbour outside the lap: reversed, 6 follows 7 and gives
    // −1.
    for (const auto& [text, start, y] : cases) {
        const TestRange lap(start, 3);
        const auto value = parser.evaluate(text, nullptr, &lap);
        expectNumbers(numbers(value), y, text);
    }
    EXPECT_EQ(texts(parser.evaluate("shift({\"a\", \"b\", \"c\"}, 1)", nullptr, nullptr)),
        (std::vector<std::string> { "", "a", "b" }));
}
