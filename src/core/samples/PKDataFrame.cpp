/*
 * Holds a table as named channels, one vector each, in a map sorted by kind and then by name. A
 * row is no object of its own, only the same index in all vectors, so the methods that add, erase
 * or swap rows go through every channel. The slices look up a range in one key channel, turn it
 * into a first and a last row, and copy those rows from all channels into a new frame. encode and
 * decode carry the channels to and from records.
 */
#include "core/samples/PKDataFrame.h"

#include "core/channelTables.h"
#include "core/encoding/fieldNumbers.h"
#include "core/encoding/PKDecoder.h"
#include "core/keys.h"
#include "core/samples/metresBetween.h"
#include "core/samples/PKVectorReader.h"

#include <algorithm>

namespace {

struct StorageRule {
    std::string_view prefix;
    ChannelStorage storage;
};

constexpr ChannelStorage scaledBy(double scale)
{
    return { ElementKind::ScaledInteger, scale };
}
constexpr ChannelStorage asText { ElementKind::Text, 1 };

// Channels are stored as finely as sensors measure. The first prefix that fits decides, so "torqueleft"
// stands before "torque".
constexpr StorageRule storageRules[] = {
    { "power", scaledBy(1) },
    { "heartrate", scaledBy(1) },
    { "cadence", scaledBy(1) },
    { "temperature", scaledBy(1) },
    { "torqueleft", scaledBy(1) },
    { "torqueright", scaledBy(1) },
    { "forceleft", scaledBy(1) },
    { "forceright", scaledBy(1) },
    { "frontgear", scaledBy(1) },
    { "reargear", scaledBy(1) },
    { "crankposition", scaledBy(1) },
    { "riderposition", scaledBy(1) },
    { "leftppstart", scaledBy(1) },
    { "leftppend", scaledBy(1) },
    { "leftpppstart", scaledBy(1) },
    { "leftpppend", scaledBy(1) },
    { "rightppstart", scaledBy(1) },
    { "rightppend", scaledBy(1) },
    { "rightpppstart", scaledBy(1) },
    { "rightpppend", scaledBy(1) },
    { "torque", scaledBy(10) },
    { "speed", scaledBy(10) },
    { "elevation", scaledBy(10) },
    { "_elevation", scaledBy(10) },
    { "totalhb", scaledBy(100) },
    { "elapsedtime", scaledBy(1000) },
    { "effectivenessleft", scaledBy(1000) },
    { "effectivenessright", scaledBy(1000) },
    { "smoothness", scaledBy(1000) },
    { "balance", scaledBy(1000) },
    { "sathb", scaledBy(1000) },
    { "leftpco", scaledBy(1000) },
    { "rightpco", scaledBy(1000) },
    { "hrv", scaledBy(1000) },
    { "stancetime", scaledBy(1000) },
    { "elapseddistance", scaledBy(1e5) },
    { "latitude", scaledBy(1e7) },
    { "longitude", scaledBy(1e7) },
    { "notes", asText },
    { "desc", asText },
    { "sport", asText },
    { "subsport", asText },
    { "code", asText },
    { "title", asText },
    { "stroketype", asText },
    { "filepath", asText },
};

// The parameter is a copy, so the frame's own vector keeps its elements.
PKVector withoutElements(PKVector vector)
{
    vector.resize(0);
    return vector;
}

// The answer of a slice that meets no rows: all channels are there, but empty. A missing key
// channel is told apart from it by an empty optional.
PKDataFrame withoutRows(const PKDataFrame& frame)
{
    PKDataFrame result;
    for (const auto& [name, vector] : frame.channels())
        result.addVector(name, withoutElements(vector));
    return result;
}

} // namespace

// Goes through the rules in their order and compares beginnings only, so a longer name such as
// "speedlimit" would take the rule of "speed". A name that fits no rule is kept as doubles.
ChannelStorage storageForChannel(std::string_view name)
{
    for (const auto& [prefix, storage] : storageRules)
        if (name.starts_with(prefix))
            return storage;
    return { ElementKind::Double, 1 };
}

