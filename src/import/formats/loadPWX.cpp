#include "core/channelTables.h"
#include "core/encoding/PKReader.h"
#include "core/text/formatString.h"
#include "core/text/text.h"
#include "import/formats/dateSniffers.h"
#include "import/formats/fillWorkout.h"
#include "import/formats/pwxFormat.h"
#include "import/formats/SampleColumns.h"
#include "import/formats/xmlValues.h"
#include "workout/document/PKWorkoutDocument.h"

#include <algorithm>
#include <optional>
#include <ranges>
#include <set>

#include <tinyxml2.h>

using tinyxml2::XMLElement;

namespace {

bool isNamed(const XMLElement& element, std::string_view name)
{
    return equalsIgnoreCase(element.Name(), name);
}

double childNumber(const XMLElement& parent, const char* name)
{
    const XMLElement* child = parent.FirstChildElement(name);
    return child && !elementText(child).empty() ? numberOf(child) : missingValue;
}

// Missing for a number beyond all reason, and for the 0 of a plan that nobody has done.
double totalBelow(double limit, double value)
{
    return value > 0 && value < limit ? value : missingValue;
}

bool readStart(const XMLElement& element, PKDateTime& start)
{
    constexpr size_t shortest = std::string_view("2018-04-27T10:30:00").size();
    const std::string_view text = trimmedElementText(&element);
    return text.size() >= shortest && start.parseISO8601(text, false);
}

bool isOurs(const XMLElement& element)
{
    return element.GetDocument()->RootElement()->Attribute("creator", pwxCreator);
}

// Whether a sample tells more than its time and distance.
bool hasSensorValues(const XMLElement& sample)
{
    const XMLElement* value = sample.FirstChildElement();
    while (value && (isNamed(*value, "timeoffset") || isNamed(*value, "dist")))
        value = value->NextSiblingElement();
    return value;
}

// An element of a workout. They are sorted by time, then by distance.
struct Entry {
    const XMLElement* element;
    double time; // -1 where it has none
    double metres;
};

// Whether a sample tells the distance at its beginning, as some programs write it, and not at its end, as
// this one does. Where steps differ in length, her speeds are more even in the right reading. A single sample
// does not decide: between the equal lengths of a swim, only the first and the last step make a difference.
bool areCountedAtBeginnings(const std::vector<double>& times, const std::vector<double>& metres)
{
    double beginnings = 0, ends = 0; // her speeds, squared and weighted by time, in either reading
    double most = 0; // of one sample
    std::optional<size_t> last; // the last sample with a distance
    for (size_t i = 0; i + 1 < times.size(); ++i) {
        if (isMissingValue(metres[i]) || times[i] == times[i + 1])
            continue;
        if (last) {
            const double moreMetres = std::max(metres[i] - metres[*last], 0.0); // the count may begin anew
            const double square = moreMetres * moreMetres / (times[i] - times[*last]);
            beginnings += square;
            most = std::max(most, square);
            ends += moreMetres * moreMetres / (times[i + 1] - times[*last + 1]);
        }
        last = i;
    }
    return beginnings + most < ends;
}

// Gives each sample the distance at its end where the file tells that at its beginning: it is the next
// sample's.
void moveDistancesToEnds(std::vector<Entry>& entries, const PauseRule& pauseRule)
{
    std::vector<Entry*> samples;
    std::vector<double> times, metres;
    std::vector<bool> hasValues;
    for (Entry& entry : entries) {
        if (entry.time < 0 || !isNamed(*entry.element, "sample"))
            continue;
        samples.push_back(&entry);
        times.push_back(entry.time);
        metres.push_back(entry.metres);
        hasValues.push_back(entry.element->FirstChildElement() != entry.element->LastChildElement());
    }
    if (!areCountedAtBeginnings(times, metres))
        return;
    fillMetres(times, hasValues, metres, pauseRule);
    double metresAtEnd = missingValue; // of all samples of one instant
    for (size_t i = samples.size(); i-- > 0;) {
        if (i + 1 < samples.size() && times[i] < times[i + 1])
            metresAtEnd = metres[i + 1];
        samples[i]->metres = metresAtEnd;
    }
}

// For a file that has a sample for each pause: however long a step is, it is none.
constexpr PauseRule noLongSteps { INFINITY, INFINITY, INFINITY };

// One "workout" of the file on its way into the document. A sample holds its values until the next one
// begins, so each is written when the next is known.
class PwxWorkout {
public:
    explicit PwxWorkout(PKWorkoutDocument& document)
        : _document(document)
    {
    }
    bool read(const XMLElement&);
    bool hasSamples() const { return _time != nullptr; }
    void addSegments();

private:
    struct Segment {
        std::string name;
        double start;
        double length;
    };

