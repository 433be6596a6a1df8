/*
 * Decodes the packed sample block of an older workout into a data frame and gives ranges counted
 * in samples their times. The letters choose an ordered list of bit fields, and the block is
 * checked against its checksum and size before a SampleUnpacker reads it in its constructor. Every
 * sample moves a running time forward and leaves a boundary behind, but fills a row only where its
 * time is usable. Since the boundaries also cover samples without a row, setTimes can look ranges
 * up by the file's own numbering.
 */
#include "import/older/legacySamples.h"

#include "core/keys.h"
#include "core/units/conversions.h"
#include "import/formats/fillWorkout.h"
#include "import/formats/SampleColumns.h"
#include "import/older/PKLegacyArchiveReader.h"

#include <cstdlib>
#include <numeric>

namespace {

// What a letter adds to each sample.
struct PackedField {
    char letter;
    std::string_view channel;
    int width; // bits; negative when signed
    double divisor = 1;
    SampleColumns::Column* column = nullptr; // none for a letter that came before

    // A field with all its value bits set has no reading: 2047 in 11 bits, and 127 in a signed
    // field of 8, where the top bit is the sign.
    bool isMissing(int64_t raw) const { return raw == (int64_t(1) << (width < 0 ? -width - 1 : width)) - 1; }
    double stored(int64_t raw) const
    {
        const double value = double(raw) / divisor;
        return isMissing(raw) || !isMeasured(channel, value) ? missingValue : value;
    }
};

// The result follows the letters, not the table, since that is the order of the bits in a sample.
// G yields two fields, and a letter missing from the table takes no bits.
std::vector<PackedField> selectPackedFields(uint32_t version, std::string_view letters)
{
    constexpr double stepsPerDegree = 2147483648.0 / 180;
    const PackedField all[] = {
        { 'P', Channel::power, version <= 2 ? 11 : 12 },
        { 'H', Channel::heartrate, 8 },
        { 'C', Channel::cadence, 8 },
        { 'S', Channel::speed, 11, 10 },
        { 'T', Channel::torqueHub, 11, 10 },
        version <= 3 ? PackedField { 'A', Channel::elevation, -14 }
                     : PackedField { 'A', Channel::elevation, version <= 7 ? -16 : -20, 10 },
        { 'D', Channel::elapseddistance, version < 11 ? 11 : 22, version <= 8 ? 1e3 : 1e5 },
        { 'G', Channel::latitude, -32, stepsPerDegree },
        { 'G', Channel::longitude, -32, stepsPerDegree },
        { 'W', "wind_speed", 11 },
        { '^', "hill_slope", -20 },
        { '+', Channel::temperature, -8 },
        { 'R', "respiration", 11 },
        { 'V', "ventilation", 11 },
        { 'O', "ngp", 11 },
        { 'K', "kcal", 12 },
        { '!', "target_heartrate", 8 },
    };
    std::vector<PackedField> selected;
    for (const char letter : letters)
        for (const PackedField& field : all)
            if (field.letter == letter)
                selected.push_back(field);
    return selected;
}

uint16_t sumOfBytes(std::string_view bytes)
{
    return std::accumulate(bytes.begin(), bytes.end(), uint16_t(0),
        [](uint16_t sum, char byte) { return uint16_t(sum + uint8_t(byte)); });
}

// A sample takes at least one bit for its interval plus all its fields. With P and H in version 3
// that is 1 + 12 + 8 = 21 bits, so 100 bytes hold at most 800 / 21 = 38 samples. A damaged count
// is thus refused before anything is sized by it.
bool canHoldSamples(std::string_view bytes, uint32_t count, const std::vector<PackedField>& fields)
{
    size_t fewestBits = 1;
    for (const PackedField& field : fields)
        fewestBits += size_t(std::abs(field.width));
    return count <= bytes.size() * 8 / fewestBits;
}

class SampleUnpacker {
public:
    SampleUnpacker(std::string_view bytes, uint32_t version, std::vector<PackedField> fields, uint32_t count)
        : _bits(bytes)
        , _intervalWidth(version <= 2 ? 31 : 42)
        , _fields(std::move(fields))
        , _times(_columns.add(Channel::elapsedtime, count))
    {
        // A repeated letter finds its channel taken and gets no column, though its bits are still
        // read.
        for (PackedField& field : _fields)
            if (!_columns.find(field.channel))
                field.column = &_columns.add(field.channel, count);
        _boundaries.reserve(size_t(count) + 1);
        for (uint32_t sample = 0; sample < count && !hasFailed(); ++sample)
            unpackSample();
    }

