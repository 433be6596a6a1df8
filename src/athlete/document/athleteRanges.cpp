/*
 * Keeps an athlete's date ranges and the sums of the workouts in them. Ranges are shared objects
 * in a list under the update mutex, and ranges() copies the list, so that callers can walk through
 * it without the lock. The current selection is a single transient range outside this list. Sums
 * go stale when workouts change or the day or the start of the week moves on, and refreshRanges
 * then works out the dates from their texts and adds up again.
 */
#include "athlete/document/athleteContents.h"
#include "athlete/library/PKHomeDocument.h"
#include "core/app/PKApp.h"
#include "core/keys.h"
#include "core/text/text.h"

#include <algorithm>
#include <set>

namespace {

// A range's name() is its id, and displayName() is what users see. The result points into the list
// passed in, which must outlive it.
auto findById(const PKAthleteDocument::Ranges& ranges, std::string_view id)
{
    return std::ranges::find_if(ranges, [&](const auto& range) { return range->name() == id; });
}

} // namespace

PKAthleteDocument::Ranges makeDefaultRanges()
{
    PKDateRange today;
    today.setDates(PKDate::today(), PKDate::today());
    PKAthleteDocument::Ranges ranges;
    const auto add
        = [&](std::string_view name, std::string_view id, std::string_view from, std::string_view to) {
              auto range = std::make_shared<PKAthleteRangeItem>(name, id, today, false);
              range->setFromText(from);
              range->setToText(to);
              range->setShown(true);
              ranges.push_back(std::move(range));
          };
    for (const unsigned days : { 7, 30, 90, 365 })
        add(formatString("Last %u Days", days), formatString("last%udays", days),
            formatString("today - %u", days - 1), "today");
    add("This Year", "thisyear", "startofyear(today)", "today");
    // Reaches past today if the last workout lies in the future.
    add("All Workouts", RangeId::all, "firstworkoutdate",
        "if(lastworkoutdate > today, lastworkoutdate, today)");
    return ranges;
}

PKAthleteDocument::Ranges PKAthleteDocument::ranges() const
{
    PKSharedLock lock("PKAthleteDocument::ranges", updateMutex());
    return _contents->ranges;
}

// Takes the next number whose id is free, so if range13 exists already, the result is range14. The
// counter never goes back, which keeps ids of deleted ranges from being given out again.
std::string PKAthleteDocument::newRangeId()
{
    std::string id;
    {
        PKUniqueLock lock("PKAthleteDocument::newRangeId", updateMutex());
        do
            id = formatString("range%u", _contents->nextRangeNumber++);
        while (findById(_contents->ranges, id) != _contents->ranges.end());
    }
    // The raised counter is part of the saved file.
    setModified(true);
    return id;
}

// Tries "New Range", then "New Range#2", "New Range#3" and so on, without regard to case. The name
// is not reserved, so a second call gives the same one until a range with it has been added.
std::string PKAthleteDocument::uniqueRangeName() const
{
    std::string name = "New Range";
    for (unsigned number = 2; findRangeByName(name); ++number)
        name = formatString("New Range#%u", number);
    return name;
}

bool PKAthleteDocument::addAthleteRange(std::shared_ptr<PKAthleteRangeItem> range)
{
    {
        PKUniqueLock lock("PKAthleteDocument::addAthleteRange", updateMutex());
        // An empty id or one already in the list is refused. Test and insertion share one lock, so
        // two threads cannot both add the same id.
        if (range->name().empty() || findById(_contents->ranges, range->name()) != _contents->ranges.end())
            return false;
        _contents->ranges.push_back(std::move(range));
    }
    setModified(true);
    return true;
}

// Goes by the range's id, not by its tags. Whoever still holds the range can go on using it.
bool PKAthleteDocument::deleteRangeByTag(std::string_view id)
{
    {
        PKUniqueLock lock("PKAthleteDocument::deleteRangeByTag", updateMutex());
        const auto range = findById(_contents->ranges, id);
        if (range == _contents->ranges.end())
            return false;
        _contents->ranges.erase(range);
    }
    setModified(true);
    return true;
}

// Leaves the selection and the counter for new ids as they are.
void PKAthleteDocument::deleteAllRanges()
{
    {
        PKUniqueLock lock("PKAthleteDocument::deleteAllRanges", updateMutex());
        _contents->ranges.clear();
    }
    setModified(true);
}

// Adds only those defaults whose ids are missing. If just last7days was deleted, that one comes
// back and the others stay untouched.
void PKAthleteDocument::addDefaultAthleteRanges()
{
    for (const auto& range : makeDefaultRanges())
        if (addAthleteRange(range))
            calculateRangeMetrics(*range);
}

std::vector<std::string> PKAthleteDocument::rangeTags() const
{
    // The set removes tags that several ranges share and puts the rest in order.
    std::set<std::string, std::less<>> tags;
    for (const auto& range : ranges())
        tags.merge(range->tags());
    return { tags.begin(), tags.end() };
}