    void readSummary(const XMLElement& summary);
    std::vector<Entry> sortedElements(const XMLElement&) const;
    void survey(const std::vector<Entry>&);
    bool tellsPauses(const std::vector<Entry>&) const;
    void createColumns(size_t sampleCount);
    bool dispatch(const Entry&);
    void readSegment(const XMLElement&);
    void addSample(const Entry& next);
    void finishSamples();
    void writeSample(const Entry& sample, double following);
    void shareRow(const Entry& sample);
    void writePause(double end);
    void writeValues(const Entry& sample, double end);
    double timeOf(const Entry& sample) const
    {
        return roundToThousandths(childNumber(*sample.element, "timeoffset") + _timeShift);
    }

    PKWorkoutDocument& _document;
    PKWorkoutTotals _totals;
    double _riddenTime = 0; // without the pauses; 0 when the file does not say
    std::vector<Segment> _segments;
    std::set<std::string, std::less<>> _names;
    double _interval = missingValue;
    PauseRule _pauseRule;

    SampleColumns _columns;
    SampleColumns::Column* _time = nullptr;
    SampleColumns::Column* _distance = nullptr;
    const Entry* _pending = nullptr;
    double _lastTime = 0;
    double _timeShift = 0;
    DistanceCounter _counter;
    bool _isGapRow = false; // whether the last row ends a pause
};

void PwxWorkout::readSummary(const XMLElement& summary)
{
    constexpr double largest = 1e10; // m or J
    constexpr double longestShift = 359999; // 99:59:59; the first sample would last as long
    const double beginning = childNumber(summary, "beginning");
    if (!isMissingValue(beginning) && -beginning < longestShift)
        _timeShift = -beginning;
    _totals.duration = totalBelow(longestWorkout, roundToThousandths(childNumber(summary, "duration")));
    const double stopped = childNumber(summary, "durationstopped");
    if (isOurs(summary) && !isMissingValue(_totals.duration) && !isMissingValue(stopped))
        _riddenTime = _totals.duration - stopped;
    if (const double metres = totalBelow(largest, childNumber(summary, "dist")); !isMissingValue(metres))
        _totals.distance = metres / 1000;
    _totals.work = totalBelow(largest, childNumber(summary, "work"));
}

std::vector<Entry> PwxWorkout::sortedElements(const XMLElement& workout) const
{
    const auto orFirst = [](double value) { return isMissingValue(value) ? -1 : value; };
    std::vector<Entry> entries;
    for (const XMLElement* element = workout.FirstChildElement(); element;
         element = element->NextSiblingElement()) {
        const bool hasTime = element->FirstChildElement("timeoffset");
        const double time = childNumber(*element, "timeoffset");
        if (!isNamed(*element, "sample") || !hasTime || time <= longestWorkout)
            entries.push_back({ element, orFirst(time), childNumber(*element, "dist") });
    }
    std::ranges::stable_sort(
        entries, {}, [&](const Entry& entry) { return std::pair(entry.time, orFirst(entry.metres)); });
    return entries;
}

void PwxWorkout::survey(const std::vector<Entry>& entries)
{
    SampleSteps steps;
    size_t sampleCount = 0;
    double largest = 0, previous = 0;
    for (const Entry& entry : entries) {
        if (isNamed(*entry.element, "segment"))
            readSegment(*entry.element);
        if (!isNamed(*entry.element, "sample"))
            continue;
        ++sampleCount;
        for (const XMLElement* value = entry.element->FirstChildElement(); value;
             value = value->NextSiblingElement())
            if (!isNamed(*value, "extension"))
                _names.emplace(value->Name());
        largest = std::max(largest, entry.time);
        steps.add(entry.time - previous);
        previous = std::max(previous, entry.time);
    }

    _interval = steps.dominant(0.9, steps.count());
    if (_riddenTime > 0)
        steps.add(_totals.duration - previous); // the last sample's
    constexpr double acceptedStep = 30;
    _pauseRule = tellsPauses(entries) ? noLongSteps : steps.pauseRule(_interval, _riddenTime, acceptedStep);
    _document.setRecordingInterval(_interval);
    if (_names.size() >= 2 && _names.contains("timeoffset"))
        createColumns(sampleCount);
    if ((hasSamples() || largest > 0) && (isMissingValue(_totals.duration) || _totals.duration < largest))
        _totals.duration = largest + (isMissingValue(_interval) ? 0 : _interval);
    for (const Segment& segment : _segments) {
        const double end = roundToThousandths(segment.start + segment.length);
        if (end > 0 && (isMissingValue(_totals.duration) || _totals.duration < end))
            _totals.duration = end;
    }
}

// Whether each pause, and each stretch that was cut, has a sample of its own. This program writes one where
// it knows the distance. The samples with sensor values then last as long as she rode.
bool PwxWorkout::tellsPauses(const std::vector<Entry>& entries) const
{
    constexpr double rounding = 0.01;
    double seconds = 0, end = _totals.duration;
    for (const Entry& entry : entries | std::views::reverse) {
        if (!isNamed(*entry.element, "sample"))
            continue;
        seconds += hasSensorValues(*entry.element) ? end - entry.time : 0;
        end = entry.time;
    }
    return _names.contains("dist") && _riddenTime > 0 && std::fabs(seconds - _riddenTime) < rounding;
}

void PwxWorkout::createColumns(size_t sampleCount)
{
    const size_t expectedRows = sampleCount + sampleCount / 5;
    _time = &_columns.add(Channel::elapsedtime, expectedRows);
    for (const std::string& name : _names)
        if (const PwxValue* value = pwxValueForElement(name))
            _columns.add(value->channel, expectedRows);
    _distance = _columns.find(Channel::elapseddistance);
}

double storedNumber(const PwxValue& value, double number)
{
    if (isMissingValue(number))
        return number;
    const double stored = number * value.stored;
    constexpr double noTemperature = 100;
    if (!isMeasured(value.channel, stored)
        || (value.channel == Channel::temperature && number >= noTemperature))
        return missingValue;
    return clampChannelValue(value.channel, stored);
}

void PwxWorkout::writeValues(const Entry& sample, double end)
{
    if (!isMissingValue(end))
        _time->back() = end;
    double power = missingValue, rightPower = missingValue;
    for (const XMLElement* child = sample.element->FirstChildElement(); child;
         child = child->NextSiblingElement()) {
        const PwxValue* value = pwxValueForElement(child->Name());
        if (!value || value->channel == Channel::elapseddistance)
            continue;
        const double number = numberOf(child);
        if (value->channel == Channel::power)
            power = number;
        if (value->channel == Channel::balance) {
            rightPower = number;
            continue;
        }
        double& cell = _columns.find(value->channel)->back();
        if (isMissingValue(cell))
            cell = storedNumber(*value, number);
    }
    if (_distance && isMissingValue(_distance->back()) && !isMissingValue(sample.metres))
        _distance->back() = _counter.next(sample.metres);
    if (!isMissingValue(rightPower) && !isMissingValue(power) && power != 0)
        SampleColumns::setLast(
            _columns.find(Channel::balance), clampChannelValue(Channel::balance, rightPower / power));
}

void PwxWorkout::addSample(const Entry& next)
{
    if (!hasSamples() || isMissingValue(childNumber(*next.element, "timeoffset")))
        return;
    if (const Entry* sample = std::exchange(_pending, &next))
        writeSample(*sample, timeOf(next));
    else if (isOurs(*next.element) && timeOf(next) > 0)
        writePause(timeOf(next)); // the beginning was cut off
}

// The last sample lasts until the end of the workout, but no longer than one before a pause.
void PwxWorkout::finishSamples()
{
    if (!_pending || nearlyEqual(_lastTime, roundToThousandths(_totals.duration)))
        return;
    const double end = std::max(_lastTime, _totals.duration);
    writeSample(*_pending, std::min(end, timeOf(*_pending) + _pauseRule.stepBeside));
}

// Writes a sample, which lasts until the following one begins. Before a pause it ends as it would without
// one, and a row for the pause follows.
void PwxWorkout::writeSample(const Entry& sample, double following)
{
    const double start = timeOf(sample);
    if (start < 0 || start >= _totals.duration)
        return;
    if (nearlyEqual(following, start)) {
        shareRow(sample);
        return;
    }
    const double step = roundToThousandths(following - start);
    const bool isPause = step > _pauseRule.longestStep && !nearlyEqual(step, _pauseRule.longestStep);
    const double end = isPause ? start + _pauseRule.stepBeside : following;
    if (!_columns.rowCount() || !isMissingValue(SampleColumns::last(_time))) {
        _columns.appendRow();
        _isGapRow = false;
    }
    writeValues(sample, end);
    _lastTime = roundToThousandths(end);
    if (isPause)
        writePause(following);
}

// Two samples of one instant share the row that ends there. At the very start that row has no time yet: it
// will end with the second one.
void PwxWorkout::shareRow(const Entry& sample)
{
    if (_isGapRow)
        return;
    if (!_columns.rowCount())
        _columns.appendRow();
    writeValues(sample, missingValue);
}

void PwxWorkout::writePause(double end)
{
    if (const double excess = end - _lastTime - longestPause; excess > 0) {
        _timeShift -= excess;
        end -= excess;
        _totals.duration -= excess;
    }
    _columns.appendRow();
    _isGapRow = true;
    SampleColumns::setLast(_time, end);
    SampleColumns::setLast(_distance, _counter.last());
    _lastTime = roundToThousandths(end);
}

void PwxWorkout::readSegment(const XMLElement& element)
{
    const XMLElement* summary = element.FirstChildElement("summarydata");
    if (!summary)
        return;
    const double start = roundToThousandths(childNumber(*summary, "beginning"));
    const double length = roundToThousandths(childNumber(*summary, "duration"));
    if (isMissingValue(start) || isMissingValue(length) || length <= 0)
        return;
    std::string name(elementText(element.FirstChildElement("name")));
    if (name.empty())
        name = formatString("Lap %u", _segments.size() + 1);
    _segments.push_back({ std::move(name), start, length });
}

// False only for a start that is no date.
bool PwxWorkout::dispatch(const Entry& entry)
{
    const XMLElement& element = *entry.element;
    if (isNamed(element, "sample")) {
        addSample(entry);
    } else if (isNamed(element, "sporttype")) {
        _document.setSportType(pwxSportFromText(elementText(&element)));
    } else if (isNamed(element, "cmt")) {
        if (const std::string text = trimmedText(elementText(&element)); !text.empty())
            _document.addNotesFromText(text);
    } else if (isNamed(element, "goal")) {
        const std::string description = _document.description();
        _document.setDescription(
            description + (description.empty() ? "" : "\n") + trimmedText(elementText(&element)));
    } else if (isNamed(element, "title")) {
        _document.setTitle(trimmedText(elementText(&element)));
    } else if (isNamed(element, "code")) {
        _document.setCode(trimmedText(elementText(&element)));
    } else if (isNamed(element, "device")) {
        _document.setDeviceMakeAndModel(
            elementText(element.FirstChildElement("make")), elementText(element.FirstChildElement("model")));
    } else if (isNamed(element, "time")) {
        PKDateTime start;
        if (!readStart(element, start))
            return false;
        _document.setStartDateTime(start);
    }
    return true;
}

bool PwxWorkout::read(const XMLElement& workout)
{
    if (const XMLElement* summary = workout.FirstChildElement("summarydata"))
        readSummary(*summary);
    std::vector<Entry> entries = sortedElements(workout);
    survey(entries);
    if (isMissingValue(_interval) && !isOurs(workout)) // with equal steps, speeds tell nothing
        moveDistancesToEnds(entries, _pauseRule);
    if (!hasSamples())
        setTotalsWithoutSamples(_document, _totals);
    for (const Entry& entry : entries)
        if (!dispatch(entry))
            return false;
    finishSamples();
    if (!_columns.rowCount())
        return true;
    const double total = isMissingValue(_totals.distance) ? 0 : _totals.distance;
    addRecording(_document, _columns.makeFrame(), total);
    // A total that differs from the samples was typed in, as from a treadmill. Only this program writes one.
    constexpr double rounding = 0.01;
    if (isOurs(workout) && total > 0 && _distance && std::fabs(total - _counter.last()) > rounding)
        _document.setCompletedTotals({ .distance = total });
    return true;
}

void PwxWorkout::addSegments()
{
    for (const Segment& segment : _segments)
        addLap(_document, segment.name, segment.start, segment.length, _lastTime);
}

const XMLElement* pwxRoot(const tinyxml2::XMLDocument& xml)
{
    const XMLElement* root = xml.RootElement();
    return root && isNamed(*root, "pwx") ? root : nullptr;
}

} // namespace

