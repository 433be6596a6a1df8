#include "core/app/PKApp.h"
#include "core/encoding/PKReader.h"
#include "core/text/isAmong.h"
#include "core/text/text.h"
#include "import/formats/dateSniffers.h"
#include "import/formats/deviceClock.h"
#include "import/formats/fillWorkout.h"
#include "import/formats/SampleColumns.h"
#include "import/formats/tcxTrackpoints.h"
#include "import/formats/xmlValues.h"
#include "workout/document/PKWorkoutDocument.h"

#include <algorithm>
#include <optional>
#include <set>
#include <span>

#include <tinyxml2.h>

using tinyxml2::XMLElement;

namespace {

constexpr double oneDay = 86400;

std::optional<Milliseconds> parseTime(std::string_view text)
{
    PKDateTime time;
    return time.parseISO8601Utc(text) ? std::optional(time.millisecondsSinceStart()) : std::nullopt;
}

bool hasZone(std::string_view time)
{
    return time.find_first_of("+-Z", time.find('T')) != time.npos;
}

// An activity ends with its last sample, or later when the total time of a lap says so.
Milliseconds endOf(const TcxActivity& activity)
{
    Milliseconds end = 0;
    for (const TcxLap& lap : activity.laps) {
        if (lap.start)
            end = std::max(end, *lap.start + Milliseconds(lap.totalTime * 1000));
        if (!lap.trackpoints.empty())
            end = std::max(end, lap.trackpoints.back().time);
    }
    return end;
}

template <class Visit> void forEachChild(const XMLElement* parent, const char* name, Visit visit)
{
    const XMLElement* child = parent ? parent->FirstChildElement(name) : nullptr;
    for (; child; child = child->NextSiblingElement(name))
        visit(*child);
}

std::string_view localName(const XMLElement& element)
{
    const std::string_view name = element.Name();
    const size_t colon = name.find(':');
    const std::string_view local = colon == name.npos ? name : name.substr(colon + 1);
    return local.substr(0, local.find(':'));
}

const XMLElement* child(const XMLElement& parent, const char* name)
{
    return parent.FirstChildElement(name);
}

// Some values stand in an element of their own inside the named one.
double valueOf(const XMLElement* element)
{
    const XMLElement* inner = element ? child(*element, "Value") : nullptr;
    return numberOf(inner ? inner : element);
}

// A standard field, which may stand in the trackpoint itself, in its position or in an extension. RunCadence
// takes the place of Cadence.
struct TrackpointField {
    const char* element;
    std::string_view channel;
    double factor = 1; // from the unit of the file to that of the channel
};
constexpr TrackpointField fields[] = {
    { "AltitudeMeters", Channel::elevation },
    { "DistanceMeters", Channel::elapseddistance },
    { "HeartRateBpm", Channel::heartrate },
    { "Cadence", Channel::cadence },
    { "LatitudeDegrees", Channel::latitude },
    { "LongitudeDegrees", Channel::longitude },
    { "Speed", Channel::speed, 3.6 },
    { "Watts", Channel::power },
    { "RunCadence", Channel::cadence },
};

// The channel of a value, and the factor to its unit. A value in the extensions that is no standard field
// becomes a channel named after its element.
std::pair<std::string, double> channelOf(std::string_view element)
{
    const auto* found = std::ranges::find_if(
        fields, [&](const TrackpointField& field) { return equalsIgnoreCase(field.element, element); });
    if (found == std::end(fields))
        return { foreignChannelPrefix + toLowerCase(element), 1 };
    return { std::string(found->channel), found->factor };
}

constexpr std::string_view rowingNames[]
    = { "DriveLength", "DriveTime", "StrokeDistance", "RecoveryTime", "PeakDriveForce", "AverageDriveForce" };

// Calls visit(name, element) for every value of a trackpoint but its time.
template <class Visit> void forEachValue(const XMLElement& trackpoint, Visit visit)
{
    for (const XMLElement* parent : { &trackpoint, child(trackpoint, "Position") })
        for (const TrackpointField& field : fields)
            if (const XMLElement* value = parent ? child(*parent, field.element) : nullptr)
                visit(field.element, *value);
    forEachChild(child(trackpoint, "Extensions"), nullptr, [&](const XMLElement& extension) {
        const bool isRowing = localName(extension) == "ROWX";
        if (!isRowing && localName(extension) != "TPX")
            return;
        forEachChild(&extension, nullptr, [&](const XMLElement& value) {
            const std::string_view name = localName(value);
            if (isRowing ? isAmong(name, rowingNames) : !name.empty())
                visit(name, value);
        });
    });
}

// The activities of a file on their way into the workout: one recording with pauses in between.
class Session {
public:
    Session(PKWorkoutDocument& document, const XMLElement& root)
        : _document(document)
        , _hasLocalTimes(root.Attribute("creator", "Mi Fitness"))
    {
    }
    void read(const XMLElement& activity);
    [[nodiscard]] bool putInOrder(); // false for several workouts
    std::optional<PKDateTime> localStart() const;
    void write();

private:
    void readLap(const XMLElement&, TcxActivity&);
    void mendClock(TcxActivity&);
    void survey();
    void createColumns();
    PKWorkoutTotals totals() const;
    bool beginLap(const TcxLap&, double& previousEnd);
    bool writeLaps();
    void write(const TcxTrackpoint&, const TcxActivity&);
    double secondsAfterStart(Milliseconds time) const
    {
        return roundToThousandths(toSeconds(time - *_start));
    }
    double elapsedTime(Milliseconds time, double previous);
    void appendRow(double time)
    {
        _columns.appendRow();
        SampleColumns::setLast(_time, time);
        SampleColumns::setLast(_distance, _counter.last());
    }

