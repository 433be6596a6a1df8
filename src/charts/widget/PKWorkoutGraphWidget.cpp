/*
 * Adapts the general graph to the samples of a workout: it picks the thread that builds the chart,
 * and turns a dragged selection into a range of the document.
 */
#include "charts/widget/PKWorkoutGraphWidget.h"

#include "charts/PKChartPane.h"
#include "charts/thread/PKWorkoutChartThread.h"
#include "workout/document/PKWorkoutDocument.h"

std::unique_ptr<PKChartThread> PKWorkoutGraphWidget::makeChartThread(const PKGraphConfig& chart)
{
    // A stacked chart is built for the whole workout, whatever ranges the pane has selected.
    return std::make_unique<PKWorkoutChartThread>(mailbox(), chart,
        dynamic_cast<PKWorkoutDocument*>(document()),
        chart.isStacked ? std::vector { std::string(RangeId::all) } : pane().selectedRanges(), size());
}

std::string_view PKWorkoutGraphWidget::selectionUnitsKey() const
{
    return UnitsKey::hhmmss;
}

// A sample stands for the time since the one before it.
double PKWorkoutGraphWidget::selectionStart(const SamplePlace& earlier) const
{
    // The first sample has none before it, so its time counts from 0.
    return isMissingValue(earlier.previousX) ? 0 : earlier.previousX;
}

bool PKWorkoutGraphWidget::setTransientRange(double start, double length)
{
    auto* const workout = dynamic_cast<PKWorkoutDocument*>(document());
    if (!workout)
        return false;
    workout->setTransientRange(start, length);
    // Read back from the document, which may hold no such range; the answer is then false.
    const auto range = std::dynamic_pointer_cast<PKWorkoutRangeItem>(workout->transientRange());
    return range && range->updateMetrics(*workout);
}
