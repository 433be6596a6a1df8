#include "workout/PKWorkoutRangeItem.h"

#include "core/app/PKApp.h"
#include "core/channelTables.h"
#include "core/encoding/digest.h"
#include "core/encoding/fieldNumbers.h"
#include "core/encoding/PKDecoder.h"
#include "core/keys.h"
#include "core/objects/PKThread.h"
#include "core/text/text.h"
#include "core/units/timeUnits.h"
#include "workout/computedRanges.h"
#include "workout/document/PKWorkoutDocument.h"
#include "workout/evaluation.h"
#include "workout/rangeMetrics.h"
#include "workout/rows.h"

#include <algorithm>

namespace {

double withoutNoise(double seconds)
{
    return seconds < 0.001 ? 0 : seconds;
}

std::string timeLiteral(double seconds)
{
    return isMissingValue(seconds) ? std::string() : expressionDurationUnits().format(seconds);
}

} // namespace

PKWorkoutRangeItem::PKWorkoutRangeItem(
    std::string_view displayName, std::string_view identifier, Kind kind, double start, double length)
    : PKRangeItemBase(displayName, identifier)
    , _kind(kind)
{
    setExtent(start, length);
}

PKWorkoutRangeItem::PKWorkoutRangeItem(const PKWorkoutRangeItem& other)
    : PKRangeItemBase(other)
{
    std::lock_guard lock(other._mutex);
    _kind = other._kind;
    _start = other._start;
    _length = other._length;
    _from = other._from;
    _to = other._to;
    _metrics = other._metrics;
    _stamp = other._stamp;
}

std::unique_ptr<PKRangeItemBase> PKWorkoutRangeItem::clone() const
{
    return std::make_unique<PKWorkoutRangeItem>(*this);
}

// Extent

double PKWorkoutRangeItem::start() const
{
    std::lock_guard lock(_mutex);
    return _start;
}

double PKWorkoutRangeItem::length() const
{
    std::lock_guard lock(_mutex);
    return _length;
}

double PKWorkoutRangeItem::end() const
{
    std::lock_guard lock(_mutex);
    return isMissingValue(_start) || isMissingValue(_length) ? missingValue : _start + _length;
}

void PKWorkoutRangeItem::setExtent(double start, double length)
{
    _start = withoutNoise(start);
    _length = withoutNoise(length);
    const bool hasEnd = !isMissingValue(_start) && !isMissingValue(_length);
    const double end = hasEnd ? _start + _length : missingValue;
    _from = { timeLiteral(_start), _start };
    _to = { timeLiteral(end), end };
    ++_boundaryVersion;
}

void PKWorkoutRangeItem::setStart(double start)
{
    std::lock_guard lock(_mutex);
    setExtent(start, _length);
}

void PKWorkoutRangeItem::setLength(double length)
{
    std::lock_guard lock(_mutex);
    setExtent(_start, length);
}

std::string PKWorkoutRangeItem::fromText() const
{
    std::lock_guard lock(_mutex);
    return _from.text;
}

std::string PKWorkoutRangeItem::toText() const
{
    std::lock_guard lock(_mutex);
    return _to.text;
}

void PKWorkoutRangeItem::setText(Boundary PKWorkoutRangeItem::*boundary, std::string_view text)
{
    std::string trimmed(text);
    trimText(trimmed);
    std::lock_guard lock(_mutex);
    this->*boundary = { std::move(trimmed), {} };
    ++_boundaryVersion;
}

void PKWorkoutRangeItem::setFromText(std::string_view text)
{
    setText(&PKWorkoutRangeItem::_from, text);
}

void PKWorkoutRangeItem::setToText(std::string_view text)
{
    setText(&PKWorkoutRangeItem::_to, text);
}