    PKWorkoutDocument& _document;
    const bool _hasLocalTimes; // which its program marks as universal
    std::optional<Milliseconds> _start;
    std::vector<TcxActivity> _activities;
    Milliseconds _clockLag = 0; // by which the device's clock is behind since it was set back
    double _totalTime = 0;
    double _totalMetres = 0;

    std::set<std::string, std::less<>> _names; // of the values in trackpoints
    size_t _trackpointCount = 0;
    bool _hasTrack = false; // whether some lap has two trackpoints that hold more than a time
    SampleSteps _steps;

    SampleColumns _columns;
    SampleColumns::Column* _time = nullptr;
    SampleColumns::Column* _distance = nullptr;
    double _timeShift = 0; // moves overlapping laps one after the other, and shortens endless pauses
    DistanceCounter _counter;
};

std::optional<Milliseconds> timeOf(const XMLElement& trackpoint)
{
    return parseTime(trimmedElementText(child(trackpoint, "Time")));
}

// Whether a lap is to be left out, as those after it hold its samples once more: some programs first write
// the whole recording into a lap of 0 s. A longer lap counts even where the next one begins at the same time:
// the clocks of some devices begin anew in each.
bool isRepeatedLater(const XMLElement& lap)
{
    const auto firstTime = [](const XMLElement& lap) {
        std::optional<Milliseconds> first;
        forEachChild(&lap, "Track", [&](const XMLElement& track) {
            if (const XMLElement* point = first ? nullptr : child(track, "Trackpoint"))
                first = timeOf(*point);
        });
        return first;
    };
    const XMLElement* totalTime = child(lap, "TotalTimeSeconds");
    const auto first = totalTime && numberOf(totalTime) == 0 ? firstTime(lap) : std::nullopt;
    for (const XMLElement* next = &lap; first && (next = next->NextSiblingElement("Lap"));)
        if (const auto time = firstTime(*next))
            return time == first;
    return false;
}

void readTrackpoint(const XMLElement& element, TcxLap& lap, TcxActivity& activity)
{
    const auto time = timeOf(element);
    if (!time)
        return;
    TcxTrackpoint& point = lap.trackpoints.emplace_back(TcxTrackpoint { &element, *time });
    forEachValue(element, [&](std::string_view name, const XMLElement& value) {
        ++activity.values[std::string(name)];
        point.hasValues = true;
        if (name == "DistanceMeters")
            point.metres = valueOf(&value);
        else if (name == "Speed")
            point.metresPerSecond = valueOf(&value);
    });
}

void Session::readLap(const XMLElement& element, TcxActivity& activity)
{
    TcxLap& lap = activity.laps.emplace_back();
    if (const char* start = element.Attribute("StartTime"))
        lap.start = parseTime(start);
    const auto total = [&](const char* name) {
        const double value = numberOf(child(element, name));
        return isMissingValue(value) ? 0 : std::max(0.0, value);
    };
    lap.totalTime = total("TotalTimeSeconds");
    lap.totalMetres = total("DistanceMeters");
    forEachChild(&element, "Track", [&](const XMLElement& track) {
        forEachChild(
            &track, "Trackpoint", [&](const XMLElement& point) { readTrackpoint(point, lap, activity); });
    });
    // The log books of rowing machines give a rest a lap of its own, which holds a few strokes at most.
    constexpr double longestStep = 10; // between two samples of a lap that was recorded
    lap.isRest = trimmedElementText(child(element, "Intensity")) == "Resting"
        && double(lap.trackpoints.size()) * longestStep < lap.totalTime;
    _totalTime += lap.totalTime;
    _totalMetres += lap.totalMetres;
    if (!lap.isRest)
        activity.riddenTime += lap.totalTime;
}

void Session::mendClock(TcxActivity& activity)
{
    std::vector<NotedTime> notes;
    if (activity.start)
        notes.push_back({ &*activity.start, NotedTime::Activity });
    for (TcxLap& lap : activity.laps) {
        if (lap.start)
            notes.push_back({ &*lap.start, NotedTime::Lap });
        for (TcxTrackpoint& point : lap.trackpoints)
            notes.push_back({ &point.time, NotedTime::Sample, point.metres });
    }
    _clockLag = mendTimes(notes, _clockLag);
}

std::optional<PKDateTime> Session::localStart() const
{
    if (!_start)
        return {};
    const PKDateTime start(
        PKDate(uint32_t(*_start / millisecondsPerDay)), PKTime(uint32_t(*_start % millisecondsPerDay)));
    return _hasLocalTimes ? start : start.toLocalTime();
}

bool Session::putInOrder()
{
    // Activities without a time have only their totals to give.
    std::erase_if(_activities, [](const TcxActivity& activity) { return !activity.start; });
    std::ranges::stable_sort(_activities, {}, &TcxActivity::start);
    Milliseconds end = 0;
    for (TcxActivity& activity : _activities) {
        if (!_start) {
            _start = activity.start;
        } else if (!activity.laps.empty()) {
            TcxLap& first = activity.laps.front();
            first.beginsLaterActivity = true;
            if (!first.start)
                first.start = activity.start;
            if (toSeconds(*first.start - end) > longestPause)
                return false;
        }
        end = std::max(end, endOf(activity));
    }
    return true;
}

// Collects the names of all values, and finds out for each activity which steps are pauses. In a triathlon's
// swim a watch may write a trackpoint only at the wall, while on land steps as long are pauses.
void Session::survey()
{
    for (TcxActivity& activity : _activities) {
        for (const auto& [name, count] : activity.values)
            _names.insert(name);
        SampleSteps steps;
        double previous = secondsAfterStart(*activity.start);
        for (const TcxLap& lap : activity.laps)
            for (const TcxTrackpoint& point : lap.trackpoints) {
                const double time = secondsAfterStart(point.time);
                if (time >= 0) {
                    steps.add(time - previous);
                    _steps.add(time - previous);
                }
                previous = time;
            }
        const double interval = steps.dominant(0.9, steps.count());
        activity.pauseRule = steps.pauseRule(interval, activity.riddenTime, SampleSteps::limit);
    }
}

void Session::createColumns()
{
    const size_t expectedRows = _trackpointCount + _trackpointCount / 5;
    size_t freeColumns = std::min(mostColumns, mostCells / std::max<size_t>(expectedRows, 1));
    _time = &_columns.add(Channel::elapsedtime, expectedRows);
    for (const std::string& name : _names) {
        const std::string channel = channelOf(name).first;
        const bool isForeign = channel.starts_with(foreignChannelPrefix);
        if (isForeign && !freeColumns)
            continue;
        freeColumns -= isForeign;
        _columns.add(channel, expectedRows);
    }
    _distance = _columns.find(Channel::elapseddistance);
}

PKWorkoutTotals Session::totals() const
{
    PKWorkoutTotals totals;
    if (_totalTime > 0)
        totals.duration = roundToThousandths(_totalTime);
    if (_totalMetres > 0)
        totals.distance = roundToThousandths(_totalMetres / 1000);
    return totals;
}

// The time from the start of the workout to a moment. Whole days are cut out of the pause since the previous
// time, until at most one remains.
double Session::elapsedTime(Milliseconds moment, double previous)
{
    const double time = secondsAfterStart(moment) + _timeShift;
    if (time - previous <= oneDay)
        return time;
    const double excess = (std::ceil((time - previous) / oneDay) - 1) * oneDay;
    _timeShift -= excess;
    return time - excess;
}

void Session::write(const TcxTrackpoint& point, const TcxActivity& activity)
{
    const double previous = _columns.rowCount() ? SampleColumns::last(_time) : 0;
    const double time = elapsedTime(point.time, previous);
    if (!_columns.rowCount() || !nearlyEqual(previous, time)) {
        if (time > longestWorkout)
            return;
        const PauseRule& pauseRule = activity.pauseRule;
        if (roundToThousandths(time - previous) > pauseRule.longestStep && !point.isAfterSleep)
            appendRow(time - pauseRule.stepBeside);
        appendRow(time);
    }

    SampleColumns::setLast(_distance, _counter.next(point.metres, time));
    forEachValue(*point.element, [&](std::string_view name, const XMLElement& element) {
        const auto [channel, factor] = channelOf(name);
        if (channel == Channel::elapseddistance || !activity.values.contains(name))
            return;
        const double value = valueOf(&element), stored = value * factor;
        const bool hasValue = !isMissingValue(value) && isMeasured(channel, stored);
        SampleColumns::setLast(_columns.find(channel), hasValue ? stored : missingValue);
    });
}

// Writes the pause before a lap, if there is one. False when the lap begins too late for a workout.
bool Session::beginLap(const TcxLap& lap, double& previousEnd)
{
    if (!lap.start)
        return true;
    const double start = elapsedTime(*lap.start, previousEnd);
    if (nearlyEqual(start, previousEnd))
        return true;
    if (start < previousEnd) {
        _timeShift += previousEnd - start;
        return true;
    }
    if (start > longestWorkout)
        return false;
    if (!lap.beginsLaterActivity) {
        // The row that ends the pause. Left out where a sample stands at that time: sharing the row, it would
        // last as long as the pause.
        const TcxTrackpoint* first = lap.trackpoints.empty() ? nullptr : &lap.trackpoints.front();
        if (!first || (first->time != *lap.start && !first->isAfterSleep))
            appendRow(start);
        return true;
    }
    // The first sample of an activity must not last as long as the pause before it.
    constexpr double firstSample = 1;
    if (start - firstSample > previousEnd)
        appendRow(start - firstSample);
    previousEnd = start;
    return true;
}

// False when a lap begins too late for a workout.
bool Session::writeLaps()
{
    double end = 0, lapStart = 0;
    unsigned number = 0;
    for (const TcxActivity& activity : _activities)
        for (const TcxLap& lap : activity.laps) {
            if (!beginLap(lap, end))
                return false;
            if (lap.beginsLaterActivity)
                lapStart = end;
            for (const TcxTrackpoint& point : lap.trackpoints)
                write(point, activity);
            if (_columns.rowCount())
                end = std::max(end, SampleColumns::last(_time));
            if (lap.isRest || end <= lapStart) // the next lap holds the rest, as a pause
                continue;
            addLap(_document, formatString("Lap %u", ++number), lapStart, end - lapStart, end);
            lapStart = end;
        }
    return true;
}

// The sport that the words of a name tell, as watches and apps write it in their user's language. Empty where
// no word is known.
std::string_view sportNamedBy(std::string_view name)
{
    // The first of these words that stands in the name decides, so that a walk on a treadmill is no run. A
    // blank is the beginning or the end of a word. toLowerCase changes A to Z only, so words of other
    // alphabets stand here with the capital that begins a name.
    constexpr std::pair<std::string_view, std::string_view> words[] = {
        { Sport::roadBike,
            " bike, biking, cycl, ride,radfahr, cicl, bici, vélo, rowerz,骑行,单车,自行车,Вело" },
        { Sport::walk,
            " walk , walking, hik, gehen, wander, camin, senderis, cammin, escurs, marche , randonn, spacer,"
            "步行,徒步,Ходьба" },
        { Sport::run,
            " run, treadmill, tapis, lauf,-lauf, corr, carrera, corsa, course à pied, course en, bieg ,"
            " bieganie, hardlopen, koşu, lari, berlari,跑,ランニング,Бег" },
        { Sport::swim, " swim,schwimm, nata, nuoto,泳" },
        { Sport::row, " rowing" },
    };
    const std::string searched = ' ' + toLowerCase(name) + ' ';
    for (const auto& [sport, ofSport] : words)
        for (const std::string& word : splitString(ofSport, ','))
            if (searched.find(word) != searched.npos)
                return sport;
    return {};
}

// Empty where the samples are to tell the sport: the file names none, or it names one that is not known here,
// but counts steps. Without steps such a sport is "Other", or a slow ride would pass for a fast run.
std::string_view sportOfActivity(const XMLElement& activity)
{
    const char* name = activity.Attribute("Sport");
    if (!name)
        return {};
    const std::string_view sport = sportNamedBy(name);
    if (!sport.empty())
        return sport;
    // Steps in the lap's extensions do not count: swims have them, too.
    const XMLElement* firstLap = child(activity, "Lap");
    const bool hasSteps = firstLap && numberOf(child(*firstLap, "Steps")) > 0;
    return hasSteps ? std::string_view() : Sport::other;
}

void Session::read(const XMLElement& element)
{
    TcxActivity activity;
    bool isLocalStart = false;
    forEachChild(&element, nullptr, [&](const XMLElement& part) {
        const std::string_view name = part.Name();
        if (name == "Id") {
            const std::string_view text = trimmedElementText(&part);
            isLocalStart = !hasZone(text);
            if (const auto start = parseTime(text))
                activity.start = start;
            else
                PKApp::current()->log("Invalid workout date/time %s", elementText(&part));
        } else if (name == "Notes") {
            std::string description = _document.description();
            if (!description.empty())
                description += '\n';
            _document.setDescription(description.append(elementText(&part)));
        } else if (name == "Lap" && !isRepeatedLater(part)) {
            readLap(part, activity);
        }
    });
    // A start without a time zone gives way to those of the laps.
    const auto hasStart = [](const TcxLap& lap) { return lap.start.has_value(); };
    if (isLocalStart && std::ranges::any_of(activity.laps, hasStart))
        activity.start.reset();
    mendClock(activity);
    mendTrackpoints(activity);
    if (activity.values.contains("RunCadence"))
        activity.values.erase("Cadence");
    const auto beginWith
        = [&](Milliseconds time) { activity.start = std::min(activity.start.value_or(time), time); };
    for (TcxLap& lap : activity.laps) {
        if (lap.start)
            beginWith(*lap.start);
        _trackpointCount += lap.trackpoints.size();
        _hasTrack |= std::ranges::count_if(lap.trackpoints, &TcxTrackpoint::hasValues) > 1;
        if (!lap.trackpoints.empty())
            beginWith(lap.trackpoints.front().time);
    }
    _activities.push_back(std::move(activity));
}

void Session::write()
{
    survey();
    _document.setRecordingInterval(_steps.dominant(0.9, _steps.count()));

    // A single sample with a value in each lap tells less than the laps' totals.
    if (!_steps.count() || _names.empty() || (!_hasTrack && _totalTime > 0)) {
        _document.setCompletedTotals(totals());
    } else {
        createColumns();
        const bool isWorkout = writeLaps();
        if (_columns.rowCount())
            addRecording(_document, _columns.makeFrame(), _totalMetres / 1000);
        if (!isWorkout)
            return;
    }
    if (const auto start = localStart())
        _document.setStartDateTime(*start);
}

// Null unless the file is of this kind.
const XMLElement* tcxRoot(const tinyxml2::XMLDocument& xml)
{
    const XMLElement* root = xml.RootElement();
    return root && equalsIgnoreCase(root->Name(), "TrainingCenterDatabase") ? root : nullptr;
}

template <class Visit> void forEachActivity(const XMLElement& root, Visit visit)
{
    forEachChild(&root, "Activities", [&](const XMLElement& activities) {
        forEachChild(&activities, nullptr, [&](const XMLElement& entry) {
            const std::string_view name = entry.Name();
            if (name == "Activity")
                visit(entry);
            else if (name == "MultiSportSession")
                forEachChild(&entry, nullptr, [&](const XMLElement& part) {
                    if (part.Name() == std::string_view("FirstSport")
                        || part.Name() == std::string_view("NextSport"))
                        forEachChild(&part, "Activity", visit);
                });
        });
    });
}

} // namespace