// The kind decides first and the name only among channels of one kind. Two names are equivalent
// only when they are equal, so the map can hold different channels of the same kind.
bool channelLess(std::string_view a, std::string_view b)
{
    const int kindA = channelKind(a);
    const int kindB = channelKind(b);
    return kindA != kindB ? kindA < kindB : a < b;
}

bool ChannelOrder::operator()(std::string_view a, std::string_view b) const
{
    return channelLess(a, b);
}

PKDataFrame::PKDataFrame(double value)
{
    addVector("y", PKVector::makeFilled(1, value));
}

PKVector* PKDataFrame::addVector(std::string_view name, PKVector vector)
{
    // One search serves twice: it finds the channel itself or the place where it belongs. A name
    // that is taken answers null, and the old channel stays.
    const auto place = _channels.lower_bound(name);
    if (place != _channels.end() && place->first == name)
        return nullptr;
    // The pointer leads into a node of the map, which stays where it is while other channels come
    // and go.
    return &_channels.emplace_hint(place, name, std::move(vector))->second;
}

PKVector* PKDataFrame::addEmptyVector(std::string_view name)
{
    return addVector(name, PKVector());
}

PKVector* PKDataFrame::createVector(std::string_view name, uint32_t capacity, uint32_t count)
{
    // The name alone decides how the elements are stored. A caller that needs text under another
    // name uses createTextVector, which does not ask the rules.
    const auto [kind, scale] = storageForChannel(name);
    return findVector(name) ? nullptr : addVector(name, PKVector(capacity, count, kind, scale));
}

PKVector* PKDataFrame::createTextVector(std::string_view name, uint32_t capacity, uint32_t count)
{
    return findVector(name) ? nullptr : addVector(name, PKVector(capacity, count, ElementKind::Text));
}

std::optional<PKVector> PKDataFrame::takeVector(std::string_view name)
{
    const auto found = _channels.find(name);
    if (found == _channels.end())
        return {};
    // extract takes the node out of the map, so the vector can be moved from it instead of copied.
    return std::move(_channels.extract(found).mapped());
}

bool PKDataFrame::deleteVector(std::string_view name)
{
    return takeVector(name).has_value();
}

PKVector* PKDataFrame::findVector(std::string_view name)
{
    // A frame has few channels: walking past them is quicker than comparing kinds.
    const auto found = std::find_if(
        _channels.begin(), _channels.end(), [name](const auto& channel) { return channel.first == name; });
    return found == _channels.end() ? nullptr : &found->second;
}

const PKVector* PKDataFrame::findVector(std::string_view name) const
{
    // The other overload only searches, and its pointer becomes const again on the way out.
    return const_cast<PKDataFrame*>(this)->findVector(name);
}

// Answers what the last channel's append gives, so the index fits all channels only while they are
// equally long. Without channels it is -1.
int PKDataFrame::appendMissingRow()
{
    int row = -1;
    for (auto& [name, vector] : _channels)
        row = int(vector.append(missingValue));
    return row;
}

// Answers the given index, or -1 as soon as a channel refuses; the channels after that one are
// then left as they were.
int PKDataFrame::insertMissingRows(uint32_t index, uint32_t number)
{
    for (auto& [name, vector] : _channels)
        if (!vector.insertValues(missingValue, index, number))
            return -1;
    return int(index);
}

bool PKDataFrame::eraseRows(uint32_t index, uint32_t number)
{
    bool erased = true;
    // No short cut: after a failure the remaining channels are still erased, and the answer is
    // true only when all succeeded.
    for (auto& [name, vector] : _channels)
        erased &= vector.erase(index, number);
    return erased;
}

void PKDataFrame::swapRows(uint32_t i, uint32_t j)
{
    for (auto& [name, vector] : _channels) {
        if (vector.count() < 2)
            continue;
        if (vector.isText()) {
            // A copy, because the next line overwrites row i. A row beyond the end of a text
            // channel reads as empty.
            const std::string text = i < vector.count() ? vector.textAt(i) : "";
            vector.setTextAt(i, j < vector.count() ? vector.textAt(j) : "");
            vector.setTextAt(j, text);
        } else {
            const double value = vector.valueAt(i);
            vector.setValueAt(i, vector.valueAt(j));
            vector.setValueAt(j, value);
        }
    }
}

