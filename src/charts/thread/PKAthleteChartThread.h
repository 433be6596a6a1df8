#pragma once

#include "charts/thread/PKChartThread.h"

// Builds a chart over an athlete's history; the selection holds the sports that count.
class PKAthleteChartThread final : public PKChartThread {
public:
    using PKChartThread::PKChartThread;

private:
    std::unique_ptr<PKExpressionParser> createParser() override;
    SeriesValues evaluateSeries(const PKDataSeriesConfig&, const PKRangeItemBase&) override;
};
