#pragma once

#include "core/samples/PKVector.h"

#include <functional>
#include <map>
#include <optional>

// Kind of channel first (time, power, heart rate ...), then the bytes of the name.
struct ChannelOrder {
    using is_transparent = void;
    bool operator()(std::string_view a, std::string_view b) const;
};

// Named channels of equal length, one row a sample; also the value of every expression ("y", "unitsy", "x"
// ...).
class PKDataFrame {
public:
    using Channels = std::map<std::string, PKVector, ChannelOrder>;

    PKDataFrame() = default;
    explicit PKDataFrame(double value); // the one-element channel "y"

    const Channels& channels() const { return _channels; }
    bool isEmpty() const { return _channels.empty(); }
    void clear() { _channels.clear(); }

    // These answer null and change nothing when the name is taken.
    PKVector* addVector(std::string_view name, PKVector);
    PKVector* addEmptyVector(std::string_view name);
    // The name decides how the elements are kept: watts as integers, seconds as thousandths, titles as texts.
    PKVector* createVector(std::string_view name, uint32_t capacity, uint32_t count);
    PKVector* createTextVector(std::string_view name, uint32_t capacity, uint32_t count);
    std::optional<PKVector> takeVector(std::string_view name);
    bool deleteVector(std::string_view name);
    // Good until the channel goes; null when there is none.
    PKVector* findVector(std::string_view name);
    const PKVector* findVector(std::string_view name) const;

    int appendMissingRow();
    int insertMissingRows(uint32_t index, uint32_t number);
    bool eraseRows(uint32_t index, uint32_t number);
    void swapRows(uint32_t i, uint32_t j);

    // The rows from start to start + length of an ascending channel; without that channel there is no answer.
    std::optional<PKDataFrame> sliceByKeyInterpolated(
        double start, double length, std::string_view key) const;
    std::optional<PKDataFrame> sliceByKeyRange(double start, double length, std::string_view key) const;

    PKVector minimumOfChannel(std::string_view name) const;
    PKVector maximumOfChannel(std::string_view name) const;
    PKVector timeWeightedMean(std::string_view name) const;

    // Missing rows come last either way, equal numbers keep their order.
    void sortAscending(std::string_view key);
    void sortDescending(std::string_view key);
    // The rows that rank highest; the comparison is negative when its first argument ranks below its second.
    std::optional<PKDataFrame> selectRows(
        std::string_view key, uint32_t number, const std::function<int(double, double)>& compare) const;
    std::optional<PKDataFrame> selectRowsByText(std::string_view key, uint32_t number,
        const std::function<int(std::string_view, std::string_view)>& compare) const;

    int nearestRowToPosition(
        double latitude, double longitude) const; // degrees; -1 when no row has a position

    void encode(PKEncoder&) const;
    bool decode(std::string_view bytes);

private:
    void sort(std::string_view key, bool descending);

    Channels _channels;
};

// The order of a frame's channels, for sorting names elsewhere.
bool channelLess(std::string_view a, std::string_view b);

// How createVector keeps a channel of that name.
struct ChannelStorage {
    ElementKind kind;
    double scale;
};
ChannelStorage storageForChannel(std::string_view name);
