/*
 * Feeds curves computed from a power model with known parameters to the expression functions and
 * expects those parameters back. The fixture builds the curves once for each test, in watts and
 * per kilogram, next to a curve too short to fit and a series that is no curve. The tests then go
 * from single parameters and refused arguments to split curves, standards, scores and training
 * targets. Evaluations go through one parser, with the fixture's athlete and a range of 7200 s.
 */
#include "core/samples/PKMeanMaxEntry.h"
#include "expression/support.h"
#include "metrics/PKPowerDuration.h"
#include "support/ExpressionDocuments.h"

namespace {
// The athlete and the range are handed to the parser by address at each evaluation, so a test may
// change the athlete between two calls and the next one sees it.
class PowerDurationBuiltins : public testing::Test {
protected:
    PowerDurationBuiltins()
    {
        // These six numbers are the expected answers of the tests below, in joules, seconds and
        // watts. A change here has to be carried through to the tables, for instance 18746 J to
        // 18.746 KJ and to 18746 / 70 = 267.8 JKG.
        PKPowerDuration rider;
        rider.frc = 18746;
        rider.tau1 = 16;
        rider.ftp = 245;
        rider.tau2 = 25;
        rider.dmax = 2571;
        rider.s = -28.63;
        std::vector<double> perKilogram;
        // The model is sampled at the durations that buildMeanMaxDurations gives, and dividing by
        // 70 turns watts into watts per kilogram: 245 becomes 3.5.
        for (const PKMeanMaxEntry& entry : buildMeanMaxDurations(7200)) {
            seconds.push_back(entry.targetSpan);
            watts.push_back(rider.modelPower(entry.targetSpan));
            perKilogram.push_back(watts.back() / 70);
        }
        parser.give("curve", watts, "WATTS", seconds, "HMSSHORT");
        parser.give("relative", perKilogram, "WATTSKG", seconds, "HMSSHORT");
        // Two points are too few to determine the model, so functions on this curve have to answer
        // with missing or empty results.
        parser.give("short", { 900, 300 }, "WATTS", { 5, 300 }, "HMSSHORT");
        // The same watts as the curve, but without HMSSHORT as the unit of the positions. That
        // difference alone makes the functions refuse it.
        parser.give("ride", watts, "WATTS", seconds);
        parser.give("duration", { 7200 }, "HHMMSS");
    }

    PKExpressionValue evaluate(const std::string& text) { return parser.evaluate(text, &athlete, &range); }

    ExpressionAthlete athlete;
    TestRange range { 0, 7200 };
    SeriesParser parser;
    std::vector<double> seconds;
    std::vector<double> watts;
};
} // namespace

TEST_F(PowerDurationBuiltins, ParametersComeInTheUnitsOfTheCurve)
{
    // The tolerance is absolute and in the unit of the row, and 0 asks for the exact number. For
    // pmax the model at 1 s gives 18746 × (1 − e^(−1/16)) + 245 × (1 − e^(−1/25)) = 1135.76 + 9.61
    // = 1145.37. A curve that cannot be fitted still has a value with units, whose number is
    // missingValue.
    const struct {
        const char* text;
        double value, tolerance;
        const char* units;
    } cases[] = {
        { "ftp(curve)", 245, 0.01, "WATTS" },
        { "ftp(relative)", 3.5, 0.001, "WATTSKG" },
        { "frc(curve)", 18.746, 0.001, "KJ" },
        { "frc(relative)", 267.8, 0.02, "JKG" },
        { "pmax(curve)", 1145.37, 0.01, "WATTS" },
        { "tau1(curve)", 16, 0.001, "NONE" },
        { "tau2(curve)", 25, 0, "NONE" },
        { "tau2e(curve)", 0, 0, "NONE" },
        { "dmax(curve)", 2571, 0.1, "SECONDS" },
        { "s(curve)", -28.63, 0.001, "NONE" },
        { "tte(curve)", 3162, 1, "HHMMSS" },
        { "vo2max(curve)", 3.932, 0.0005, "L/min" },
        { "fibertype(curve)", 0.6426, 0.00005, "PERCENT" },
        { "phenotype(curve)", 1, 0, "PHENOTYPE" },
        { "ftpe(curve)", 0, 0.001, "WATTS_E" },
        { "frce(relative)", 0, 0.001, "JKG_E" },
        { "sumsqr(curve)", 0, 0.001, "NONE" },
        { "ftp(short)", missingValue, 0, "WATTS" },
    };
    for (auto& expected : cases) {
        const auto value = evaluate(expected.text);
        ASSERT_TRUE(value) << expected.text << ": " << parser.errorText();
        EXPECT_NEAR(singleNumber(*value), expected.value, expected.tolerance) << expected.text;
        EXPECT_EQ(unitsText(*value), expected.units) << expected.text;
        // Units have to be known without an athlete or a range, and must agree with those of the
        // evaluated value.
        const auto units = parser.evaluateUnits(expected.text, nullptr, nullptr);
        ASSERT_TRUE(units) << expected.text;
        EXPECT_EQ(unitsText(*units), expected.units) << expected.text;
    }
}

