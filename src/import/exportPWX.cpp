/*
 * Writes a workout as PWX: exportPWX builds the whole XML tree in memory, then prints it and hands
 * the bytes to the writer. New children go to the end of their parent, so the order of calls is
 * the order in the output: header, summary, segments, samples. For the samples, tracksOf collects
 * the numeric channels with their times, addSamples merges them by time, and textOf turns stored
 * numbers into the units and format of each element.
 */
#include "core/formatString.h"
#include "core/PKWriter.h"
#include "import/pwxFormat.h"
#include "workout/PKWorkoutDocument.h"

#include <algorithm>
#include <map>
#include <optional>

#include <tinyxml2.h>

using tinyxml2::XMLElement;

namespace {

constexpr const char* formatAddress = "http://www.orvindale.com/PWX/1/0";

XMLElement& addText(XMLElement& parent, std::string_view name, std::string_view text)
{
    // tinyxml2 takes C strings, and a string_view need not end in a null, hence the std::string
    // copies.
    XMLElement* element = parent.InsertNewChildElement(std::string(name).c_str());
    element->SetText(std::string(text).c_str());
    return *element;
}

void addNumber(XMLElement& parent, std::string_view name, double value)
{
    addText(parent, name, formatStringLocale("%f", value));
}

void addSummary(XMLElement& parent, const PKWorkoutRangeItem& range)
{
    XMLElement& summary = *parent.InsertNewChildElement("summarydata");
    // A tiny negative start would otherwise be printed as -0.000000.
    addNumber(summary, "beginning", nearlyEqual(range.start(), 0) ? 0 : range.start());
    addNumber(summary, "duration", range.length());
    const double ridden = range.metricValue(Metric::duration);
    // Stopped time is what the duration metric leaves of the length: 3600 s with a metric of 3400
    // gives 200. Without the metric it is 0.
    const double stopped = isMissingValue(ridden) ? 0 : range.length() - ridden;
    // Also turns a negative rest into 0, where the metric is longer than the range.
    addNumber(summary, "durationstopped", stopped >= 0.001 ? stopped : 0);
    if (const double distance = range.metricValue(Metric::distance); !isMissingValue(distance))
        addNumber(summary, "dist", distance * 1000);
}

// A channel and how far its samples have been written.
struct Track {
    std::vector<double> times;
    std::vector<double> values;
    std::vector<double> power; // beside the balance, which is written in watts
    std::vector<const PwxValue*> elements;
    size_t next = 0;

    // A finished track answers missingValue. addSamples takes minima that start from it, so
    // missingValue has to compare greater than any time.
    double time() const { return next < times.size() ? times[next] : missingValue; }
};

std::map<std::string, Track> tracksOf(const PKWorkoutDocument& document)
{
    std::map<std::string, Track> tracks;
    for (const auto& frame : document.frames()) {
        const PKVector* times = frame->findVector(Channel::elapsedtime);
        if (!times)
            continue;
        for (const auto& [name, vector] : frame->channels()) {
            // The first frame that has a channel supplies it; the same channel in later frames is
            // passed over.
            if (name == Channel::elapsedtime || vector.isText() || tracks.contains(name))
                continue;
            Track track { times->values(), vector.values(), {}, {}, 0 };
            // Makes both arrays equally long, so that next is a valid index into either.
            track.values.resize(track.times.size(), missingValue);
            // One channel may fill several elements, or none. A track without elements still takes
            // part in the merge, and its times still move the offsets.
            for (const PwxValue& value : pwxValues())
                if (value.channel == name)
                    track.elements.push_back(&value);
            if (name == Channel::balance) {
                if (const PKVector* power = frame->findVector(Channel::power))
                    track.power = power->values();
                track.power.resize(track.times.size(), missingValue);
            }
            tracks.emplace(name, std::move(track));
        }
    }
    return tracks;
}

std::string textOf(const PwxValue& value, const Track& track)
{
    const double stored = track.values[track.next];
    if (value.channel == Channel::balance) {
        const double power = track.power[track.next];
        // The balance is a share of the power: 0.48 at 250 W is written as 120. The empty text for
        // missing power makes addSamples leave the element out.
        return isMissingValue(power) ? std::string()
                                     : formatStringLocale("%f", roundToDecimals(Exponent(0), power * stored));
    }
    // value.stored is the size of one written unit in stored units: with 3.6, a stored 36 is
    // written as 10.
    const double written = stored / value.stored;
    switch (value.form) {
    case PwxValue::Form::Whole:
        return formatString("%u", roundToUnsigned(written));
    case PwxValue::Form::Rounded:
        return formatString("%d", roundToInt(written));
    case PwxValue::Form::Degrees:
        // The seventh decimal of a degree of latitude is about 1 cm; the six of a plain %f would
        // stop at 11 cm.
        return formatStringLocale("%.7f", written);
    case PwxValue::Form::Plain:
        break;
    }
    return formatStringLocale("%f", written);
}

// A row's time ends its interval, a sample's offset begins it: each is written with the instant before.
void addSamples(XMLElement& workout, const PKWorkoutDocument& document)
{
    std::map<std::string, Track> tracks = tracksOf(document);
    double previous = 0;
    std::vector<std::pair<const PwxValue*, std::string>> texts;
    while (true) {
        double instant = missingValue;
        for (const auto& [name, track] : tracks)
            instant = std::min(instant, track.time());
        if (isMissingValue(instant))
            return;
        texts.clear();
        for (auto& [name, track] : tracks) {
            // Tracks of different frames can differ by a rounding error in the same instant, and
            // still share one sample.
            if (!nearlyEqual(track.time(), instant))
                continue;
            if (!isMissingValue(track.values[track.next]))
                for (const PwxValue* value : track.elements)
                    if (std::string text = textOf(*value, track); !text.empty())
                        texts.emplace_back(value, std::move(text));
            // Moves on for missing values too. At least the track with the earliest time advances
            // in each pass, which is what ends the loop.
            ++track.next;
        }
        if (!texts.empty()) {
            // Sorts by address, which gives the order of pwxValues as long as that table is one
            // array, instead of the map's order by channel name.
            std::ranges::sort(texts, {}, [](const auto& text) { return text.first; });
            XMLElement& sample = *workout.InsertNewChildElement("sample");
            addNumber(sample, "timeoffset", previous);
            for (const auto& [value, text] : texts)
                addText(sample, value->element, text);
        }
        // Moves on even when nothing was written: with values at 1 s and 3 s and an empty row at 2
        // s, the offsets are 0 and 2.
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
    root->SetAttribute("creator", "ZEQ");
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
    if (const auto all = entireRange();
        all && !isMissingValue(all->length()) && !nearlyEqual(all->length(), 0))
        addSummary(workout, *all);
    for (const auto& range : ranges()) {
        const bool isKept = range->hasTag(RangeTag::user) || range->hasTag(RangeTag::device);
        if (!isKept || isMissingValue(range->end())) // its formula may say nothing here
            continue;
        XMLElement& segment = *workout.InsertNewChildElement("segment");
        addText(segment, "name", range->displayName());
        addSummary(segment, *range);
    }
    addSamples(workout, *this);

    tinyxml2::XMLPrinter printer;
    xml.Print(&printer);
    // CStrSize counts the terminating null, which does not belong in the output.
    return writer.writeBytes(printer.CStr(), uint32_t(printer.CStrSize() - 1));
}
