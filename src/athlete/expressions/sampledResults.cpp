#include "athlete/expressions/sampledResults.h"

#include "athlete/expressions/LateProgress.h"
#include "athlete/unreadableWorkouts.h"
#include "core/app/PKApp.h"
#include "core/channelTables.h"
#include "core/documents/OpenedDocument.h"
#include "core/documents/PKHomeDocumentBase.h"
#include "core/encoding/digest.h"
#include "core/text/text.h"
#include "core/units/PKUnits.h"
#include "expression/builtins.h"
#include "expression/linkText.h"
#include "workout/evaluation.h"
#include "workout/PKWorkoutExpressionParser.h"

#include <algorithm>
#include <atomic>
#include <future>
#include <mutex>

namespace {

// Finds names that may depend on the athlete's settings: all but recorded samples and the sport.
class SettingsFinder : private PKTokenizer {
public:
    bool findIn(std::string_view expression)
    {
        setText(expression);
        while (const auto token = nextToken())
            if (token->kind == TokenKind::Variable && !isRecorded(toLowerCase(token->text)))
                return true;
        return needsOfCallsIn(expression).settings;
    }

private:
    static bool isRecorded(std::string_view name)
    {
        const auto isListed = [](std::string_view channel) {
            return std::ranges::count(Channel::recorded, channel) || channel == Channel::rollingPower4
                || channel == Channel::smoothedElevation || channel == Attribute::sport;
        };
        return isListed(name) || (!cutSportPrefix(name).empty() && isListed(name));
    }
};

// Finds what an expression uses but no workout keeps: days, and settings without dates. When these change,
// results are stale though their workouts are the same.
class OutsideValues : private PKTokenizer {
public:
    std::string findIn(std::string_view expression, const PKAthleteDocument& athlete)
    {
        std::string values;
        setText(expression);
        while (const auto token = nextToken())
            if (token->kind == TokenKind::Variable)
                values += valueOf(toLowerCase(token->text), athlete);
        const BuiltinNeeds needs = needsOfCallsIn(expression);
        if (needs.gender)
            values += valueOf(AthleteSetting::gender, athlete);
        if (const PKHomeDocumentBase* const home = PKApp::current()->homeBase(); home && needs.weekStart)
            values += formatString("\t%d", home->weekStart());
        return values;
    }

private:
    static std::string valueOf(std::string_view name, const PKAthleteDocument& athlete)
    {
        if (name == "today")
            return '\t' + PKDate::today().isoString();
        if (name == "firstworkoutdate")
            return '\t' + athlete.firstWorkoutDate().isoString();
        if (name == "lastworkoutdate")
            return '\t' + athlete.lastWorkoutDate().isoString();
        cutSportPrefix(name);
        if (name == AthleteSetting::age)
            return '\t' + athlete.birthDate().isoString();
        if (name == AthleteSetting::gender)
            return '\t' + athlete.gender();
        const double constant = athlete.loadConstant(name);
        return isMissingValue(constant) ? std::string() : formatStringLocale("\t%g", constant);
    }
};

// Changes with the workout's file, and with the settings when they matter.
uint64_t fingerprintOf(
    const PKWorkoutCacheItem& workout, bool withSettings, std::string_view outsideValues = {})
{
    // Two metrics stand for the samples: newer rules may have measured the same file anew.
    std::string text = workout.path + workout.fields.sport
        + formatStringLocale(" %lld %.17g %.17g", (long long)workout.contentTime.millisecondsSinceStart(),
            workout.metricValue(Metric::np), workout.metricValue(Metric::work));
    if (withSettings)
        for (const auto name : AthleteSetting::dated) {
            PKAthleteValues values = workout.fields.athleteValues;
            text += formatStringLocale(" %.17g", *values.forSetting(name));
        }
    return digestNumber(PKApp::current()->digest(text.append(outsideValues)));
}

// Changes with any workout. Texts, notes and typed totals show in the checksum of the file.
uint64_t stampOfAll(const PKWorkouts& workouts)
{
    uint64_t sum = 0;
    for (const auto& workout : workouts)
        sum += fingerprintOf(*workout, true) + workout->fileChecksum;
    return sum;
}

// Covers all of her settings, also those of days without a workout, and the weekday on which weeks begin.
uint64_t stampOfSettings(const PKAthleteDocument& athlete)
{
    const PKHomeDocumentBase* const home = PKApp::current()->homeBase();
    std::string text = home ? std::to_string(home->weekStart()) : std::string();
    for (const auto name : AthleteSetting::dated) {
        const PKDataFrame steps = athlete.datedValues(name);
        for (const auto column : { Attribute::date, name })
            for (const double value : steps.findVector(column)->values())
                text += formatStringLocale(" %.17g", value);
        text += '\n';
    }
    return digestNumber(PKApp::current()->digest(text));
}

std::string stampText(uint64_t stamp)
{
    return formatString("\t%016llx", static_cast<unsigned long long>(stamp));
}

bool hasOtherDates(std::string_view expression)
{
    return needsOfCallsIn(expression).otherDays
        || toLowerCase(expression).find("athleterange") != std::string::npos;
}

std::string outsideValuesOf(std::string_view expression, const PKAthleteDocument& athlete)
{
    const std::string values = OutsideValues().findIn(expression, athlete);
    return hasOtherDates(expression) ? values + stampText(stampOfSettings(athlete)) : values;
}

int32_t unitSystemOf(const PKAthleteDocument& athlete)
{
    return athlete.unitsForVariable(Metric::distance).hasKey(UnitsKey::km);
}

struct KeptSetting {
    double PKExprCacheItem::*kept;
    double PKAthleteValues::*current;
};
constexpr KeptSetting keptSettings[] = {
    { &PKExprCacheItem::weight, &PKAthleteValues::weight },
    { &PKExprCacheItem::height, &PKAthleteValues::height },
    { &PKExprCacheItem::thresholdPower, &PKAthleteValues::thresholdPower },
    { &PKExprCacheItem::thresholdCadence, &PKAthleteValues::thresholdCadence },
    { &PKExprCacheItem::thresholdHeartRate, &PKAthleteValues::thresholdHeartRate },
    { &PKExprCacheItem::maximumHeartRate, &PKAthleteValues::maximumHeartRate },
    { &PKExprCacheItem::thresholdPace, &PKAthleteValues::thresholdPace },
    { &PKExprCacheItem::thresholdSwimPace, &PKAthleteValues::thresholdSwimPace },
};

constexpr std::string_view linkStart = "linkstart";
constexpr std::string_view linkLength = "linklength";

// Whole seconds and milliseconds take a byte or two in a file, other numbers eight.
PKVector compact(std::vector<double> values)
{
    for (const double scale : { 1., 1000. }) {
        const bool fits = std::ranges::all_of(values, [scale](double value) {
            return isMissingValue(value)
                || (std::fabs(value * scale) < missingInteger && std::round(value * scale) / scale == value);
        });
        if (!fits)
            continue;
        PKVector vector(uint32_t(values.size()), uint32_t(values.size()), ElementKind::ScaledInteger, scale);
        vector.setValues(values);
        return vector;
    }
    return PKVector(std::move(values));
}

// What a cache keeps of a value: the units are those of the expression.
PKDataFrame keptResult(const PKDataFrame& value)
{
    PKDataFrame kept;
    for (std::string_view name : { "y", "x", "xbin" })
        if (const PKVector* vector = value.findVector(name))
            kept.addVector(name, vector->isText() ? *vector : compact(vector->values()));
    const PKVector* links = value.findVector("link");
    if (!links || !links->isText())
        return kept;
    std::vector<double> starts, lengths;
    for (const std::string& link : links->texts()) {
        const auto fields = splitString(link, '\t');
        starts.push_back(fields.size() < 4 ? 0 : parseDouble(fields[2]));
        lengths.push_back(fields.size() < 4 ? 0 : parseDouble(fields[3]));
    }
    kept.addVector(linkStart, compact(std::move(starts)));
    kept.addVector(linkLength, compact(std::move(lengths)));
    return kept;
}

} // namespace

