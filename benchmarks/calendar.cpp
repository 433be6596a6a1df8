/*
 * Measures the calendar in three steps: building it from the athlete, laying it out and painting
 * it. The build makes a new calendar in every round, while layout and paint work on one panel that
 * shownCalendar() sets up at its first call.
 */
#include "charts/definitions/panelKinds.h"
#include "LargeLibrary.h"
#include "panels/calendar/PKCalendar5Panel.h"
#include "panels/calendar/PKCalendar5Thread.h"
#include "panels/calendar/PKCalendar5Widget.h"
#include "platform/controls/PANativePeer.h"
#include "support/TestPane.h"
#include "support/waitUntil.h"

namespace {

PKCalendar5Widget& shownCalendar()
{
    static PKCalendar5Widget& calendar = []() -> PKCalendar5Widget& {
        auto& pane = makeLasting<TestPane>(largeLibrary().athlete, PKSize { 1200, 800 });
        auto& panel = dynamic_cast<PKCalendar5Panel&>(*pane.show(PKCalendar5Config()));
        // Events are handled while waiting. Layout and paint are then measured on a finished
        // calendar, not on one still being built.
        waitUntil([&] {
            QCoreApplication::processEvents();
            return !panel.isBusy();
        });
        return panel.calendarWidget();
    }();
    return calendar;
}

const Benchmark calendarBuild({
    .name = "calendar-build",
    .what = "the calendar of 5,000 workouts in 14 years",
    .measured =
        [] {
            PKAthleteDocument& athlete = *largeLibrary().athlete;
            // 5,000 days fill about 715 weeks.
            keep(buildCalendar(athlete, athlete.sportTypesInUse(), PKDate::today(), 1)->weeks().size());
        },
    .milliseconds = 150,
});

const Benchmark calendarLayout({
    .name = "calendar-layout",
    .what = "lay all its weeks out",
    .measured = [] { shownCalendar().calendar()->layout(); },
    .milliseconds = 30,
});

// repaint() paints before it returns, where update() would leave the work to the event loop,
// outside the clock.
const Benchmark calendarPaint({
    .name = "calendar-paint",
    .what = "paint a screen of it, 1,200 x 800",
    .measured = [] { windowOf(shownCalendar())->repaint(); },
    .milliseconds = 8,
});

} // namespace
