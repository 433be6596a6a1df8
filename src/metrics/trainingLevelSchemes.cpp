/*
 * Holds the tables of the training level schemes and creates the calculator for the scheme that a
 * key names. A scheme joins its rows with a channel and the athlete setting they are shares of.
 * The lookup passes it to the function stored beside it, which constructs the calculator;
 * buildLevels later reads the setting for a date and divides it.
 */
#include "core/units/PKUnits.h"
#include "expression/PKAthleteDocumentBase.h"
#include "metrics/PKVantrelOptimizedPowerLevels.h"

namespace {
using Scheme = PKTrainingLevelScheme;
// Marks a bound for which there is no number.
constexpr double open = missingValue;

// Three rows have no fixed share, and the schemes that use this table name no threshold setting:
// their levels come from a calculator class of their own.
constexpr Scheme::Row vantrelOptimizedPower[] = {
    { "7", "Pmax", open },
    { "7a", "Pmax/FRC", open },
    { "6", "FRC", open },
    { "5", "FRC/FTP", 1.05 },
    { "4", "FTP", 0.95 },
    { "4a", "Sweetspot", 0.88 },
    { "3", "Tempo", 0.76 },
    { "2", "Endurance", 0.56 },
    { "1", "Recovery", 0 },
};
// Rows run from the hardest level to the easiest, so the shares fall, down to 0. With a threshold
// of 250 watts, 0.91 stands for 227.5.
constexpr Scheme::Row vantrelClassicPower[] = {
    { "6", "Anaerobic Capacity", 1.21 },
    { "5", "VO2max", 1.06 },
    { "4", "Threshold", 0.91 },
    { "3", "Tempo", 0.76 },
    { "2", "Endurance", 0.56 },
    { "1", "Active Recovery", 0 },
};
constexpr Scheme::Row vantrelHeartRate[] = {
    { "VM", "VO2max", 1.06 },
    { "TH", "Threshold", 0.95 },
    { "TE", "Tempo", 0.84 },
    { "E", "Endurance", 0.69 },
    { "AR", "Active Recovery", 0 },
};
constexpr Scheme::Row kesbyHeartRate[] = {
    { "5c", "Anaerobic Capacity", 1.06 },
    { "5b", "Aerobic Capacity", 1.03 },
    { "5a", "Super-Threshold", 1 },
    { "4", "Sub-Threshold", 0.94 },
    { "3", "Tempo", 0.89 },
    { "2", "Aerobic", 0.82 },
    { "1", "Recovery", 0 },
};
constexpr Scheme::Row usaCyclingHeartRate[] = {
    { "5", "5", 0.91 },
    { "4", "4", 0.84 },
    { "3", "3", 0.73 },
    { "2", "2", 0.66 },
    { "1", "1", 0 },
};
constexpr Scheme::Row bcfHeartRate[] = {
    { "6", "Level 6", 0.94 },
    { "5", "Level 5", 0.89 },
    { "4", "Level 4", 0.82 },
    { "3", "Level 3", 0.75 },
    { "2", "Level 2", 0.65 },
    { "1", "Level 1", 0 },
};
// Pace is time per distance, so slower levels have larger shares: these tables ascend and end with
// an open row instead of 0. For the same reason paceScheme passes 0 where the other two helpers
// pass open.
constexpr Scheme::Row kesbyPace[] = {
    { "5c", "Zone 5c", 0.9 },
    { "5b", "Zone 5b", 0.97 },
    { "5a", "Zone 5a", 1 },
    { "4", "Zone 4", 1.06 },
    { "3", "Zone 3", 1.14 },
    { "2", "Zone 2", 1.29 },
    { "1", "Zone 1", open },
};
constexpr Scheme::Row pziPace[] = {
    { "10", "Speed", 0.86 },
    { "9", "Gray IV", 0.89 },
    { "8", "VO2max", 0.91 },
    { "7", "Gray III", 0.97 },
    { "6", "Thresh", 1 },
    { "5", "Gray II", 1.05 },
    { "4", "H Aero", 1.11 },
    { "3", "M Aero", 1.22 },
    { "2", "L Aero", 1.35 },
    { "1", "Gray", open },
};

constexpr Scheme powerScheme(
    std::string_view displayName, std::string_view threshold, std::span<const Scheme::Row> rows)
{
    return { displayName, "Power", Channel::power, threshold, open, rows };
}
constexpr Scheme heartRateScheme(
    std::string_view displayName, std::string_view threshold, std::span<const Scheme::Row> rows)
{
    return { displayName, "Heart Rate", Channel::heartrate, threshold, open, rows };
}
constexpr Scheme paceScheme(std::string_view displayName, std::span<const Scheme::Row> rows)
{
    return { displayName, "Pace", Channel::pace, AthleteSetting::tpace, 0, rows };
}

// The levels of most schemes are fixed shares of a setting.
class ThresholdLevels : public PKTrainingLevelCalculatorBase {
public:
    using PKTrainingLevelCalculatorBase::PKTrainingLevelCalculatorBase;

