#pragma once

#include "charts/definitions/PKGraphConfig.h"

#include <optional>

// The words in which the table of default charts is written.

// Colors with a contrast of at least 3:1 on black and on white.
namespace Ink {
inline constexpr std::string_view blue = "#2F86D6", red = "#E0484D", amber = "#C47F00", green = "#2E9E57",
                                  violet = "#9B6BDF", teal = "#139C9C", pink = "#D65DA8", grey = "#858585";
} // namespace Ink

enum class Look {
    Line,
    Thin,
    Thick,
    Dash,
    ThinDash,
    Trend, // dashed, and not in the legend, which could only tell the value of one of its two ends
    Dots, // small, without a line
    Points, // circles on a line
    Area,
    Bars,
    StackedBars,
    ThinSteps,
    LevelOfFallingCurve, // dotted, with its name and value at the lower left, where such a curve leaves room
    Note, // only its name and value, in a corner
};

// For expressions that end with "h" or "min", as "15 h" is read at a glance and "15:00:00" is not.
inline constexpr std::string_view hoursKey = "CUSTOMh", minutesKey = "CUSTOMmin";

struct SeriesRow {
    std::string_view title;
    std::string_view expression; // may use the abbreviations of makeDefinition.cpp
    std::string_view unitsKey; // empty: that of the series before
    std::string_view ink = Ink::grey;
    Look look = Look::Line;
    std::optional<int> rounding = {}; // empty: that of its units
};

enum class ChartSet { Beginner, Advanced }; // the advanced one holds the beginner's charts, too

// A new athlete gets the charts with this tag as tabs. Tags of sport groups limit a tab to those.
inline constexpr const char* tab = "Default";

struct ChartRow {
    std::string_view title;
    ChartSet set;
    PKTagSet tags;
    std::string_view description;
    std::string_view className = {}; // empty: a chart of the series below

    std::string_view xUnitsKey = {};
    std::vector<SeriesRow> series = {};
    GraphType type = GraphType::Chart;
    RangeMode rangeMode = RangeMode::Overlap;
    SeriesLayout seriesLayout = SeriesLayout::Overlap;
    double smoothing = 0;
    bool isMagnified = false; // its first axis does not start at zero, for the changes are small

    std::vector<std::string_view> tiles = {}; // of a dashboard, by title
    std::string_view picture = {}; // in pictures/, for what cannot draw its own preview
};

std::unique_ptr<PKPanelConfig> makeDefinition(const ChartRow&, std::string_view documentKind);
