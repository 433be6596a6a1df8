#pragma once

#include "charts/definitions/panelKinds.h"
#include "charts/definitions/PKAxisConfig.h"
#include "charts/definitions/PKDataSeriesConfig.h"

#include <map>

// The numbers are those of the files, which may hold others.
enum class SeriesLayout : int32_t { Overlap = 0, Facet = 1 };
enum class RangeMode : int32_t { Combine = 0, Overlap = 1, Facet = 2, Highlight = 3 };
enum class GraphType : int32_t { Chart = 0, Report = 1 };

// What a chart shows, and how. Its two kinds say over which document.
class PKGraphConfig : public PKPanelConfig {
public:
    bool compareObjects(const PKObject& other) const override; // all but the counter of series
    void encode(PKEncoder&) const override;
    bool decode(std::string_view bytes) override;
    void reset() override;
    std::string typeKey() const override { return "chartmain"; }
    std::unique_ptr<PKPanelConfig> clone() const override;

    // Made when there is none yet: durations are logarithmic, and the faster pace is the higher one.
    PKXAxisConfig& xAxis(std::string_view unitsKey);
    PKYAxisConfig& yAxis(std::string_view unitsKey);

    // What these return is good until a series is added or removed.
    PKDataSeriesConfig& addSeries();
    PKDataSeriesConfig* findSeries(std::string_view name);
    const PKDataSeriesConfig* findSeries(std::string_view name) const;
    int indexOfSeries(std::string_view name) const; // -1 when absent
    bool removeSeries(std::string_view name);

    float fontPercent() const;
    // 0 English, 1 metric. A series takes the other system's key only when its expression answers in that.
    void convertUnitsSystem(int system, PKDocumentBase*);

    SeriesLayout seriesLayout = SeriesLayout::Overlap;
    RangeMode rangeMode = RangeMode::Overlap;
    bool isStacked = false; // a workout in rows, at one pixel a second
    std::vector<PKDataSeriesConfig> series;
    std::map<std::string, PKXAxisConfig, std::less<>> xAxes; // by units key
    std::map<std::string, PKYAxisConfig, std::less<>> yAxes;
    GraphType type = GraphType::Chart;
    double smoothing = 0;
    std::string layoutDirection = "vertical"; // or "horizontal"
    std::string fontStep = "0"; // "-2" to "+2"
    std::string unitsSystem; // "english" or "metric": that of the series' keys

private:
    uint32_t _seriesCounter = 0; // only grows: view settings know a series by its name
};

class PKAthleteGraphConfig : public PKPanelKind<PKAthleteGraphConfig, PKGraphConfig> { };
class PKWorkoutGraphConfig : public PKPanelKind<PKWorkoutGraphConfig, PKGraphConfig> { };
