/*
 * Manages the ranges of a workout: the list, the range over the entire workout, and a transient
 * one that is kept beside the list. ranges() copies the list under the lock but shares the range
 * objects, so a change to one shows for everybody who holds it. The entire range follows the
 * recorded samples, or the typed totals where there are none. A range enters the list through
 * insertRange only with an id that is not empty and not yet taken.
 */
#include "core/app/PKApp.h"
#include "core/channelTables.h"
#include "core/text/text.h"
#include "workout/document/PKWorkoutDocument.h"
#include "workout/rangeMetrics.h"
#include "workout/rows.h"

#include <algorithm>
#include <set>

namespace {

auto findById(const PKWorkoutDocument::Ranges& ranges, std::string_view id)
{
    return std::ranges::find_if(ranges, [&](const auto& range) { return range->name() == id; });
}

// The length without the rows at the end that have neither a value nor a growing distance. They remain when
// somebody has cut off the drive home.
double lengthWithoutEmptyEnd(const PKDataFrameList& frames, double recordedLength)
{
    constexpr double shortestEnd = 30; // less may be a last pause
    double end = 0;
    for (const auto& frame : frames.frames()) {
        const PKVector* time = frame->findVector(Channel::elapsedtime);
        if (!time || !hasSensorSamples(*frame))
            continue;
        const auto recorded = recordedRows(*frame);
        const auto last = std::find(recorded.rbegin(), recorded.rend(), true);
        if (last == recorded.rend())
            continue;
        // Turns the reverse position into a row: of 10 rows, with the last recorded one third from
        // the back, 8 - 1 gives row 7.
        const auto row = uint32_t(recorded.rend() - last - 1);
        const PKVector* distance = frame->findVector(Channel::elapseddistance);
        // Rows after the one that first reaches the final distance add no way, so the ride ends
        // there, or later if other values were still recorded.
        const uint32_t arrival
            = distance ? distance->findFirstAtOrAbove(distance->lastValid().valueAt(0)) : noIndex;
        end = std::max(end, time->valueAt(arrival == noIndex ? row : std::max(row, arrival)));
    }
    // Of 3600 recorded, an end at 3580 leaves only 20 and the length stays 3600. An end at 3000
    // leaves 600 and becomes the length.
    return end > 0 && recordedLength - end > shortestEnd ? end : recordedLength;
}

// The graded pace of a typed run, as if without hills.
double typedPace(const PKWorkoutTotals& totals, std::string_view sport)
{
    // Both totals must be there and above zero, as one divides the other: a duration of 3000 and a
    // distance of 10 give 3000 / 60 / 10 = 5.
    const bool isComplete = !isMissingValue(totals.duration) && !isMissingValue(totals.distance);
    return sportGroup(sport) == SportGroup::run && isComplete && totals.duration > 0 && totals.distance > 0
        ? totals.duration / 60 / totals.distance
        : missingValue;
}

double intensityOf(const PKWorkoutTotals& totals)
{
    // computeLoad asks for metrics by name. It gets an answer for tssduration alone, so the
    // intensity comes from the typed stress and duration.
    const auto duration = [&](std::string_view metric) {
        return metric == Metric::tssduration ? totals.duration : missingValue;
    };
    return isMissingValue(totals.stress) ? missingValue
                                         : computeLoad(duration, {}, {}, totals.stress).intensity;
}

} // namespace

PKWorkoutDocument::Ranges PKWorkoutDocument::ranges() const
{
    PKSharedLock lock("PKWorkoutDocument::ranges", updateMutex());
    return _ranges;
}

std::string PKWorkoutDocument::newRangeId()
{
    std::string id;
    {
        PKUniqueLock lock("PKWorkoutDocument::newRangeId", updateMutex());
        // The counter moves on with every try, so two calls differ even if no range was added
        // between them. With 3 next and range3 taken, the result is range4, and 5 comes next.
        do
            id = formatString("range%u", _nextRangeNumber++);
        while (findById(_ranges, id) != _ranges.end());
    }
    setModified(true);
    return id;
}

std::string PKWorkoutDocument::uniqueRangeName() const
{
    constexpr int mostTries = 100;
    const auto ranges = this->ranges();
    std::string name = "New Range";
    // Each pass tests the name that the pass before has made, regardless of case: first "New
    // Range", then "New Range #2". The search ends at #100.
    for (int number = 2; number <= mostTries; ++number) {
        if (std::ranges::none_of(
                ranges, [&](const auto& range) { return compareNoCase(range->displayName(), name) == 0; }))
            break;
        name = formatString("New Range #%d", number);
    }
    return name;
}

bool PKWorkoutDocument::addRange(std::shared_ptr<PKWorkoutRangeItem> range)
{
    if (!insertRange(std::move(range)))
        return false;
    setModified(true);
    return true;
}

