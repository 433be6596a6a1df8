/*
 * Writes a workout as a PWX document: it builds a tinyxml2 tree from the fields, a summary, a
 * segment for each kept range and the samples, then prints the whole tree to the writer at once.
 * Channels may come from several frames with times of their own, so each gets a Track with its own
 * position, and addSamples merges the tracks by time. Distances are held in kilometres and written
 * in metres. A distance or sample that is missing gets no element.
 */
#include "core/encoding/PKWriter.h"
#include "core/text/formatString.h"
#include "import/formats/pwxFormat.h"
#include "workout/document/PKWorkoutDocument.h"

#include <algorithm>

#include <tinyxml2.h>

using tinyxml2::XMLElement;

namespace {

constexpr const char* formatAddress = "http://www.orvindale.com/PWX/1/0";

XMLElement& addText(XMLElement& parent, std::string_view name, std::string_view text)
{
    // Both views are copied into strings because tinyxml2 expects a terminating null. It escapes
    // characters such as & and < when it prints, so callers pass plain text.
    XMLElement* element = parent.InsertNewChildElement(std::string(name).c_str());
    element->SetText(std::string(text).c_str());
    return *element;
}

void addNumber(XMLElement& parent, std::string_view name, double value)
{
    addText(parent, name, formatStringLocale("%f", value));
}

void addSummary(XMLElement& parent, const PKWorkoutRangeItem& range, double typedDistance = missingValue)
{
    XMLElement& summary = *parent.InsertNewChildElement("summarydata");
    addNumber(summary, "beginning", nearlyEqual(range.start(), 0) ? 0 : range.start());
    addNumber(summary, "duration", range.length());
    const double ridden = range.metricValue(Metric::duration);
    // The time stopped is what the range lasts beyond its ridden time: 3600 s with 3400 s ridden
    // give 200. Without a ridden time, or with a difference below a millisecond or negative, it is
    // 0.
    const double stopped = isMissingValue(ridden) ? 0 : range.length() - ridden;
    addNumber(summary, "durationstopped", stopped >= 0.001 ? stopped : 0);
    const double distance
        = isMissingValue(typedDistance) ? range.metricValue(Metric::distance) : typedDistance;
    if (!isMissingValue(distance))
        addNumber(summary, "dist", distance * 1000);
}

// What the owner of a workout without samples says of it. A plan that nobody has done has no summary.
void addTypedSummary(XMLElement& parent, const PKWorkoutTotals& totals)
{
    const bool hasDuration = !isMissingValue(totals.duration), hasDistance = !isMissingValue(totals.distance);
    if (!hasDuration && !hasDistance)
        return;
    XMLElement& summary = *parent.InsertNewChildElement("summarydata");
    addNumber(summary, "beginning", 0);
    if (hasDuration)
        addNumber(summary, "duration", totals.duration);
    if (hasDistance)
        addNumber(summary, "dist", totals.distance * 1000);
}

// A channel and how far its samples have been written.
struct Track {
    const PwxValue* value;
    std::vector<double> times;
    std::vector<double> samples;
    std::vector<double> power; // only for the balance, which is written in watts
    // Index of the next row in times, samples and power alike, so these must have the same length.
    // Past the end, time() answers missingValue.
    size_t next = 0;

