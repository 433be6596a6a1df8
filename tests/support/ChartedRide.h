/*
 * Builds a library with one athlete and a ride that is filled, saved and left open, and offers
 * helpers that show a chart of it. Documents from addRide are remembered with the handles they
 * were saved under, and closeRides, which the destructor also runs, closes them by these. A chart
 * gets its series from addSeries; showChart then puts it in a pane and waits for the widget's
 * work.
 */
#pragma once

#include "charts/definitions/PKGraphConfig.h"
#include "charts/widget/PKGraphWidget.h"
#include "season/madeUpWorkouts.h"
#include "support/TestLibrary.h"
#include "support/TestPane.h"
#include "support/waitUntil.h"
#include "workout/document/PKWorkoutDocument.h"

#include <gtest/gtest.h>

// An athlete with one ride, both open, for charts to show.
class ChartedRide {
public:
    explicit ChartedRide(const MadeUpLaps& laps) { ride = addRide(1, laps); }
    ~ChartedRide() { closeRides(); }

    PKWorkoutDocument* addRide(unsigned daysAgo, const MadeUpLaps& laps)
    {
        auto* added = athlete->newWorkoutDocument(PKDateTime(PKDate::today() - daysAgo, PKTime(8, 0, 0)));
        makeUpRide(*added, laps, 250, daysAgo);
        added->updateDocument(nullptr);
        std::string handle;
        EXPECT_TRUE(added->saveDocumentAsNew(handle)) << handle;
        _rides.emplace_back(added, handle);
        return added;
    }
    void closeRides()
    {
        // The list is emptied before the first document closes, so a second call, as by the
        // destructor after a test's own, closes nothing twice.
        for (const auto& [opened, handle] : std::exchange(_rides, {}))
            opened->closeDocument(handle);
    }
    std::string lap(unsigned number) const // its key
    {
        for (const auto& range : ride->ranges()) {
            if (range->displayName() == "Lap " + std::to_string(number))
                return range->name();
        }
        return {};
    }

    TestLibrary library;
    PKAthleteDocument* athlete = library.addAthlete("Smith", "Ann");
    PKWorkoutDocument* ride = nullptr;

private:
    std::vector<std::pair<PKWorkoutDocument*, std::string>> _rides;
};

// Titled with its expression.
inline PKDataSeriesConfig& addSeries(
    PKGraphConfig& chart, std::string_view expression, std::string_view xUnitsKey, std::string_view yUnitsKey)
{
    PKDataSeriesConfig& series = chart.addSeries();
    series.title = series.expression = expression;
    series.setUnitsX(xUnitsKey);
    series.setUnitsY(yUnitsKey);
    series.rounding = 0;
    return series;
}

inline void waitForChart(const PKGraphWidget& widget)
{
    EXPECT_TRUE(waitUntil([&] {
        // Events are handled at each check, as work that reports back through the event loop could
        // not finish otherwise. A wait that runs out fails the test but lets it go on.
        QCoreApplication::processEvents();
        return !widget.isBusy();
    }));
}

inline PKGraphWidget& showChart(TestPane& pane, const PKGraphConfig& chart)
{
    auto& widget = dynamic_cast<PKGraphWidget&>(*pane.show(chart));
    waitForChart(widget);
    return widget;
}
