#pragma once

#include "panels/chartCommands.h"
#include "widgets/menus/PKPopupMenu.h"
#include "widgets/PKCustomWidget.h"

#include <functional>
#include <map>

class PKAthleteDocument;
class PKChartDocument;
class PKDocumentBase;
class PKGraphConfig;
class PKMenubarWidget;
class PKStaticWidget;

// Some of an athlete's charts as tabs, and below them the panel of the selected one. A chart's key is its
// file name. The root widget keeps the athlete open while the view lives, and makes a new view for another
// kind of document or group of sports.
class PKViewWidget : public PKCustomWidget {
public:
    // The main view: her own list of charts, with the picker.
    PKViewWidget(
        PKCustomWidget* parent, PKAthleteDocument&, std::string_view kind, std::string_view sportGroup);
    // The lower view: the charts linked to the one that is selected above.
    PKViewWidget(PKCustomWidget* parent, const PKViewWidget& above);

    const std::string& kind() const { return _kind; }
    const std::string& sportGroup() const { return _sportGroup; }
    PKMenubarWidget& menubar() const { return _menubar; }
    PKChartDocument* chartDocument(std::string_view key) const; // null when it does not open
    PKCustomWidget* currentPanel() const;
    PKCustomWidget* panelOf(std::string_view key) const; // null until its tab is selected

    // Tabs (tabs.cpp)
    std::string selectedChartKey() const;
    bool selectTab(std::string_view key);
    // Selects the preferred tab; without one, the tab that was selected or the one in its place.
    void rebuildTabs(std::string_view preferredKey = {});
    void setPickerText(std::string_view);

    // Commands (commands.cpp). The view may be gone when one of them has asked the user.
    bool configureChart(std::string_view key, std::string_view context);
    void closeChart(std::string_view key);

    void zoomIn(const PKRangeItemBase&) override;
    void zoomOut() override;
    void zoomReset() override;
    const PKActionMap& actionMap() const override;
    void onUpdate(int noticeFlags, const PKObject* hint) override;
    void layoutContent() override;

private:
    PKViewWidget(PKCustomWidget* parent, PKAthleteDocument&, std::string_view kind,
        std::string_view sportGroup, std::string_view upperChartKey);
    bool isMainView() const { return _upperChartKey.empty(); }
    ChartShelf shelf() const { return { &_athlete, _kind, _sportGroup }; }
    PKDocumentBase* listOwner() const; // the athlete or the chart above
    PKCustomWidget* panelForKey(std::string_view key);
    void removePanel(std::string_view key);
    void showPanel(std::string_view key);
    void renameChart(const std::string& oldKey, const std::string& newKey);
    void notify(int noticeFlags, std::string_view key);
    void onHide(std::string_view);

    // tabs.cpp
    std::vector<std::string> chartList() const;
    std::string reasonAgainstTabs() const; // why there is none
    std::string herChartPath(std::string_view listedKey) const;
    bool hasNoFile(std::string_view listedKey) const; // neither with her charts nor in My Charts
    void addTab(const std::string& listedKey);
    PKChartDocument* chartOfTab(std::string_view key) const; // looking up another would check it out
    void updateTabLabel(const PKChartDocument&, std::string_view title);
    void onMenubarChanged(std::string_view key);
    void onTabOrderChanged(std::string_view);

    // commands.cpp
    void onTabMenu(std::string_view key);
    void onButtonMenu(std::string_view);
    void onCommand(std::string_view);
    void runChartCommand(std::string_view command, PKChartDocument&);
    void pickLibraryChart(std::string_view source);
    void addChart(std::string_view title, const PKPanelConfig&, bool configures);

    // elementCommands.cpp
    std::string pressedItemName() const;
    void editGraph(const std::function<bool(PKGraphConfig&)>&); // it answers whether it changed anything
    void onSeriesPopup(std::string_view command);
    void onYAxisPopup(std::string_view command);
    void configurePressedItem(std::string_view command); // the one command that all three menus have

    PKAthleteDocument& _athlete;
    const std::string _kind;
    const std::string _sportGroup;
    std::string _upperChartKey;
    PKMenubarWidget& _menubar;
    PKStaticWidget& _noTabsText;
    PKPopupMenu _tabPopup { "tabpopup" };
    std::map<std::string, PKCustomWidget*, std::less<>> _panels; // of the tabs that were selected so far
    std::string _shownKey;
};
