/*
 * Finds ranges of a workout in its samples and turns them into device ranges. findComputedRanges
 * gathers the peaks first, from a sweep over the recording, and then the intervals, which come out
 * of the value of an expression, if sport and recordings allow them. The start of an identifier
 * tells later what kind of range it is. channelOfPeak takes the channel back out of it, so the
 * format written in findPeaks and the parsing there have to change together.
 */
#include "workout/computedRanges.h"

#include "core/app/PKApp.h"
#include "core/channelTables.h"
#include "core/text/text.h"
#include "metrics/PKMeanMaxSweep.h"
#include "workout/rows.h"

namespace {

constexpr double peakSeconds[] = { 5, 60, 300, 1200, 3600 };
constexpr std::string_view peakPrefix = "best_";
constexpr std::string_view intervalPrefix = "interval_";

// Rides and rowing are ranked by power, runs by speed; other sports get an empty name.
std::string_view peakChannel(std::string_view sport)
{
    const auto group = sportGroup(sport);
    return group == SportGroup::bike || group == SportGroup::row ? Channel::power
        : group == SportGroup::run                               ? Channel::speed
                                                                 : std::string_view();
}

void findPeaks(const PKDataFrameList& frames, std::string_view sport, double workoutLength, PKThread* thread,
    PKWorkoutDocument::Ranges& ranges)
{
    const auto channel = peakChannel(sport);
    const PKDataFrame* frame = frames.findFrameWithChannel(channel);
    const PKVector* time = frame ? frame->findVector(Channel::elapsedtime) : nullptr;
    if (!time)
        return;
    // An entry goes in with its length in seconds and comes back with the best mean of that length
    // and its start.
    std::vector<PKMeanMaxEntry> peaks(std::begin(peakSeconds), std::end(peakSeconds));
    if (!computeMeanMaxWindows(
            *time, *frame->findVector(channel), *time, GapMode::CountsAsZero, peaks, thread))
        return;
    const PKUnits& duration = PKApp::current()->unitsByName(UnitsKey::hmslong);
    for (const PKMeanMaxEntry& peak : peaks) {
        // No peak is longer than the workout: after its end, where samples may go on, nobody did anything.
        if (isMissingValue(peak.bestMean) || peak.bestMean <= 0 || peak.targetSpan > workoutLength)
            continue;
        // The length goes last in the identifier, cut to whole seconds, so the 300 s peak of a
        // channel c is best_c_300.
        const auto& range = ranges.emplace_back(
            std::make_shared<PKWorkoutRangeItem>("Peak " + duration.format(peak.targetSpan),
                formatString("%s%s_%u", peakPrefix, channel, unsigned(peak.targetSpan)),
                PKWorkoutRangeItem::Kind::Device, peak.bestStart, peak.targetSpan));
        range->addTag(std::string(RangeTag::best) + std::string(channel));
    }
}

void findIntervals(PKWorkoutDocument& workout, PKThread* thread, PKWorkoutDocument::Ranges& ranges)
{
    const auto value
        = workout.evaluateExpression(thread, workout.entireRange().get(), {}, "findintervals(power)");
    const PKVector* links = value ? value->findVector("link") : nullptr;
    if (!links)
        return;
    // Counts only the links that are kept: if the second of three has too few fields, the ranges
    // are interval_1 and interval_2.
    unsigned number = 0;
    for (const std::string& link : links->texts()) {
        // Path, name, start and length. The value has a point without a link where an interval begins.
        const auto fields = splitString(link, '\t');
        if (fields.size() < 4)
            continue;
        const auto& range = ranges.emplace_back(
            std::make_shared<PKWorkoutRangeItem>(fields[1], formatString("%s%u", intervalPrefix, ++number),
                PKWorkoutRangeItem::Kind::Device, parseDouble(fields[2]), parseDouble(fields[3])));
        range->addTag(RangeTag::intervals);
    }
}

} // namespace

PKWorkoutDocument::Ranges findComputedRanges(
    PKWorkoutDocument& workout, const PKDataFrameList& frames, PKThread* thread)
{
    PKWorkoutDocument::Ranges ranges;
    const std::string sport = workout.sportType();
    findPeaks(withSpeed(frames, sportGroup(sport)), sport, workout.entireRange()->length(), thread, ranges);
    if (mayHaveIntervals(frames, sport))
        findIntervals(workout, thread, ranges);
    return ranges;
}

std::string_view channelOfPeak(std::string_view rangeId)
{
    if (!rangeId.starts_with(peakPrefix))
        return {};
    rangeId.remove_prefix(peakPrefix.size());
    // The last underscore ends the channel, so a name with underscores stays whole: best_a_b_300
    // gives a_b. The result is a view into the caller's text and must not outlive it.
    return rangeId.substr(0, rangeId.rfind('_'));
}

bool mayHaveIntervals(const PKDataFrameList& frames, std::string_view sport)
{
    // Spares findComputedRanges the interval expression for other sports and for rides without
    // recorded power.
    return sportGroup(sport) == SportGroup::bike && findRecorded(frames, Channel::power);
}

bool isComputedRange(const PKWorkoutRangeItem& range)
{
    return range.name().starts_with(peakPrefix) || range.name().starts_with(intervalPrefix);
}
