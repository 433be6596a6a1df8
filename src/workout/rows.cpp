#include "workout/rows.h"

#include "core/app/PKApp.h"
#include "core/encoding/digest.h"
#include "core/keys.h"

bool isSensorChannel(std::string_view name)
{
    return name != Channel::elapsedtime && name != Channel::elapseddistance && !name.starts_with('_');
}

PKDataFrame* findRecorded(const PKDataFrameList& frames, std::string_view channel)
{
    PKDataFrame* frame = frames.findFrameWithChannel(channel);
    return frame && frame->findVector(channel)->countValid().valueAt(0) > 0 ? frame : nullptr;
}

std::string recordingStamp(const PKDataFrameList& frames, std::string_view sport)
{
    std::string versions(sport);
    for (const auto& frame : frames.frames())
        for (const auto& [name, vector] : frame->channels())
            if (!name.starts_with('_'))
                versions += formatStringLocale(" %s %d %u", name, vector.version(), vector.count());
    return hexDigest(PKApp::current()->digest(versions));
}

std::vector<double> rowDurations(const PKDataFrame& frame)
{
    const PKVector* time = frame.findVector(Channel::elapsedtime);
    if (!time)
        return {};
    std::vector<double> durations = time->values();
    double before = time->previousValue();
    for (double& duration : durations) {
        const double now = duration;
        duration = isMissingValue(now) || isMissingValue(before) ? 0 : now - before;
        before = now;
    }
    return durations;
}

std::vector<bool> recordedRows(const PKDataFrame& frame)
{
    const PKVector* time = frame.findVector(Channel::elapsedtime);
    std::vector<bool> recorded(time ? time->count() : 0);
    size_t missing = recorded.size();
    for (const auto& [name, vector] : frame.channels()) {
        if (!missing)
            break; // mostly the first channel says it all
        if (!isSensorChannel(name))
            continue;
        const auto mark = [&](size_t row, bool hasValue) {
            if (hasValue && row < recorded.size() && !recorded[row]) {
                recorded[row] = true;
                --missing;
            }
        };
        if (vector.isText()) {
            for (uint32_t row = 0; row < vector.count(); ++row)
                mark(row, !vector.isMissing(row));
            continue;
        }
        const auto values = vector.values();
        for (size_t row = 0; row < values.size(); ++row)
            mark(row, !isMissingValue(values[row]));
    }
    return recorded;
}

std::vector<double> valuesAtRows(
    const PKDataFrameList& frames, const PKDataFrame& rows, std::string_view channel)
{
    if (const PKVector* own = rows.findVector(channel))
        return own->values();
    const PKDataFrame* frame = frames.findFrameWithChannel(channel);
    const PKVector* otherTime = frame ? frame->findVector(Channel::elapsedtime) : nullptr;
    const PKVector* time = rows.findVector(Channel::elapsedtime);
    if (!otherTime || !time)
        return {};
    const auto ends = otherTime->values();
    const auto values = frame->findVector(channel)->values();
    std::vector<double> result = time->values();
    size_t row = 0;
    for (double& element : result) {
        while (row < ends.size() && ends[row] < element)
            ++row;
        element = row < values.size() ? values[row] : missingValue;
    }
    return result;
}
