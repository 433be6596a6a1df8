/*
 * Runs the commands that a dashboard offers for its tiles. A click on a tile's title or a choice
 * from its menu arrives at performChartCommand as one key, which names both the command and the
 * chart. The menu is shared by the tiles and filled anew for each, so the key is all that ties a
 * choice to its tile. Chart and tile are looked up again when the command runs, and a key whose
 * chart or tile is gone does nothing.
 */
#include "athlete/document/PKAthleteDocument.h"
#include "charts/PKChartPane.h"
#include "core/app/PKApp.h"
#include "core/app/PKNotices.h"
#include "core/documents/PKChartDocument.h"
#include "core/documents/saveChanged.h"
#include "panels/dashboard/PKDashboardPanel.h"
#include "widgets/PKSplitButtonWidget.h"

namespace {

constexpr std::string_view openCommand = "open";

// The tab is what performChartCommand splits at: "open" and "a.xml" become "open\ta.xml", two
// parts. A tab within either name would give a third part, and the command would be ignored.
std::string commandKey(std::string_view command, std::string_view chartFileName)
{
    return formatString("%s\t%s", command, chartFileName);
}

} // namespace

const PKActionMap& PKDashboardPanel::actionMap() const
{
    static constexpr PKActionEntry entries[] = {
        { "popupmenu", "clicked", actionHandler<&PKDashboardPanel::performChartCommand> },
    };
    static const PKActionMap map { &PKCustomWidget::actionMap(), entries };
    return map;
}

// The actions of tiles end here: the view would take them for the dashboard's own.
bool PKDashboardPanel::sendAction(std::string_view sender, std::string_view action, std::string_view argument)
{
    const std::string name(sender); // a command may delete the button
    // What no tile sent, such as a choice from "popupmenu", takes the usual way through the action
    // map.
    if (!lastTileNamed(name))
        return PKActionTarget::sendAction(name, action, argument);
    if (action == "altclicked")
        showChartMenu(name);
    else if (action == Action::clicked)
        performChartCommand(commandKey(openCommand, name));
    // Other actions of a tile end here as well, without effect.
    return true;
}

void PKDashboardPanel::showChartMenu(std::string_view chartFileName)
{
    const PKChartDocument* const chart = openChart(chartFileName);
    const PKGraphWidgetItem* const tile = chart ? lastTileNamed(chart->fileName()) : nullptr;
    if (!tile)
        return;
    // The menu still holds the items of the tile it was last opened for, with that chart's name in
    // their keys.
    _chartMenu.removeAllItems();
    _chartMenu.addItem(commandKey(openCommand, tile->name), "Open Chart in Tab");
    _chartMenu.addSeparator();
    for (PKMenuItem& item : chartMenuItems(shelf().kind, chart)) {
        // An item without a key keeps it empty, so that it never turns into a command.
        if (!item.key.empty())
            item.key = commandKey(item.key, tile->name);
        _chartMenu.addItem(std::move(item));
    }
    const PKRect arrow = tile->titleButton->arrowFrame();
    _chartMenu.popup(*this, { arrow.x, arrow.bottom() });
}

void PKDashboardPanel::performChartCommand(std::string_view key)
{
    const std::vector<std::string> parts = splitString(key, '\t');
    PKChartDocument* const chart = parts.size() == 2 ? openChart(parts[1]) : nullptr;
    const PKGraphWidgetItem* const tile = chart ? lastTileNamed(chart->fileName()) : nullptr;
    if (!tile)
        return;

    // The name is copied because the calls below may change the tiles, and a reference into one
    // would then dangle.
    const std::string command = parts[0], name = tile->name;
    if (command == ChartCommand::save || command == ChartCommand::exportChart)
        renewConfiguredPicture(configDialogOwner());
    if (command == openCommand)
        openInTab(name);
    else if (command == ChartCommand::configure) {
        // Closing the dialog can still apply what was typed last, which may replace the chart's
        // widget. The weak pointer tells whether it is still there to be configured.
        const PKWeakPointer<PKCustomWidget> panel(tile->chartWidget);
        closeChartConfigDialog(configDialogOwner());
        if (panel)
            showChartConfigDialog(configDialogOwner(), *panel.get(), *chart, {});
    } else if (command == ChartCommand::clone)
        copyChart(*chart);
    else if (command == ChartCommand::exportChart)
        exportChart(*this, shelf(), name);
    else if (command == ChartCommand::copyToClipboard)
        tile->chartWidget->copyImage();
    else if (command == ChartCommand::help)
        openChartHelp(*chart);
    else if (command == ChartCommand::save)
        saveChartToMyCharts(*this, shelf(), name);
    else if (command == ChartCommand::close) {
        closeChartConfigDialog(configDialogOwner()); // first: what was typed last may rename the chart
        // Asks the chart for its file name again, as the copy in name dates from before the dialog
        // closed.
        closeTile(chart->fileName());
    }
}

void PKDashboardPanel::openInTab(const std::string& name)
{
    // The athlete is saved only if the checkout answers true, but the tab is selected in either
    // case.
    if (const auto [athlete, kind, group] = shelf(); athlete->checkoutChartTop(kind, group, name))
        saveChanged(*athlete);
    PKChartPane::of(*this)->selectChartTab(name);
}

void PKDashboardPanel::copyChart(const PKChartDocument& chart)
{
    const auto [athlete, kind, group] = shelf();
    const std::string title = chart.documentTitle();
    // On failure the method ends here, so that nothing is saved and no tab is announced.
    if (!athlete->addChartDocument(kind, group, title, *chart.configuration(), chart.fileName()))
        return PKApp::current()->showError(formatString("Unable to create the chart %s.", title));
    saveChanged(*athlete);
    PKChartPane::of(*this)->sendNotice(Notice::chartTabsChanged);
}

void PKDashboardPanel::closeTile(const std::string& name)
{
    PKChartDocument* const own = ownChart();
    if (!own)
        return;
    const ChartShelf shelf = this->shelf();
    // Collected while the dashboard still links the chart, and before the question, which needs
    // the whole list. If the user declines, nothing has changed yet.
    const std::vector<std::string> doomed = chartsClosedWith(name, *own, shelf);
    if (!mayCloseCharts(*this, shelf, doomed))
        return;
    {
        // The lock covers just the change of the configuration; the block ends it before the
        // document is saved.
        PKUniqueLock lock("PKDashboardPanel::closeTile", own->updateMutex());
        own->configuration()->removeLinkedChart(name);
    }
    saveChanged(*own);
    const PKStringObject hint(own->fileName());
    PKChartPane::of(*this)->sendNotice(Notice::linkedChartsChanged, &hint); // the tiles go before the files
    for (const std::string& each : doomed)
        shelf.athlete->deleteChartDocument(shelf.kind, shelf.sportGroup, each, true);
}
