#pragma once

#include "charts/thread/PKChartThread.h"
#include "core/graphics/PKRect.h"

class PKXAxisGraphContent;

// Builds a chart over the samples of a workout. A stacked one is cut into rows for a window of that size, at
// one pixel a second.
class PKWorkoutChartThread final : public PKChartThread {
public:
    PKWorkoutChartThread(std::shared_ptr<PKMailbox> target, const PKGraphConfig&, PKDocumentBase*,
        std::vector<std::string> rangeNames, PKSize windowSize);

private:
    struct StackedSeries {
        const PKDataSeriesConfig* definition;
        const PKUnits* units;
        PKPlotSamples::Shared samples; // for all rows
    };

    std::unique_ptr<PKExpressionParser> createParser() override;
    void buildPanels(const PKChartRanges&) override;
    std::vector<StackedSeries> evaluateStackedSeries(const PKRangeItemBase&);
    PKXAxisGraphContent& addRow(std::vector<StackedSeries>&, const PKRangeItemBase&);

    const PKSize _windowSize;
};