SampledResults::SampledResults(PKAthleteDocument& athlete, std::string_view expression)
    : _athlete(athlete)
    , _expression(expression)
    , _cache(athlete.getExprCache(expression, _handle))
    , _unitSystem(unitSystemOf(athlete))
    , _dependsOnSettings(SettingsFinder().findIn(expression))
    , _outsideValues(outsideValuesOf(expression, athlete))
    , _contentStamp(athlete.contentStamp())
{
    if (!needsOtherWorkouts(expression))
        return;
    // Where the expression looks at other dates, any workout may change its result; else only those behind
    // the levels of the workout's day.
    const PKWorkouts workouts = athlete.workouts();
    if (hasOtherDates(expression))
        _stampOfAll = stampOfAll(workouts);
    else
        _workoutsBehindLevels = workouts;
}

SampledResults::~SampledResults()
{
    if (_cache)
        _cache->closeDocument(_handle);
}

std::string SampledResults::outsideValues(const PKWorkoutCacheItem& workout) const
{
    if (_stampOfAll)
        return _outsideValues + stampText(*_stampOfAll);
    return _workoutsBehindLevels
        ? _outsideValues + stampText(_workoutsBehindLevels->levelsStamp(workout.fields.start.date))
        : _outsideValues;
}

uint64_t SampledResults::fingerprint(const PKWorkoutCacheItem& workout) const
{
    return fingerprintOf(workout, _dependsOnSettings, outsideValues(workout));
}

