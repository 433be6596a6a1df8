/*
 * Keeps the frames of a workout and guards the rule that a channel belongs to one frame. addFrame
 * looks each channel name up in the listed frames before it takes the new frame over, and
 * removeFrame hands ownership back. Writing puts out one record per frame in list order, and
 * reading rebuilds the list from such records.
 */
#include "core/samples/PKDataFrameList.h"

#include "core/encoding/fieldNumbers.h"
#include "core/encoding/PKDecoder.h"
#include "core/keys.h"

#include <algorithm>

// Tests prefixes, so a longer name that begins with one of these is shared too.
static bool isSharedChannel(std::string_view name)
{
    return name.starts_with(Channel::elapsedtime) || name.starts_with(Channel::elapseddistance)
        || name.starts_with(Attribute::date);
}

PKDataFrameList::PKDataFrameList(const PKDataFrameList& other)
{
    for (const auto& frame : other._frames)
        _frames.push_back(std::make_unique<PKDataFrame>(*frame));
}

bool PKDataFrameList::addFrame(std::unique_ptr<PKDataFrame>& frame)
{
    // All names are checked before the move, so a refusal leaves both the list and the caller's
    // pointer as they were.
    for (const auto& [name, vector] : frame->channels())
        if (!isSharedChannel(name) && findFrameWithChannel(name))
            return false;
    _frames.push_back(std::move(frame));
    return true;
}

std::unique_ptr<PKDataFrame> PKDataFrameList::removeFrame(const PKDataFrame* frame)
{
    const auto found = std::find_if(
        _frames.begin(), _frames.end(), [frame](const auto& listed) { return listed.get() == frame; });
    if (found == _frames.end())
        return nullptr;
    // Moved out first, as erase destroys whatever the slot still owns.
    auto removed = std::move(*found);
    _frames.erase(found);
    return removed;
}

PKDataFrame* PKDataFrameList::findFrameWithChannel(std::string_view name) const
{
    // For a shared channel, which several frames may have, the earliest frame added wins.
    for (const auto& frame : _frames)
        if (frame->findVector(name))
            return frame.get();
    return nullptr;
}

void PKDataFrameList::encode(PKEncoder& encoder) const
{
    for (const auto& frame : _frames)
        frame->encode(encoder.addObject(Field::dataFrame));
}

bool PKDataFrameList::decode(std::string_view bytes)
{
    clear();
    PKDecoder frames(bytes);
    while (frames.readNext()) {
        if (frames.fieldNumber() != Field::dataFrame || frames.wireType() != WireType::Record)
            continue;
        // What a damaged frame still holds is worth keeping.
        (void)_frames.emplace_back(std::make_unique<PKDataFrame>())->decode(frames.valueSpan());
    }
    return true;
}
