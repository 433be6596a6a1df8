/*
 * Works out fitness, fatigue and similar figures for an athlete. The stress of all workouts is
 * turned into a table with one ctl and one atl value a day, cached until the workouts, the day or
 * a constant changes. Daily values are looked up in that table, and refreshMetrics stores those of
 * today among the athlete's metrics. The table has a mutex of its own, and the update mutex is
 * held only while fields or metrics are copied or replaced.
 */
#include "athlete/document/athleteContents.h"
#include "core/keys.h"
#include "core/objects/PKThread.h"
#include "metrics/trainingLoad.h"

namespace {

constexpr uint32_t daysAhead = 90; // fitness fades on charts that reach into the future

// Relies on workouts in order of date, as the first and the last of them set the bounds. Workouts
// without a stress value add nothing, but still count for these bounds. Without workouts the table
// stays empty, and lookups in it give 0.
std::shared_ptr<const PKLoadTable> makeLoadTable(
    const PKWorkouts& workouts, const PKDate& today, double ctlConstant, double atlConstant)
{
    auto table = std::make_shared<PKLoadTable>();
    if (workouts.empty())
        return table;
    std::vector<double> days, stress;
    for (const auto& workout : workouts)
        if (const double load = workout->metricValue(Metric::tss); !isMissingValue(load)) {
            days.push_back(workout->fields.start.date.dayNumber());
            stress.push_back(load);
        }
    table->firstDay = workouts[0]->fields.start.date.dayNumber();
    const PKDate lastWorkout = workouts[workouts.size() - 1]->fields.start.date;
    // One past the last day covered. With a first workout on day 50, a last one on day 100 and
    // today as day 120, the end is 120 + 90 + 1 = 211, so the table has 161 entries, for days 50
    // to 210.
    const uint32_t end = std::max(today, lastWorkout).dayNumber() + daysAhead + 1;
    table->ctl = dailyTrainingLoad(days, stress, table->firstDay, end - table->firstDay, ctlConstant);
    table->atl = dailyTrainingLoad(days, stress, table->firstDay, end - table->firstDay, atlConstant);
    return table;
}

} // namespace

std::shared_ptr<const PKLoadTable> PKAthleteDocument::loadTable() const
{
    Contents::Load wanted { workouts(), PKDate::today(), 0, 0, nullptr };
    {
        PKSharedLock lock("PKAthleteDocument::loadTable", updateMutex());
        wanted.ctlConstant = _contents->fields.ctlConstant;
        wanted.atlConstant = _contents->fields.atlConstant;
    }
    // Held while the table is made, so that threads asking at the same time wait for one result. A
    // caller keeps its table through the shared pointer even when a newer one takes its place.
    std::lock_guard lock(_contents->loadMutex);
    Contents::Load& known = _contents->load;
    if (!known.table || known.workouts != wanted.workouts || known.today != wanted.today
        || known.ctlConstant != wanted.ctlConstant || known.atlConstant != wanted.atlConstant) {
        wanted.table = makeLoadTable(wanted.workouts, wanted.today, wanted.ctlConstant, wanted.atlConstant);
        known = std::move(wanted);
    }
    return known.table;
}

double PKAthleteDocument::loadConstant(std::string_view name) const
{
    PKSharedLock lock("PKAthleteDocument::loadConstant", updateMutex());
    const PKAthleteFields& fields = _contents->fields;
    return name == AthleteSetting::ctlconstant ? fields.ctlConstant
        : name == AthleteSetting::atlconstant  ? fields.atlConstant
        : name == AthleteSetting::rampconstant ? fields.rampConstant
                                               : missingValue;
}

double PKAthleteDocument::dailyValue(std::string_view name, const PKDate& day) const
{
    if (name == AthleteSeries::stamina)
        return metricValue(AthleteMetric::stamina);
    const auto table = loadTable();
    // Days before or after the table count as 0. With a first day of 50, day 53 reads entry 3, and
    // day 49 gives index -1 and so 0.
    const auto loadOn = [&](const std::vector<double>& load, double daysBack = 0) {
        const double index = double(day.dayNumber()) - table->firstDay - daysBack;
        return index >= 0 && index < double(load.size()) ? load[size_t(index)] : 0;
    };
    if (name == AthleteSeries::ctl)
        return loadOn(table->ctl);
    if (name == AthleteSeries::atl)
        return loadOn(table->atl);
    if (name == AthleteSeries::tsb)
        return loadOn(table->ctl) - loadOn(table->atl);
    // Rounded to whole days, so 27.6 becomes 28. The negated test below also turns away NaN, and
    // 0.4 rounds to 0 and gives a missing value.
    const double rampDays = std::round(loadConstant(AthleteSetting::rampconstant));
    if (name != AthleteSeries::ramprate || !(rampDays > 0))
        return missingValue;
    // The change of ctl per week. A rise from 40 to 60 over 28 days gives 20 / (28 / 7) = 5.
    return (loadOn(table->ctl) - loadOn(table->ctl, rampDays)) / (rampDays / 7);
}

double PKAthleteDocument::metricValue(std::string_view metric) const
{
    PKSharedLock lock("PKAthleteDocument::metricValue", updateMutex());
    const auto found = _contents->metrics.find(metric);
    return found == _contents->metrics.end() ? missingValue : found->second;
}

std::map<std::string, double, std::less<>> PKAthleteDocument::metrics() const
{
    PKSharedLock lock("PKAthleteDocument::metrics", updateMutex());
    return _contents->metrics;
}

PKDate PKAthleteDocument::metricsDay() const
{
    PKSharedLock lock("PKAthleteDocument::metricsDay", updateMutex());
    return _contents->metricsDay;
}

bool PKAthleteDocument::refreshMetrics(PKThread* thread)
{
    const PKDate today = PKDate::today();
    // Starts from a copy, so metrics that are not worked out again here keep their values. No lock
    // is held during the long calculation.
    Metrics metrics = this->metrics();
    computePowerMetrics(thread, metrics);
    if (thread && thread->shouldQuit())
        return false; // the metrics keep their old day
    constexpr std::pair<std::string_view, std::string_view> loads[] = {
        { AthleteMetric::ctl, AthleteSeries::ctl },
        { AthleteMetric::atl, AthleteSeries::atl },
        { AthleteMetric::tsb, AthleteSeries::tsb },
        { AthleteMetric::ramp, AthleteSeries::ramprate },
    };
    for (const auto& [metric, series] : loads)
        metrics[std::string(metric)] = dailyValue(series, today);
    // Absent and missing mean the same to metricValue, so missing ones need not be stored.
    std::erase_if(metrics, [](const auto& metric) { return isMissingValue(metric.second); });

    PKUniqueLock lock("PKAthleteDocument::refreshMetrics", updateMutex());
    // Compared before the old metrics are replaced. A new day counts as a change even if all
    // figures are equal.
    const bool isChanged = metrics != _contents->metrics || today != _contents->metricsDay;
    _contents->metrics = std::move(metrics);
    _contents->metricsDay = today;
    return isChanged;
}
