#include "core/objects/PKThread.h"
#include "workout/computedRanges.h"
#include "workout/document/PKWorkoutDocument.h"
#include "workout/hiddenChannels.h"
#include "workout/rows.h"

#include <algorithm>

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
    if (isChanged)
        setModified(true);
}

void PKWorkoutDocument::fastUpdateDocument()
{
    refreshAthleteValues();
    addEntireWorkoutRange();
    refreshHiddenChannels();
    entireRange()->updateMetrics(*this);
    setModified(true);
}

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
    auto derived = std::make_shared<PKDataFrameList>(*recorded);
    deriveHiddenChannels(*derived, sport);

    PKUniqueLock lock("PKWorkoutDocument::refreshHiddenChannels", updateMutex());
    // Whoever changed the samples meanwhile has them updated once more.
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
    {
        PKSharedLock lock("PKWorkoutDocument::refreshComputedRanges", updateMutex());
        if (stamp == _computedRangeStamp)
            return false;
    }
    const Ranges found = findComputedRanges(*this, *recorded, thread);
    if (thread && thread->shouldQuit())
        return false;

    PKUniqueLock lock("PKWorkoutDocument::refreshComputedRanges", updateMutex());
    if (_frames != recorded)
        return false;
    Ranges kept;
    for (const auto& range : _ranges)
        if (!isComputedRange(*range))
            kept.push_back(range);
    for (const auto& range : found) {
        // Lists and selections know a range by its object.
        const auto old = std::ranges::find(_ranges, range->name(), &PKWorkoutRangeItem::name);
        if (old != _ranges.end()) {
            (*old)->setStart(range->start());
            (*old)->setLength(range->length());
            (*old)->setDisplayName(range->displayName());
        }
        kept.push_back(old != _ranges.end() ? *old : range);
    }
    _ranges = std::move(kept);
    _computedRangeStamp = stamp;
    return true;
}