// The caller holds the cache's mutex.
bool SampledResults::isCurrent(const PKExprCacheItem* item, const PKWorkoutCacheItem& workout) const
{
    if (!item || item->universalDateTime != workout.contentTime
        || item->sport != workout.fields.sport + outsideValues(workout) || item->unitSystem != _unitSystem)
        return false;
    return !_dependsOnSettings || std::ranges::all_of(keptSettings, [&](const KeptSetting& setting) {
        return item->*setting.kept == workout.fields.athleteValues.*setting.current;
    });
}

// Whether all that the workout's result follows from is as it was before its evaluation.
bool SampledResults::isInputUnchanged(const PKWorkoutCacheItem& workout)
{
    const PKDate& day = workout.fields.start.date;
    if (unitSystemOf(_athlete) != _unitSystem || outsideValuesOf(_expression, _athlete) != _outsideValues)
        return false;
    if (_dependsOnSettings && _athlete.valuesOn(day) != workout.fields.athleteValues)
        return false;
    if (_workoutsBehindLevels)
        return _athlete.levelsStamp(day) == _workoutsBehindLevels->levelsStamp(day);
    // All workouts are compared only after a change in the athlete's list, as that takes long. The change may
    // be no more than the mark that a workout was read.
    const uint64_t contentStamp = _athlete.contentStamp();
    if (!_stampOfAll || contentStamp == _contentStamp)
        return true;
    if (stampOfAll(_athlete.workouts()) != _stampOfAll)
        return false;
    _contentStamp = contentStamp;
    return true;
}

std::string SampledResults::keep(
    PKWorkoutDocument& document, const PKWorkoutCacheItem& workout, PKThread* thread, PackedFrame* result)
{
    PKWorkoutExpressionParser parser(thread);
    const auto value = parser.evaluate(_expression, &document, document.entireRange().get());
    if (parser.shouldQuit())
        return {};
    const PackedFrame found = value && !parser.hasFailed() ? PackedFrame(keptResult(*value)) : PackedFrame();
    if (result)
        *result = found;
    // Keeps no result when a setting or another workout has changed meanwhile: it may be of either state, and
    // would pass for right once the user takes the change back.
    if (!isInputUnchanged(workout)) {
        _isOvertaken = true;
        forget(workout);
        return parser.errorText();
    }
    PKUniqueLock lock("SampledResults::keep", _cache->updateMutex());
    PKExprCacheItem& item = _cache->itemForKey(workout.path);
    item.dateTime = workout.fields.start;
    item.universalDateTime = workout.contentTime;
    item.sport = workout.fields.sport + outsideValues(workout);
    item.unitSystem = _unitSystem;
    for (const auto& [kept, current] : keptSettings)
        item.*kept = workout.fields.athleteValues.*current;
    item.result = found;
    lock.release();
    _cache->setModified(true);
    return parser.errorText();
}

void SampledResults::forget(const PKWorkoutCacheItem& workout)
{
    {
        PKUniqueLock lock("SampledResults::forget", _cache->updateMutex());
        if (!_cache->findItem(workout.path))
            return;
        _cache->itemForKey(workout.path).universalDateTime = {};
    }
    _cache->setModified(true);
}