// A row stands for the step that leads to it. The slice takes the rows whose steps overlap the
// range, then shortens the first and the last step, so that it begins and ends between rows. This
// needs positions that rise from row to row.
std::optional<PKDataFrame> PKDataFrame::sliceByKeyInterpolated(
    double start, double length, std::string_view key) const
{
    const PKVector* positions = findVector(key);
    if (!positions)
        return {};
    // Above, not at: a row exactly at start ends its step there and has no part in the slice. A
    // length of zero or less finds no row.
    const uint32_t first = length > 0 ? positions->findFirstAbove(start) : noIndex;
    // Without this limit, a range that reaches beyond the last position would find no last row and
    // come out empty.
    const double end = std::min(start + length, positions->lastValid().valueAt(0));
    const uint32_t last = first != noIndex ? positions->findFirstAtOrAbove(end) : noIndex;
    if (last == noIndex || last < first)
        return withoutRows(*this);

    // The edges lie within the steps that lead to the first and the last row.
    const auto partOfStep = [&](uint32_t row, double part) {
        // The share of a row's step to cut off. A step that is missing, zero or negative cuts
        // nothing, which also avoids dividing by zero, and a negative part counts as 0.
        const double step = positions->deltaAt(row);
        return step > 0 && !isMissingValue(step) ? std::max(part / step, 0.0) : 0;
    };
    // With a row at every second, a start of 2.5 and a length of 3 take the rows at 3 to 6. The
    // first step begins at 2, so 0.5 of it is cut; the end is 5.5, so 0.5 of the last step goes,
    // too, and 3 seconds remain.
    const double beforeFirst = positions->valueAt(first) - positions->deltaAt(first);
    const double cutFromFirst = partOfStep(first, start - beforeFirst);
    const double cutFromLast = partOfStep(last, positions->valueAt(last) - end);

    PKDataFrame result;
    for (const auto& [name, vector] : _channels) {
        // Only these three are cut within a step. The other channels keep the whole values of
        // their edge rows, as half a step does not halve a heart rate.
        const bool isPosition = name == Channel::elapsedtime || name == Channel::elapseddistance
            || name == Channel::crankposition;
        // Channels arrive in the order of the map, so the end is the right place for each.
        result._channels.emplace_hint(result._channels.end(), name,
            isPosition ? vector.sliceCut(first, last, cutFromFirst, cutFromLast) : vector.slice(first, last));
    }
    return result;
}

std::optional<PKDataFrame> PKDataFrame::sliceByKeyRange(
    double start, double length, std::string_view key) const
{
    // Comes before the search for the key, so a length of zero gives empty channels even when the
    // key is missing.
    if (nearlyEqual(length, 0))
        return withoutRows(*this);
    const PKVector* positions = findVector(key);
    if (!positions)
        return {};
    // Takes whole rows from start up to, but not including, start + length, so adjoining ranges
    // share no row. With a row at every second, 2.5 and a length of 3 take those at 3, 4 and 5.
    const uint32_t first = positions->findFirstAtOrAbove(start);
    const uint32_t last = positions->findLastBelow(start + length);
    if (first == noIndex || last == noIndex || last < first)
        return withoutRows(*this);
    PKDataFrame result;
    for (const auto& [name, vector] : _channels)
        result._channels.emplace_hint(result._channels.end(), name, vector.slice(first, last));
    return result;
}

PKVector PKDataFrame::minimumOfChannel(std::string_view name) const
{
    const PKVector* vector = findVector(name);
    // A missing channel gives an empty vector, whereas timeWeightedMean answers one missing value.
    return vector ? vector->minimum() : PKVector();
}

PKVector PKDataFrame::maximumOfChannel(std::string_view name) const
{
    const PKVector* vector = findVector(name);
    return vector ? vector->maximum() : PKVector();
}

