/*
 * Brings what a workout derives up to date: the athlete's values, then the hidden channels, then
 * the computed ranges, and last the texts and metrics of the ranges. The two slow steps work
 * alike. They compare a stamp under a shared lock, compute from a snapshot of the frames without
 * any lock, and store the result under the exclusive lock only if the frames are still that
 * snapshot. A result that came too late leaves the stamp as it was, so a later update computes
 * again.
 */
#include "core/objects/PKThread.h"
#include "expression/PKAthleteDocumentBase.h"
#include "workout/computedRanges.h"
#include "workout/document/PKWorkoutDocument.h"
#include "workout/hiddenChannels.h"
#include "workout/rows.h"

#include <algorithm>

// Whether both are the same range, but for the last digits of the length, which measuring changes.
static bool isSameStretch(const PKWorkoutRangeItem& a, const PKWorkoutRangeItem& b)
{
    // An absolute limit: lengths of 1200 and 1200.0000001 are the same, 1200 and 1200.001 are not.
    // The caller has already matched the names.
    constexpr double tolerance = 1e-6;
    return std::fabs(a.start() - b.start()) < tolerance && std::fabs(a.length() - b.length()) < tolerance
        && a.displayName() == b.displayName();
}

void PKWorkoutDocument::startUpdateDocument()
{
    if (!deferUpdate())
        _updates.start("updateWorkoutDocument");
}

bool PKWorkoutDocument::quitThreadsNoWait()
{
    return _updates.quitNoWait();
}

void PKWorkoutDocument::updateDocument(PKThread* thread)
{
    // Without a thread nothing asks to quit, and the update runs to its end.
    const auto shouldQuit = [thread] { return thread && thread->shouldQuit(); };
    bool isChanged = refreshAthleteValues();
    if (!shouldQuit())
        isChanged |= refreshHiddenChannels();
    addEntireWorkoutRange();
    if (!shouldQuit())
        isChanged |= refreshComputedRanges(thread);
    for (const auto& range : ranges()) {
        if (shouldQuit())
            break;
        range->evaluateTexts(*this, thread);
        isChanged |= range->updateMetrics(*this);
    }
    // Also reached after quitting early, as the steps that did finish have already stored their
    // changes.
    if (isChanged)
        noteRecomputed();
}

void PKWorkoutDocument::fastUpdateDocument()
{
    // Runs without a thread and does not look for computed ranges. Only the entire workout gets
    // new metrics, and the document counts as modified whether or not anything changed.
    refreshAthleteValues();
    addEntireWorkoutRange();
    refreshHiddenChannels();
    entireRange()->updateMetrics(*this);
    setModified(true);
}

// Both callers hold the update mutex exclusively. The transient range is kept outside the list and
// needs its own call.
void PKWorkoutDocument::dropRangeStamps()
{
    for (const auto& range : _ranges)
        range->dropStamp();
    if (_transientRange)
        _transientRange->dropStamp();
}

bool PKWorkoutDocument::refreshAthleteValues()
{
    const PKAthleteValues values = currentAthleteValues();
    PKUniqueLock lock("PKWorkoutDocument::refreshAthleteValues", updateMutex());
    if (_fields.athleteValues == values)
        return false;
    _fields.athleteValues = values;
    dropRangeStamps(); // their texts may name the values
    return true;
}

bool PKWorkoutDocument::refreshHiddenChannels()
{
    const auto recorded = frames();
    const std::string sport = sportType();
    const std::string stamp = recordingStamp(*recorded, sport);
    {
        PKSharedLock lock("PKWorkoutDocument::refreshHiddenChannels", updateMutex());
        if (stamp == _hiddenChannelStamp)
            return false;
    }
    // Works on a copy, so that whoever still reads the old list sees no half-made channels.
    auto derived = std::make_shared<PKDataFrameList>(*recorded);
    deriveHiddenChannels(*derived, sport);

    PKUniqueLock lock("PKWorkoutDocument::refreshHiddenChannels", updateMutex());
    // Samples that were changed meanwhile are updated once more, by the thread that changed them.
    if (_frames != recorded)
        return false;
    _frames = std::move(derived);
    _hiddenChannelStamp = stamp;
    dropRangeStamps();
    return true;
}

bool PKWorkoutDocument::refreshComputedRanges(PKThread* thread)
{
    const auto recorded = frames();
    const std::string sport = sportType();
    const std::string stamp = recordingStamp(*recorded, sport);
    // Intervals follow from the training levels, and so from other rides, too.
    const auto* athlete = mayHaveIntervals(*recorded, sport) ? athleteOf(this) : nullptr;
    const auto levelsNow
        = [&] { return athlete ? std::optional(athlete->levelsStamp(startDateTime().date)) : std::nullopt; };
    // Read before the search and once more after it, to notice levels that change meanwhile.
    const auto levels = levelsNow();
    bool isChanged = false;
    {
        PKSharedLock lock("PKWorkoutDocument::refreshComputedRanges", updateMutex());
        // New levels alone lead to a search, but count as a change only if the ranges come out
        // different.
        isChanged = stamp != _computedRangeStamp;
        if (!isChanged && levels == _levelsBehindRanges)
            return false;
    }
    const Ranges found = findComputedRanges(*this, *recorded, thread);
    // A search that was cut short may have missed ranges, so its result must not replace the old
    // ones.
    if (thread && thread->shouldQuit())
        return false;
    // When a ride has come or gone meanwhile, nobody knows whether the levels counted it: the next update
    // finds the ranges anew.
    const bool isCertain = levelsNow() == levels;

    PKUniqueLock lock("PKWorkoutDocument::refreshComputedRanges", updateMutex());
    if (_frames != recorded)
        return false;
    Ranges kept;
    for (const auto& range : _ranges)
        if (!isComputedRange(*range))
            kept.push_back(range);
    // Reveals ranges that vanished: of 5 with 2 computed, 3 are kept, and finding only 1 gives 4.
    // One that was swapped for another shows below by its unknown name.
    isChanged |= kept.size() + found.size() != _ranges.size();
    // The search goes through the old list, as the kept one lacks the computed ranges. The old
    // list must stay untouched until the loop is done, because the iterator points into it.
    for (const auto& range : found) {
        // Known ranges keep their objects, by which lists and selections know them.
        const auto old = std::ranges::find(_ranges, range->name(), &PKWorkoutRangeItem::name);
        const bool isKnown = old != _ranges.end();
        kept.push_back(isKnown ? *old : range);
        if (isKnown && isSameStretch(**old, *range))
            continue;
        isChanged = true;
        if (isKnown) {
            (*old)->setStart(range->start());
            (*old)->setLength(range->length());
            (*old)->setDisplayName(range->displayName());
        }
    }
    _ranges = std::move(kept);
    _computedRangeStamp = stamp;
    // Empty levels never equal those of an athlete, which forces the next search.
    _levelsBehindRanges = isCertain ? levels : std::nullopt;
    return isChanged;
}
