/*
 * Builds the table of units and answers look-ups by key and by label. The constructor makes one
 * object for each row of unitsTable, then uses those objects to fill the default units of each
 * variable, so the two tables must agree. A label that matches no unit becomes a key with the
 * custom prefix, and unitsForKey turns such a key into a new unit on first use, kept for later
 * calls. The mutex guards the map, which grows under const look-ups; the defaults are set in the
 * constructor alone and are read without it.
 */
#include "core/units/PKAllUnits.h"

#include "core/app/PKApp.h"
#include "core/keys.h"
#include "core/text/text.h"
#include "core/units/numericUnits.h"
#include "core/units/timeUnits.h"
#include "core/units/unitsLabels.h"

#include <charconv>

namespace {

using Maker = std::unique_ptr<PKUnits> (*)(std::string_view, int, std::string_view, double);

// Gives the units classes one common function signature, so that a table row can name its class by
// a plain function pointer. A class used there needs a constructor that takes these four
// arguments.
template <class Units>
std::unique_ptr<PKUnits> make(std::string_view name, int precision, std::string_view label, double factor)
{
    return std::make_unique<Units>(name, precision, label, factor);
}

// A negative precision is a number of decimals, so -1 shows one and 0 none. PKUnits multiplies a
// stored value by the factor to show it: a speed of 36, which the km/h row leaves as it is,
// becomes 36 / 3.6 = 10 in m/s.
struct UnitsRow {
    Maker make;
    std::string_view name;
    int precision;
    std::string_view label;
    double factor;
};

// Rows of one quantity convert from the same stored value: a weight of 70 shows as 70.0 in kg and,
// by 70 * 2.204623, as 154.3 in lb. Names must differ, since the constructor keeps the first row
// of a name and drops later ones.
constexpr UnitsRow unitsTable[] = {
    { make<PKUnits>, UnitsKey::watts, 0, "W", 1 },
    { make<PKUnits>, UnitsKey::wattskg, -1, "W/kg", 1 },
    { make<PKUnits>, UnitsKey::wattslb, -1, "W/lb", 1 / 2.204623 },
    { make<PKErrorUnits>, UnitsKey::wattsError, 0, "±W", 1 },
    { make<PKErrorUnits>, UnitsKey::wattskgError, -2, "±W/kg", 1 },
    { make<PKUnits>, UnitsKey::watts4, 0, "W⁴", 1 },
    { make<PKUnits>, UnitsKey::bpm, 0, "bpm", 1 },
    { make<PKUnits>, UnitsKey::rpm, 0, "rpm", 1 },
    { make<PKUnits>, UnitsKey::strokesPerMinute, 0, "strokes/min", 1 },
    { make<PKUnits>, UnitsKey::stepsPerMinute, 0, "steps/min", 2 },
    { make<PKUnits>, UnitsKey::mph, -1, "mi/h", 0.621371 },
    { make<PKUnits>, UnitsKey::kph, -1, "km/h", 1 },
    { make<PKPaceUnits>, UnitsKey::pacemi, 0, "min/mi", 1.609344 },
    { make<PKPaceUnits>, UnitsKey::pacekm, 0, "min/km", 1 },
    { make<PKPaceUnits>, UnitsKey::pace100m, 0, "/100m", 1 },
    { make<PKPaceUnits>, UnitsKey::pace500m, 0, "/500m", 0.5 },
    { make<PKUnits>, UnitsKey::meterspersecond, -2, "m/s", 1 / 3.6 },
    { make<PKUnits>, UnitsKey::lbin, -1, "lb in", 8.850744 },
    { make<PKUnits>, UnitsKey::nm, -1, "Nm", 1 },
    { make<PKUnits>, UnitsKey::celsius, 0, "°C", 1 },
    { make<PKFahrenheitUnits>, UnitsKey::fahrenheit, 0, "°F", 1 },
    { make<PKUnits>, UnitsKey::ft, 0, "ft", 3.28084 },
    { make<PKUnits>, UnitsKey::meters, -1, "m", 1 },
    { make<PKEnglishDistanceUnits>, UnitsKey::mi, -1, "mi", 0.621371 },
    { make<PKMetricDistanceUnits>, UnitsKey::km, -1, "km", 1 },
    { make<PKUnits>, UnitsKey::in, -1, "in", 39.37008 },
    { make<PKUnits>, UnitsKey::cm, -1, "cm", 100 },
    { make<PKUnits>, UnitsKey::mm, -1, "mm", 1000 },
    { make<PKDurationUnits>, UnitsKey::hhmmss, automaticPrecision, "h:m:s", 1 },
    { make<PKDurationUnits>, UnitsKey::mmss, 0, "m:s", 1 },
    { make<PKDurationUnits>, UnitsKey::hhmm, 0, "h:m", 1 },
    { make<PKDurationUnits>, UnitsKey::hmslong, 0, "hmslong", 1 },
    { make<PKDurationUnits>, UnitsKey::hmsshort, 0, "hms", 1 },
    { make<PKUnits>, UnitsKey::milliseconds, 0, "ms", 1000 },
    { make<PKUnits>, UnitsKey::seconds, 0, "s", 1 },
    { make<PKUnits>, UnitsKey::n, 0, "N", 1 },
    { make<PKUnits>, UnitsKey::lbsforce, -1, "lbf", 0.224808942443 },
    { make<PKUnits>, UnitsKey::kj, 0, "kJ", 0.001 },
    { make<PKUnits>, UnitsKey::jkg, 0, "J/kg", 1 },
    { make<PKErrorUnits>, UnitsKey::kjError, -2, "±kJ", 0.001 },
    { make<PKErrorUnits>, UnitsKey::jkgError, -2, "±J/kg", 1 },
    { make<PKUnits>, UnitsKey::tss, 0, "TSS", 1 },
    { make<PKUnits>, UnitsKey::tssperday, 0, "TSS/day", 1 },
    { make<PKUnits>, UnitsKey::tssperdayperweek, 0, "TSS/day/week", 1 },
    { make<PKUnits>, UnitsKey::kg, -1, "kg", 1 },
    { make<PKUnits>, UnitsKey::lb, -1, "lb", 2.204623 },
    { make<PKUnits>, UnitsKey::degrees, -7, "°", 1 },
    { make<PKUnits>, UnitsKey::metersperhour, 0, "m/h", 1 },
    { make<PKDateUnits>, UnitsKey::date, 0, "date", 1 },
    { make<PKDateUnits>, UnitsKey::week, 0, "week", 1 },
    { make<PKDateUnits>, UnitsKey::month, 0, "month", 1 },
    { make<PKDateUnits>, UnitsKey::year, 0, "year", 1 },
    { make<PKDateUnits>, UnitsKey::days, 0, "days", 1 },
    { make<PKUnits>, UnitsKey::years, 0, "years", 1 },
    { make<PKBalanceUnits>, UnitsKey::balance, 0, "L/R", 1 },
    { make<PKPercentUnits>, UnitsKey::percent, -2, "%", 1 },
    { make<PKUnits>, UnitsKey::oxygen, -2, "L/min", 1 },
    { make<PKUnits>, UnitsKey::oxygenPerKilogram, -1, "mL/min/Kg", 1 },
    { make<PKPhenotypeUnits>, UnitsKey::phenotype, 0, "Type", 1 },
    { make<PKUnits>, UnitsKey::teeth, 0, "teeth", 1 },
    { make<PKUnits>, UnitsKey::gramsPerDecilitre, -2, "g/dL", 1 },
    { make<PKUnits>, UnitsKey::none, automaticPrecision, {}, 1 },
    { make<PKUnits>, {}, automaticPrecision, {}, 1 },
};

// Metric comes first here, but the constructor stores English at index 0 and metric at index 1.
struct DefaultUnits {
    std::string_view metric;
    std::string_view english;
    std::initializer_list<std::string_view> variables;
};

// Each unit named here needs a row in unitsTable, because the constructor uses what it finds
// without a check. Where both systems share a unit, as for watts, it is given twice.
constexpr DefaultUnits defaultUnits[] = {
    { UnitsKey::date, UnitsKey::date,
        { Attribute::date, AthleteSetting::begindate, AthleteSetting::enddate } },
    { UnitsKey::hhmmss, UnitsKey::hhmmss,
        { Metric::begintime, Metric::endtime, Metric::elapsedduration, Metric::movingduration,
            Metric::pedalingduration, Metric::tssduration, Metric::duration, Metric::plannedduration,
            Channel::elapsedtime, Channel::deltatime, AthleteSeries::tte } },
    { UnitsKey::km, UnitsKey::mi,
        { Metric::begindistance, Metric::enddistance, Metric::distance, Metric::planneddistance,
            Channel::elapseddistance, Channel::deltadistance } },
    { UnitsKey::kj, UnitsKey::kj, { Metric::work, Metric::plannedwork, AthleteSeries::frc } },
    { UnitsKey::watts, UnitsKey::watts,
        { Metric::np, AthleteSetting::sftp, AthleteSeries::pdftp, Channel::power, Channel::gprleft,
            Channel::gpaleft, Channel::gprright, Channel::gparight } },
    { UnitsKey::tss, UnitsKey::tss, { Metric::tss, Metric::plannedtss } },
    { UnitsKey::none, UnitsKey::none,
        { Metric::if_, Metric::vi, Metric::ef, AthleteSetting::gender, AthleteSetting::atlconstant,
            AthleteSetting::ctlconstant, AthleteSetting::rampconstant, Attribute::notes, Attribute::desc,
            Attribute::description, Attribute::filepath, Attribute::sport, Attribute::subsport,
            Attribute::code, Attribute::title, Attribute::channels, Attribute::devices, Attribute::tags,
            Attribute::createdbybuild, Attribute::qmworkoutid, Channel::riderposition, Channel::kiright,
            Channel::kileft, Channel::strokecount, Channel::stroketype, AthleteSeries::vo2max, Channel::kleg,
            Channel::fmax } },
    { UnitsKey::percent, UnitsKey::percent,
        { Metric::pwhr, Metric::pahr, Metric::grade, AthleteSeries::fibertype, Channel::sathb,
            Channel::effectivenessleft, Channel::effectivenessright, Channel::smoothnessleft,
            Channel::smoothnessright, Channel::smoothness, Channel::stancetimepercent, Channel::runsmoothness,
            Channel::rgrade, AthleteSeries::stamina } },
    { UnitsKey::pacekm, UnitsKey::pacemi,
        { Metric::ngp, AthleteSetting::tpace, Channel::pace, Channel::rngp } },
    { UnitsKey::meters, UnitsKey::ft,
        { Metric::elevationchange, Metric::climbing, Metric::descending, Channel::elevation,
            Channel::smoothedElevation, Channel::elevation3 } },
    { UnitsKey::metersperhour, UnitsKey::metersperhour, { Metric::vam } },
    { UnitsKey::kg, UnitsKey::lb, { AthleteSetting::weight } },
    { UnitsKey::cm, UnitsKey::in, { AthleteSetting::height, Channel::verticaloscillation } },
    { UnitsKey::bpm, UnitsKey::bpm, { AthleteSetting::thr, AthleteSetting::mhr, Channel::heartrate } },
    { UnitsKey::pace100m, UnitsKey::pace100m, { AthleteSetting::tswimpace, Channel::swimpace } },
    { UnitsKey::tssperday, UnitsKey::tssperday, { AthleteSeries::tl } },
    { UnitsKey::tssperdayperweek, UnitsKey::tssperdayperweek, { AthleteSeries::ramp } },
    { UnitsKey::phenotype, UnitsKey::phenotype, { AthleteSeries::phenotype } },
    { UnitsKey::years, UnitsKey::years, { AthleteSetting::age } },
    { UnitsKey::mm, UnitsKey::mm, { Attribute::cranklength, Channel::leftpco, Channel::rightpco } },
    { UnitsKey::rpm, UnitsKey::rpm, { AthleteSetting::tcadence, Channel::cadence } },
    { UnitsKey::kph, UnitsKey::mph, { Channel::speed } },
    { UnitsKey::nm, UnitsKey::nm,
        { Channel::torque, Channel::torqueHub, Channel::torqueleft, Channel::torqueright } },
    { UnitsKey::n, UnitsKey::n,
        { Channel::forceleft, Channel::forceright, Channel::aepf, Channel::mepfleft, Channel::mepfright } },
    { UnitsKey::degrees, UnitsKey::degrees,
        { Channel::crankposition, Channel::leftppstart, Channel::leftppend, Channel::leftpppstart,
            Channel::leftpppend, Channel::rightppstart, Channel::rightppend, Channel::rightpppstart,
            Channel::rightpppend, Channel::longitude, Channel::latitude } },
    { UnitsKey::teeth, UnitsKey::teeth, { Channel::frontgear, Channel::reargear } },
    { UnitsKey::milliseconds, UnitsKey::milliseconds, { Channel::hrv, Channel::stancetime } },
    { UnitsKey::gramsPerDecilitre, UnitsKey::gramsPerDecilitre, { Channel::totalhb } },
    { UnitsKey::celsius, UnitsKey::fahrenheit, { Channel::temperature } },
    { UnitsKey::balance, UnitsKey::balance, { Channel::balance } },
    { UnitsKey::pace500m, UnitsKey::pace500m, { Channel::rowpace } },
    { UnitsKey::meterspersecond, UnitsKey::meterspersecond, { Channel::cpv } },
    { UnitsKey::watts4, UnitsKey::watts4, { Channel::rollingPower4, Channel::ecpower } },
};

constexpr std::string_view customPrefix = "CUSTOM";

// "CUSTOM-2" asks for two decimals. "+2" and "02" are labels.
int precisionFromLabel(std::string_view label)
{
    int precision = 0;
    const auto [end, error] = std::from_chars(label.data(), label.data() + label.size(), precision);
    // Turning the number back into text must give the whole label again. That rules out "2x", of
    // which from_chars reads only the 2, and "-0", which comes back as "0". A number too large for
    // an int is an error and so a label too.
    const bool isNumber = error == std::errc() && std::to_string(precision) == label;
    return isNumber ? precision : automaticPrecision;
}

} // namespace

