/*
 * Holds the recorded frames and the original file of a workout, and derives from them its length,
 * its channel names and a likely sport. Readers get the frames as a shared constant list and may
 * keep it, since editFrames puts an edited copy in its place instead of changing it. Adding,
 * cutting and repairing samples go through editFrames, while copySensorDataFrom replaces frames,
 * ranges and original file together. After a repair, updateRangesFromData fits the ranges to the
 * new samples.
 */
#include "core/channelTables.h"
#include "core/encoding/compression.h"
#include "workout/document/PKWorkoutDocument.h"
#include "workout/repairFrames.h"
#include "workout/rows.h"

#include <algorithm>

// Frames

std::shared_ptr<const PKDataFrameList> PKWorkoutDocument::frames() const
{
    PKSharedLock lock("PKWorkoutDocument::frames", updateMutex());
    return _frames;
}

void PKWorkoutDocument::editFrames(const std::function<void(PKDataFrameList&)>& edit)
{
    {
        PKUniqueLock lock("PKWorkoutDocument::editFrames", updateMutex());
        // The edit works on a copy, so readers keep a consistent list, and if it throws, _frames
        // stays as it was. It runs under the unique lock, so whatever it needs from locking
        // methods is best fetched before.
        auto edited = std::make_shared<PKDataFrameList>(*_frames);
        edit(*edited);
        _frames = std::move(edited);
        // Samples that were cut already stay the same, but a cut clears the hidden channels beside them.
        _hiddenChannelStamp.clear();
    }
    setModified(true);
}

bool PKWorkoutDocument::addDataFrame(std::unique_ptr<PKDataFrame> frame)
{
    bool added = false;
    repairFrame(*frame);
    // editFrames returns nothing, so the answer of addFrame comes out through the captured
    // variable. The frame was repaired before, outside the lock.
    editFrames([&](PKDataFrameList& frames) { added = frames.addFrame(frame); });
    return added;
}

std::shared_ptr<const PKDataFrame> PKWorkoutDocument::findDataFrame(std::string_view channel) const
{
    const auto frames = this->frames();
    // The result points to the frame but shares ownership of the whole list, so it stays valid
    // after an edit has replaced the list. It is null if no frame has the channel.
    return { frames, frames->findFrameWithChannel(channel) };
}

std::vector<std::string> PKWorkoutDocument::allChannelNames() const
{
    std::vector<std::string> names;
    for (const auto& frame : frames())
        for (const auto& [name, vector] : frame->channels())
            names.push_back(name);
    return names;
}

std::vector<std::string> PKWorkoutDocument::channelNames() const
{
    auto names = allChannelNames();
    std::erase_if(names, [](const std::string& name) { return name.starts_with('_'); });
    std::ranges::sort(names, channelLess);
    // unique removes only neighbours, so the names must be sorted first. A channel that several
    // frames have is then listed once.
    names.erase(std::unique(names.begin(), names.end()), names.end());
    return names;
}

double PKWorkoutDocument::recordedLength() const
{
    // Samples tell the length better than heart beats, whose intervals add up to a clock that also runs
    // through pauses.
    double ofSamples = missingValue, ofBeats = missingValue;
    for (const auto& frame : frames())
        if (const PKVector* time = frame->findVector(Channel::elapsedtime)) {
            // The reference chooses which of the two maxima this frame may raise. A frame counts
            // as beats if it has an hrv channel but no sensor samples. With samples up to 3600 and
            // beats up to 3700 the result is 3600; the beats decide only if no other frame has a
            // valid time.
            double& length
                = frame->findVector(Channel::hrv) && !hasSensorSamples(*frame) ? ofBeats : ofSamples;
            const double last = time->lastValid().valueAt(0);
            if (!isMissingValue(last) && (isMissingValue(length) || last > length))
                length = last;
        }
    return isMissingValue(ofSamples) ? ofBeats : ofSamples;
}

bool PKWorkoutDocument::isRecording() const
{
    const std::string type = originalFileType();
    // A recorded length suffices, whatever the type. Without one, an original file of any type but
    // pwx still counts as a recording.
    return !isMissingValue(recordedLength()) || (!type.empty() && type != "pwx"); // plans are PWX files, too
}

bool PKWorkoutDocument::isPlan() const
{
    // A single typed total is enough to make it a completed workout instead of a plan.
    return !isRecording() && completedTotals() == PKWorkoutTotals();
}

