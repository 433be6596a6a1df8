#pragma once

#include "charts/definitions/PKGraphConfig.h"
#include "core/documents/OpenedDocument.h"
#include "core/documents/PKRangeItemBase.h"
#include "core/samples/PKVector.h"

#include <optional>

class PKExpressionParser;
class PKFacetContent;
class PKGraphContent;
class PKMailbox;
class PKPlotContent;
class PKYAxisGraphContent;

using PKChartRanges = std::vector<std::unique_ptr<PKRangeItemBase>>;

// Turns a definition and a document into a tree of contents, a report, or the reason why there is neither.
// Unless it was asked to quit, it always ends by posting ("chartthread", "completed", buildId), and from then
// on the results are the receiver's. Who has no window gives no mailbox and calls run himself.
class PKChartThread : public PKThread {
public:
    PKChartThread(std::shared_ptr<PKMailbox> target, const PKGraphConfig&, PKDocumentBase*,
        std::vector<std::string> rangeNames, std::vector<std::string> selection);
    ~PKChartThread() override;
    void run() override;

    const std::string& buildId() const { return identifier(); }
    const std::string& blankMessage() const { return _blankMessage; }
    std::unique_ptr<PKGraphContent> takeGraphContent();

protected:
    // What a series says over one range. Without a result all of it is empty.
    struct SeriesValues {
        PKVector x;
        PKVector y;
        PKVector link;
        std::string xUnitsKey; // as the expression answers them
        std::string yUnitsKey;
    };

    virtual std::unique_ptr<PKExpressionParser> createParser() = 0;
    virtual void buildPanels(const PKChartRanges&) { } // in place of the ordinary build, for a stacked chart

    // For both builds
    PKDocumentBase& document() const { return **_document; }
    bool isHidden(const PKDataSeriesConfig& series) const { return _hiddenSeries.contains(series.name()); }
    SeriesValues evaluateSeries(const PKDataSeriesConfig&, const PKRangeItemBase&); // smoothed
    PKFacetContent& newFacet(); // the next of the graph content, named by its number
    // Named, with its entry in the legend, invisible when hidden; null for a type of chart that is none.
    PKPlotContent* newPlot(PKFacetContent&, const PKDataSeriesConfig&, const PKRangeItemBase&,
        const SeriesValues&, int rangeIndex);
    PKYAxisGraphContent& yAxisFor(const PKUnits&, const PKDataSeriesConfig&, PKFacetContent&);
    static void fitYAxes(PKFacetContent&); // their automatic ends, to the plots

    PKGraphConfig _chart;
    const std::vector<std::string> _rangeNames;
    const std::vector<std::string> _selection;
    std::unique_ptr<PKGraphContent> _graphContent;
    std::string _blankMessage;

private:
    std::shared_ptr<PKMailbox> _target;
    std::optional<OpenedDocument<PKDocumentBase>> _document; // until the build is over
    std::set<std::string> _hiddenSeries;
};
