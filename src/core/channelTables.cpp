/*
 * Answers questions about channels, metrics, settings and tags from constant tables: display
 * names, ranks, measurable ranges and old unit ids. Input that fits no row gets a plain answer
 * rather than an error, such as the name itself, the unchanged value or lastRank. Display names
 * and ranks also match by the beginning of a name, so row order matters there, while value ranges
 * need the whole name. The functions keep no state between calls.
 */
#include "core/channelTables.h"

#include "core/keys.h"
#include "core/text/isAmong.h"
#include "core/text/numbers.h"
#include "core/text/text.h"

#include <algorithm>
#include <array>
#include <cstdint>

namespace {

struct Name {
    std::string_view key;
    std::string_view displayName;
};

// Names are not unique: "Pace" stands for four keys and "Distance" for two, so a display name
// cannot be turned back into a key. Where one key begins another, the earlier row wins for a
// longer name that has no row of its own.
constexpr Name displayNames[] = {
    { Channel::power, "Power" },
    { Channel::heartrate, "Heart Rate" },
    { Channel::cadence, "Cadence" },
    { Channel::speed, "Speed" },
    { Channel::torque, "Torque" },
    { Channel::torqueHub, "Hub Torque" },
    { Channel::elevation, "Elevation" },
    { Channel::smoothedElevation, "Smoothed Elevation" },
    { Channel::elevation3, "Corrected Elevation" },
    { Channel::temperature, "Temperature" },
    { Channel::elapsedtime, "Elapsed Time" },
    { Channel::elapseddistance, "Distance" },
    { Channel::latitude, "Latitude" },
    { Channel::longitude, "Longitude" },
    { Channel::balance, "Power Balance" },
    { Channel::effectivenessleft, "Left Effectiveness" },
    { Channel::effectivenessright, "Right Effectiveness" },
    { Channel::smoothnessleft, "Left Smoothness" },
    { Channel::smoothnessright, "Right Smoothness" },
    { Channel::smoothness, "Smoothness" },
    { Channel::verticaloscillation, "Vertical Oscillation" },
    { Channel::stancetime, "Stance Time" },
    { Channel::stancetimepercent, "Stance Time %" },
    { Channel::runsmoothness, "Run Smoothness" },
    { Channel::torqueleft, "Left Torque" },
    { Channel::torqueright, "Right Torque" },
    { Channel::forceleft, "Left Force" },
    { Channel::forceright, "Right Force" },
    { Channel::crankposition, "Crank Position" },
    { Channel::leftpco, "Left Platform Center Offset" },
    { Channel::leftppstart, "Left Power Phase Start" },
    { Channel::leftppend, "Left Power Phase End" },
    { Channel::leftpppstart, "Left Power Phase Peak Start" },
    { Channel::leftpppend, "Left Power Phase Peak End" },
    { Channel::rightpco, "Right Platform Center Offset" },
    { Channel::rightppstart, "Right Power Phase Start" },
    { Channel::rightppend, "Right Power Phase End" },
    { Channel::rightpppstart, "Right Power Phase Peak Start" },
    { Channel::rightpppend, "Right Power Phase Peak End" },
    { Channel::frontgear, "Front Gear" },
    { Channel::reargear, "Rear Gear" },
    { Channel::riderposition, "Rider Position" },
    { Channel::hrv, "HRV" },
    { Channel::sathb, "Saturated Hemoglobin %" },
    { Channel::totalhb, "Total Hemoglobin" },
    { Channel::cpv, "Circumferential Pedal Velocity" },
    { Channel::aepf, "Average Effective Pedal Force" },
    { Channel::mepfleft, "Left Maximum Effective Pedal Force" },
    { Channel::gprleft, "Left Gross Power Released" },
    { Channel::gpaleft, "Left Gross Power Absorved" },
    { Channel::mepfright, "Right Maximum Effective Pedal Force" },
    { Channel::gprright, "Right Gross Power Released" },
    { Channel::gparight, "Right Gross Power Absorved" },
    { Channel::kiright, "Kurtotic Index Right" },
    { Channel::kileft, "Kurtotic Index Left" },
    { Channel::ecpower, "Elevation Corrected Power" },
    { Channel::rgrade, "Rolling Grade" },
    { Channel::rngp, "Rolling NGP" },
    { Channel::deltatime, "Time Step" },
    { Channel::deltadistance, "Distance Step" },
    { Channel::strokecount, "Stroke Count" },
    { Channel::stroketype, "Stroke Type" },
    { Metric::elapsedduration, "Duration" },
    { Metric::movingduration, "Moving Duration" },
    { Metric::pedalingduration, "Pedaling Duration" },
    { Metric::tssduration, "TSS Duration" },
    { Metric::duration, "Recording Duration" },
    { Metric::distance, "Distance" },
    { Metric::work, "Work" },
    { Metric::np, "NP" },
    { Metric::tss, "TSS" },
    { Metric::if_, "IF" },
    { Metric::vi, "VI" },
    { Metric::ef, "EF" },
    { Metric::pwhr, "Pw:HR" },
    { Metric::ngp, "NGP" },
    { Metric::pahr, "Pace Pulse" },
    { Metric::grade, "Gradient" },
    { Metric::elevationchange, "Elevation Change" },
    { Metric::climbing, "Climbing" },
    { Metric::descending, "Descending" },
    { Metric::vam, "VAM" },
    { Metric::plannedduration, "Planned Duration" },
    { Metric::planneddistance, "Planned Distance" },
    { Metric::plannedwork, "Planned Work" },
    { Metric::plannedtss, "Planned TSS" },
    { AthleteSetting::weight, "Weight" },
    { AthleteSetting::height, "Height" },
    { AthleteSetting::age, "Age" },
    { AthleteSetting::sftp, "FTP" },
    { AthleteSetting::thr, "THR" },
    { AthleteSetting::mhr, "MHR" },
    { AthleteSetting::tpace, "Threshold Run Pace" },
    { AthleteSetting::tswimpace, "Threshold Swim Pace" },
    { AthleteSetting::tcadence, "Threshold Cadence" },
    { AthleteSeries::tl, "Training Load" },
    { AthleteSeries::ramp, "Ramp Rate" },
    { AthleteSeries::pdftp, "Modeled FTP" },
    { AthleteSeries::phenotype, "Phenotype" },
    { AthleteSeries::frc, "FRC" },
    { AthleteSeries::fibertype, "Fiber Type" },
    { AthleteSeries::vo2max, "VO2max" },
    { AthleteSeries::pmax, "Pmax" },
    { Attribute::date, "Date" },
    { Attribute::cranklength, "Crank Length" },
    { AthleteSetting::atlconstant, "ATL Constant" },
    { AthleteSetting::ctlconstant, "CTL Constant" },
    { AthleteSetting::rampconstant, "Ramp Constant" },
    { "60/speed", "Pace" },
    { Channel::pace, "Pace" },
    { Channel::swimpace, "Pace" },
    { Channel::rowpace, "Pace" },
    { AthleteSetting::gender, "Gender" },
    { AthleteSetting::begindate, "Begin Date" },
    { AthleteSetting::enddate, "End Date" },
    { Metric::begintime, "Begin Time" },
    { Metric::endtime, "End Time" },
    { Metric::begindistance, "Begin Distance" },
    { Metric::enddistance, "End Distance" },
    { Channel::kleg, "Kleg" },
    { Channel::fmax, "Maximum F" },
    { Attribute::qmworkoutid, "Workout ID" },
};

// Both ends belong to the range. The minimum must not be above the maximum, because std::clamp is
// undefined for such a pair.
struct ValidRange {
    std::string_view channel;
    double minimum;
    double maximum;
};

// What sensors can measure; anything beyond is a fault of the recording.
constexpr ValidRange validRanges[] = {
    { Channel::power, 0, 4094 },
    { Channel::heartrate, 0, 254 },
    { Channel::cadence, 0, 254 },
    { Channel::speed, 0, 144 },
    { Channel::torque, 0, 462 },
    { Channel::torqueHub, 0, 462 },
    { Channel::elevation, -15000, 52428 },
    { Channel::temperature, -50, 100 },
    { Channel::latitude, -90, 90 },
    { Channel::longitude, -180, 180 },
    { Channel::balance, 0, 1 },
    { Channel::effectivenessleft, 0, 1 },
    { Channel::effectivenessright, 0, 1 },
    { Channel::smoothnessleft, 0, 1 },
    { Channel::smoothnessright, 0, 1 },
    { Channel::smoothness, 0, 1 },
    { Channel::torqueleft, -2048, 2047 },
    { Channel::torqueright, -2048, 2047 },
    { Channel::forceleft, -2048, 2047 },
    { Channel::forceright, -2048, 2047 },
    { Channel::crankposition, 0, 359.9 },
    { Channel::leftpco, -128, 128 },
    { Channel::leftppstart, 0, 359.9 },
    { Channel::leftppend, 0, 359.9 },
    { Channel::leftpppstart, 0, 359.9 },
    { Channel::leftpppend, 0, 359.9 },
    { Channel::rightpco, -128, 128 },
    { Channel::rightppstart, 0, 359.9 },
    { Channel::rightppend, 0, 359.9 },
    { Channel::rightpppstart, 0, 359.9 },
    { Channel::rightpppend, 0, 359.9 },
    { Channel::frontgear, 1, 100 },
    { Channel::reargear, 1, 100 },
    { Channel::riderposition, 0, 1 },
    { Channel::sathb, 0, 1 },
    { Channel::totalhb, 0, 100 },
};

struct Rank {
    std::string_view prefix;
    int rank;
};

// Speed and the three paces share rank 4, so callers cannot tell them apart by it. The flags in
// rankedInitials are taken from these rows, so a new row needs no second entry, but its prefix
// must not be empty.
constexpr Rank channelRanks[] = {
    { Channel::elapsedtime, 0 },
    { Channel::power, 1 },
    { Channel::heartrate, 2 },
    { Channel::cadence, 3 },
    { Channel::speed, 4 },
    { Channel::pace, 4 },
    { Channel::swimpace, 4 },
    { Channel::rowpace, 4 },
    { Channel::elevation, 5 },
    { Channel::temperature, 6 },
    { Channel::torque, 7 },
    { Channel::latitude, 8 },
    { Channel::longitude, 9 },
    { Channel::elapseddistance, 10 },
};

// User and device tags share rank 1, and no row has 0, which rangeTagKind gives to the transient
// tag itself.
constexpr Rank tagRanks[] = {
    { RangeTag::user, 1 },
    { RangeTag::device, 1 },
    { RangeTag::best, 3 },
    { RangeTag::intervals, 4 },
    { RangeTag::segments, 6 },
    { RangeTag::climbs, 7 },
};

// Must stay above every rank in both tables, now at most 10, so that an unlisted name compares
// greater than any listed one.
constexpr int lastRank = 99;

template <size_t size> int rankByPrefix(const Rank (&ranks)[size], std::string_view text)
{
    // The first fitting row decides, not the longest prefix, so a prefix that begins another one
    // must stand after it if their ranks differ.
    for (const auto& [prefix, rank] : ranks)
        if (text.starts_with(prefix))
            return rank;
    return lastRank;
}

// Charts once stored the units of a series as a place in this list.
constexpr std::string_view legacyUnits[] = { {}, UnitsKey::watts, UnitsKey::wattskg, UnitsKey::wattslb,
    UnitsKey::bpm, UnitsKey::percent, UnitsKey::percent, UnitsKey::rpm, UnitsKey::mph, UnitsKey::kph,
    UnitsKey::pacemi, UnitsKey::pacekm, UnitsKey::meterspersecond, UnitsKey::lbin, UnitsKey::nm,
    UnitsKey::celsius, UnitsKey::fahrenheit, UnitsKey::mi, UnitsKey::km, UnitsKey::ft, UnitsKey::meters,
    UnitsKey::percent, UnitsKey::hhmmss, UnitsKey::hhmmss, UnitsKey::hhmmss, UnitsKey::hhmmss,
    UnitsKey::hmslong, UnitsKey::hmsshort, UnitsKey::kj, UnitsKey::jkg, UnitsKey::n, UnitsKey::tss,
    UnitsKey::none, UnitsKey::tssperday, UnitsKey::kg, UnitsKey::lb, UnitsKey::degrees, UnitsKey::none,
    UnitsKey::none, UnitsKey::metersperhour, UnitsKey::date, UnitsKey::week, UnitsKey::month, UnitsKey::year,
    UnitsKey::years, UnitsKey::balance, UnitsKey::percent, UnitsKey::percent, UnitsKey::percent,
    UnitsKey::percent, UnitsKey::percent, UnitsKey::none, UnitsKey::in, UnitsKey::cm, UnitsKey::milliseconds,
    UnitsKey::percent, UnitsKey::seconds, UnitsKey::km, UnitsKey::mi, UnitsKey::mm, UnitsKey::tssperday,
    UnitsKey::degrees, UnitsKey::phenotype, UnitsKey::wattsError, UnitsKey::wattskgError, UnitsKey::kjError,
    UnitsKey::jkgError, UnitsKey::kj, UnitsKey::degrees, UnitsKey::watts4 };

} // namespace