std::string PKWorkoutDocument::guessSportType() const
{
    struct Hint {
        std::string_view channel;
        std::string_view sport;
    };
    // The order decides, as the first channel found ends the search: with both balance and
    // stancetime recorded, the answer is roadBike.
    constexpr Hint hints[] = {
        { Channel::effectivenessleft, Sport::roadBike },
        { Channel::effectivenessright, Sport::roadBike },
        { Channel::smoothnessleft, Sport::roadBike },
        { Channel::smoothnessright, Sport::roadBike },
        { Channel::smoothness, Sport::roadBike },
        { Channel::balance, Sport::roadBike },
        { Channel::leftpco, Sport::roadBike },
        { Channel::rightpco, Sport::roadBike },
        { Channel::strokecount, Sport::row },
        { Channel::verticaloscillation, Sport::run },
        { Channel::stancetime, Sport::run },
        { Channel::stancetimepercent, Sport::run },
        { Channel::runsmoothness, Sport::run },
    };
    const auto frames = this->frames();
    for (const auto& [channel, sport] : hints)
        if (findRecorded(*frames, channel))
            return std::string(sport);

    const PKWorkoutTotals totals = completedTotals();
    double duration = recordedLength();
    double distance = missingValue;
    if (const PKDataFrame* frame = frames->findFrameWithChannel(Channel::elapseddistance))
        distance = frame->findVector(Channel::elapseddistance)->lastValid().valueAt(0);
    // Each typed total stands in only for its own missing value, so a recorded duration may be
    // combined with a typed distance.
    if (isMissingValue(duration))
        duration = totals.duration;
    if (isMissingValue(distance))
        distance = totals.distance;
    if (isMissingValue(distance) || isMissingValue(duration) || duration <= 0)
        return std::string(Sport::other);
    // Distance per hour: 10 in 3000 gives 12 and thus a run, 30 in 3600 gives 30 and thus
    // roadBike. Both limits belong to the faster sport. A duration of zero has been turned away
    // above.
    const double speed = distance * 3600 / duration;
    return std::string(speed >= 20 ? Sport::roadBike : speed >= 5.5 ? Sport::run : Sport::other);
}

// Edits

// Replaces the numbers of a channel. Charts that still show the old recording keep the old ones.
static void replaceValues(PKVector& vector, const std::vector<double>& values)
{
    PKVector changed = vector.clone();
    changed.setValues(values);
    vector = std::move(changed);
}

// The end of the range. But the last lap takes the rest of the recording along: many devices write samples
// for some seconds after it. Without its lap that rest would stretch the charts, and lead the map to her
// door.
double PKWorkoutDocument::endOfCut(const PKRangeItemBase& range) const
{
    constexpr double longestRest = 10; // of a longer one, the import makes a lap of its own
    const double end = range.start() + range.length(), recorded = recordedLength();
    // A last lap that ends at 3600 in a recording of 3606 is cut up to 3606. With 3610 the rest is
    // 10, no longer below the limit, and the cut ends at 3600.
    const bool isRest = recorded > end && recorded - end < longestRest;
    // Ranges without the device tag end exactly where they say. Laps that share the latest end all
    // count as the last.
    const bool isLastLap = range.hasTag(RangeTag::device)
        && std::ranges::none_of(ranges(),
            [&](const auto& other) { return other->hasTag(RangeTag::device) && other->end() > end; });
    return isRest && isLastLap ? recorded : end;
}

void PKWorkoutDocument::cutSamples(const PKRangeItemBase& range, std::string_view channel)
{
    const double start = range.start();
    // Found before editFrames starts, because endOfCut reads frames and ranges under the mutex
    // that editFrames holds during the edit.
    const double end = endOfCut(range);
    if (isMissingValue(start) || isMissingValue(range.length()))
        return;
    const bool isAll = channel == RangeId::all;

    const auto cutFrame = [&](PKDataFrame& frame) {
        const PKVector* time = frame.findVector(Channel::elapsedtime);
        if (!time)
            return;
        const uint32_t first = firstRowAfter(*time, start);
        // Both rows belong to the cut, and an end beyond the last time is capped at the last row.
        // If no row lies between the bounds, the frame stays as it is.
        const uint32_t last = std::min(time->findFirstAtOrAbove(end), time->count() - 1);
        if (first == noIndex || last < first)
            return;
        // The names are collected first because the loop below replaces the vectors. Elapsed time
        // is left out, so the rows keep their place in the recording.
        std::vector<std::string> names;
        for (const auto& [name, vector] : frame.channels())
            if (name != Channel::elapsedtime && (isAll || name == channel))
                names.push_back(name);
        for (const std::string& name : names) {
            PKVector& vector = *frame.findVector(name);
            if (vector.isText()) {
                PKVector changed = vector.clone();
                for (uint32_t row = first; row <= last; ++row)
                    changed.setTextAt(row, missingText);
                vector = std::move(changed);
                continue;
            }
            auto values = vector.values();
            // Only a cut of all channels closes the gap in the distance. Cut by its own name, the
            // distance is blanked like any other channel.
            if (isAll && name == Channel::elapseddistance) {
                // The rows stay, but nobody covered any distance in them.
                const auto distanceBefore = [&](uint32_t end) {
                    double distance = 0;
                    for (uint32_t row = 0; row < end; ++row)
                        if (!isMissingValue(values[row]))
                            distance = values[row];
                    return distance;
                };
                // Both distances must be read before the loop, which overwrites the values they
                // come from.
                const double before = distanceBefore(first);
                const double covered = distanceBefore(last + 1) - before;
                // Later rows move down by what was covered in the cut. With 0, 1, 2, 3, 4 and rows
                // 2 to 3 cut, before is 1 and covered is 2, which gives 0, 1, 1, 1, 2. Missing
                // values stay missing.
                for (uint32_t row = first; row < values.size(); ++row)
                    if (!isMissingValue(values[row]))
                        values[row] = row <= last ? before : values[row] - covered;
            } else {
                std::fill(values.begin() + first, values.begin() + last + 1, missingValue);
            }
            replaceValues(vector, values);
        }
    };
    editFrames([&](PKDataFrameList& frames) {
        for (const auto& frame : frames.frames())
            cutFrame(*frame);
    });
}

