/*
 * Builds the content of a chart or report in a thread and tells a mailbox when it is done. The
 * constructor gathers what the build needs, run() calls build() and posts the message, and
 * takeGraphContent() then hands over the result. Whatever prevents a build ends in setBlank, so
 * that the user reads a reason instead of seeing nothing.
 */
#include "charts/thread/PKChartThread.h"

#include "charts/contents/PKGraphContent.h"
#include "charts/widget/chartViewSettings.h"
#include "core/keys.h"
#include "widgets/PKMailbox.h"

#include <algorithm>

namespace {

// Series of the same x units next to each other, so that they can share a facet or a table.
std::vector<const PKDataSeriesConfig*> seriesByXUnits(const PKGraphConfig& chart)
{
    std::vector<const PKDataSeriesConfig*> ordered;
    for (const PKDataSeriesConfig& series : chart.series) {
        // Searching backwards finds the last series with the same units, and base() points just
        // behind it. Units of time, distance, time are thus ordered as time, time, distance. The
        // pointers are good only as long as the chart's own list is unchanged.
        const auto lastAlike = std::find_if(ordered.rbegin(), ordered.rend(),
            [&](const auto* other) { return other->unitsX() == series.unitsX(); });
        ordered.insert(lastAlike == ordered.rend() ? ordered.end() : lastAlike.base(), &series);
    }
    return ordered;
}

std::set<std::string> hiddenSeriesOf(const PKGraphConfig& chart)
{
    std::set<std::string> hidden;
    for (const PKDataSeriesConfig& series : chart.series)
        if (isSeriesHidden(chart.name(), series.name()))
            hidden.insert(series.name());
    return hidden;
}

} // namespace

PKChartThread::PKChartThread(std::shared_ptr<PKMailbox> target, const PKGraphConfig& chart,
    PKDocumentBase* document, std::vector<std::string> rangeNames, std::vector<std::string> selection)
    : PKThread("chartthread")
    , _chart(chart)
    , _target(std::move(target))
    , _rangeNames(std::move(rangeNames))
    , _selection(std::move(selection))
    , _hiddenSeries(hiddenSeriesOf(chart))
{
    // The thread works on a document of its own, made from the path. Without one, build() stops at
    // its first check.
    if (document)
        _document.emplace(document->path());
}

PKChartThread::~PKChartThread() = default;

std::unique_ptr<PKGraphContent> PKChartThread::takeGraphContent()
{
    return std::move(_graphContent);
}

void PKChartThread::run()
{
    try {
        build();
    } catch (const std::exception& error) {
        PKApp::current()->log("ERROR: the chart %s failed: %s", _chart.name(), error.what());
        // Replaces what may be half built by an empty content.
        _graphContent = std::make_unique<PKGraphContent>();
        setBlank(formatString("it could not be built (%s).", error.what()));
    }
    // Released before the message goes out, so the receiver never finds it still in use by this
    // build.
    _document.reset();
    if (_target && !shouldQuit())
        _target->post(name(), Action::completed, buildId());
}

void PKChartThread::build()
{
    _graphContent = std::make_unique<PKGraphContent>();
    if (!_document || !*_document)
        return setBlank("no athlete or workout is open.");
    if (_chart.rangeMode < RangeMode::Combine || _chart.rangeMode > RangeMode::Highlight)
        return setBlank("its way of showing ranges is unknown. Choose another in the chart configuration.");
    if (_chart.type != GraphType::Chart && _chart.type != GraphType::Report)
        return setBlank("its type is unknown. Choose another in the chart configuration.");

    const PKChartRanges ranges = rangesToChart(_chart, document(), _rangeNames);
    const SeriesList series = seriesByXUnits(_chart);
    // Stacked charts come before the checks for empty ranges and series, so buildPanels must cope
    // with having none.
    if (_chart.type == GraphType::Chart && _chart.isStacked)
        buildPanels(ranges);
    else if (ranges.empty())
        setBlank("no range is selected. Select a range using the right side explorer.");
    else if (series.empty())
        setBlank("no data series are configured. Add one or more data series to the chart configuration.");
    else if (_chart.type == GraphType::Chart)
        buildChart(series, ranges);
    else if (_report = buildReport(_chart, series, ranges, _selection, document(), *this); _report.empty())
        setBlank("there is no data in the selected range.");
}

void PKChartThread::setBlank(std::string_view reason)
{
    // The reason has to continue the sentence after "because", and so begins in lower case.
    _blankMessage = formatString(
        "This %s is blank because %s", _chart.type == GraphType::Report ? "report" : "chart", reason);
}
