#pragma once

#include "chartlibrary/config/PKChartPage.h"

class PKGridWidget;

// The charts that are shown with this one, in their order: in the lower view, or as a dashboard's tiles.
class PKLinkedChartsPage : public PKChartPage {
public:
    PKLinkedChartsPage(PKCustomWidget* parent, ConfiguredChart&);

    const PKActionMap& actionMap() const override;
    void onUpdate(int noticeFlags, const PKObject* hint) override;

private:
    void onInitialUpdate(std::string_view);
    void onGridChanged(std::string_view);
    void onAddLinkedChart(std::string_view selected);
    void onDeleteLinkedChart(std::string_view selected);
    void onMoveUp(std::string_view selected);
    void onMoveDown(std::string_view selected);

    PKGridWidget& grid() const;
    [[nodiscard]] bool checkOut(const std::string& libraryPath) const;
    void changeLinks(const std::string& toSelect, const std::function<void(PKPanelConfig&)>&);
    void reloadLinkedCharts(const std::string& toSelect); // when that has gone, the selection keeps its place
};