std::string channelDisplayName(std::string_view channel)
{
    // A foreign name is shown without its mark and skips the table, even if the rest equals a
    // known key. The size test keeps front() off an empty view and sends a lone mark to the table
    // instead of showing an empty name.
    if (channel.size() > 1 && channel.front() == foreignChannelPrefix)
        return std::string(channel.substr(1));
    // Exact rows must be tried across the whole table before prefixes, or a short key in an
    // earlier row could claim a longer key that has its own name.
    auto row = std::ranges::find(displayNames, channel, &Name::key);
    // Covers names that only begin with a key: "60/speed2" can match the row "60/speed" and read
    // "Pace".
    if (row == std::end(displayNames))
        row = std::ranges::find_if(displayNames, [&](const Name& n) { return channel.starts_with(n.key); });
    return std::string(row == std::end(displayNames) ? channel : row->displayName);
}

// The first letters of ranked channels. They settle most look-ups in a frame: for "x", "y" and "unitsy".
constexpr auto rankedInitials = [] {
    std::array<bool, 256> initials {};
    // The cast to uint8_t matters here and in channelKind: where char is signed, a byte above 127
    // would become a negative index.
    for (const auto& [prefix, rank] : channelRanks)
        initials[uint8_t(prefix.front())] = true;
    return initials;
}();

