#pragma once

#include "charts/widget/PKGraphWidget.h"

// A chart over an athlete's history, for the ranges and the sports that are selected. Its ranges are dates.
class PKAthleteGraphWidget : public PKGraphWidget {
public:
    using PKGraphWidget::PKGraphWidget;

protected:
    std::unique_ptr<PKChartThread> makeChartThread(const PKGraphConfig&) override;
    std::string_view selectionUnitsKey() const override;
    bool setTransientRange(double start, double length) override;
};
