/*
 * Builds the calendar's weeks and days, and lays them out. The constructors make either dated
 * weeks or a single heading row of weekday names. In layout, widths go down and heights come back
 * up: the content gives each week a width, the week divides it among its days, each day finds its
 * own height, and the week then makes all its days as tall as the tallest. findDay() relies on the
 * dated days being stored in order without a gap.
 */
#include "panels/calendar/PKCalendar5Content.h"

#include "charts/contents/childrenOfType.h"
#include "core/objects/PKClassRegistry.h"
#include "core/time/PKDateTimeFormatter.h"
#include "panels/calendar/calendarColors.h"

#include <algorithm>
#include <cmath>

namespace {
constexpr uint32_t daysInWeek = 7;
constexpr float calendarGap = 5; // around and between weeks, and days
constexpr float weekLine = 1;

PKDate firstOfWeek(const PKDate& date, uint32_t weekStart)
{
    // Goes back to the start of the week. With weeks from Monday (1), a Sunday (0) gives (0 + 7 -
    // 1) % 7 = 6 days back, and a Monday gives 0. Adding 7 first keeps the unsigned difference
    // from wrapping.
    return date - (date.weekday() + daysInWeek - weekStart) % daysInWeek;
}

std::unique_ptr<PKDateTimeFormatter> makeDateFormatter()
{
    return createByName<PKDateTimeFormatter>("PADateTimeFormatter");
}
} // namespace

PKCalendar5Week::PKCalendar5Week(PKContent* calendar, const PKDate& firstDay)
    : PKContent(calendar)
    , _firstDay(firstDay)
{
    setFillColor(CalendarColor::week);
}

void PKCalendar5Week::layout()
{
    const float width = frame().width;
    if (width == 0)
        return;
    constexpr float top = weekLine + calendarGap;
    // A column includes the gap after its day: a week 710 wide has 700 for seven columns of 100.
    const float column = std::max(width - 2 * calendarGap, 0.f) / daysInWeek;
    float left = calendarGap, bottom = top, columns = 0;
    const auto days = childrenOfType<PKCalendar5Day>(*this);
    // One title that does not fit makes the whole week use short ones, so the days look alike.
    // Rounding can make a column as small as its floor, hence the floor here.
    const bool isNarrow = std::ranges::any_of(days, [&](const PKCalendar5Day* day) {
        return day->isLongTitleWiderThan(std::floor(column) - calendarGap);
    });
    for (PKCalendar5Day* day : days) {
        day->showShortTitle(isNarrow);
        // Rounds the edge from the total, not each width, so that rounding errors do not add up
        // over the week. With columns of 100, the first day goes from 5 to 105 and the second from
        // 110 to 205.
        const float right = std::round(calendarGap + ++columns * column);
        day->setFrame({ left, top, std::max(right - left, 0.f), 0 });
        day->layout();
        bottom = std::max(bottom, std::ceil(day->frame().bottom()));
        left = right + calendarGap;
    }
    // A second pass, as the height of the tallest day is known only after all of them are laid
    // out.
    for (PKContent* day : children())
        day->setFrame(PKRect(day->frame().origin(), { day->frame().width, bottom - top }));
    setFrame(PKRect(frame().origin(), { width, bottom + calendarGap }));
}

PKCalendar5Content::PKCalendar5Content(
    const PKDate& first, const PKDate& last, const PKDate& today, uint32_t weekStart)
{
    setFillColor(CalendarColor::ground);
    const auto formatter = makeDateFormatter();
    const uint32_t start = firstOfWeek(first, weekStart).dayNumber();
    for (uint32_t weekBegins = start; weekBegins <= last.dayNumber(); weekBegins += daysInWeek) {
        PKCalendar5Week& week = addWeek(PKDate(weekBegins));
        week.setStrokeColor(CalendarColor::ink);
        week.setMargins({ .top = weekLine });
        for (uint32_t day = weekBegins; day < weekBegins + daysInWeek && day <= lastDayNumber; ++day) {
            const PKDate date(day);
            const std::string title
                = date.day() == 1 ? formatter->formatDayAndMonth(date, false) : std::to_string(date.day());
            _days.push_back(&make<PKCalendar5Day>(week, date, title, date == today));
            // Only the first of a month has the month in its title, so only it needs a shorter
            // form. It comes after the constructor, as setShortTitle() keeps the present title as
            // the long one.
            if (date.day() == 1)
                _days.back()->setShortTitle(formatter->formatDayAndMonth(date, true));
        }
    }
}

PKCalendar5Content::PKCalendar5Content(uint32_t weekStart)
{
    setFillColor(CalendarColor::ground);
    const auto formatter = makeDateFormatter();
    PKCalendar5Week& week = addWeek({});
    // Any week would do, as only the names of its weekdays are used. These days are not put in
    // _days, so findDay() finds nothing in a heading.
    const PKDate first = firstOfWeek(PKDate::today(), weekStart);
    for (int day = 0; day < int(daysInWeek); ++day) {
        const PKDateTime date { first + day, {} };
        make<PKCalendar5Day>(week, formatter->format(date, "EEEE"))
            .setShortTitle(formatter->format(date, "EEE"));
    }
}

PKCalendar5Week& PKCalendar5Content::addWeek(const PKDate& firstDay)
{
    return *_weeks.emplace_back(&make<PKCalendar5Week>(*this, firstDay));
}

PKCalendar5Day* PKCalendar5Content::findDay(const PKDate& date) const
{
    if (_days.empty() || date < _days.front()->date() || date > _days.back()->date())
        return nullptr;
    // The index is the distance from the first day: with day 100 in front, day 108 is at 8. The
    // range check above has to come first.
    return _days[date.dayNumber() - _days.front()->date().dayNumber()];
}

void PKCalendar5Content::layout()
{
    const float width = frame().width;
    if (width == 0)
        return;
    float y = calendarGap;
    for (PKCalendar5Week* week : _weeks) {
        // The height of 0 is a placeholder: the week sets its real one in layout(), and the next
        // week starts below that.
        week->setFrame({ calendarGap, y, std::max(width - 2 * calendarGap, 0.f), 0 });
        week->layout();
        y = week->frame().bottom() + calendarGap;
    }
    setFrame(PKRect(frame().origin(), { width, y }));
}
