/*
 * Follows a parameter of the power-duration model from day to day, each fitted to the best efforts
 * in a window of days that ends there. SampledResults yields the curve of each workout,
 * CurveWindow unpacks those that a fit needs, and fitDay makes the model. Models are kept in a
 * cache document with a stamp of the workouts in their window, so only days whose stamp has
 * changed are fitted again. The cache is locked while it is read and written, not during the fits.
 */
#include "athlete/expressions/LateProgress.h"
#include "athlete/expressions/PKAthleteExpressionParser.h"
#include "athlete/expressions/sampledResults.h"
#include "core/app/PKApp.h"
#include "core/documents/PKExprCacheDocument.h"
#include "core/encoding/compression.h"
#include "core/text/text.h"
#include "core/units/PKUnits.h"
#include "metrics/PKPowerDuration.h"

#include <algorithm>
#include <span>

namespace {
using Value = PKExpressionValue;

// What is kept of the model of one day. Missing when no model fits.
struct DailyModel {
    double pmax = missingValue;
    double frc = missingValue;
    double ftp = missingValue;
    double tte = missingValue;
    double p30 = missingValue;
    std::string stamp; // of the workouts in its window
};
using DailyModels = std::map<uint32_t, DailyModel>; // by day number

// Ties a column of the cache to its member, so that reading, writing and looking up a parameter
// share one table.
struct Parameter {
    std::string_view name;
    double DailyModel::*value;
};
// A column that a cache lacks is read as missing while its stamps still match. A new entry
// therefore needs a new PKPowerDuration::fitVersion, or days already kept would never get its
// value.
constexpr Parameter parameters[] = {
    { "pmax", &DailyModel::pmax },
    { "frc", &DailyModel::frc },
    { "ftp", &DailyModel::ftp },
    { "tte", &DailyModel::tte },
    { "p30", &DailyModel::p30 },
};

// Without matching dates and stamps nothing is taken over, and all days are fitted anew.
DailyModels readModels(const PKDataFrame& frame)
{
    DailyModels models;
    const PKVector* dates = frame.findVector("date");
    const PKVector* stamps = frame.findVector("stamp");
    if (!dates || !stamps || dates->count() != stamps->count())
        return models;
    const auto days = dates->values();
    const auto texts = stamps->texts();
    for (size_t row = 0; row < texts.size(); ++row)
        models[roundToUnsigned(days[row])].stamp = texts[row];
    for (const auto& [name, value] : parameters)
        if (const PKVector* vector = frame.findVector(name)) {
            const auto values = vector->values();
            for (size_t row = 0; row < std::min(values.size(), days.size()); ++row)
                models[roundToUnsigned(days[row])].*value = values[row];
        }
    return models;
}

// Every column is written in the order of the map, by day, so that the rows belong together.
PKDataFrame frameOf(const DailyModels& models)
{
    std::vector<double> days;
    std::vector<std::string> stamps;
    for (const auto& [day, model] : models) {
        days.push_back(day);
        stamps.push_back(model.stamp);
    }
    PKDataFrame frame;
    frame.addVector("date", PKVector(std::move(days)));
    frame.addVector("stamp", PKVector(std::move(stamps)));
    for (const auto& [name, value] : parameters) {
        std::vector<double> values;
        for (const auto& [day, model] : models)
            values.push_back(model.*value);
        frame.addVector(name, PKVector(std::move(values)));
    }
    return frame;
}

// The models that the cache holds; none when it was written in the other system of units.
DailyModels readCache(PKExprCacheDocument& cache, int32_t unitSystem)
{
    // addToCache comes here with the mutex already held, so it has to be one that the same thread
    // may lock again.
    PKUniqueLock lock("readCache", cache.updateMutex()); // the first call makes the frame
    return cache.unitSystem() == unitSystem ? readModels(cache.rollingDataFrame()) : DailyModels();
}

// Models that another thread has kept meanwhile stay.
void addToCache(PKExprCacheDocument& cache, int32_t unitSystem, DailyModels fitted)
{
    if (fitted.empty())
        return;
    PKUniqueLock lock("addToCache", cache.updateMutex());
    // merge only adds days that are not there yet: a new fit wins over the kept model of its day,
    // and other days stay. A cache in the other system of units reads as empty and is replaced as
    // a whole.
    fitted.merge(readCache(cache, unitSystem));
    cache.rollingDataFrame() = frameOf(fitted);
    cache.setUnitSystem(unitSystem);
    lock.release();
    cache.setModified(true);
}

// The curves of a window that only moves on. Each is unpacked once, and only when a day has to be fitted.
class CurveWindow {
public:
    // Only refers to the packed results, which have to outlive the window.
    explicit CurveWindow(std::span<const PackedFrame> results)
        : _results(results)
    {
    }

