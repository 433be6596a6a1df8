#include "charts/thread/PKAthleteChartThread.h"

#include "athlete/expressions/calendarPeriods.h"
#include "athlete/expressions/PKAthleteExpressionParser.h"
#include "charts/contents/plots/seriesTypes.h"

#include <algorithm>

namespace {

// Makes one value of all that lies on a day. Its links stand in a line each.
void addUpDays(PKVector& dates, PKVector& values, PKVector& links)
{
    std::vector<double> days, sums;
    std::vector<std::string> linksOfDays;
    for (uint32_t i = 0; i < dates.count(); ++i) {
        if (const double day = periodOf(dates.valueAt(i)); days.empty() || day != days.back()) {
            days.push_back(day);
            sums.push_back(missingValue);
            linksOfDays.emplace_back();
        }
        if (values.isMissing(i))
            continue;
        sums.back() = values.valueAt(i) + (isMissingValue(sums.back()) ? 0 : sums.back());
        if (links.isText())
            linksOfDays.back() += links.textAt(i) + '\n';
    }
    dates = PKVector(std::move(days));
    values = PKVector(std::move(sums));
    if (links.isText())
        links = PKVector(std::move(linksOfDays));
}

} // namespace

std::unique_ptr<PKExpressionParser> PKAthleteChartThread::createParser()
{
    return std::make_unique<PKAthleteExpressionParser>(this);
}

// An axis of days begins with the range. The month in which that begins lies on the range's first day, as it
// would be out of sight on its own. Stacked bars stand for their day: else a run in the evening would not lie
// on the ride of that morning.
PKChartThread::SeriesValues PKAthleteChartThread::evaluateSeries(
    const PKDataSeriesConfig& series, const PKRangeItemBase& range)
{
    SeriesValues values = PKChartThread::evaluateSeries(series, range);
    if (series.unitsX() != UnitsKey::date || values.xUnitsKey != UnitsKey::date || !values.x.isNumeric())
        return values;
    std::vector<double> dates = values.x.values();
    if (const auto month = periodBegunBefore(range.start(), dates)) {
        std::ranges::replace(dates, *month, std::floor(range.start()));
        values.x = PKVector(std::move(dates));
    }
    if (const PKSeriesType* const type = findSeriesType(series.chartType); type && type->isStacked)
        addUpDays(values.x, values.y, values.link);
    return values;
}
