#pragma once

#include "charts/contents/plots/PKLinePlotContent.h"

// A line of steps. Along a workout's time a sample holds since the one before; elsewhere it holds until the
// next, and along dates the last one holds for good.
class PKSquareLinePlotContent : public PKLinePlotContent {
public:
    PKSquareLinePlotContent(PKContent* parent, PKPlotSource, const PKLineLook&, std::string_view xUnitsKey);

private:
    void addStep(PolylineBuilder&, PKPoint from, PKPoint to) const override;
    void addEnd(PolylineBuilder&, PKPoint last) const override;
    bool breaksAtMissingX() const override { return true; }
    bool reaches(double x) const override;
    uint32_t sampleShownAt(double x) const override;

    bool _holdsBackwards;
    bool _lastHolds;
};
