/*
 * Picks the settings that a detail page offers for the sports at hand. Both public functions
 * express their case as flags for metricsFor, which filters a single table, so labels and ranges
 * agree on both pages.
 */
#include "panels/details/PKAthleteMetric.h"

#include "core/channelTables.h"
#include "core/keys.h"

namespace {
std::vector<PKAthleteMetric> metricsFor(PKSportsDone sports, bool withHeight, bool withCadence)
{
    // The flag decides whether a row is offered, the two numbers are its lowest and highest value.
    // An athlete who rows but never rides gets "FTP" with hasLevels false.
    const std::pair<bool, PKAthleteMetric> all[] = {
        { true, { AthleteSetting::weight, "Weight", 10, 250 } },
        { withHeight, { AthleteSetting::height, "Height", 1, 2.5 } },
        // The levels of power come from the power curve, which only rides have.
        { sports.bike || sports.row, { AthleteSetting::sftp, "FTP", 10, 600, sports.bike } },
        { sports.run, { AthleteSetting::tpace, "Threshold Run Pace", 1, 300 } },
        { sports.swim, { AthleteSetting::tswimpace, "Threshold Swim Pace", 0.5, 10 } },
        { true, { AthleteSetting::mhr, "Max Heart Rate", 10, 254 } },
        { true, { AthleteSetting::thr, "Threshold Heart Rate", 10, 254 } },
        { withCadence, { AthleteSetting::tcadence, "Threshold Cadence", 0, 254 } },
    };
    std::vector<PKAthleteMetric> metrics;
    for (const auto& [isOffered, metric] : all) {
        if (isOffered)
            metrics.push_back(metric);
    }
    return metrics;
}
} // namespace

std::vector<PKAthleteMetric> athletePageMetrics(PKSportsDone sports)
{
    return metricsFor(sports, true, sports.bike);
}

std::vector<PKAthleteMetric> workoutPageMetrics(std::string_view sport)
{
    const std::string_view group = sportGroup(sport);
    // A sport outside these four groups leaves all flags false and still gets weight, both heart
    // rates and cadence.
    return metricsFor({ .bike = group == SportGroup::bike,
                          .run = group == SportGroup::run,
                          .swim = group == SportGroup::swim,
                          .row = group == SportGroup::row },
        false, true);
}