    double time() const { return next < times.size() ? times[next] : missingValue; }
};

std::vector<double> samplesOf(const PKDataFrame& frame, std::string_view channel, size_t count)
{
    const PKVector* vector = frame.findVector(channel);
    std::vector<double> samples = vector ? vector->values() : std::vector<double>();
    // Brings the samples to the length of the times: with 5 times and 3 values, the last two are
    // missing. A channel that the frame lacks is missing throughout.
    samples.resize(count, missingValue);
    return samples;
}

// Only the channels that a PWX file can hold: the times of others, as of heartbeats, would split the samples.
std::vector<Track> tracksOf(const PKWorkoutDocument& document)
{
    const auto frames = document.frames();
    std::vector<Track> tracks;
    for (const PwxValue& value : pwxValues()) {
        const PKDataFrame* frame = frames->findFrameWithChannel(value.channel);
        // Without elapsed times the samples could not be placed among those of other frames, so
        // the channel is left out.
        const PKVector* times = frame ? frame->findVector(Channel::elapsedtime) : nullptr;
        if (!times)
            continue;
        Track track { &value, times->values(), samplesOf(*frame, value.channel, times->count()), {} };
        if (value.channel == Channel::balance)
            track.power = samplesOf(*frame, Channel::power, times->count());
        tracks.push_back(std::move(track));
    }
    return tracks;
}

// Empty when there is nothing to write.
std::string nextText(const Track& track)
{
    const double stored = track.samples[track.next];
    if (isMissingValue(stored))
        return {};
    if (track.value->channel == Channel::balance) {
        // The balance is a share of the power in the same row: 0.48 of 250 W is written as 120.
        // Without the power there is nothing to multiply, so the row gets no balance.
        const double power = track.power[track.next];
        return isMissingValue(power) ? std::string()
                                     : formatStringLocale("%f", roundToDecimals(Exponent(0), power * stored));
    }
    const double written = stored / track.value->stored;
    switch (track.value->form) {
    case PwxValue::Form::Whole:
        return formatString("%u", roundToUnsigned(written));
    case PwxValue::Form::Rounded:
        return formatString("%d", roundToInt(written));
    // Six decimals of a degree of latitude are steps of about 11 cm, seven about 1 cm.
    case PwxValue::Form::Degrees:
        return formatStringLocale("%.7f", written);
    case PwxValue::Form::Plain:
        break;
    }
    return formatStringLocale("%f", written);
}

// Writes each row with the time of the row before: a row's time is the end of its interval, a sample's offset
// the beginning.
void addSamples(XMLElement& workout, const PKWorkoutDocument& document)
{
    std::vector<Track> tracks = tracksOf(document);
    double previous = 0;
    while (true) {
        // Finds the earliest time that a track has yet to write. This relies on missingValue being
        // greater than any real time, so finished tracks do not count, and the loop ends when no
        // track has a time left.
        double instant = missingValue;
        for (const Track& track : tracks)
            instant = std::min(instant, track.time());
        if (isMissingValue(instant))
            return;
        XMLElement* sample = nullptr;
        for (Track& track : tracks) {
            // Times from different frames may differ by a rounding error and still share one
            // sample. The track with the earliest time always passes, so each round moves at least
            // one track on.
            if (!nearlyEqual(track.time(), instant))
                continue;
            if (const std::string text = nextText(track); !text.empty()) {
                // The element is made only for the first text, so a row without values leaves no
                // empty sample. Its time still counts as the previous one: with rows at 1, 2 and 3
                // s and nothing at 2, the offsets written are 0 and 2.
                if (!sample) {
                    sample = workout.InsertNewChildElement("sample");
                    addNumber(*sample, "timeoffset", previous);
                }
                addText(*sample, track.value->element, text);
            }
            ++track.next;
        }
        previous = instant;
    }
}

} // namespace

bool PKWorkoutDocument::exportPWX(PKWriter& writer) const
{
    tinyxml2::XMLDocument xml;
    XMLElement* root = xml.NewElement("pwx");
    xml.InsertEndChild(root);
    root->SetAttribute("xmlns:xsi", "http://www.w3.org/2001/XMLSchema-instance");
    root->SetAttribute(
        "xsi:schemaLocation", formatString("%s %s/pwx.xsd", formatAddress, formatAddress).c_str());
    root->SetAttribute("version", "1.0");
    root->SetAttribute("creator", pwxCreator);
    root->SetAttribute("xmlns", formatAddress);

    const PKWorkoutFields fields = this->fields();
    XMLElement& workout = *root->InsertNewChildElement("workout");
    addText(*workout.InsertNewChildElement("athlete"), "name", athleteFirstName() + ' ' + athleteLastName());
    addText(workout, "sportType", pwxTextFromSport(fields.sport));
    addText(workout, "title", fields.title);
    addText(workout, "code", fields.code);
    XMLElement& device = *workout.InsertNewChildElement("device");
    device.SetAttribute("id", "");
    addText(device, "make", fields.deviceMake);
    addText(device, "model", fields.deviceModel);
    addText(workout, "time", fields.start.isoString());
    // Without a recorded length only the typed totals can be told. Otherwise the entire range is
    // summed up, with a typed distance taking precedence over the measured one, and a range of no
    // length gets no summary.
    if (isMissingValue(recordedLength()))
        addTypedSummary(workout, fields.completed);
    else if (const auto all = entireRange();
             all && !isMissingValue(all->length()) && !nearlyEqual(all->length(), 0))
        addSummary(workout, *all, fields.completed.distance);
    for (const auto& range : ranges()) {
        const bool isKept = range->hasTag(RangeTag::user) || range->hasTag(RangeTag::device);
        if (!isKept || isMissingValue(range->end())) // its formula may find nothing in this workout
            continue;
        XMLElement& segment = *workout.InsertNewChildElement("segment");
        addText(segment, "name", range->displayName());
        // The typed distance is that of the whole workout, so a segment gives its own.
        addSummary(segment, *range);
    }
    addSamples(workout, *this);

    tinyxml2::XMLPrinter printer;
    xml.Print(&printer);
    // The printer's size includes the terminating null, which does not belong in the file.
    return writer.writeBytes(printer.CStr(), uint32_t(printer.CStrSize() - 1));
}