// Each value weighs as much as the time since the row before: 100 for 1 second and 200 for 3
// seconds give (100 + 600) / 4 = 175. Rows beyond the shorter of the two channels are left out.
PKVector PKDataFrame::timeWeightedMean(std::string_view name) const
{
    const PKVector* vector = findVector(name);
    const PKVector* time = findVector(Channel::elapsedtime);
    if (!vector || !time)
        return PKVector::makeFilled(1, missingValue);

    // The mean cadence is that of the pedalling, without zeros.
    const bool skipsZeros = name == Channel::cadence;
    const uint32_t count = std::min(vector->count(), time->count());
    double weight = 0;
    double sum = 0;
    // The first row has none before it, so its step starts at previousValue.
    double before = time->previousValue();
    // Declared before the readers, so that it outlives them: locals end in reverse order.
    const PKVectorLock lock(*vector, *time);
    PKVectorReader values(*vector);
    PKVectorReader times(*time);
    for (uint32_t first = 0; first < count; first += PKVectorReader::blockSize) {
        const uint32_t number = std::min(PKVectorReader::blockSize, count - first);
        const double* value = values.block(first, number);
        const double* now = times.block(first, number);
        // The loop's own step moves before on, so it happens after a continue, too. A row without
        // a time therefore also leaves out the next one, whose step has no known start; a row that
        // lacks only its value does not.
        for (uint32_t i = 0; i < number; before = now[i++]) {
            if (isMissingValue(value[i]) || isMissingValue(now[i]) || isMissingValue(before)
                || (skipsZeros && nearlyEqual(value[i], 0)))
                continue;
            weight += now[i] - before;
            sum += (now[i] - before) * value[i];
        }
    }
    // When no row counted, there is no weight to divide by.
    return PKVector::makeFilled(1, nearlyEqual(weight, 0) ? missingValue : sum / weight);
}

// Answers -1 when a coordinate channel is missing or no row has a position.
int PKDataFrame::nearestRowToPosition(double latitude, double longitude) const
{
    const PKVector* latitudeChannel = findVector(Channel::latitude);
    const PKVector* longitudeChannel = findVector(Channel::longitude);
    if (!latitudeChannel || !longitudeChannel)
        return -1;

    const auto latitudes = latitudeChannel->values();
    const auto longitudes = longitudeChannel->values();
    int nearest = -1;
    // The first comparison counts on missingValue being greater than any distance.
    double leastMetres = missingValue;
    for (size_t i = 0; i < std::min(latitudes.size(), longitudes.size()); ++i) {
        if (!isPosition(latitudes[i], longitudes[i]))
            continue;
        const double metres = metresBetween(latitude, longitude, latitudes[i], longitudes[i]);
        // Of equally near rows the first wins.
        if (metres < leastMetres) {
            leastMetres = metres;
            nearest = int(i);
        }
    }
    return nearest;
}

// Each channel becomes a record of its own with the name under key and the vector's record under
// value. decode accepts these two in either order.
void PKDataFrame::encode(PKEncoder& encoder) const
{
    for (const auto& [name, vector] : _channels) {
        auto& record = encoder.addObject(Field::channel);
        record.encodeString(Field::key, name);
        vector.encode(record.addObject(Field::value));
    }
}

// Replaces all channels. A field that is not a channel record ends the reading with false, and the
// channels read before it stay; unknown fields inside a channel are passed over.
bool PKDataFrame::decode(std::string_view bytes)
{
    clear();
    PKDecoder channels(bytes);
    while (channels.readNext()) {
        if (channels.fieldNumber() != Field::channel || channels.wireType() != WireType::Record)
            return false;
        std::string name;
        std::optional<PKVector> vector;
        PKDecoder fields(channels.valueSpan());
        while (fields.readNext()) {
            if (fields.fieldNumber() == Field::key && fields.wireType() == WireType::Text)
                name = fields.stringValue();
            else if (fields.fieldNumber() == Field::value && fields.wireType() == WireType::Record
                && !vector.emplace().decode(fields.valueSpan()))
                vector.reset();
        }
        // A channel without a name or a readable vector is dropped without failing the whole
        // frame. Of two with the same name, addVector keeps the first.
        if (!name.empty() && vector)
            addVector(name, std::move(*vector));
    }
    return true;
}
