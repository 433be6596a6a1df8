#pragma once

#include "charts/contents/plots/PKPlotSamples.h"
#include "charts/definitions/PKGraphConfig.h"
#include "charts/report/PKReport.h"
#include "charts/thread/chartRanges.h"
#include "core/documents/OpenedDocument.h"

#include <map>
#include <optional>

class PKAxisGraphContent;
class PKExpressionParser;
class PKFacetContent;
class PKGraphContent;
class PKMailbox;
class PKPlotContent;
class PKYAxisGraphContent;

// Turns a definition and a document into a tree of contents, a report, or the reason why there is neither.
// Unless it was asked to quit, it always ends by posting ("chartthread", "completed", buildId), and from then
// on the results are the receiver's. Without a window, give it no mailbox and call run.
class PKChartThread : public PKThread {
public:
    PKChartThread(std::shared_ptr<PKMailbox> target, const PKGraphConfig&, PKDocumentBase*,
        std::vector<std::string> rangeNames, std::vector<std::string> selection);
    ~PKChartThread() override;
    void run() override;

    const std::string& buildId() const { return identifier(); }
    const std::string& blankMessage() const { return _blankMessage; }
    std::unique_ptr<PKGraphContent> takeGraphContent(); // an empty one for a report or a message
    const PKReport& report() const { return _report; }

protected:
    // What a series says over one range. Without a result the vectors are empty.
    struct SeriesValues {
        SeriesValues() = default;
        explicit SeriesValues(const PKDataFrame* result);
        bool isEmpty() const { return x.isEmpty() && y.isEmpty(); }
        PKPlotSamples::Shared samples() const { return PKPlotSamples::make(x, y, link); }

        PKVector x;
        PKVector y;
        PKVector link;
        std::string xUnitsKey; // as the expression answers them
        std::string yUnitsKey;
    };

    virtual std::unique_ptr<PKExpressionParser> createParser() = 0;
    // Fills the graph content of a stacked chart, in place of the ordinary build.
    virtual void buildPanels(const PKChartRanges&) { }

    // For both builds (seriesPlots.cpp)
    PKDocumentBase& document() const { return **_document; }
    virtual SeriesValues evaluateSeries(const PKDataSeriesConfig&, const PKRangeItemBase&); // smoothed
    PKFacetContent& newFacet(); // the next of the graph content, named by its number
    // A plot and its legend entry, invisible when the user has hidden the series; null for an unknown type.
    PKPlotContent* newPlot(PKFacetContent&, const PKDataSeriesConfig&, const PKRangeItemBase&,
        PKPlotSamples::Shared, int rangeIndex = 0);
    PKYAxisGraphContent& yAxisFor(const PKUnits&, const PKDataSeriesConfig&, PKFacetContent&);
    void setBlank(std::string_view reason);

    PKGraphConfig _chart;
    std::unique_ptr<PKGraphContent> _graphContent;

private:
    class ChartBuild;
    using SeriesList = std::vector<const PKDataSeriesConfig*>;

    void build();
    void buildChart(const SeriesList&, const PKChartRanges&); // ChartBuild.cpp
    static void setUpAxis(PKAxisGraphContent&, const PKAxisConfig&);

    std::shared_ptr<PKMailbox> _target;
    std::optional<OpenedDocument<PKDocumentBase>> _document; // until the build is over
    const std::vector<std::string> _rangeNames;
    const std::vector<std::string> _selection;
    std::set<std::string> _hiddenSeries;
    // In each facet: for each range that is moved, and for all others together
    std::map<std::pair<const PKFacetContent*, std::string>, PKStackTotals> _stacks;
    unsigned _facetCount = 0;
    PKReport _report;
    std::string _blankMessage;
};
