#pragma once

#include "core/graphics/PKRect.h"

#include <vector>

// Turns any number of points into a line of a few points for each column of pixels: what happens within a
// column becomes one upright stroke, a level run one segment, and what lies outside the plot is cut away.
class PolylineBuilder {
public:
    // The outline of an area runs along the edge where it leaves the plot: what is below a peak stays filled.
    PolylineBuilder(PKSize plot, bool outlinesArea);

    void add(PKPoint);
    void breakLine();
    std::vector<PKPoint> finish(); // pieces, with noPoint between them

    // What the line spans from one break to the next, also outside of the plot.
    const std::vector<PKRect>& stretches() const { return _stretches; }

private:
    bool isInside(PKPoint) const;
    void addVisible(PKPoint);
    void flushColumn();
    void append(PKPoint);
    void endPiece();

    const PKRect _plot;
    const bool _outlinesArea;
    std::vector<PKPoint> _points;
    std::vector<PKRect> _stretches;
    PKPoint _previous; // as it was given
    PKPoint _columnEnd; // where the line stands; what it did in that column is not yet among the points
    float _columnTop = 0;
    float _columnBottom = 0;
};