void PKWorkoutDocument::updateRangesFromData()
{
    // This comes first, as the entire range and the length below are taken from the repaired
    // frames.
    editFrames([](PKDataFrameList& frames) {
        for (const auto& frame : frames.frames()) {
            repairFrame(*frame);
            PKVector* distance = frame->findVector(Channel::elapseddistance);
            if (!distance)
                continue;
            auto values = distance->values();
            double farthest = 0;
            bool isFalling = false;
            for (double& value : values) {
                if (isMissingValue(value))
                    continue;
                isFalling |= value < farthest;
                // The distance may not fall, so a lower value is raised to the farthest one so
                // far: 5, 8, 3, 9 becomes 5, 8, 8, 9. A channel that never falls is not replaced.
                farthest = value = std::max(value, farthest);
            }
            if (isFalling)
                replaceValues(*distance, values);
        }
    });
    addEntireWorkoutRange();
    const double length = recordedLength();
    for (const auto& range : ranges()) {
        // The entire range has just got its length, which may be shorter than the recording, so
        // only the others are clipped. Stamps are dropped for all of them, since samples may have
        // changed within the same bounds.
        if (!isMissingValue(length) && range->name() != RangeId::all)
            range->clip(length);
        range->dropStamp();
    }
}

void PKWorkoutDocument::copySensorDataFrom(const PKWorkoutDocument& other)
{
    if (&other == this)
        return;
    const PKWorkoutFields theirs = other.fields();
    auto frames = other.frames();
    Ranges ranges;
    // Ranges are copied one by one, or both documents would change the same objects. The frames
    // can be shared because editFrames never changes a list in place.
    for (const auto& range : other.ranges())
        ranges.push_back(std::make_shared<PKWorkoutRangeItem>(*range));

    PKSharedLock theirLock("PKWorkoutDocument::copySensorDataFrom", other.updateMutex());
    const std::string originalType = other._originalFileType, original = other._originalFile;
    const uint32_t nextRangeNumber = other._nextRangeNumber;
    // Their lock is given up before ours is taken, so two documents that copy from each other
    // cannot block one another.
    theirLock.release();
    {
        PKUniqueLock lock("PKWorkoutDocument::copySensorDataFrom", updateMutex());
        // Only fields that belong to the recording are taken over. The others, and the notes,
        // stay.
        _fields.devices = theirs.devices;
        _fields.deviceMake = theirs.deviceMake;
        _fields.deviceModel = theirs.deviceModel;
        _fields.tags.insert(theirs.tags.begin(), theirs.tags.end()); // those of a recording name its device
        _fields.recordingInterval = theirs.recordingInterval;
        _frames = std::move(frames);
        _ranges = std::move(ranges);
        // The larger number wins, so that newRangeId does not repeat ids which either document has
        // given out.
        _nextRangeNumber = std::max(_nextRangeNumber, nextRangeNumber);
        _originalFileType = originalType;
        _originalFile = original;
        // Both stamps were made for the frames and ranges that have just been replaced.
        _hiddenChannelStamp.clear();
        _computedRangeStamp.clear();
    }
    setModified(true);
}

// The original file

void PKWorkoutDocument::setOriginalFile(std::string_view type, std::string_view bytes)
{
    std::string compressed;
    // With an empty type nothing is stored, which removes the file. Otherwise the bytes are kept
    // as they came if they are gzipped already or if packing fails.
    if (!type.empty() && (bytes.starts_with(gzipMagic) || !gzipString(bytes, compressed, PackingEffort::Low)))
        compressed = bytes;
    {
        PKUniqueLock lock("PKWorkoutDocument::setOriginalFile", updateMutex());
        _originalFileType = type;
        _originalFile = std::move(compressed);
    }
    setModified(true);
}

std::optional<std::string> PKWorkoutDocument::originalFileData() const
{
    PKSharedLock lock("PKWorkoutDocument::originalFileData", updateMutex());
    std::string bytes = _originalFile;
    // The lock is needed only for the copy, so writers need not wait while the bytes are inflated.
    lock.release();
    // Bytes that were stored unpacked are returned as they are, and an empty string means that
    // there is no file. Only failed inflating gives nullopt. A file that was already gzipped when
    // it was set comes back inflated, too.
    if (!bytes.starts_with(gzipMagic))
        return bytes;
    std::string inflated;
    return gunzipString(bytes, inflated) ? std::optional(std::move(inflated)) : std::nullopt;
}

std::string PKWorkoutDocument::originalFileType() const
{
    PKSharedLock lock("PKWorkoutDocument::originalFileType", updateMutex());
    return _originalFileType;
}
