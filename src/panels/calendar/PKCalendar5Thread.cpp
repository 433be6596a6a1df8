/*
 * Builds the calendar's weeks from an athlete document, for the panel on a thread of its own.
 * buildCalendar settles the first and last day, evaluates "tss" between them and enters each
 * resulting row as a workout in its day. The thread wraps this: run builds, lets go of the
 * document and posts "completed", after which the panel calls takeContent.
 */
#include "panels/calendar/PKCalendar5Thread.h"

#include "core/samples/PKDataFrame.h"
#include "widgets/PKMailbox.h"

#include <algorithm>

namespace {

constexpr uint32_t daysAround = 30;

PKDate firstDayOf(const PKAthleteDocument& athlete, const PKDate& today)
{
    // The first match is taken, so this relies on the workouts being in order of date.
    for (const auto& workout : athlete.workouts()) {
        // A workout without a date would put a century of empty weeks first.
        if (const PKDate& date = workout->fields.start.date; date.isSet() && date <= today)
            return date;
    }
    return today - daysAround;
}

PKDate lastDayOf(const PKAthleteDocument& athlete, const PKDate& today)
{
    // With a last workout 10 days after today, the calendar ends 40 days after today. The cap
    // keeps the sum within the day numbers that a date can have.
    return PKDate(
        std::min(std::max(athlete.lastWorkoutDate(), today).dayNumber() + daysAround, lastDayNumber));
}

void addWorkouts(PKCalendar5Content& calendar, const PKDataFrame& loads)
{
    const PKVector *starts = loads.findVector("x"), *values = loads.findVector("y");
    const PKVector *links = loads.findVector("link"), *unitsKey = loads.findVector("unitsy");
    if (!starts || !values || !links)
        return;
    const auto& app = *PKApp::current();
    const PKUnits& units = app.unitsByName(unitsKey ? unitsKey->textAt(0) : std::string());
    for (uint32_t row = 0; row < starts->count(); ++row) {
        const PKDateTime start(starts->valueAt(row));
        const std::string link = links->textAt(row);
        // The path is the part of the link before the first tab, or the whole link without one.
        // Rows for days outside the calendar are skipped.
        if (PKCalendar5Day* const day = calendar.findDay(start.date))
            day->addWorkout(start, app.fromUniformPath(link.substr(0, link.find('\t'))),
                units.formatWithLabel(values->valueAt(row)));
    }
}

} // namespace

std::unique_ptr<PKCalendar5Content> buildCalendar(PKAthleteDocument& athlete,
    const std::vector<std::string>& sportTypes, const PKDate& today, uint32_t weekStart, PKThread* thread)
{
    const PKDate first = firstDayOf(athlete, today), last = lastDayOf(athlete, today);
    auto calendar = std::make_unique<PKCalendar5Content>(first, last, today, weekStart);
    PKDateRange dates;
    dates.setDates(first, last);
    const PKAthleteRangeItem range("Calendar Range", "calendarrange", dates, false);
    if (const auto loads = athlete.evaluateExpression(thread, &range, sportTypes, "tss"))
        addWorkouts(*calendar, *loads);
    return calendar;
}

PKCalendar5Thread::PKCalendar5Thread(std::shared_ptr<PKMailbox> panel, const PKAthleteDocument& athlete,
    std::vector<std::string> sportTypes, uint32_t weekStart)
    : PKThread("calendar5thread")
    , _panel(std::move(panel))
    , _document(std::in_place, athlete.path())
    , _sportTypes(std::move(sportTypes))
    , _weekStart(weekStart)
{
}

void PKCalendar5Thread::run()
{
    // If the document does not open, the content stays null and "completed" is still posted, so
    // the panel does not stay busy.
    if (PKAthleteDocument* const athlete = _document->get())
        _content = buildCalendar(*athlete, _sportTypes, PKDate::today(), _weekStart, this);
    _document.reset();
    if (!shouldQuit())
        _panel->post(name(), "completed", identifier());
}

std::unique_ptr<PKCalendar5Content> PKCalendar5Thread::takeContent()
{
    // "completed" is posted from within run, so it can arrive before run has returned.
    wait();
    return std::move(_content);
}