// One label for each row, in table order, empty ones included.
std::vector<std::string_view> builtInUnitsLabels()
{
    std::vector<std::string_view> labels;
    for (const auto& row : unitsTable)
        labels.push_back(row.label);
    return labels;
}

PKAllUnits::PKAllUnits()
{
    // The units must exist before the next loop, which looks them up.
    for (const auto& row : unitsTable)
        _units.emplace(row.name, row.make(row.name, row.precision, row.label, row.factor));
    for (const auto& row : defaultUnits)
        for (const auto variable : row.variables) {
            _defaults[0].setUnitsForVariable(variable, *_units.find(row.english)->second);
            _defaults[1].setUnitsForVariable(variable, *_units.find(row.metric)->second);
        }
}

// Only a new key with the custom prefix adds to the table. References stay valid while it grows,
// because each unit is held by its own pointer and none is removed.
const PKUnits& PKAllUnits::unitsForKey(std::string_view key) const
{
    // Held from the look-up to the emplace, so two threads asking for the same new key can't both
    // make it.
    const std::lock_guard lock(_mutex);
    if (const auto found = _units.find(key); found != _units.end())
        return *found->second;
    // Case counts here: "customW" gets the unitless unit. Such a key isn't stored, so a misspelt
    // one leaves no trace in the table.
    if (!key.starts_with(customPrefix))
        return unitlessUnits();

    // "CUSTOMW/kg at night" behaves like the unit whose label it begins with; the longest such label counts.
    const std::string_view label = key.substr(customPrefix.size());
    // Custom units are passed over, so the source doesn't depend on which of them were asked for
    // before. The first comparison is with 0, which keeps out units with empty labels. For "W/kg
    // at night" both "W" and "W/kg" fit, and the longer one wins, 4 bytes against 1, in whatever
    // order the map gives them.
    const PKUnits* source = nullptr;
    for (const auto& [name, units] : _units)
        if (!startsWithNoCase(name, customPrefix)
            && units->label().size() > (source ? source->label().size() : 0)
            && startsWithNoCase(label, units->label()))
            source = units.get();

    // Without a source the copy is of the UnitsKey::none row, with factor 1 and automatic
    // precision, so the number shows as it is stored.
    auto custom = (source ? *source : *_units.find(UnitsKey::none)->second).clone();
    custom->setName(key);
    custom->_label = label;
    // Only a label with no source can set the precision. "CUSTOM9", beyond 7, and a label that
    // isn't a number keep the automatic one.
    if (!source)
        if (const int precision = precisionFromLabel(label); precision >= -7 && precision <= 7)
            custom->_precision = precision;
    return *_units.emplace(key, std::move(custom)).first->second;
}

// Finds custom units made before as well as built-in ones, whatever the case: "w/KG" answers W/kg.
const PKUnits& PKAllUnits::unitsForLabel(std::string_view label) const
{
    std::string trimmed(label);
    trimText(trimmed);
    {
        // This lock must end before unitsForKey is called, for that takes the same mutex, and one
        // thread can't lock a std::mutex twice. Should another thread add the unit in between,
        // unitsForKey finds it by its key.
        const std::lock_guard lock(_mutex);
        // The nameless row is left out, so a blank label can't land on it. If two labels differ
        // only in case, the unit whose name sorts first is answered.
        for (const auto& [name, units] : _units)
            if (!name.empty() && compareNoCase(units->label(), trimmed) == 0)
                return *units;
    }
    return unitsForKey(std::string(customPrefix) + trimmed);
}

// Counts custom units too, so the number can rise after a look-up.
size_t PKAllUnits::count() const
{
    const std::lock_guard lock(_mutex);
    return _units.size();
}