    // begin must never go back, as the unsigned difference would wrap. After results 3 to 5,
    // moveTo(5, 8) drops two curves, keeps that of 5 and unpacks 6 and 7. After a leap past all
    // curves held, those in between are never unpacked. The answer is valid until the next call.
    std::span<const EffortCurve> moveTo(size_t begin, size_t end)
    {
        _curves.erase(_curves.begin(), _curves.begin() + std::min(begin - _begin, _curves.size()));
        _begin = begin;
        while (begin + _curves.size() < end)
            _curves.push_back(readCurve(_results[begin + _curves.size()]));
        return _curves;
    }

private:
    std::span<const PackedFrame> _results;
    size_t _begin = 0;
    std::vector<EffortCurve> _curves;
};

DailyModel fitDay(std::span<const EffortCurve> curves, std::string stamp)
{
    BestEfforts best;
    for (size_t i = 0; i < curves.size(); ++i)
        addEfforts(best, curves[i], i);
    PKPowerDuration measured;
    for (const auto& [seconds, effort] : best)
        measured.setMeanMaxPoint(seconds, effort.value);
    DailyModel day;
    // Set even if no model fits, so that such a day is kept with missing values and not tried
    // again each time.
    day.stamp = std::move(stamp);
    if (const PKFittedPowerDuration model = fittedPowerDuration(measured.points())) {
        day.pmax = model->pmax;
        day.frc = model->frc;
        day.ftp = model->ftp;
        day.tte = model->tte;
        day.p30 = model->modelPower(30);
    }
    return day;
}

double parameterOf(std::string_view function, const DailyModel& day, bool isPerKilogram)
{
    // A missing ftp stands for a day without any model.
    if (isMissingValue(day.ftp))
        return missingValue;
    // Shown in thousands unless it is per kilogram: 20000 becomes 20.
    if (function == "frc")
        return isPerKilogram ? day.frc : day.frc / 1000;
    if (function == "vo2max") {
        if (isPerKilogram)
            return missingValue; // litres a minute follow from watts alone
        PKPowerDuration model;
        model.frc = day.frc;
        model.ftp = day.ftp;
        return model.oxygenUptake();
    }
    if (function == "fibertype")
        return PKPowerDuration::slowFibresOf(day.pmax, day.p30);
    // The name has to be in the table; isRollingModel admits no others that were not treated
    // above.
    return day.*std::ranges::find(parameters, function, &Parameter::name)->value;
}
} // namespace