// A cleared flag proves that no prefix fits, so the table is skipped; a set one only says that the
// scan is worthwhile.
int channelKind(std::string_view channel)
{
    const bool mayRank = !channel.empty() && rankedInitials[uint8_t(channel.front())];
    return mayRank ? rankByPrefix(channelRanks, channel) : lastRank;
}

// Shortens the caller's view in place and returns the word as the list spells it, not as the name
// does. "bikepower" is left as "power".
std::string_view cutSportPrefix(std::string_view& name)
{
    // The name must be longer than the word, so a bare sport word stays whole and a cut never
    // leaves an empty name.
    for (const auto sport : SportGroup::all)
        if (name.size() > sport.size() && equalsIgnoreCase(name.substr(0, sport.size()), sport)) {
            name.remove_prefix(sport.size());
            return sport;
        }
    return {};
}

bool isWorkoutChannelName(std::string_view name)
{
    // The name was passed by value, so cutting it here does not touch the caller's view.
    cutSportPrefix(name);
    return isAmong(name, Channel::recorded) || isAmong(name, Channel::derived)
        || isAmong(name, Channel::hidden);
}

bool isPlottedChannel(std::string_view channel)
{
    // Time, distance and position are axes or tracks, and "_" begins what the workout keeps for itself.
    for (const auto prefix : { Channel::elapsedtime, Channel::elapseddistance, Channel::longitude,
             Channel::latitude, std::string_view("_") })
        if (channel.starts_with(prefix))
            return false;
    // The exclusions come first, so a name beginning with one of them is refused even if the
    // workout's lists contain it. A foreign name needs no entry in those lists.
    return channel.starts_with(foreignChannelPrefix) || isWorkoutChannelName(channel);
}

