/*
 * Fits the chart widget to an athlete's history: the thread gets the pane's selected ranges and
 * sports, and a drag along the date axis becomes a transient range of whole days with its metrics.
 */
#include "charts/widget/PKAthleteGraphWidget.h"

#include "athlete/document/PKAthleteDocument.h"
#include "charts/PKChartPane.h"
#include "charts/thread/PKAthleteChartThread.h"
#include "core/keys.h"

std::unique_ptr<PKChartThread> PKAthleteGraphWidget::makeChartThread(const PKGraphConfig& chart)
{
    return std::make_unique<PKAthleteChartThread>(mailbox(), chart,
        dynamic_cast<PKAthleteDocument*>(document()), pane().selectedRanges(), pane().selectedSportTypes());
}

std::string_view PKAthleteGraphWidget::selectionUnitsKey() const
{
    return UnitsKey::date;
}

bool PKAthleteGraphWidget::setTransientRange(double start, double length)
{
    auto* const athlete = dynamic_cast<PKAthleteDocument*>(document());
    if (!athlete)
        return false;
    constexpr double trace = 1e-9; // that the difference of two days leaves in their sum
    const double first = std::floor(start);
    // Both end days count in full: a start of 100.3 and a length of 2.4 give the days 100 to 102,
    // so the range is 3 long.
    const double last = std::floor(start + length + trace);
    athlete->setTransientRange(first, last - first + 1);
    const auto range = std::dynamic_pointer_cast<PKAthleteRangeItem>(athlete->transientRange());
    if (range)
        athlete->calculateRangeMetrics(*range);
    return range != nullptr;
}