    bool hasFailed() const { return _bits.hasFailed(); }
    std::unique_ptr<PKDataFrame> makeFrame() const { return _times.empty() ? nullptr : _columns.makeFrame(); }

    // Sample n lies between boundaries n and n + 1. With samples of one second, a range from 0 to
    // 59 runs from 0 to 60 s. An end past the last sample is cut to it; a range that starts past
    // it is left unchanged.
    void setTimes(LegacyRangeRecord& range) const
    {
        const size_t count = _boundaries.size() - 1;
        if (range.startSample >= count)
            return;
        range.startSeconds = toSeconds(_boundaries[range.startSample]);
        range.endSeconds = toSeconds(_boundaries[std::min(range.endSample + 1, count)]);
    }

private:
    void appendRow(Milliseconds time)
    {
        _columns.appendRow();
        _times.back() = toSeconds(time);
    }

    void unpackSample()
    {
        constexpr Milliseconds latestTime = 359'999'000; // 99:59:59
        constexpr Milliseconds longestInterval = 30'000;
        const Milliseconds before = _interval;
        // A set bit repeats the last interval. A clear one is followed by a new interval in
        // milliseconds and then a set bit, without which the block counts as damaged.
        if (!_bits.readBits(1)) {
            _interval = _bits.readBits(_intervalWidth);
            if (!_bits.readBits(1))
                _bits.fail();
        }
        const Milliseconds time = _boundaries.back() + std::min(_interval, INT64_MAX - _boundaries.back());
        _boundaries.push_back(time);
        const bool isStored = _interval > 0 && time <= latestTime;
        // A long interval holds a stop, in which no samples were taken: the sample itself lasts as long as
        // the one before. Where all of them last a minute there was no stop.
        if (isStored && before > 0 && _interval > std::max(before, longestInterval))
            appendRow(time - before); // ends the stop
        if (isStored)
            appendRow(time);
        // The fields are read even when no row is stored, or the next sample would start at the
        // wrong bit.
        for (const PackedField& field : _fields) {
            const int64_t raw = _bits.readBits(field.width);
            if (!field.column)
                continue;
            const bool isDistance = field.letter == 'D'; // since the sample before
            // Summed in the file's units, also over samples without a row, and divided only on
            // storing. A missing step repeats the last total.
            if (isDistance && !field.isMissing(raw))
                _rawDistance += raw;
            if (isStored)
                field.column->back() = isDistance ? double(_rawDistance) / field.divisor : field.stored(raw);
        }
    }

    PKLegacyArchiveReader _bits;
    int _intervalWidth;
    std::vector<PackedField> _fields;
    SampleColumns _columns;
    // Refers into _columns, which must therefore be declared before it.
    SampleColumns::Column& _times;
    std::vector<Milliseconds> _boundaries { 0 }; // around every sample, stored or not
    Milliseconds _interval = 0;
    int64_t _rawDistance = 0; // as the file counts it
};

} // namespace

std::unique_ptr<PKDataFrame> decodeLegacySampleBlock(PKLegacyArchiveReader& archive, uint32_t version,
    std::string_view letters, std::span<LegacyRangeRecord> ranges)
{
    constexpr std::string_view damaged = "The samples are damaged.";
    const uint32_t count = archive.readCount();
    // The block is read to its end before any return, so that the archive stands at what follows
    // even when there are no fields.
    const std::string_view bytes = archive.readBytes(archive.readCount());
    const uint16_t checksum = archive.readUInt16();
    auto fields = selectPackedFields(version, letters);
    if (fields.empty())
        return nullptr;
    if (sumOfBytes(bytes) != checksum)
        archive.fail("The file is damaged: the checksum of its samples is wrong.");
    if (!canHoldSamples(bytes, count, fields))
        archive.fail(damaged);
    if (archive.hasFailed())
        return nullptr;

    const SampleUnpacker samples(bytes, version, std::move(fields), count);
    if (samples.hasFailed()) {
        // The unpacker reads through an archive of its own, so its failure has to be passed on.
        archive.fail(damaged);
        return nullptr;
    }
    for (LegacyRangeRecord& range : ranges)
        samples.setTimes(range);
    return samples.makeFrame();
}