double PKWorkoutRangeItem::evaluate(Boundary PKWorkoutRangeItem::*boundary, const PKWorkoutDocument& workout,
    bool holdsNoLock, PKThread* thread)
{
    std::unique_lock lock(_mutex);
    const Boundary known = this->*boundary;
    const unsigned version = _boundaryVersion;
    lock.unlock();
    if (known.value)
        return *known.value;
    if (!holdsNoLock && needsOtherWorkouts(known.text))
        return missingValue;
    const double value = evaluateWorkoutTime(workout, known.text, thread);
    if (thread && thread->shouldQuit())
        return missingValue; // what was broken off says nothing
    lock.lock();
    if (version == _boundaryVersion)
        (this->*boundary).value = value;
    return value;
}

void PKWorkoutRangeItem::evaluateTexts(const PKWorkoutDocument& workout, PKThread* thread)
{
    evaluate(&PKWorkoutRangeItem::_from, workout, true, thread);
    evaluate(&PKWorkoutRangeItem::_to, workout, true, thread);
}

static bool isInside(const PKWorkoutDocument& workout, double seconds, double tolerance = 0)
{
    const double length = workout.recordedLength();
    return !isMissingValue(seconds) && !isMissingValue(length) && seconds >= 0
        && seconds <= length + tolerance;
}

bool PKWorkoutRangeItem::evaluateFromText(const PKWorkoutDocument& workout)
{
    return isInside(workout, evaluate(&PKWorkoutRangeItem::_from, workout));
}

// A device's last lap may end after the last sample: its clock tells parts of a second, and some devices
// write a sample every few seconds only.
bool PKWorkoutRangeItem::evaluateToText(const PKWorkoutDocument& workout)
{
    const double tolerance = hasTag(RangeTag::device) ? 10 : 0;
    return isInside(workout, evaluate(&PKWorkoutRangeItem::_to, workout), tolerance);
}

// Names and order

std::string_view PKWorkoutRangeItem::unitsKey() const
{
    return UnitsKey::hhmmss;
}

std::string PKWorkoutRangeItem::sortKey() const
{
    if (name() == RangeId::all)
        return "00";
    const auto tags = this->tags();
    std::lock_guard lock(_mutex);
    constexpr double longest = 1e7;
    const auto shown = [](double value) { return isMissingValue(value) ? 0 : value; };
    return formatStringLocale("%02d%012.3f%012.3f", tags.empty() ? 99 : rangeTagKind(*tags.begin()),
        shown(_start), longest - shown(_length));
}

bool PKWorkoutRangeItem::hasTag(std::string_view wanted) const
{
    return hasTagNamed(wanted, workoutRangeTagDisplayName);
}

std::string workoutRangeTagDisplayName(std::string_view tag)
{
    constexpr std::pair<std::string_view, std::string_view> names[] = {
        { RangeId::all, "All Ranges" },
        { RangeTag::user, "User Ranges" },
        { RangeTag::device, "Laps" },
        { RangeTag::intervals, "Intervals" },
        { RangeTag::climbs, "Climbs" },
        { RangeTag::segments, "Segments" },
    };
    for (const auto& [known, displayName] : names)
        if (tag == known)
            return std::string(displayName);
    if (tag.starts_with(RangeTag::best))
        return "Peak " + channelDisplayName(tag.substr(RangeTag::best.size()));
    return std::string(tag);
}

// Metrics

static double valueOf(const PKMetricMap& metrics, std::string_view name)
{
    const auto found = metrics.find(name);
    return found == metrics.end() ? 0 : found->second;
}

// The metrics of a run or swim. Where she typed less time than was recorded, only that much of the recording
// counts, as she may have stopped her watch long after the finish. But all of it does when that comes nearer
// to the typed distance: then she left out her stops on the way.
static PKMetricMap measureUntilFinish(const PKMetricMap& recorded, const PKDataFrameList& frames,
    std::string_view sportGroup, const PKWorkoutTotals& typed)
{
    if (isMissingValue(typed.duration) || typed.duration <= 0
        || typed.duration >= valueOf(recorded, Metric::duration))
        return recorded;
    const double start = valueOf(recorded, Metric::begintime);
    const double length
        = lengthOfRecorded(frames, start, valueOf(recorded, Metric::elapsedduration), typed.duration);
    const PKMetricMap untilFinish = computeRangeMetrics(frames, start, length, sportGroup);
    const auto offBy = [&](const PKMetricMap& metrics) {
        return std::fabs(valueOf(metrics, Metric::distance) / typed.distance - 1);
    };
    // If she typed less time than she moved, she may have strolled on after the finish. Then the whole
    // recording must be clearly nearer, as watches are a little off. Otherwise it need only be nearer at all:
    // she stood for all of the missing time, and went on after that stop.
    const bool mayHaveStrolled = typed.duration < valueOf(recorded, Metric::movingduration);
    const double tolerance = mayHaveStrolled ? 0.02 : 0; // of the distance
    return offBy(untilFinish) > offBy(recorded) + tolerance ? recorded : untilFinish;
}