bool PKWorkoutDocument::loadTCX(PKReader& reader, std::string& error)
{
    std::string bytes;
    reader.readAll(bytes);
    setOriginalFile("tcx", bytes);
    tinyxml2::XMLDocument xml;
    if (!parseXml(bytes, xml, error))
        return false;
    const XMLElement* root = tcxRoot(xml);
    if (!root) {
        error = "Missing TrainingCenterDatabase root.";
        return false;
    }
    setDeviceMakeAndModel("TCX", "TCX");
    Session session(*this, *root);
    SessionSports sports;
    std::optional<std::string_view> firstSport; // decides where all are of one group, as a run and a walk
    forEachActivity(*root, [&](const XMLElement& activity) {
        const std::string_view sport = sportOfActivity(activity);
        sports.add(sport);
        if (!firstSport)
            firstSport = sport;
        session.read(activity);
    });
    if (!session.putInOrder()) {
        error = severalWorkoutsError;
        return false;
    }
    session.write();
    setSportType(sports.areMixed() ? Sport::other : firstSport.value_or(""));
    if (sportType().empty())
        setSportType(guessSportType());
    addEntireWorkoutRange();
    return true;
}

bool tcxWorkoutDateTime(PKReader& reader, PKDateTime& start)
{
    std::string bytes, error;
    reader.readAll(bytes);
    tinyxml2::XMLDocument xml;
    if (!parseXml(bytes, xml, error))
        return false;
    const XMLElement* root = tcxRoot(xml);
    if (!root)
        return false;
    PKWorkoutDocument unused;
    Session session(unused, *root);
    forEachActivity(*root, [&](const XMLElement& activity) { session.read(activity); });
    (void)session.putInOrder(); // its reader will tell of several workouts
    const auto localStart = session.localStart();
    if (localStart)
        start = *localStart;
    return localStart.has_value();
}
