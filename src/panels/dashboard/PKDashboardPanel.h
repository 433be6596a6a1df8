#pragma once

#include "panels/chartCommands.h"
#include "widgets/menus/PKPopupMenu.h"
#include "widgets/PKCustomWidget.h"

class PKAthleteDocument;
class PKChartDocument;
class PKSplitButtonWidget;

// One tile. The dashboard owns its three parts.
struct PKGraphWidgetItem {
    std::string name; // of the chart's file
    PKCustomWidget* chartWidget;
    PKContent* content;
    PKSplitButtonWidget* titleButton;
};

// Shows the charts that its definition links, as tiles in two columns.
class PKDashboardPanel : public PKCustomScrollingWidget {
public:
    // Chart files come from anywhere, and a few dashboards that link each other make millions of tiles.
    static constexpr size_t mostTiles = 200;

    explicit PKDashboardPanel(PKCustomWidget* parent);
    ~PKDashboardPanel() override;

    // Tiles (PKDashboardPanel.cpp)
    const std::vector<PKGraphWidgetItem>& tiles() const { return _tiles; }
    size_t tileCount() const; // with those of the dashboards among them
    void onUpdate(int noticeFlags, const PKObject* hint) override;
    void layoutContent() override;
    void refresh() override;
    void setVisible(bool) override;

    // Commands (commands.cpp)
    const PKActionMap& actionMap() const override;
    bool sendAction(std::string_view sender, std::string_view action, std::string_view argument) override;
    void showChartMenu(std::string_view chartFileName);
    void performChartCommand(std::string_view key); // the command, a tab and the chart's file name

protected:
    virtual float columnWidth(float width) const;
    virtual PKWidgetBase& configDialogOwner() { return *parent(); }

private:
    ChartShelf shelf() const; // for the pane's document; without an athlete when there is none
    PKChartDocument* openChart(std::string_view fileName) const;
    PKChartDocument* ownChart() const;
    const PKGraphWidgetItem* lastTileNamed(std::string_view) const;

    bool needsRebuild(int noticeFlags, std::string_view subject) const;
    void rebuildTiles();
    void deleteTiles();
    void addTile(const PKChartDocument&);
    bool isInside(const PKChartDocument&) const;
    const PKDashboardPanel& outermost() const;
    void renameChart(const std::string& oldName, const std::string& newName);
    void retitleTiles(std::string_view name, std::string_view title);
    void redefineTiles(std::string_view name);
    void adaptTiles();

    void openInTab(const std::string& name);
    void copyChart(const PKChartDocument&);
    void closeTile(const std::string& name);

    std::vector<PKGraphWidgetItem> _tiles;
    PKPopupMenu _chartMenu { "popupmenu" };
};

class PKDashboard5Panel final : public PKDashboardPanel {
public:
    using PKDashboardPanel::PKDashboardPanel;

protected:
    float columnWidth(float width) const override { return width / 2; }
    PKWidgetBase& configDialogOwner() override { return *this; }
};