std::shared_ptr<PKRangeItemBase> PKAthleteDocument::findRange(std::string_view id) const
{
    if (id == RangeId::transient)
        return transientRange();
    // A local copy of the list, which keeps the iterator below valid while other threads add or
    // delete ranges.
    const auto ranges = this->ranges();
    const auto range = findById(ranges, id);
    return range == ranges.end() ? nullptr : *range;
}

std::shared_ptr<PKAthleteRangeItem> PKAthleteDocument::findRangeByName(std::string_view displayName) const
{
    Ranges ranges = this->ranges();
    if (displayName == RangeId::transient)
        return std::static_pointer_cast<PKAthleteRangeItem>(transientRange());
    // Added last, so that a listed range of the same name is found before the selection.
    if (auto selection = std::static_pointer_cast<PKAthleteRangeItem>(transientRange()))
        ranges.push_back(std::move(selection));
    const auto range = std::ranges::find_if(
        ranges, [&](const auto& range) { return compareNoCase(range->displayName(), displayName) == 0; });
    return range == ranges.end() ? nullptr : *range;
}

std::shared_ptr<PKRangeItemBase> PKAthleteDocument::transientRange() const
{
    PKSharedLock lock("PKAthleteDocument::transientRange", updateMutex());
    return _contents->transientRange;
}

// A missing start or length clears the selection. The document is not marked as modified, since
// the selection isn't written to the file.
void PKAthleteDocument::setTransientRange(double start, double length)
{
    std::shared_ptr<PKAthleteRangeItem> range;
    if (!isMissingValue(start) && !isMissingValue(length)) {
        PKDateRange dates;
        dates.setStartAndLength(PKDateTime(start), length);
        range = std::make_shared<PKAthleteRangeItem>("Selection", RangeId::transient, dates, false);
        range->addTag(RangeTag::transient);
    }
    PKUniqueLock lock("PKAthleteDocument::setTransientRange", updateMutex());
    _contents->transientRange = std::move(range);
}

// The new range has an empty id, and addAthleteRange refuses it until it is given one.
std::unique_ptr<PKRangeItemBase> PKAthleteDocument::makeRange(double start, double length) const
{
    PKDateRange dates;
    dates.setStartAndLength(PKDateTime(start), length);
    return std::make_unique<PKAthleteRangeItem>(std::string_view(), std::string_view(), dates, false);
}

void PKAthleteDocument::calculateRangeMetrics(PKAthleteRangeItem& range) const
{
    // Read before the first workout is visited, so that a change during the adding shows up in the
    // comparison at the end.
    const uint64_t stamp = contentStamp();
    range.updateDates(*this);
    std::map<std::string, PKAthleteRangeMetrics> metrics;
    visitWorkouts(&range, [&](const PKListedWorkout& listed) {
        // Holds only as long as visitWorkouts passes cache items here.
        const auto& workout = static_cast<const PKWorkoutCacheItem&>(listed);
        const auto value = [&](std::string_view metric) {
            const double value = workout.metricValue(metric);
            // A missing value must not spoil the sum, but its workout is still counted. Two runs
            // with a stress of 50 and none give a count of 2 and a stress of 50.
            return isMissingValue(value) ? 0 : value;
        };
        PKAthleteRangeMetrics& sums = metrics[workout.fields.sport];
        ++sums.count;
        sums.stress += value(Metric::tss);
        sums.duration += value(Metric::duration);
        sums.distance += value(Metric::distance);
    });
    range.setMetricsBySport(std::move(metrics));
    // Workouts have changed while these were added up, and another thread may have stored its newer sums
    // before.
    if (contentStamp() != stamp)
        range.markStale();
}

// Only marks the ranges. Their sums are worked out at the next refreshRanges.
void PKAthleteDocument::invalidateRangesContaining(const PKDateTime& moment)
{
    for (const auto& range : ranges())
        if (range->contains(moment))
            range->markStale();
}

void PKAthleteDocument::refreshRanges()
{
    // Taken before the work begins, so a change that comes in meanwhile leaves a different stamp
    // and the next call refreshes again.
    const uint64_t stamp = contentStamp();
    const PKDate today = PKDate::today();
    const PKHomeDocument* const home = PKApp::current()->homeDocument();
    const int weekStart = home ? home->weekStart() : 0;
    PKUniqueLock lock("PKAthleteDocument::refreshRanges", updateMutex());
    // Three separate statements, because joining the exchanges with || would skip the later ones
    // once the first is true and leave their old values stored.
    const bool isNew = std::exchange(_contents->rangesStamp, stamp) != stamp;
    const bool isNextDay = std::exchange(_contents->rangesDay, today) != today;
    const bool isOtherWeek = std::exchange(_contents->rangesWeekStart, weekStart) != weekStart;
    lock.release();
    for (const auto& range : ranges())
        if (isNew || isNextDay || isOtherWeek || range->isStale()) {
            // The dates come first, since the sums depend on which workouts fall between them.
            range->evaluateFromText(*this);
            range->evaluateToText(*this);
            calculateRangeMetrics(*range);
        }
}
