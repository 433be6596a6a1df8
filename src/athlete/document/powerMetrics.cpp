/*
 * Works out power metrics from the best efforts of the last 90 days on road and mountain bikes.
 * One curve of best powers serves twice: a model fitted to it gives one group of metrics, and its
 * values at fixed spans give another. A second curve adds the normalized power of an hour. Both
 * curves must be there before anything is written, so metrics stays as it was when either is
 * missing.
 */
#include "athlete/document/PKAthleteDocument.h"
#include "athlete/expressions/PKAthleteExpressionParser.h"
#include "core/objects/PKThread.h"
#include "metrics/builtins/powerDurationArguments.h"

#include <algorithm>

namespace {

constexpr double daysOfBestEfforts = 90;

// Takes only a span that x holds exactly, without interpolation: with 1, 5 and 60 in x, asking for
// 300 gives missingValue. The curve must have both columns.
double valueAt(const PKDataFrame& curve, double seconds)
{
    const auto spans = curve.findVector("x")->values();
    const auto place = std::ranges::find(spans, seconds);
    return place == spans.end() ? missingValue
                                : curve.findVector("y")->valueAt(uint32_t(place - spans.begin()));
}

struct ModelMetric {
    std::string_view name;
    double (*read)(const PKPowerDuration&);
};
constexpr ModelMetric modelMetrics[] = {
    { AthleteMetric::pmax, [](const PKPowerDuration& model) { return model.pmax; } },
    { AthleteMetric::frc, [](const PKPowerDuration& model) { return model.frc / 1000; } }, // kJ
    { AthleteMetric::ftp, [](const PKPowerDuration& model) { return model.ftp; } },
    { AthleteMetric::tau1, [](const PKPowerDuration& model) { return model.tau1; } },
    { AthleteMetric::tau2, [](const PKPowerDuration& model) { return model.tau2; } },
    { AthleteMetric::dmax, [](const PKPowerDuration& model) { return model.dmax; } },
    { AthleteMetric::s, [](const PKPowerDuration& model) { return model.s; } },
    { AthleteMetric::tte, [](const PKPowerDuration& model) { return model.tte; } },
    { AthleteMetric::phenotype, [](const PKPowerDuration& model) { return double(model.phenotype()); } },
    // The part of the threshold power that is left after two hours.
    { AthleteMetric::stamina,
        [](const PKPowerDuration& model) {
            // With 240 W at 7200 seconds and an ftp of 300 W this gives 0.8.
            return std::clamp(model.aerobicPower(7200) / model.ftp, 0.0, 1.0);
        } },
};

constexpr std::pair<std::string_view, double> bestPowers[] = {
    { AthleteMetric::meanmax5, 5 },
    { AthleteMetric::meanmax60, 60 },
    { AthleteMetric::meanmax300, 300 },
    { AthleteMetric::meanmax1200, 1200 },
    { AthleteMetric::meanmax3600, 3600 },
};

} // namespace

void PKAthleteDocument::computePowerMetrics(PKThread* thread, Metrics& metrics)
{
    // Today is one of the 90 days: if it were day 1000, the range would start at 911.
    const auto range = makeRange(PKDate::today().dayNumber() + 1 - daysOfBestEfforts, daysOfBestEfforts);
    const auto curve = [&](std::string_view expression) {
        return evaluateExpression(thread, range.get(),
            { std::string(Sport::roadBike), std::string(Sport::mountainBike) }, expression);
    };
    const auto power = curve("meanmax(bikepower)");
    const auto normalizedPower = power ? curve("meanmax(_rapower4)^0.25") : nullptr;
    if (!power || !normalizedPower)
        return;

    const PKFittedPowerDuration model = modelOf(*power);
    // Without a fitted model each name still gets missingValue, so that no older number stays
    // behind.
    for (const auto& [name, read] : modelMetrics)
        metrics[std::string(name)] = model ? read(*model) : missingValue;
    for (const auto& [name, seconds] : bestPowers)
        metrics[std::string(name)] = valueAt(*power, seconds);
    metrics[std::string(AthleteMetric::meanmax3600NP)] = valueAt(*normalizedPower, 3600);
}
