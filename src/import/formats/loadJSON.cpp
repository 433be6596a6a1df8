/*
 * Turns the channels of a JSON workout, each an array of samples with one entry per row, into a
 * recording with laps. The array of times leads: its steps give the recording interval and the
 * rule for pauses, and fillRows walks through it to write the other channels beside it. On the
 * way, distances are filled in, long pauses shortened and rows without a step forward left out.
 * The end of the last row then limits the laps. A file without times still gives the workout its
 * start, id and device.
 */
#include "core/app/PKApp.h"
#include "core/encoding/PKJson.h"
#include "core/encoding/PKReader.h"
#include "core/text/text.h"
#include "import/formats/dateSniffers.h"
#include "import/formats/fillWorkout.h"
#include "import/formats/SampleColumns.h"
#include "workout/document/PKWorkoutDocument.h"

#include <algorithm>

namespace {

// Serves twice in loadJSON: a first time beyond it marks a recording that does not count from its
// own start, and it is the longest step accepted where no step is common.
constexpr double oneMinute = 60000; // ms
constexpr std::string_view timeName = "MillisecondOffset";

// Empty for what workouts do not keep.
std::string_view channelOfJsonName(std::string_view name)
{
    constexpr std::pair<std::string_view, std::string_view> channels[] = {
        { timeName, Channel::elapsedtime },
        { "Latitude", Channel::latitude },
        { "Longitude", Channel::longitude },
        { "Distance", Channel::elapseddistance },
        { "Elevation", Channel::elevation },
        { "Temperature", Channel::temperature },
        { "Torque", Channel::torque },
        { "Cadence", Channel::cadence },
        { "Speed", Channel::speed },
        { "HeartRate", Channel::heartrate },
        { "PowerBalance", Channel::balance },
        { "Power", Channel::power },
    };
    for (const auto& [known, channel] : channels)
        if (equalsIgnoreCase(known, name))
            return channel;
    // RightPower is dropped without a message; other unknown names are logged, so that a new
    // channel gets noticed.
    if (!equalsIgnoreCase(name, "RightPower"))
        PKApp::current()->log("[JSON]Unknown channel named %s", name);
    return {};
}

std::vector<double> samplesOf(const PKJsonMember& channel)
{
    const PKJsonMember samples = channel.lookupMember("samples");
    std::vector<double> values(samples.size());
    // An unusable sample becomes a missing one and keeps its place, since the index is what ties
    // the channels together.
    for (size_t i = 0; i < values.size(); ++i)
        values[i] = outsideNumber(samples.at(i).numberValue());
    return values;
}

double convertedValue(std::string_view channel, double value)
{
    if (isMissingValue(value))
        return value;
    // Speeds arrive in m/s and are stored in km/h: 10 becomes 36. isMeasured has to see the
    // converted value.
    const double stored = channel == Channel::speed ? value * 3.6 : value;
    return isMeasured(channel, stored) ? stored : missingValue;
}

SampleSteps stepsBetween(const std::vector<double>& milliseconds)
{
    SampleSteps steps;
    // The first step runs from 0 to the first time. A row without a time adds no step; the next
    // one then spans the gap.
    double previous = 0;
    for (const double time : milliseconds)
        if (!isMissingValue(time)) {
            steps.add(toSeconds(time - previous));
            previous = time;
        }
    return steps;
}

bool readStart(const PKJson& json, PKDateTime& start)
{
    // The day serves only where startTime cannot be read.
    return start.parseISO8601(json.lookupMember("startTime").stringValue(), true)
        || start.parseISO8601(json.lookupMember("workoutDay").stringValue(), true);
}

// A channel on its way: samples has the rows of the file, values the rows written so far. Their
// indices drift apart, as fillRows skips rows and adds some for pauses. The pointer must stay
// valid while further columns are added.
struct JsonColumn {
    std::string_view channel;
    std::vector<double> samples;
    SampleColumns::Column* values;
};

void fillDistances(
    std::vector<JsonColumn>& sources, const std::vector<double>& milliseconds, const PauseRule& pauseRule)
{
    std::vector<double> seconds = milliseconds;
    for (double& time : seconds)
        if (!isMissingValue(time))
            time = toSeconds(time);
    // A row counts as having values as soon as one channel other than the time has a sample there,
    // be it the distance itself. Samples beyond the last time are ignored.
    std::vector<bool> hasValues(milliseconds.size());
    for (const JsonColumn& column : sources)
        for (size_t row = 0; row < std::min(milliseconds.size(), column.samples.size()); ++row)
            if (column.channel != Channel::elapsedtime && !isMissingValue(column.samples[row]))
                hasValues[row] = true;
    for (JsonColumn& column : sources)
        if (column.channel == Channel::elapseddistance)
            fillMetres(seconds, hasValues, column.samples, pauseRule);
}

// Answers when the last row ends.
double fillRows(SampleColumns& columns, std::vector<JsonColumn>& sources,
    const std::vector<double>& milliseconds, double addedMilliseconds, const PauseRule& pauseRule)
{
    // The time column exists here, as loadJSON returns early without times. The one for distances
    // may be absent.
    SampleColumns::Column* times = columns.find(Channel::elapsedtime);
    SampleColumns::Column* distances = columns.find(Channel::elapseddistance);
    fillDistances(sources, milliseconds, pauseRule);
    DistanceCounter distance;
    double lastTime = 0, shift = 0;
    for (size_t row = 0; row < milliseconds.size(); ++row) {
        if (isMissingValue(milliseconds[row]))
            continue;
        double time = toSeconds(milliseconds[row] + addedMilliseconds) + shift;
        const double step = roundToThousandths(time - lastTime);
        if (step > pauseRule.longestStep && !nearlyEqual(step, pauseRule.longestStep)) {
            // After a row at 100 s, let the next sample come at 30000 s, with a stepBeside of 1 s.
            // The pause would last 29899 s, which is 8299 s too long. The sample moves to 21701 s,
            // the pause ends at 21700 s, and the shift moves all later rows by as much.
            const double excess = std::max(0.0, time - pauseRule.stepBeside - lastTime - longestPause);
            shift -= excess;
            time -= excess;
            lastTime = time - pauseRule.stepBeside;
            columns.appendRow();
            times->back() = lastTime;
            SampleColumns::setLast(distances, distance.last());
        }
        // Keeps the times rising: a repeated or earlier time writes no row. Nor does a first
        // sample at 0, because a row ends at its time and this one would have no length.
        constexpr double smallestStep = 0.005;
        if (time - lastTime < smallestStep)
            continue;
        lastTime = time;
        columns.appendRow();
        times->back() = time;
        for (JsonColumn& column : sources) {
            if (column.values == times)
                continue;
            // A channel may have fewer samples than there are times. The distance goes through the
            // counter, which depends on getting the rows in order and once each.
            const double sample = row < column.samples.size() ? column.samples[row] : missingValue;
            column.values->back()
                = column.values == distances ? distance.next(sample) : convertedValue(column.channel, sample);
        }
    }
    return lastTime;
}

void addLaps(PKWorkoutDocument& document, const PKJsonMember& laps, double addedMilliseconds, double end)
{
    for (size_t i = 0; i < laps.size(); ++i) {
        const PKJsonMember lap = laps.at(i);
        const std::string name = lap.lookupMember("name").stringValue();
        const double beginMilliseconds = outsideNumber(lap.lookupMember("begin").numberValue());
        const double endMilliseconds = outsideNumber(lap.lookupMember("end").numberValue());
        if (name.empty() || isMissingValue(beginMilliseconds) || isMissingValue(endMilliseconds))
            continue;
        // Only the beginning is moved; in the length the offset cancels out. With -3600000 added,
        // a lap from 3660000 to 3960000 ms starts at 60 s and lasts 300 s.
        addLap(document, name, toSeconds(beginMilliseconds + addedMilliseconds),
            toSeconds(endMilliseconds - beginMilliseconds), end);
    }
}

} // namespace

