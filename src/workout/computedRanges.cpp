#include "workout/computedRanges.h"

#include "core/channelTables.h"
#include "core/PKApp.h"
#include "metrics/PKMeanMaxSweep.h"

namespace {

constexpr double peakSeconds[] = { 5, 60, 300, 1200, 3600 };
constexpr std::string_view peakPrefix = "best_";

std::string_view peakChannel(std::string_view sport)
{
    const auto group = sportGroup(sport);
    return group == SportGroup::bike || group == SportGroup::row ? Channel::power
        : group == SportGroup::run                               ? Channel::speed
                                                                 : std::string_view();
}

} // namespace

PKWorkoutDocument::Ranges findComputedRanges(
    const PKDataFrameList& frames, std::string_view sport, PKThread* thread)
{
    PKWorkoutDocument::Ranges ranges;
    const auto channel = peakChannel(sport);
    const PKDataFrame* frame = frames.findFrameWithChannel(channel);
    const PKVector* time = frame ? frame->findVector(Channel::elapsedtime) : nullptr;
    if (!time)
        return ranges;
    std::vector<PKMeanMaxEntry> peaks(std::begin(peakSeconds), std::end(peakSeconds));
    if (!computeMeanMaxWindows(
            *time, *frame->findVector(channel), *time, GapMode::CountsAsZero, peaks, thread))
        return ranges;
    const PKUnits& duration = PKApp::current()->unitsByName(UnitsKey::hmslong);
    for (const PKMeanMaxEntry& peak : peaks) {
        if (isMissingValue(peak.bestMean) || peak.bestMean <= 0)
            continue;
        const auto& range = ranges.emplace_back(
            std::make_shared<PKWorkoutRangeItem>("Peak " + duration.format(peak.targetSpan),
                formatString("%s%s_%u", peakPrefix, channel, unsigned(peak.targetSpan)),
                PKWorkoutRangeItem::Kind::Device, peak.bestStart, peak.targetSpan));
        range->addTag(std::string(RangeTag::best) + std::string(channel));
    }
    return ranges;
}

bool isComputedRange(const PKWorkoutRangeItem& range)
{
    return range.name().starts_with(peakPrefix);
}