bool PKWorkoutDocument::loadPWX(PKReader& reader, std::string& error)
{
    std::string bytes;
    reader.readAll(bytes);
    setOriginalFile("pwx", bytes);
    setDeviceMakeAndModel("CobaltMeadows", "PWX");
    tinyxml2::XMLDocument xml;
    if (!parseXml(bytes, xml, error))
        return false;
    const XMLElement* root = pwxRoot(xml);
    if (!root) {
        error = "Missing pwx root.";
        return false;
    }
    bool hasSamples = false;
    for (const XMLElement* workout = root->FirstChildElement("workout"); workout;
         workout = workout->NextSiblingElement("workout")) {
        PwxWorkout part(*this);
        if (!part.read(*workout))
            return false;
        if (hasSamples && part.hasSamples()) {
            error = severalWorkoutsError;
            return false;
        }
        hasSamples |= part.hasSamples();
        if (hasSamples) {
            addEntireWorkoutRange();
            part.addSegments();
        }
    }
    return true;
}

bool pwxWorkoutDateTime(PKReader& reader, PKDateTime& start)
{
    std::string bytes, error;
    reader.readAll(bytes);
    tinyxml2::XMLDocument xml;
    if (!parseXml(bytes, xml, error))
        return false;
    const XMLElement* root = pwxRoot(xml);
    const XMLElement* workout = root ? root->FirstChildElement("workout") : nullptr;
    const XMLElement* time = workout ? workout->FirstChildElement("time") : nullptr;
    return time && readStart(*time, start);
}