bool SampledResults::evaluate(const PKWorkouts::Items& workouts, PKThread* thread,
    std::vector<PackedFrame>& results, std::string& error)
{
    auto& app = *PKApp::current();
    results.assign(workouts.size(), {});
    std::vector<size_t> missing; // by their place among the results
    size_t sampled = workouts.size();
    {
        PKSharedLock lock("SampledResults::evaluate", _cache->updateMutex());
        for (size_t i = 0; i < workouts.size(); ++i) {
            if (workouts[i]->channels.empty())
                continue;
            sampled = i;
            const PKExprCacheItem* item = _cache->findItem(workouts[i]->path);
            if (!isCurrent(item, *workouts[i]))
                missing.push_back(i);
            else
                results[i] = item->result;
        }
    }
    const auto hasFailed = [&results] { return std::ranges::all_of(results, &PackedFrame::isEmpty); };
    // An expression that failed for every workout is tried on one again, to tell the reason each time.
    if (missing.empty() && hasFailed() && sampled != workouts.size())
        missing.push_back(sampled);
    if (missing.empty())
        return true;

    // Reading and unpacking the workouts takes nearly all the time, and no workout depends on another:
    // several threads share them.
    std::atomic<size_t> next = 0;
    std::atomic<size_t> failures = 0;
    std::mutex errorMutex;
    std::vector<std::string> unreadable;
    LateProgress progress(missing.size());
    // Only the outermost evaluation uses threads: a workout's expression may ask for the other workouts
    // again.
    static thread_local unsigned depth = 0;
    const size_t mostHelpers = depth ? 0 : 3;
    const auto openOneByOne = [&] {
        struct Deeper {
            Deeper() { ++depth; }
            ~Deeper() { --depth; }
        } const deeper;
        for (size_t i; (i = next++) < missing.size() && !(thread && thread->shouldQuit());) {
            const PKWorkoutCacheItem& workout = *workouts[missing[i]];
            const std::string path = app.joinPath(_athlete.folderPath(), workout.path);
            const OpenedDocument<PKWorkoutDocument> document(path);
            const std::string reason
                = document ? keep(*document, workout, thread, &results[missing[i]]) : std::string();
            progress.step();
            std::lock_guard lock(errorMutex);
            if (!document && !app.isMissing(path)) // asked now: at the end its disk may be back
                unreadable.push_back(path);
            if (reason.empty())
                continue;
            ++failures;
            error = reason;
        }
    };
    std::vector<std::future<void>> helpers;
    while (helpers.size() < std::min(mostHelpers, missing.size() - 1))
        helpers.push_back(std::async(std::launch::async, openOneByOne));
    openOneByOne();
    for (auto& helper : helpers)
        helper.get();
    tellOfUnreadableWorkouts(unreadable);

    // Minutes of work are saved now, not when the athlete closes.
    constexpr size_t manyWorkouts = 100;
    std::string saveError;
    if (missing.size() >= manyWorkouts && !_cache->saveDocument(saveError))
        app.log("Error saving %s: %s", _cache->path(), saveError);
    // A single new workout that the expression does not suit takes nothing from the others.
    return (failures < missing.size() || !hasFailed()) && !(thread && thread->shouldQuit());
}

// Reading the results

EffortCurve readCurve(const PackedFrame& result)
{
    const PKDataFrame frame = result.unpacked();
    const PKVector* x = frame.findVector("x");
    const PKVector* y = frame.findVector("y");
    return x && y && x->count() == y->count() ? EffortCurve { x->values(), y->values() } : EffortCurve();
}

void addEfforts(BestEfforts& best, const EffortCurve& efforts, size_t curve)
{
    const auto& [spans, values] = efforts;
    // Nearly all curves have the same durations.
    auto place = best.begin();
    for (uint32_t i = 0; i < spans.size(); ++i) {
        if (isMissingValue(values[i]))
            continue;
        while (place != best.end() && place->first < spans[i])
            ++place;
        const BestEffort effort { values[i], curve, i };
        if (place == best.end() || place->first != spans[i])
            place = best.emplace_hint(place, spans[i], effort);
        else if (effort.value > place->second.value)
            place->second = effort;
    }
}

std::string resultLink(const PKWorkoutCacheItem& workout, const PKDataFrame& result, uint32_t element)
{
    PKLinkText link { PKApp::current()->toUniformPath(workout.path),
        workout.fields.start.shortDateTimeString() };
    const PKVector* starts = result.findVector(linkStart);
    const PKVector* lengths = result.findVector(linkLength);
    if (starts && lengths && element < starts->count() && element < lengths->count()) {
        link.start = starts->valueAt(element);
        link.length = lengths->valueAt(element);
    }
    return link.text();
}