// Corrects the pace of a run or swim by the distance and the time that she typed: a treadmill shows another
// distance than the watch on her wrist, or the watch dies on the way. The samples stand for the whole
// workout: fewer kilometres or more time than were recorded make her slower. Less time first leaves out her
// stops, and makes her faster only when it is less than the time in which she moved.
//
// Where the watch saw less than half of the typed distance, or more than twice as much, as in the car, its
// speeds say nothing: the pace is the typed time by the typed distance. The recorded duration and distance
// stay beside the typed ones.
static void correctPace(PKMetricMap& metrics, const PKDataFrameList& frames, std::string_view sportGroup,
    const PKWorkoutTotals& typed)
{
    const auto isPositive = [](double value) { return !isMissingValue(value) && value > 0; };
    const bool isRun = sportGroup == SportGroup::run;
    if (!(isRun || sportGroup == SportGroup::swim) || !isPositive(typed.distance)
        || valueOf(metrics, Metric::duration) <= 0)
        return;
    const PKMetricMap measured = measureUntilFinish(metrics, frames, sportGroup, typed);
    const double recorded = valueOf(measured, Metric::duration);
    const double moving = std::min(valueOf(measured, Metric::movingduration), recorded);
    const double duration = isPositive(typed.duration) ? typed.duration : recorded;
    const double kept = std::clamp(duration, moving, recorded); // without the stops that she left out
    const double longer = duration / kept;
    const double seen = valueOf(measured, Metric::distance) / typed.distance;
    // Half, less a length that was missed: a pool of 50 m is easily taken for one of 25.
    constexpr double leastSeen = 0.45;
    const bool isPaceKnown = seen >= leastSeen && seen <= 1 / leastSeen;
    for (const auto metric : { Metric::tssduration, Metric::movingduration })
        if (const double seconds = std::min(valueOf(measured, metric), kept); seconds > 0)
            metrics[std::string(metric)] = isPaceKnown ? seconds * longer : duration;
    if (!isRun)
        return;
    // Takes her stops out of the pace. It comes from the mean of the speeds' fourth powers, in which a stop
    // counts as 0.
    const double paceWithoutStops = valueOf(measured, Metric::ngp) * fourthRoot(kept / recorded);
    double pace = isPaceKnown ? paceWithoutStops * seen * longer : 0;
    if (pace <= 0)
        pace = duration / 60 / typed.distance;
    metrics[std::string(Metric::ngp)] = pace;
    if (const double pulse = valueOf(measured, std::string(Channel::heartrate) + ":avg"); pulse > 0)
        metrics[std::string(Metric::ef)] = 1000 / pace / pulse;
}