bool PKWorkoutDocument::loadJSON(PKReader& reader, std::string&)
{
    std::string text;
    if (!reader.readAll(text))
        return false;
    PKJson json;
    if (!json.parse(text)) {
        PKApp::current()->log("Bad json loading document %s.", reader.path());
        return false;
    }
    if (PKDateTime start; readStart(json, start))
        setStartDateTime(start);
    setServiceWorkoutId(json.lookupMember("workoutId").intValue());
    setDeviceMakeAndModel("CobaltMeadows", "JSON");
    addDevice("CobaltMeadows JSON");
    const PKJsonMember detail = json.lookupMember("detaildata");
    const PKJsonMember channels = detail.lookupMember("flatSamples").lookupMember("channels");

    std::vector<JsonColumn> sources;
    std::vector<double> milliseconds;
    SampleColumns columns;
    for (size_t i = 0; i < channels.size(); ++i) {
        const PKJsonMember channel = channels.at(i);
        const std::string_view key = channelOfJsonName(channel.lookupMember("name").stringValue());
        if (key.empty())
            continue;
        std::vector<double> samples = samplesOf(channel);
        // Copied before the samples are moved into sources. This comes ahead of the check for a
        // second channel, so a later array of times counts even where the first one was empty.
        if (key == Channel::elapsedtime && !samples.empty())
            milliseconds = samples;
        if (columns.find(key)) // a second one of that name
            continue;
        SampleColumns::Column& values = columns.add(key, samples.size() + 1);
        sources.push_back({ key, std::move(samples), &values });
    }
    if (milliseconds.empty())
        return true;
    const SampleSteps steps = stepsBetween(milliseconds);
    // Measured against all rows, including those without a time: 101 rows from 0 to 100 s have 100
    // equal steps, a share of 0.99, and the interval is 1 s.
    const double interval = steps.dominant(0.95, milliseconds.size());
    setRecordingInterval(interval);
    // Some recordings count their time from the start of the day's first one.
    const double addedMilliseconds
        = !isMissingValue(milliseconds[0]) && milliseconds[0] > oneMinute ? -milliseconds[0] : 0;
    // The 0 says that the file tells no ridden time.
    const double end = fillRows(columns, sources, milliseconds, addedMilliseconds,
        steps.pauseRule(interval, 0, toSeconds(oneMinute)));
    addRecording(*this, columns.makeFrame());
    addEntireWorkoutRange();
    addLaps(*this, detail.lookupMember("lapsStats"), addedMilliseconds, end);
    return true;
}

bool jsonWorkoutDateTime(PKReader& reader, PKDateTime& start)
{
    // Parses the whole file, and takes the date from the same members as loadJSON, so both agree
    // on the start.
    std::string text;
    PKJson json;
    return reader.readAll(text) && json.parse(text) && readStart(json, start);
}
