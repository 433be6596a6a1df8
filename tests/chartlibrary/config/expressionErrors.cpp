/*
 * Checks the error that checkExpression reports when operands lie over different things along x,
 * such as a curve over durations and values over dates. The same text can be right for a ride and
 * wrong for an athlete, so the document that root shows decides the result and has to be switched
 * first. Fixed examples pin the message, then random expressions and the default charts show
 * whether anything drawable is refused.
 */
#include "chartlibrary/config/ConfigDialogTest.h"
#include "chartlibrary/config/series/checkExpression.h"
#include "charts/definitions/PKRideGraphConfig.h"
#include "season/madeUpSeason.h"
#include "support/BuiltChart.h"

#include <random>

namespace {

struct ExpressionErrors : ConfigDialogTest {
    ExpressionErrors()
    {
        makeUpSeason(*ann, 14);
        waitUntilIdle();
    }
    std::string errorOf(std::string_view expression) const
    {
        return checkExpression(expression, root->document())->error;
    }
    // Whether a chart has anything to draw. Values without a place along x are none.
    bool isDrawn(std::string_view expression) const
    {
        PKDocumentBase& document = *root->document();
        const auto result
            = document.evaluateExpression(nullptr, document.findRange("all").get(), {}, expression);
        // A failed evaluation leaves both pointers null and counts as not drawn. A missing x is
        // accepted, while an x that exists but is empty is not.
        const PKVector* const x = result ? result->findVector("x") : nullptr;
        const PKVector* const y = result ? result->findVector("y") : nullptr;
        return y && !(x && x->isEmpty()) && !y->isText() && !y->firstValid().isMissing(0);
    }
};

constexpr std::string_view curveOverDates = "Mismatched units \"HMSSHORT\" and \"DATE\" while merging.";

} // namespace

TEST_F(ExpressionErrors, TellsWhichValuesNeverMeet)
{
    const std::pair<const char*, std::string_view> ofRide[] = {
        { "power / meanmax(power)", "Mismatched units \"HHMMSS\" and \"HMSSHORT\" while merging." },
        { "meanmax(power) / weight", "" },
        { "athleterange(date - 13, date, meanmax(power) / weight)", curveOverDates },
    };
    // Dividing the finished curve by weight fails here, yet dividing inside meanmax passes,
    // because the curve is then made from values already divided.
    const std::pair<const char*, std::string_view> ofAthlete[] = {
        { "meanmax(power) / weight", curveOverDates },
        { "sqrt(meanmax(power) / weight)", curveOverDates },
        { "(meanmax(power), weight)", curveOverDates },
        { "meanmax(power / weight)", "" },
        { "max((elapseddistance, power) / weight)", "" },
        { "max(power * meanmax(power, 60) / weight)", "" },
        { "20000 / x + 250", "" },
    };
    for (const auto& [expression, error] : ofRide)
        EXPECT_EQ(errorOf(expression), error) << expression;
    root.showAthlete(*ann);
    for (const auto& [expression, error] : ofAthlete)
        EXPECT_EQ(errorOf(expression), error) << expression;
}

TEST_F(ExpressionErrors, RefusesNothingThatCanBeDrawn)
{
    constexpr std::string_view operands[]
        = { "power", "heartrate", "speed", "weight", "sftp", "tss", "np", "250", "x", "date", "today",
              "meanmax(power)", "meanmax(power, 60)", "meanmax((elapseddistance, power))", "bin(power, 50)",
              "{1, 2, 3}", "tl(tss, 42)", "(heartrate, power)", "sum(tss, \"week\")",
              "sum(tss, dayofweek(date))", "elapseddistance", "sport", "(elapseddistance, power)" };
    // Nesting adds no brackets: "power + weight" put into "%s / %s" with "sftp" gives "power +
    // weight / sftp", where only weight is divided.
    constexpr std::string_view patterns[] = { "%s + %s", "%s / %s", "%s > %s", "(%s, %s)", "max(%s * %s)",
        "sum(%s, %s)", "if(%s > 0, %s)", "sqrt(max(%s) * %s)", "meanmax(%s / %s)", "(%s and %s)" };
    // The fixed seed gives the same sequence of numbers on each run, so a failure can be repeated.
    std::mt19937 random(65);
    const auto oneOf = [&](const auto& choices) { return choices[random() % std::size(choices)]; };
    int refused = 0;
    for (const bool isOfAthlete : { false, true }) {
        if (isOfAthlete)
            root.showAthlete(*ann);
        for (int round = 0; round < 600; ++round) {
            const std::string inner = formatString(oneOf(patterns), oneOf(operands), oneOf(operands));
            const std::string text
                = random() % 2 ? inner : formatString(oneOf(patterns), inner, oneOf(operands));
            // Other errors, such as those of syntax, say nothing about units and are passed over.
            if (!errorOf(text).starts_with("Mismatched units"))
                continue;
            ++refused;
            EXPECT_FALSE(isDrawn(text)) << text << ": " << errorOf(text);
        }
    }
    // Of 1200 expressions more than 100 must be refused, or the check above would have proved next
    // to nothing.
    EXPECT_GT(refused, 100);

    for (const auto& [path, bytes] : defaultChartFiles()) {
        const auto definition = chartFromBytes(bytes);
        const auto* const chart = dynamic_cast<const PKGraphConfig*>(definition.get());
        if (!chart)
            continue;
        // The loop above left the athlete showing, so each chart first brings up the kind of
        // document it is made for.
        dynamic_cast<const PKAthleteGraphConfig*>(chart) ? root.showAthlete(*ann) : root.showWorkout(ride);
        for (const PKDataSeriesConfig& series : chart->series)
            EXPECT_EQ(errorOf(series.expression), "") << path << ": " << series.title;
    }
}