bool PKWorkoutRangeItem::updateMetrics(const PKWorkoutDocument& workout)
{
    const double from = evaluate(&PKWorkoutRangeItem::_from, workout);
    const double to = evaluate(&PKWorkoutRangeItem::_to, workout);
    const double longest = workout.recordedLength();
    if (isMissingValue(longest) || isMissingValue(from) || isMissingValue(to))
        return false;
    const double start = std::clamp(from, 0.0, longest);
    const double length = std::clamp(to, start, longest) - start;
    if (length <= 0) {
        std::lock_guard lock(_mutex);
        _start = start;
        _length = 0;
        _metrics.clear();
        _stamp.clear();
        return false;
    }

    const auto frames = workout.frames();
    const std::string sport = workout.sportType();
    const PKAthleteValues athlete = workout.currentAthleteValues();
    const PKThresholds thresholds { athlete.thresholdPower, athlete.thresholdPace,
        athlete.thresholdSwimPace };
    const PKWorkoutTotals typed = name() == RangeId::all ? workout.completedTotals() : PKWorkoutTotals();
    const std::string stamp = hexDigest(
        PKApp::current()->digest(formatStringLocale("%s %.17g %.17g %.17g %.17g %.17g %.17g %.17g %.17g",
            recordingStamp(*frames, sport), start, length, thresholds.power, thresholds.pace,
            thresholds.swimPace, typed.stress, typed.duration, typed.distance)));
    {
        std::lock_guard lock(_mutex);
        if (stamp == _stamp)
            return false;
    }

    PKMetricMap metrics
        = computeRangeMetrics(*frames, start, length, sportGroup(sport), channelOfPeak(name()));
    correctPace(metrics, *frames, sportGroup(sport), typed);
    const auto load = computeLoad(
        [&](std::string_view name) {
            if (name == Metric::distance && !isMissingValue(typed.distance))
                return typed.distance;
            const auto found = metrics.find(name);
            return found == metrics.end() ? missingValue : found->second;
        },
        sport, thresholds, typed.stress);
    for (const auto& [name, value] :
        { std::pair(Metric::if_, load.intensity), std::pair(Metric::tss, load.stress) })
        if (!isMissingValue(value))
            metrics[std::string(name)] = value;

    std::lock_guard lock(_mutex);
    // A range that was moved meanwhile is measured again by the thread that moved it.
    if (_from.value != from || _to.value != to)
        return true;
    _start = start;
    _length = length;
    _metrics = std::move(metrics);
    _stamp = stamp;
    return true;
}

double PKWorkoutRangeItem::metricValue(std::string_view metric) const
{
    std::lock_guard lock(_mutex);
    const auto found = _metrics.find(metric);
    return found == _metrics.end() ? missingValue : found->second;
}

void PKWorkoutRangeItem::setMetricValue(std::string_view metric, double value)
{
    std::lock_guard lock(_mutex);
    if (isMissingValue(value))
        _metrics.erase(std::string(metric));
    else
        _metrics[std::string(metric)] = value;
}

PKMinMaxAvg PKWorkoutRangeItem::channelSummary(std::string_view channel) const
{
    const std::string name(channel);
    return { metricValue(name + ":min"), metricValue(name + ":max"), metricValue(name + ":avg") };
}

void PKWorkoutRangeItem::clip(double longest)
{
    std::lock_guard lock(_mutex);
    if (isMissingValue(_start) || isMissingValue(_length))
        return;
    _start = std::min(_start, longest);
    _length = std::min(_length, longest - _start);
}

void PKWorkoutRangeItem::dropStamp()
{
    std::lock_guard lock(_mutex);
    _stamp.clear();
    forgetValues();
}

// Forgets what the texts say, as the samples may have changed. A plain time keeps the number behind it, which
// has more digits than the text.
void PKWorkoutRangeItem::forgetValues()
{
    const double end = isMissingValue(_start) || isMissingValue(_length) ? missingValue : _start + _length;
    _from.value = _from.text == timeLiteral(_start) ? std::optional(_start) : std::nullopt;
    _to.value = _to.text == timeLiteral(end) ? std::optional(end) : std::nullopt;
    ++_boundaryVersion;
}

// What the four functions below have in common.
static PKLoad loadOf(const PKWorkoutRangeItem& range, std::string_view sport, const PKThresholds& thresholds,
    double stressOverride)
{
    return computeLoad([&](std::string_view metric) { return range.metricValue(metric); }, sport, thresholds,
        stressOverride);
}

double rangeNormalizedPower(const PKWorkoutRangeItem& range, std::string_view sport, double thresholdPower,
    double thresholdPace, double thresholdSwimPace, double stressOverride)
{
    if (isMissingValue(stressOverride))
        return range.metricValue(Metric::np);
    const auto load
        = loadOf(range, sport, { thresholdPower, thresholdPace, thresholdSwimPace }, stressOverride);
    return isMissingValue(load.intensity) || isMissingValue(thresholdPower) ? missingValue
                                                                            : load.intensity * thresholdPower;
}

