#include "charts/thread/PKAthleteChartThread.h"

#include "athlete/expressions/calendarPeriods.h"
#include "athlete/expressions/PKAthleteExpressionParser.h"

#include <algorithm>

std::unique_ptr<PKExpressionParser> PKAthleteChartThread::createParser()
{
    return std::make_unique<PKAthleteExpressionParser>(this);
}

// An axis of days begins with the range. The month in which that begins lies on the range's first day, as it
// would be out of sight on its own.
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
    return values;
}