// One row for each day with a workout: the model of the best efforts in the days up to then.
Value PKAthleteExpressionParser::evaluateRollingPowerDuration(std::string_view function,
    std::string_view curveSource, const PKDataFrame& powers, const PKDataFrame& window,
    const PKDataFrame& units)
{
    // Whole days only: 90.7 counts as 90, and 0.5 becomes 0 and is refused.
    const double windowDays = std::floor(singleNumber(window));
    if (isMissingValue(windowDays) || windowDays < 1)
        return fail("Rolling window must be non-zero.");
    // The days and the window come from one list of workouts: a ride that is deleted in between would leave
    // the window without its end.
    const PKWorkouts everything = _athlete->workouts();
    // The workouts are in order of their start, so comparing with the last day is enough to list
    // each day once.
    std::vector<uint32_t> days;
    for (const auto& workout : selectedWorkouts(everything, _rangeItem))
        if (days.empty() || days.back() != workout->fields.start.date.dayNumber())
            days.push_back(workout->fields.start.date.dayNumber());

    Workouts workouts;
    if (!days.empty())
        for (const auto& workout : selectedWorkouts(everything, nullptr)) {
            const double day = workout->fields.start.date.dayNumber();
            // For a first day of 100 and a window of 90 days, workouts count from day 11 on, also
            // when the range begins later than that.
            if (day > days.front() - windowDays && day <= days.back())
                workouts.push_back(workout);
        }
    const std::string curve = withVariables(std::string(curveSource), Curves::OfEachWorkout);
    SampledResults results(*_athlete, curve);
    std::vector<PackedFrame> values;
    if (std::string error; !results.evaluate(workouts, thread(), values, error)) {
        if (!error.empty())
            fail(error);
        return nullptr;
    }

    // The function is not part of the key: each row holds all parameters, so "ftp" and "pmax" of
    // the same curve, window and sports share their fits.
    std::string key = formatString("%s,%.0f", curve, windowDays);
    for (const std::string& sport : selection())
        key += ',' + sport;
    std::string handle;
    PKExprCacheDocument* cache = _athlete->getExprCache(key, handle);
    const int32_t unitSystem = _athlete->unitsForVariable(Metric::distance).hasKey(UnitsKey::km);
    DailyModels known = readCache(*cache, unitSystem);

    // The window moves on from day to day; so does the sum of its workouts' fingerprints.
    std::vector<uint64_t> fingerprints;
    // Added and subtracted as unsigned numbers, so that a workout leaving the window takes away
    // exactly what it brought, even if the sum has wrapped.
    for (const auto& workout : workouts)
        fingerprints.push_back(results.fingerprint(*workout));
    const auto dayOf
        = [&](size_t workout) { return double(workouts[workout]->fields.start.date.dayNumber()); };
    CurveWindow curves(values);
    DailyModels fitted;
    size_t begin = 0;
    size_t end = 0;
    uint64_t sum = 0;
    const bool isPerKilogram = unitsText(powers) == UnitsKey::wattskg;
    std::vector<double> x, y;
    LateProgress progress(days.size());
    for (const uint32_t day : days) {
        for (; end < workouts.size() && dayOf(end) <= day; ++end)
            sum += fingerprints[end];
        // Needs no check for the end: each day has a workout of its own, and with a window of at
        // least one day the loop stops there at the latest.
        for (; dayOf(begin) <= day - windowDays; ++begin)
            sum -= fingerprints[begin];
        if (shouldQuit())
            break;
        const std::string stamp
            = formatString("%u %016llx", PKPowerDuration::fitVersion, static_cast<unsigned long long>(sum));
        // A day that the cache lacks gets an empty stamp here, which matches none, and is fitted.
        DailyModel& model = known[day];
        // The window of curves moves only when a fit is due; moveTo makes up for the days passed
        // over.
        if (model.stamp != stamp)
            model = fitted[day] = fitDay(curves.moveTo(begin, end), stamp);
        progress.step();
        x.push_back(day);
        y.push_back(parameterOf(function, model, isPerKilogram));
    }

    if (!results.isOvertaken())
        addToCache(*cache, unitSystem, std::move(fitted)); // also what was done before a request to quit
    // Comes before the second look at shouldQuit, so that the handle is given back either way.
    cache->closeDocument(handle);
    if (shouldQuit())
        return nullptr;
    Value value = makeValue(PKVector(std::move(y)), unitsText(units));
    value->addVector("x", PKVector(std::move(x)));
    value->addVector("unitsx", unitsVector(_athlete->unitsForVariable(Attribute::date).key()));
    return value;
}