TEST_F(PowerDurationBuiltins, OtherDataIsRefused)
{
    // The texts are compared in full. Those for dmax and frce name ftp and frc, not the function
    // that was called.
    const std::pair<const char*, const char*> cases[] = {
        { "dmax(ride)", "Expecting mean maximal power data in watts or watts/kg as argument to ftp." },
        { "frce(ride)", "Expecting mean maximal power data in watts or watts/kg as argument to frc." },
        { "vo2max(relative)", "Expecting mean maximal power data in watts as argument to vo2max." },
        { "pdcurve(ride)", "Expecting mean maximal power data in watts or watts/kg as argument to pdcurve." },
        { "pdprofile(curve)", "Expecting mean maximal power data in watts/kg as argument to pdprofile." },
        { "tte(ride, 0)", "Rolling window must be non-zero." },
        { "tte(ride, 90)", "Expecting mean maximal power data in watts or watts/kg as argument to tte." },
        { "pdcurve(9, \"male\")", "Unrecognized standard, expected 1-8." },
        { "pdcurve(3, \"x\")", "Unrecognized value for gender." },
    };
    // One parser serves all rows, so its error text has to be that of the latest evaluation and
    // not a leftover of the row before.
    for (auto [text, error] : cases) {
        EXPECT_FALSE(evaluate(text)) << text;
        EXPECT_EQ(parser.errorText(), error) << text;
    }
    // With a window of 90 as second argument the call succeeds, although the same series without a
    // window is refused above.
    EXPECT_EQ(unitsText(*evaluate("vo2max(relative, 90)")), "L/min");
    // Nobody to say whose data it is.
    EXPECT_FALSE(parser.evaluate("ftp(curve)", nullptr, &range));
}

TEST_F(PowerDurationBuiltins, CurvesSplitTheModelIntoItsTerms)
{
    // The three curves are compared index by index, which requires them to share one list of
    // durations. The check on the size ties that list to the one of the fixture.
    const auto whole = numbers(evaluate("pdcurve(curve)"));
    const auto anaerobic = numbers(evaluate("frccurve(curve)"));
    const auto aerobic = numbers(evaluate("ftpcurve(curve)"));
    ASSERT_EQ(whole.size(), seconds.size());
    // The edge at 2571 s is rounded off, the rest is the sum of the terms.
    for (size_t i = 0; i < seconds.size() && seconds[i] < 1000; ++i) {
        EXPECT_NEAR(whole[i], watts[i], 0.01) << seconds[i];
        EXPECT_DOUBLE_EQ(whole[i], anaerobic[i] + aerobic[i]) << seconds[i];
    }
    // The short curve gives two kinds of nothing: pdcurve returns a value without positions,
    // frccurve returns no value at all.
    EXPECT_EQ(numbers(evaluate("pdcurve(short)"), "x").size(), 0u);
    EXPECT_FALSE(evaluate("frccurve(short)"));
}

