#pragma once

#include "charts/widget/PKGraphWidget.h"

// A chart over the samples of a workout. Its ranges are seconds of elapsed time.
class PKWorkoutGraphWidget : public PKGraphWidget {
public:
    using PKGraphWidget::PKGraphWidget;

protected:
    std::unique_ptr<PKChartThread> makeChartThread(const PKGraphConfig&) override;
    std::string_view selectionUnitsKey() const override;
    double selectionStart(const SamplePlace& earlier) const override;
    bool setTransientRange(double start, double length) override;
};
