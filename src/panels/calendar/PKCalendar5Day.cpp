/*
 * Draws one cell of the calendar: a day with a bar for each workout and an "Add New" bar below
 * them, or a centered weekday name in the heading. The owner sets a cell's width, and layout()
 * stacks the bars and sets the height that results. A title with a month or weekday in it can have
 * a short form, and the week decides which of the two all its days show. While a drag is over a
 * day, draw() adds an outline.
 */
#include "panels/calendar/PKCalendar5Day.h"

#include "panels/calendar/calendarColors.h"
#include "widgets/contents/PKFont.h"

#include <algorithm>
#include <cmath>

namespace {
constexpr float linesInEntry = 2;
constexpr float linesInDayTitle = 1.5f;
constexpr float linesBelowEntries = 0.33f;
constexpr float entryGap = 5;
constexpr float dropOutline = 3;

void showCentered(PKContent& content, std::string_view title, const PKColor& fill)
{
    content.setTitle(title);
    content.setTextWrap(TextWrap::Ellipsis);
    content.setFillColor(fill);
    content.setTextColor(CalendarColor::ink);
    content.setHorizontalAlignment(HorizontalAlignment::Center);
    content.setVerticalAlignment(VerticalAlignment::Middle);
}
} // namespace

PKCalendar5Entry::PKCalendar5Entry(PKContent* parent, std::string_view title)
    : PKContent(parent)
{
    showCentered(*this, title, CalendarColor::entry);
}

void PKCalendar5Entry::layout()
{
    // Keeps the place and width that the day gave the bar, and sets only the height.
    setFrame(PKRect(frame().origin(), { frame().width, linesInEntry * font()->lineHeight() }));
}

PKCalendar5Workout::PKCalendar5Workout(
    PKContent* day, const PKDateTime& start, std::string_view path, std::string_view title)
    : PKCalendar5Entry(day, title)
    , _start(start)
    , _path(path)
{
    setInsets({ 2, 2, 2, 2 });
}

PKCalendar5AddNew::PKCalendar5AddNew(PKContent* day, const PKDate& date)
    : PKCalendar5Entry(day, "Add New")
    , _date(date)
{
    setTextWrap(TextWrap::Words); // in a narrow day it takes both lines of its bar
}

PKCalendar5Day::PKCalendar5Day(PKContent* week, const PKDate& date, std::string_view title, bool isToday)
    : PKContent(week)
    , _date(date)
    , _addNew(&make<PKCalendar5AddNew>(*this, date))
{
    _title = title;
    setTextWrap(TextWrap::Ellipsis);
    // draw() uses the stroke color for the outline of a drop target, too.
    _textColor = _strokeColor = CalendarColor::ink;
    setFillColor(isToday ? CalendarColor::today : CalendarColor::day);
    setInsets({ 6, 4, 4, 4 });
}

PKCalendar5Day::PKCalendar5Day(PKContent* week, std::string_view weekdayName)
    : PKContent(week)
{
    showCentered(*this, weekdayName, CalendarColor::day);
}

void PKCalendar5Day::addWorkout(const PKDateTime& start, std::string_view path, std::string_view title)
{
    // Finds the place after all workouts that start no later, so one with the same start as
    // another goes behind it. This needs the list sorted, which inserting only here ensures.
    const auto later = std::ranges::upper_bound(_workouts, start, {}, &PKCalendar5Workout::startDateTime);
    _workouts.insert(later, &make<PKCalendar5Workout>(*this, start, path, title));
}

void PKCalendar5Day::setShortTitle(std::string_view title)
{
    // Call this while the long title is showing, as whatever is in _title now is kept as the long
    // one.
    _longTitle = _title;
    _shortTitle = title;
}

bool PKCalendar5Day::isLongTitleWiderThan(float width) const
{
    // Measures the long title even while the short one is showing, so that a day that gets wider
    // can go back to it. Without a short title the answer is no, as there is nothing to switch to.
    return !_longTitle.empty()
        && measureText(unlimitedSize, _longTitle).width + insets().left + insets().right > width;
}

void PKCalendar5Day::showShortTitle(bool isShort)
{
    if (!_longTitle.empty())
        _title = isShort ? _shortTitle : _longTitle;
}

void PKCalendar5Day::layout()
{
    const float width = frame().width, line = font()->lineHeight();
    if (width == 0)
        return;
    // With a line height of 20, the title takes 30, one workout goes from 30 to 70 and "Add New"
    // from 75 to 115. The gap and a third of a line then make the day 126.6 high, which the week
    // rounds up. A heading has no bars and stays at 30.
    float y = std::round(linesInDayTitle * line);
    const auto place = [&](PKContent& entry) {
        entry.setFrame({ entryGap, y, std::max(width - 2 * entryGap, 0.f), 0 });
        entry.layout();
        y = entry.frame().bottom() + entryGap;
    };
    for (PKCalendar5Workout* workout : _workouts)
        place(*workout);
    if (_addNew) {
        place(*_addNew);
        y += linesBelowEntries * line;
    }
    setFrame(PKRect(frame().origin(), { width, y }));
}

void PKCalendar5Day::draw(PKDrawingContext& context)
{
    // Comes first, so that the outline lies on top of the day's own fill. setDropTarget() only
    // sets the flag, so the change is seen at the next drawing.
    PKContent::draw(context);
    if (!_dropTarget)
        return;
    // Fills the sides, as the ends of wide lines would reach beyond the day, where nothing wipes them when
    // the drag goes on.
    const PKRect& cell = frame();
    context.setFillColor(_strokeColor);
    context.fillRect(cell.x, cell.y, cell.width, dropOutline);
    context.fillRect(cell.x, cell.bottom() - dropOutline, cell.width, dropOutline);
    context.fillRect(cell.x, cell.y, dropOutline, cell.height);
    context.fillRect(cell.right() - dropOutline, cell.y, dropOutline, cell.height);
}
