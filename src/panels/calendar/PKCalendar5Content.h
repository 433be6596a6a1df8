#pragma once

#include "panels/calendar/PKCalendar5Day.h"

// A row of days, all as tall as the fullest.
class PKCalendar5Week final : public PKContent {
public:
    PKCalendar5Week(PKContent* calendar, const PKDate& firstDay);
    const PKDate& firstDay() const { return _firstDay; }
    void layout() override;

private:
    PKDate _firstDay;
};

// Whole weeks, one below the other. Weekdays count from Sunday, which is 0.
class PKCalendar5Content final : public PKContent {
public:
    PKCalendar5Content(const PKDate& first, const PKDate& last, const PKDate& today, uint32_t weekStart);
    explicit PKCalendar5Content(uint32_t weekStart); // the heading: one row with the names of the weekdays

    const std::vector<PKCalendar5Week*>& weeks() const { return _weeks; }
    PKCalendar5Day* findDay(const PKDate&) const; // null outside the weeks
    void layout() override;

private:
    PKCalendar5Week& addWeek(const PKDate& firstDay);

    std::vector<PKCalendar5Week*> _weeks;
    std::vector<PKCalendar5Day*> _days; // from the first week's first, without a gap
};
