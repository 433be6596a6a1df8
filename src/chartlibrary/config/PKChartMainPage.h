#pragma once

#include "chartlibrary/config/PKChartPage.h"

class PKVirtualGridWidget;

// Lists the parts of the chart, and shows the page of the selected one beside the list. Those pages are its
// children, named by their tags, and made when they are first wanted.
class PKChartMainPage : public PKChartPage {
public:
    PKChartMainPage(PKCustomWidget* parent, ConfiguredChart&, std::string_view initialTag);

    std::string selectedTag() const; // empty when no row is selected
    PKChartPage* selectedPage() const { return pageForTag(selectedTag()); }

    const PKActionMap& actionMap() const override;
    void onUpdate(int noticeFlags, const PKObject* hint) override;
    void layoutContent() override;
    bool validate() override;

private:
    PKChartPage* pageForTag(std::string_view) const;
    PKChartPage* createPageForTag(const std::string&);
    int rowForTag(const std::string&) const;
    void reloadList();
    void renewPages();
    void enableListButtons();
    void moveSeries(std::string_view name, int step);

    void onInitialUpdate(std::string_view);
    void onSelectionChanged(std::string_view);
    void onAddSeries(std::string_view);
    void onDeleteSeries(std::string_view name);
    void onMoveUp(std::string_view name) { moveSeries(name, -1); }
    void onMoveDown(std::string_view name) { moveSeries(name, 1); }

    std::string _initialTag;
    PKVirtualGridWidget* _list = nullptr; // from the initial update on
};
