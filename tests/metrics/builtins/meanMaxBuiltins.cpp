/*
 * Checks the best-mean-over-a-length functions of the expression language, from a text expression
 * to numbers, units and link texts. The parser is first given named series, each with values and
 * positions, and the expressions then refer to them by name. Later steps replace or extend a
 * series under the same name, so the order of the calls inside a test matters.
 */
#include "core/objects/PKThread.h"
#include "expression/support.h"
#include "support/ExpressionDocuments.h"

#include <numeric>

namespace {
// 16 s at 100 W, then 4 s at 1000 W.
void giveSprint(SeriesParser& parser)
{
    // The vector starts with 16 entries of 100 and the resize appends four of 1000. Positions run
    // from 1 to 20, so each sample stands at the end of its second and the sprint lies between 16
    // and 20.
    std::vector<double> watts(16, 100), seconds(20);
    watts.resize(20, 1000);
    std::iota(seconds.begin(), seconds.end(), 1);
    parser.give("power", watts, "WATTS", seconds);
}
} // namespace

TEST(MeanMaxBuiltins, LengthsComeInAnyOrderAndInTheirUnits)
{
    SeriesParser parser;
    giveSprint(parser);
    // A metre a second.
    std::vector<double> kilometres(20), speeds(20, 3.6);
    for (size_t i = 0; i < 20; ++i)
        kilometres[i] = double(i + 1) / 1000;
    // The last metre is ridden at twice the speed, so the best two metres are the last two
    // samples: (3.6 + 7.2) / 2 = 5.4.
    speeds.back() = 7.2;
    parser.give("ride", speeds, "KPH", kilometres, "KM");
    parser.give("untrained", {}, "TSS");
    // Without samples the positions must still carry their unit, because meanmaxfrom is expected
    // to return an empty result in DATE.
    parser.series["untrained"].addEmptyVector("x");
    parser.series["untrained"].addVector("unitsx", unitsVector("DATE"));
    parser.give("stress", { 70, 30, 40, 7 }, "TSS", { 40000.3, 40002.2, 40002.7, 40006.9 }, "DATE");

    // Ten seconds hold 6 × 100 + 4 × 1000 = 4600, hence 460. Lengths of 0, na or more than the 20
    // s recorded are dropped from the result, so one value is left of four. Among equal stretches
    // the earliest counts: the best second is 16 to 17. In days, the week from 40000 to 40006 adds
    // up to 147, and 147 / 7 = 21.
    check(parser,
        {
            { "meanmax(power, {10, 5, 1})", { 460, 820, 1000 }, "WATTS" },
            { "meanmax(power, {0, na, 3600, 20})", { 280 }, "WATTS" },
            { "meanmax(power, 10 \"s\")", { 460 }, "WATTS" },
            { "meanmax(power, 1 \"km\")", {}, "WATTS" },
            { "meanmaxfrom(power, {1, 10})", { 16, 10 }, "HHMMSS" },
            { "meanmaxto(power, {1, 10})", { 17, 20 }, "HHMMSS" },
            { "meanmax(ride, 2 \"m\")", { 5.4 }, "KPH" },
            { "meanmax(ride, 0.002)", { 5.4 }, "KPH" },
            { "meanmax(stress, {7, 1})", { 21, 70 }, "TSS" },
            { "meanmaxfrom(stress, 7)", { 39999 }, "DATE" },
            { "meanmaxfrom(untrained, 7)", {}, "DATE" },
        });
    checkErrors(parser,
        {
            { "meanmax(power)", "Internal error. Missing range." },
        });
    parser.give("spin", { 1, 2 }, "WATTS", { 1, 2 }, "NONE");
    // The message names meanmax for meanmaxto as well. A series with positions is refused too if
    // their unit is NONE, as that of spin is.
    for (const char* text : { "meanmax(250, 10)", "meanmaxto(250, 10)", "meanmax(250)", "meanmax(spin, 1)" })
        checkErrors(parser, { { text, "Expecting time series data in first parameter to meanmax." } });
}

TEST(MeanMaxBuiltins, CurveCoversTheRange)
{
    SeriesParser parser;
    giveSprint(parser);
    // The range begins at 14 and lasts 6 s, which leaves two samples of 100 and four of 1000. The
    // curve therefore ends at 6 s with 4200 / 6 = 700.
    const TestRange ride(14, 6);
    auto curve = parser.evaluate("meanmax(power)", nullptr, &ride);
    EXPECT_EQ(numbers(curve, "x"), (std::vector<double> { 1, 2, 3, 4, 5, 6 }));
    EXPECT_EQ(numbers(curve), (std::vector<double> { 1000, 1000, 1000, 1000, 820, 700 }));
    EXPECT_EQ(unitsText(*curve, "unitsx"), "HMSSHORT");

    parser.give("power", {}, "WATTS", {});
    parser.series["power"].addEmptyVector("x");
    parser.series["power"].addVector("unitsx", unitsVector("HHMMSS"));
    curve = parser.evaluate("meanmax(power)", nullptr, &ride);
    ASSERT_TRUE(curve);
    EXPECT_TRUE(numbers(curve).empty());
    EXPECT_EQ(unitsText(*curve), "WATTS");

    // A thread asked to quit before the evaluation yields no value and no error text, which tells
    // a cancelled evaluation from a failed one.
    PKThread cancelled;
    cancelled.requestQuit();
    SeriesParser background(&cancelled);
    giveSprint(background);
    EXPECT_FALSE(background.evaluate("meanmax(power)", nullptr, &ride));
    EXPECT_EQ(background.errorText(), "");
}

TEST(MeanMaxBuiltins, LinksLeadToSecondsOfTheWorkout)
{
    SeriesParser parser;
    giveSprint(parser);
    // Gives the one link of a result, or "none" if there is not exactly one. The last two fields
    // of the link are the start and the length of the stretch in seconds.
    const auto link = [&](const char* text) {
        const auto links = texts(parser.evaluate(text, nullptr, nullptr), "link");
        return links.size() == 1 ? links[0] : std::string("none");
    };
    EXPECT_EQ(link("meanmax(power, 10)"), "\t\t10.000000\t10.000000");

    // Half a kilometre in 100 s, a minute's rest, and another half in 50 s.
    parser.give("laps", { 200, missingValue, 400 }, "WATTS", { 0.5, 0.5, 1 }, "KM");
    EXPECT_EQ(link("meanmax(laps, 0.5)"), "\t\t0.000000\t0.000000");
    // The positions in x are kilometres, so the link has zeros until x' supplies the seconds. The
    // best half kilometre then runs from 160 to 210, a start of 160 and a length of 50.
    parser.series["laps"].addVector("x'", PKVector(std::vector<double> { 100, 160, 210 }, 0));
    EXPECT_EQ(link("meanmax(laps, 0.5)"), "\t\t160.000000\t50.000000");
}