bool PKWorkoutDocument::insertRange(std::shared_ptr<PKWorkoutRangeItem> range)
{
    // The test and the insertion share one lock, so two threads cannot both add the same id.
    // Calling setModified is left to addRange, because addEntireWorkoutRange reports through
    // noteRecomputed instead.
    PKUniqueLock lock("PKWorkoutDocument::insertRange", updateMutex());
    if (range->name().empty() || findById(_ranges, range->name()) != _ranges.end())
        return false;
    _ranges.push_back(std::move(range));
    return true;
}

bool PKWorkoutDocument::removeRange(std::string_view id)
{
    {
        PKUniqueLock lock("PKWorkoutDocument::removeRange", updateMutex());
        const auto range = findById(_ranges, id);
        if (range == _ranges.end())
            return false;
        _ranges.erase(range);
    }
    setModified(true);
    return true;
}

void PKWorkoutDocument::addEntireWorkoutRange()
{
    const double length = lengthWithoutEmptyEnd(*frames(), recordedLength());
    const PKWorkoutTotals totals = completedTotals();
    auto range = entireRange();
    const bool isNew = !range;
    if (isNew)
        range = std::make_shared<PKWorkoutRangeItem>(
            entireWorkoutName, RangeId::all, PKWorkoutRangeItem::Kind::Device, missingValue, missingValue);
    // Start and length are missing together when nothing was recorded, just as in the range
    // constructed above.
    const double start = isMissingValue(length) ? missingValue : 0;
    bool isChanged = isNew || range->start() != start || range->length() != length;
    if (isChanged) {
        range->setStart(start);
        range->setLength(length);
        range->dropStamp();
    }
    // Without samples the workout is what its owner says it was.
    if (isMissingValue(length))
        for (const auto& [metric, value] :
            { std::pair(Metric::duration, totals.duration), std::pair(Metric::tssduration, totals.duration),
                std::pair(Metric::distance, totals.distance), std::pair(Metric::work, totals.work),
                std::pair(Metric::ngp, typedPace(totals, sportType())), std::pair(Metric::tss, totals.stress),
                std::pair(Metric::if_, intensityOf(totals)) })
            if (range->metricValue(metric) != value) {
                range->setMetricValue(metric, value);
                isChanged = true;
            }
    // Another thread may have added the entire range since the lookup. Then insertRange refuses
    // this one, and there is nothing to report.
    if (isNew)
        isChanged = insertRange(range);
    if (isChanged)
        noteRecomputed();
}

std::vector<std::string> PKWorkoutDocument::rangeTags() const
{
    // The set lists a tag that several ranges share once, and returns the tags sorted.
    std::set<std::string> tags;
    for (const auto& range : ranges())
        for (const std::string& tag : range->tags())
            tags.insert(tag);
    return { tags.begin(), tags.end() };
}

std::shared_ptr<PKRangeItemBase> PKWorkoutDocument::findRange(std::string_view id) const
{
    // The transient range is not in the list, so the search below would miss it.
    if (id == RangeId::transient)
        return transientRange();
    const auto ranges = this->ranges();
    const auto range = findById(ranges, id);
    return range == ranges.end() ? nullptr : *range;
}

std::shared_ptr<PKWorkoutRangeItem> PKWorkoutDocument::entireRange() const
{
    // The cast holds because insertRange accepts no other type into the list. A null result stays
    // null.
    return std::static_pointer_cast<PKWorkoutRangeItem>(findRange(RangeId::all));
}

std::shared_ptr<PKRangeItemBase> PKWorkoutDocument::transientRange() const
{
    PKSharedLock lock("PKWorkoutDocument::transientRange", updateMutex());
    return _transientRange;
}

void PKWorkoutDocument::setTransientRange(double start, double length)
{
    std::shared_ptr<PKWorkoutRangeItem> range;
    // A missing start or length clears the selection. Selecting does not mark the document as
    // modified.
    if (!isMissingValue(start) && !isMissingValue(length))
        range = std::make_shared<PKWorkoutRangeItem>(
            "Selection", RangeId::transient, PKWorkoutRangeItem::Kind::User, start, length);
    PKUniqueLock lock("PKWorkoutDocument::setTransientRange", updateMutex());
    _transientRange = std::move(range);
}

std::unique_ptr<PKRangeItemBase> PKWorkoutDocument::makeRange(double start, double length) const
{
    // Without a name or id this range could not enter the list. It belongs to the caller, and its
    // metrics are computed here at once.
    auto range = std::make_unique<PKWorkoutRangeItem>(
        std::string_view(), std::string_view(), PKWorkoutRangeItem::Kind::User, start, length);
    range->updateMetrics(*this);
    return range;
}
