#pragma once

#include "charts/contents/PKFacetContent.h"
#include "charts/contents/PKGraphContent.h"
#include "charts/contents/plots/PKPlotContent.h"
#include "charts/definitions/PKGraphConfig.h"
#include "charts/report/PKReport.h"

#include <QImage>

// What a chart thread makes of a definition, built on this thread and laid out, without any widget.
class BuiltChart {
public:
    struct Options {
        std::vector<std::string> ranges = {}; // none: all of a workout, the last 90 days of an athlete
        std::vector<std::string> sports = {};
        PKSize size { 800, 500 };
    };
    BuiltChart(const PKGraphConfig&, PKDocumentBase&, Options);
    BuiltChart(const PKGraphConfig& chart, PKDocumentBase& document)
        : BuiltChart(chart, document, Options())
    {
    }

    PKFacetContent& facet(size_t index = 0) const { return *graph->facets().at(index); }
    std::vector<PKPlotContent*> plots() const; // of all facets, without grid lines
    QImage draw() const; // on the background of a view

    std::unique_ptr<PKGraphContent> graph;
    std::string blankMessage;
    PKReport report;
};

// Null when the bytes are refused.
std::unique_ptr<PKPanelConfig> chartFromBytes(std::string_view bytes, std::string_view path = {});
// One of those that come with the program, as "Athlete/Power Curve".
std::unique_ptr<PKGraphConfig> defaultChart(std::string_view name);
// The files of the advanced set, which holds them all, by path.
std::map<std::string, std::string> defaultChartFiles();
// Does with the bytes what a view does with a chart file, up to drawing it. False when they are refused.
bool showChartBytes(std::string_view bytes, PKDocumentBase& athlete, PKDocumentBase& workout);
