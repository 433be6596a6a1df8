/*
 * Times the explorer's list of 5,000 workouts on the shared large pane. Before each call, and
 * outside the clock, the filter goes back to all workouts. The call then changes one thing, such
 * as the filter text or the scroll offset, and ends with a paint, so that drawing is part of the
 * figure.
 */
#include "core/app/PKNotices.h"
#include "harness.h"
#include "largePane.h"
#include "mainwindow/explorer/PKExplorerWidget.h"

#include <QCoreApplication>
#include <QDeadlineTimer>

namespace {

void paintList()
{
    // Painted at once: an update left to the event loop would fall outside the clock.
    largePane().explorer().nativeWidget()->updateNow();
}

void setFilter(std::string_view text)
{
    largePane().explorer().childNamed("filterwidget")->setText(text);
}

void listEverything()
{
    setFilter("All Workouts");
    // Handles the events that the new filter has posted, which would otherwise burden the measured
    // call.
    QCoreApplication::processEvents();
}

const Benchmark relist({
    .name = "list-relist",
    .what = "5,000 workouts after their athlete has changed, painted",
    .measured =
        [] {
            largePane().explorer().onUpdate(Notice::documentChanged, nullptr);
            paintList();
        },
    .prepare = listEverything,
    .milliseconds = 20,
});

const Benchmark scroll({
    .name = "list-scroll",
    .what = "the next page of 5,000 workouts, painted",
    .measured =
        [] {
            // Kept between calls, so that each one goes a page further down. Past 300,000 it
            // starts again at the top.
            static float top = 0;
            PKExplorerListWidget& list = *largePane().explorer().visibleList();
            top = top < 300000 ? top + list.size().height : 0;
            list.nativeWidget()->setScrollOffset({ 0, top });
            paintList();
        },
    .prepare = listEverything,
    .milliseconds = 16,
});

const Benchmark search({
    .name = "list-search",
    .what = "a word that none of 5,000 workouts mentions, painted",
    .measured =
        [] {
            setFilter("thunderstorm");
            paintList();
        },
    .prepare = listEverything,
    .milliseconds = 60,
});

const Benchmark condition({
    .name = "list-condition-stall",
    .what = "the longest stall while a filter opens 5,000 workouts",
    .measured =
        [] {
            // No cache knows this call. Until the answer comes, only the selected workout is listed.
            setFilter("max(power + 1) > 200");
            // Gives up after two minutes, as an answer that never comes would hang the run.
            const QDeadlineTimer deadline(std::chrono::minutes(2));
            while (largePane().explorer().rowCount() <= 1) {
                if (deadline.hasExpired())
                    std::abort();
                // Sleeps until something happens. The millisecond timer of reportStall wakes it
                // too, so the deadline is checked even when nothing else does.
                QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
            }
            paintList();
        },
    .prepare = listEverything,
    .stallMilliseconds = 100,
});

} // namespace
