#pragma once

#include "core/samples/PKDataFrame.h"

// The recordings of one workout, a frame for each source. No two frames hold the same channel, except for the
// time, distance and date that their rows are counted by.
class PKDataFrameList {
public:
    PKDataFrameList() = default;
    PKDataFrameList(const PKDataFrameList&); // new frames, which share their elements with the old ones

    const std::vector<std::unique_ptr<PKDataFrame>>& frames() const { return _frames; }
    void clear() { _frames.clear(); }

    // Takes the frame over, or answers false and leaves it with the caller when one of its channels is taken.
    [[nodiscard]] bool addFrame(std::unique_ptr<PKDataFrame>& frame);
    std::unique_ptr<PKDataFrame> removeFrame(const PKDataFrame*);
    PKDataFrame* findFrameWithChannel(std::string_view name) const;

    void encode(PKEncoder&) const;
    bool decode(std::string_view bytes);

private:
    std::vector<std::unique_ptr<PKDataFrame>> _frames;
};
