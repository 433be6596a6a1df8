/*
 * Cuts a stacked workout chart into rows that each show the next stretch of the first range.
 * buildPanels evaluates the series once, builds and lays out a single row to learn how wide a plot
 * gets, then adds rows of that width until the range ends. The rows share the samples held in
 * StackedSeries, so further rows need no further evaluation.
 */
#include "charts/thread/PKWorkoutChartThread.h"

#include "charts/contents/axes/PKXAxisGraphContent.h"
#include "charts/contents/axes/PKYAxisGraphContent.h"
#include "charts/contents/layoutGraphContent.h"
#include "charts/contents/PKFacetContent.h"
#include "charts/contents/PKGraphContent.h"
#include "charts/contents/plots/PKPlotContent.h"
#include "charts/thread/fitAxes.h"
#include "core/keys.h"
#include "widgets/contents/PKFont.h"
#include "workout/PKWorkoutExpressionParser.h"

#include <algorithm>

namespace {
constexpr float linesInRow = 14;
// A very narrow pane, or a clock that jumped by years, would make millions of rows.
constexpr double narrowestRow = 50;
// Ends the chart early if need be: at 50 pixels a row, 1000 rows reach 50,000 seconds, just under
// 14 hours.
constexpr int mostRows = 1000;
} // namespace

PKWorkoutChartThread::PKWorkoutChartThread(std::shared_ptr<PKMailbox> target, const PKGraphConfig& chart,
    PKDocumentBase* document, std::vector<std::string> rangeNames, PKSize windowSize)
    : PKChartThread(std::move(target), chart, document, std::move(rangeNames), {})
    , _windowSize(windowSize)
{
}

std::unique_ptr<PKExpressionParser> PKWorkoutChartThread::createParser()
{
    return std::make_unique<PKWorkoutExpressionParser>(this);
}

void PKWorkoutChartThread::buildPanels(const PKChartRanges& ranges)
{
    if (ranges.empty() || _windowSize.width <= 0 || _windowSize.height <= 0)
        return;
    const PKRangeItemBase& range = *ranges.front();
    const double length = range.length();
    std::vector<StackedSeries> series = evaluateStackedSeries(range);
    // With a missing length, only mostRows would end the loop below.
    if (series.empty() || isMissingValue(length))
        return;

    // Lays out the first row alone: every row shows the width that its y axes leave.
    _graphContent->setFacetHeight(linesInRow * PKApp::current()->standardFont()->lineHeight());
    PKXAxisGraphContent* axis = &addRow(series, range);
    // Provisional, for the layout alone; the range is set again once the plot's width is known.
    axis->setRange(0, length);
    PKFacetContent& firstRow = *_graphContent->facets().front();
    // The y axes need their limits before the layout, which measures the width that they leave.
    fitYAxes(firstRow, _chart, document());
    layoutGraphContent(*_graphContent, _chart, PKRect({}, _windowSize), nullptr);
    if (firstRow.isBlank())
        return; // the row says so itself
    // One number serves as pixels and as seconds. With 900 and a range of 2000 seconds, the rows
    // begin at 0, 900 and 1800, and the last one ends at 2000.
    const double window = firstRow.plotRect().width;
    if (window < narrowestRow) {
        // Drops the row that was built for measuring, so that the message stands without a chart.
        _graphContent = std::make_unique<PKGraphContent>();
        return setBlank("there is too little room for it. Make the window wider.");
    }

    axis->setRange(0, window);
    axis->setPixelForEachUnit();
    for (int row = 1; row < mostRows && !shouldQuit(); ++row) {
        const double start = row * window;
        // With 900 pixels, 1800 seconds fill two rows exactly; a third would begin where the range
        // ends.
        if (start > length || nearlyEqual(start, length))
            break;
        axis = &addRow(series, range);
        axis->setRange(start, std::min(start + window, length));
        axis->setPixelForEachUnit();
    }
}

std::vector<PKWorkoutChartThread::StackedSeries> PKWorkoutChartThread::evaluateStackedSeries(
    const PKRangeItemBase& range)
{
    std::vector<StackedSeries> evaluated;
    for (const PKDataSeriesConfig& series : _chart.series) {
        // Once the thread is to quit, this skips the remaining series and returns those evaluated
        // so far.
        if (!series.isEnabled || shouldQuit())
            continue;
        if (const SeriesValues values = evaluateSeries(series, range); !values.isEmpty())
            evaluated.push_back(
                { &series, &PKApp::current()->unitsByName(values.yUnitsKey), values.samples() });
    }
    return evaluated;
}

// Leaves the range of the new x axis to the caller. The series are not const because the samples
// of each plot are written back for the next row.
PKXAxisGraphContent& PKWorkoutChartThread::addRow(
    std::vector<StackedSeries>& series, const PKRangeItemBase& range)
{
    const PKApp& app = *PKApp::current();
    PKFacetContent& facet = newFacet();
    auto& axis = PKContent::make<PKXAxisGraphContent>(facet, app.unitsByName(UnitsKey::hhmmss));
    axis.setFont(app.headingFont("h6"));
    axis.setShowTitle(_chart.xAxis(UnitsKey::hhmmss).showsLabel);
    for (StackedSeries& one : series) {
        PKPlotContent* const plot = newPlot(facet, *one.definition, range, one.samples);
        if (!plot)
            continue;
        one.samples = plot->samples(); // bars that were stacked once stay as they are
        axis.registerPlot(*plot);
        yAxisFor(*one.units, *one.definition, facet).registerPlot(*plot);
    }
    return axis;
}