double rangeNormalizedGradedPace(const PKWorkoutRangeItem& range, std::string_view sport,
    double thresholdPower, double thresholdPace, double thresholdSwimPace, double stressOverride)
{
    if (isMissingValue(stressOverride))
        return range.metricValue(Metric::ngp);
    const auto load
        = loadOf(range, sport, { thresholdPower, thresholdPace, thresholdSwimPace }, stressOverride);
    return isMissingValue(load.intensity) || load.intensity <= 0 || isMissingValue(thresholdPace)
        ? missingValue
        : thresholdPace / load.intensity;
}

double rangeIntensityFactor(const PKWorkoutRangeItem& range, std::string_view sport, double thresholdPower,
    double thresholdPace, double thresholdSwimPace, double stressOverride)
{
    return loadOf(range, sport, { thresholdPower, thresholdPace, thresholdSwimPace }, stressOverride)
        .intensity;
}

double rangeTrainingStressScore(const PKWorkoutRangeItem& range, std::string_view sport,
    double thresholdPower, double thresholdPace, double thresholdSwimPace, double stressOverride)
{
    return loadOf(range, sport, { thresholdPower, thresholdPace, thresholdSwimPace }, stressOverride).stress;
}

// The file

void PKWorkoutRangeItem::encode(PKEncoder& encoder) const
{
    const auto encodePresent = [](PKEncoder& record, uint32_t field, double value) {
        if (!isMissingValue(value))
            record.encodeDouble(field, value);
    };
    std::lock_guard lock(_mutex);
    encodeNames(encoder);
    encoder.encodeString(Field::rangeFromText, _from.text);
    encoder.encodeString(Field::rangeToText, _to.text);
    encoder.encodeInt(Field::rangeKind, int(_kind));
    encodePresent(encoder, Field::rangeBegin, _start);
    encodePresent(encoder, Field::rangeExtent, _length);
    encoder.encodeString(Field::rangeStamp, _stamp);
    PKEncoder& metrics = encoder.addObject(Field::rangeMetrics);
    for (const auto& [metric, value] : _metrics) {
        PKEncoder& entry = metrics.addObject(Field::mapEntry);
        entry.encodeString(Field::key, metric);
        entry.encodeDouble(Field::value, value);
    }
}

bool PKWorkoutRangeItem::decode(std::string_view bytes)
{
    const auto decodeMetrics = [this](std::string_view record) {
        PKDecoder entries(record);
        while (entries.readNext()) {
            std::string metric;
            double value = missingValue;
            PKDecoder entry(entries.valueSpan());
            while (entry.readNext())
                if (entry.fieldNumber() == Field::key)
                    metric = entry.stringValue();
                else if (entry.fieldNumber() == Field::value)
                    value = entry.doubleValue();
            if (!isMissingValue(value))
                _metrics[metric] = value;
        }
    };
    std::lock_guard lock(_mutex);
    PKDecoder fields(bytes);
    while (fields.readNext()) {
        if (decodeNameField(fields))
            continue;
        switch (fields.fieldNumber()) {
        case Field::rangeFromText:
            _from.text = fields.stringValue();
            break;
        case Field::rangeToText:
            _to.text = fields.stringValue();
            break;
        case Field::rangeKind:
            _kind = fields.intValue() ? Kind::User : Kind::Device;
            break;
        case Field::rangeBegin:
            _start = fields.doubleValue();
            break;
        case Field::rangeExtent:
            _length = fields.doubleValue();
            break;
        case Field::rangeMetrics:
            decodeMetrics(fields.valueSpan());
            break;
        case Field::rangeStamp:
            _stamp = fields.stringValue();
            break;
        }
    }
    // Forgets what an older program drew: while rides are measured, an interval may be lost and found again
    // on one of two computers, and both are to write the same file.
    _identityNumber = 0;
    forgetValues();
    return !name().empty();
}