    // Takes the setting as of the given date, so levels for an earlier day follow the threshold
    // that applied then. It is converted to display units before the division, so the shares apply
    // to the number in those units.
    void buildLevels(PKAthleteDocumentBase& athlete, const PKDate& date, PKThread*) override
    {
        _units = &units(&athlete);
        divideThreshold(_units->toDisplay(athlete.datedValue(_scheme.threshold, date)));
    }
};

// Gives the constructors of different classes one function type, which a constant table can store.
template <class Levels> std::unique_ptr<PKTrainingLevelCalculatorBase> make(const Scheme& scheme)
{
    return std::make_unique<Levels>(scheme);
}

struct KeyedScheme {
    std::string_view key;
    Scheme scheme;
    // Entries without a third value get the plain threshold calculator. The leading colons are
    // needed because the member of the same name hides the template.
    std::unique_ptr<PKTrainingLevelCalculatorBase> (*make)(const Scheme&) = ::make<ThresholdLevels>;
};
// Shared by two keys, so that both names lead to the same levels.
constexpr Scheme individualized
    = powerScheme("Vantrel Individualized Power Levels", {}, vantrelOptimizedPower);
// Constant and static, like the rows that its spans point to, so a scheme handed to a calculator
// outlives it.
constexpr KeyedScheme schemes[] = {
    { "ilevels", individualized, make<PKVantrelOptimizedPowerLevels> },
    { "vantreloptimized", individualized, make<PKVantrelOptimizedPowerLevels> },
    { "vantrelclassic",
        powerScheme("Vantrel Classic Power Levels", AthleteSetting::sftp, vantrelClassicPower) },
    // These two have no levels, but settings may name them.
    { "ctspower", powerScheme("CTS Power Levels", AthleteSetting::sftp, {}) },
    { "rstpower", powerScheme("RST Sport Power Levels", AthleteSetting::sftp, {}) },
    { "vantrelhr", heartRateScheme("Vantrel Heart Rate Levels", AthleteSetting::thr, vantrelHeartRate) },
    { "kesbyhr", heartRateScheme("Kesby Heart Rate Levels", AthleteSetting::thr, kesbyHeartRate) },
    { "usachr", heartRateScheme("USA Cycling Heart Rate Levels", AthleteSetting::mhr, usaCyclingHeartRate) },
    { "bcfhr", heartRateScheme("BCF Heart Rate Levels", AthleteSetting::mhr, bcfHeartRate) },
    { "kesbypace", paceScheme("Kesby Pace Levels", kesbyPace) },
    { "pzipace", paceScheme("PZI Pace Levels", pziPace) },
};
} // namespace

// The key must match exactly, including its case. An unknown one gives null, which the caller has
// to expect.
std::unique_ptr<PKTrainingLevelCalculatorBase> createTrainingLevelCalculator(std::string_view key)
{
    for (const KeyedScheme& entry : schemes)
        if (entry.key == key)
            return entry.make(entry.scheme);
    return nullptr;
}