// Values outside the range move to its nearest end: a power of 5000 becomes 4094 and one of -20
// becomes 0.
double clampChannelValue(std::string_view channel, double value)
{
    // The whole name has to match here, so a channel that merely begins with a listed name is not
    // held to that range.
    const auto* range = std::ranges::find(validRanges, channel, &ValidRange::channel);
    // This must precede the clamp, since range may point past the last row.
    if (isMissingValue(value) || range == std::end(validRanges))
        return value;
    return std::clamp(value, range->minimum, range->maximum);
}

// Only the transient tag must match as a whole; the others may carry more text behind their
// prefix. An unknown tag gets 99.
int rangeTagKind(std::string_view tag)
{
    return tag == RangeTag::transient ? 0 : rankByPrefix(tagRanks, tag);
}

std::string_view sportGroup(std::string_view sport)
{
    if (sport == Sport::roadBike || sport == Sport::mountainBike)
        return SportGroup::bike;
    if (sport == Sport::run || sport == Sport::walk)
        return SportGroup::run;
    // For these three the sport is compared with the group's own key, so this relies on both being
    // written alike.
    for (const auto group : { SportGroup::swim, SportGroup::xCSki, SportGroup::row })
        if (sport == group)
            return group;
    return SportGroup::other;
}

// Id 1 gives watts and id 4 bpm, while 0, negative ids and ids past the end give an empty view.
// The ids are positions, so a unit inserted into the list would change the meaning of all ids
// after it.
std::string_view unitsKeyForLegacyId(int id)
{
    return id >= 0 && id < int(std::size(legacyUnits)) ? legacyUnits[id] : std::string_view();
}
