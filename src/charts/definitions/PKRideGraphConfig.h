#pragma once

#include "charts/definitions/PKGraphConfig.h"

class PKDataFrame;

// Begins the names of series that a layout made for a channel; the channel's expression follows.
inline constexpr std::string_view channelSeriesPrefix = "series@";

// Where new layouts end the axis of a run's pace, in minutes a kilometre. Charts treat it as automatic
// (maximumGivesWay).
inline constexpr double slowestRunningPace = 60;

// A workout chart with a series for each channel of the workout. Those of missing channels stay, switched
// off, so that they come back as the user left them.
class PKRideGraphConfig : public PKWorkoutGraphConfig {
public:
    void updateFromDocument(PKDocumentBase*) override;

protected:
    PKRideGraphConfig() = default;
    virtual SeriesLayout forcedLayout() const { return SeriesLayout::Overlap; }
    // The expression that plots a channel in a sport of that group; empty to leave it out.
    virtual std::string expressionFor(std::string_view channel, std::string_view sportGroup) const;

private:
    PKTagSet expressionsFor(const PKDataFrame&, std::string_view sportGroup) const;
    void fillChannel(const std::string& expression, PKDocumentBase&);
};

// All channels over each other, in rows at one pixel a second
class PKWorkoutStackedPanelConfig final : public PKPanelKind<PKWorkoutStackedPanelConfig, PKRideGraphConfig> {
public:
    std::string defaultName() const override { return "Stacked"; }
    std::string typeKey() const override { return "stackedmain"; }
    void updateFromDocument(PKDocumentBase*) override;
};

// The few channels that tell how a workout went, over each other
class PKWorkoutActivityPanelConfig final
    : public PKPanelKind<PKWorkoutActivityPanelConfig, PKRideGraphConfig> {
public:
    std::string defaultName() const override { return "Activity"; }
    std::string typeKey() const override { return "horzmain"; }

private:
    std::string expressionFor(std::string_view channel, std::string_view sportGroup) const override;
};

// All channels over each other
class PKWorkoutHorizontalPanelConfig final
    : public PKPanelKind<PKWorkoutHorizontalPanelConfig, PKRideGraphConfig> {
public:
    std::string defaultName() const override { return "Horizontal"; }
    std::string typeKey() const override { return "horzmain"; }
};

// A lane for each channel
class PKWorkoutLanesPanelConfig final : public PKPanelKind<PKWorkoutLanesPanelConfig, PKRideGraphConfig> {
public:
    std::string defaultName() const override { return "Lanes"; }
    std::string typeKey() const override { return "lanesmain"; }

private:
    SeriesLayout forcedLayout() const override { return SeriesLayout::Facet; }
};
