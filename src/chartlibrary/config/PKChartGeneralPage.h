#pragma once

#include "chartlibrary/config/PKChartPage.h"

// The settings of a whole chart. Its type key says which rows there are below title and tags.
class PKChartGeneralPage : public PKChartPage {
public:
    PKChartGeneralPage(PKCustomWidget* parent, ConfiguredChart&, std::string_view typeKey);
    const PKActionMap& actionMap() const override;

private:
    void fillGraphSettings(const PKGraphConfig&);
    void renameChart(const std::string& title);
    void announceTitle(std::string_view);
    template <class Value> void store(Value PKGraphConfig::*, const Value&);

    void onInitialUpdate(std::string_view);
    void onTitleChanged(std::string_view);
    void onTitleCompleted(std::string_view);
    void onTagsChanged(std::string_view);
    void onTokenChanged(std::string_view);
    void onTypeChanged(std::string_view choice);
    void onSeriesChanged(std::string_view choice);
    void onRangesChanged(std::string_view choice);
    void onLayoutChanged(std::string_view choice);
    void onFontChanged(std::string_view choice);
    void onSmoothingChanged(std::string_view);
    void onUrlCompleted(std::string_view);

    const std::string _firstName; // of the chart's file, when the dialog opened
};