TEST_F(PowerDurationBuiltins, StandardsAndTheAthletesPlaceAmongThem)
{
    // A standard can be given by number or by name in either case, and "Good" is number 4. Without
    // a second argument the gender comes from the athlete, so it is changed here and set back
    // before the profile is evaluated.
    const auto good = evaluate("pdcurve(\"Good\", \"man\")");
    EXPECT_EQ(numbers(good, "x"), seconds);
    EXPECT_EQ(unitsText(*good), "WATTSKG");
    EXPECT_EQ(numbers(evaluate("pdcurve(4)")), numbers(good));
    athlete.athleteGender = "female";
    EXPECT_EQ(numbers(evaluate("pdcurve(4)")), numbers(evaluate("pdcurve(\"good\", \"Woman\")")));
    athlete.athleteGender = "male";

    // The rider is the fourth standard himself, but for the time in which his aerobic power sets in.
    const auto profile = evaluate("pdprofile(relative)");
    EXPECT_EQ(numbers(profile, "x"), seconds);
    const auto scores = numbers(profile);
    // Within 300 to 1200 s the rider scores 13 to within 0.02. Durations outside are not checked.
    for (size_t i = 0; i < seconds.size(); ++i) {
        if (seconds[i] >= 300 && seconds[i] <= 1200) {
            EXPECT_NEAR(scores[i], 13, 0.02) << seconds[i];
        }
    }
    // A curve that lacks some durations keeps its scores at those that it has.
    constexpr size_t lacking = 10;
    // The first ten durations are cut off, but the result keeps the full list: index 0 is missing,
    // and index 30 still means the same duration in both results.
    std::vector<double> later(seconds.begin() + lacking, seconds.end());
    std::vector<double> powers;
    for (size_t i = lacking; i < seconds.size(); ++i)
        powers.push_back(watts[i] / 70);
    parser.give("partial", powers, "WATTSKG", later, "HMSSHORT");
    const auto partial = numbers(evaluate("pdprofile(partial)"));
    EXPECT_EQ(partial[0], missingValue);
    EXPECT_NEAR(partial[lacking + 20], scores[lacking + 20], 0.001);
}

TEST_F(PowerDurationBuiltins, Targets)
{
    // A number past the last target gives an empty name, while −1 still has one.
    EXPECT_EQ(texts(evaluate("targetname({-1, 1, 5, 6})")),
        (std::vector<std::string> { "Extensive Aerobic (FTP)", "Intensive Aerobic (FTP)", "Max", "" }));

    auto durations = evaluate("targetduration({0, 1, 2, 3, 4, 5, na}, curve)");
    // Target 0 lasts as long as tte gives, 3162 s, and has a tolerance of 1 s instead of 0.2. The
    // second comes to 18043 / 9.1875 = 1963.9 s and the third to 3046.2 / 7.84 = 388.5 s. The last
    // three are 5, 3 and 1 times 16 ln 2 = 11.09, where 16 is tau1. A missing target stays missing
    // in its place.
    const std::vector<double> expectedSeconds { 3162, 18746 * 0.9625 / (245 * 0.0375),
        18746 * 0.1625 / (245 * 0.032), 55.45, 33.27, 11.09, missingValue };
    ASSERT_EQ(numbers(durations).size(), expectedSeconds.size());
    for (size_t i = 0; i < expectedSeconds.size(); ++i)
        EXPECT_NEAR(numbers(durations)[i], expectedSeconds[i], i ? 0.2 : 1) << i;
    EXPECT_EQ(unitsText(*durations), "HHMMSS");
    // Per kilogram everything but the units stays the same.
    EXPECT_NEAR(numbers(evaluate("targetduration(1, relative)"))[0], expectedSeconds[1], 0.2);

    // Targets 1 and 2 are 1.02 and 1.2 times the FTP of 245, that is 249.9 and 294. Per kilogram
    // the latter is 1.2 × 3.5 = 4.2.
    const auto powers = numbers(evaluate("targetpower({0, 1, 2, 5, 6}, curve)"));
    EXPECT_NEAR(powers[0], 245, 0.01);
    EXPECT_NEAR(powers[1], 249.9, 0.01);
    EXPECT_NEAR(powers[2], 294, 0.01);
    EXPECT_NEAR(powers[3], 932.9, 0.5);
    EXPECT_EQ(powers[4], missingValue);
    const auto perKilogram = evaluate("targetpower(2, relative)");
    EXPECT_NEAR(singleNumber(*perKilogram), 4.2, 0.001);
    EXPECT_EQ(unitsText(*perKilogram), "WATTSKG");
    EXPECT_EQ(singleNumber(*evaluate("targetpower(2, short)")), missingValue);
}
