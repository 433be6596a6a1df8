/*
 * Finds the first day of a date's week, month or year, and the one such day that lies before a
 * range in a series of period sums. Days are whole day numbers, compared exactly.
 */
#include "athlete/expressions/calendarPeriods.h"

#include "core/app/PKApp.h"
#include "core/documents/PKHomeDocumentBase.h"
#include "core/time/PKDate.h"

#include <algorithm>

double firstDayOf(std::string_view period, double date)
{
    constexpr double tolerance = 1e-7; // days
    if (isMissingValue(date))
        return date;
    // Clamped before the conversion, as a negative number has no unsigned counterpart.
    const PKDate day(uint32_t(std::clamp(date + tolerance, 0., double(lastDayNumber))));
    const PKHomeDocumentBase* home = PKApp::current()->homeBase();
    const uint32_t weekStart = home ? uint32_t(home->weekStart()) : 1;
    // With weeks from weekday 1, weekday 3 goes back (3 + 7 - 1) % 7 = 2 days and weekday 0 goes
    // back 6. Adding 7 keeps the unsigned difference from wrapping.
    if (period == "week")
        return double(day.dayNumber()) - (day.weekday() + 7 - weekStart) % 7;
    if (period == "month")
        return PKDate(day.year(), day.month(), 1).dayNumber();
    if (period == "year")
        return PKDate(day.year(), 1, 1).dayNumber();
    return day.dayNumber();
}

std::optional<double> periodBegunBefore(double rangeStart, const std::vector<double>& dates)
{
    for (const std::string_view period : { "week", "month", "year" }) {
        const double first = firstDayOf(period, rangeStart);
        const auto isFirstDay = [period](double date) { return date == firstDayOf(period, date); };
        if (first < std::floor(rangeStart) && std::ranges::count(dates, first)
            && std::ranges::all_of(dates, isFirstDay))
            return first;
    }
    return std::nullopt;
}
