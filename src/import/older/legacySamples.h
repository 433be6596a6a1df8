#pragma once

#include "core/samples/PKDataFrame.h"

#include <memory>
#include <span>

class PKLegacyArchiveReader;

// A range, which the file counts in samples, both ends included. Its times follow from the samples.
struct LegacyRangeRecord {
    std::string name;
    bool isUsers = false;
    size_t startSample = 0;
    size_t endSample = 0;
    uint32_t linkedId = 0;
    double startSeconds = missingValue;
    double endSeconds = missingValue;
};

// The letters say which channels a sample has. Null when no sample is stored, as of a workout that was typed
// in, and when the archive has failed.
std::unique_ptr<PKDataFrame> decodeLegacySampleBlock(
    PKLegacyArchiveReader&, uint32_t version, std::string_view letters, std::span<LegacyRangeRecord>);
