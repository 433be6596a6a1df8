/*
 * Builds the chart menus of a view and carries out what is chosen in them. Both menus share one
 * popup, which is emptied, filled and then handed to the menubar as its pending menu. A command
 * may ask for the chart library, name the class of a new panel, open the chart exchange or act on
 * the selected chart. A new chart is entered with the athlete before the main view's tabs are
 * rebuilt and its configuration opens; closing takes the name off the list, rebuilds the tabs and
 * then deletes files.
 */
#include "athlete/document/PKAthleteDocument.h"
#include "athlete/library/PKHomeDocument.h"
#include "core/app/PKNotices.h"
#include "core/documents/PKChartDocument.h"
#include "core/documents/saveChanged.h"
#include "core/network/PKAddresses.h"
#include "mainwindow/root/PKRootWidget.h"
#include "mainwindow/views/PKViewWidget.h"
#include "widgets/dialogs/PKDialogHooks.h"
#include "widgets/menus/PKMenubarWidget.h"

#include <algorithm>

namespace {

struct NewChartItem {
    std::string_view className; // empty: a separator
    std::string_view title;
};

// The first entry has a special part: onButtonMenu gives its class name to the parent menu item,
// and onCommand opens the configuration of a chart of this class at once. Keep the custom chart
// first, and no separator there.
constexpr NewChartItem newAthleteCharts[] = {
    { "PKAthleteGraphConfig", "Custom Chart" },
    { "PKDashboardConfig", "Dashboard Chart" },
    {},
    { "PKAthleteSettingsPanelConfig", "Athlete Details" },
    { "PKDocumentPanelConfig", "Web Page" },
    {},
    { "PKCalendar5Config", "Calendar5 Chart" },
    { "PKDashboard5Config", "Dashboard5 Chart" },
    {},
    { "PKAthleteConsolePanelConfig", "Console" },
};

constexpr NewChartItem newWorkoutCharts[] = {
    { "PKWorkoutGraphConfig", "Custom Chart" },
    { "PKDashboardConfig", "Dashboard Chart" },
    {},
    { "PKWorkoutStackedPanelConfig", "Stacked Chart" },
    { "PKWorkoutHorizontalPanelConfig", "Horizontal Chart" },
    { "PKWorkoutLanesPanelConfig", "Lanes Chart" },
    { "PKWorkoutSettingsPanelConfig", "Workout Details" },
    { "PKSensorDataPanelConfig", "Sensor Data" },
    { "PKMapPanelConfig", "Map" },
    { "PKDocumentPanelConfig", "Web Page" },
    { "PKWorkoutConsolePanelConfig", "Console" },
};

std::span<const NewChartItem> newChartsFor(std::string_view kind)
{
    // Any kind other than athlete gets the workout charts.
    if (kind == DocumentKind::athlete)
        return newAthleteCharts;
    return newWorkoutCharts;
}

} // namespace

void PKViewWidget::onTabMenu(std::string_view key)
{
    _tabPopup.removeAllItems();
    for (PKMenuItem& item : chartMenuItems(_kind, chartDocument(key)))
        _tabPopup.addItem(std::move(item));
    _menubar.setPendingMenu(&_tabPopup);
}

void PKViewWidget::onButtonMenu(std::string_view)
{
    // Without the dialog hook both library items are shown but disabled; pickLibraryChart tests
    // the hook again, as an empty command gets there without this menu.
    const int libraryFlags = dialogHooks().runChartLibraryDialog ? 0 : PKMenuItem::disabled;
    const auto items = newChartsFor(_kind);
    PKMenuItem newChart { std::string(items.front().className), "Create a New Chart", 0, {} };
    for (const auto& [className, title] : items)
        newChart.addSubItem(className, title);

    _tabPopup.removeAllItems();
    _tabPopup.addItem("cloudcharts", "Chart Library...", libraryFlags);
    _tabPopup.addItem("mycharts", "My Charts...", libraryFlags);
    _tabPopup.addItem(std::move(newChart));
    _menubar.setPendingMenu(&_tabPopup);
}

void PKViewWidget::onCommand(std::string_view command)
{
    // The order decides: library commands, then class names, then the exchange, and what is left
    // goes to the selected chart, if there is one.
    if (command.empty() || command == "cloudcharts" || command == "mycharts")
        pickLibraryChart(command);
    else if (const auto definition = createPanelConfig(command)) {
        // For an athlete view "PKAthleteGraphConfig" gives true and "PKDashboardConfig" false, so
        // a new dashboard appears without its configuration.
        const bool isCustomChart = command == newChartsFor(_kind).front().className; // empty until configured
        addChart(definition->defaultName(), *definition, isCustomChart);
    } else if (command == "chartexchange") {
        if (const std::string site = PKApp::current()->addresses().chartExchangeSite; !site.empty())
            PKApp::current()->openUrl(site);
    } else if (PKChartDocument* const chart = chartDocument(selectedChartKey()))
        runChartCommand(command, *chart);
}

void PKViewWidget::pickLibraryChart(std::string_view source)
{
    if (!dialogHooks().runChartLibraryDialog)
        return;
    const auto& app = *PKApp::current();
    // The view may be gone when the dialog returns. What is needed then is held in locals: the
    // kind as a copy, the root as a weak pointer, and a watch on this view's life.
    const auto alive = life().watch();
    const PKWeakPointer<PKRootWidget> root(rootWidget());
    const std::string kind = _kind;
    std::string path;
    const std::string result = dialogHooks().runChartLibraryDialog(root.get(), kind, source, path);
    // A checkout needs the root but not this view, so it goes ahead even if the view has been
    // deleted. The other results call a method of the view and test alive first.
    if (result == "checkout" && root) {
        // A file already in the home folder is opened; one from elsewhere is checked out. Both
        // calls get the bare file name, not the path.
        if (app.isPathInFolder(path, app.homeDocument()->folderPath()))
            root->openChartFile(kind, app.fileName(path));
        else
            root->checkoutCloudChart(kind, app.fileName(path));
    } else if (alive && (result == "chartexchange" || createPanelConfig(result)))
        onCommand(result);
}

// The chart must be the selected one, as onCommand passes it: copying to the clipboard takes the
// current panel, while the other commands go by the chart or its key. An unknown command does
// nothing.
void PKViewWidget::runChartCommand(std::string_view command, PKChartDocument& chart)
{
    const std::string key = chart.fileName();
    // The picture has to be renewed before the chart is saved or exported below.
    if (command == ChartCommand::save || command == ChartCommand::exportChart)
        renewConfiguredPicture(*this);
    if (command == ChartCommand::configure)
        configureChart(key, {});
    else if (command == ChartCommand::clone)
        addChart(chart.documentTitle(), *chart.configuration(), true);
    else if (command == ChartCommand::exportChart)
        exportChart(*this, shelf(), key);
    else if (command == ChartCommand::copyToClipboard && currentPanel())
        currentPanel()->copyImage();
    else if (command == ChartCommand::help)
        openChartHelp(chart);
    else if (command == ChartCommand::save)
        saveChartToMyCharts(*this, shelf(), key);
    else if (command == ChartCommand::close)
        closeChart(key);
}

// A new chart is the athlete's, and so a tab of the main view, whichever view was asked for it.
void PKViewWidget::addChart(std::string_view title, const PKPanelConfig& definition, bool configures)
{
    const PKChartDocument* const chart
        = _athlete.addChartDocument(_kind, _sportGroup, title, definition, selectedChartKey());
    // On failure nothing is saved and the tabs stay as they are.
    if (!chart)
        return PKApp::current()->showError(formatString("Unable to create the chart %s.", title));
    saveChanged(_athlete);
    // The key and the main view are fetched before the rebuild, and after it no member of this
    // view may be touched.
    const std::string key = chart->fileName();
    PKViewWidget& mainView = *rootWidget()->mainView();
    mainView.rebuildTabs(key); // deletes this view if it is the lower one
    if (configures)
        mainView.configureChart(key, {});
}

// An empty context stands for the chart as a whole; otherwise it names the element to configure.
// False means that the chart has no document or no panel here. An open configuration dialog is
// closed even then.
bool PKViewWidget::configureChart(std::string_view key, std::string_view context)
{
    closeChartConfigDialog(*this);
    PKChartDocument* const chart = chartDocument(key);
    PKCustomWidget* const panel = panelForKey(key);
    if (chart && panel)
        showChartConfigDialog(*this, *panel, *chart, context);
    return chart && panel;
}

void PKViewWidget::closeChart(std::string_view closedKey)
{
    // A copy, as the caller's text may belong to something that the steps below take away.
    const std::string key(closedKey);
    closeChartConfigDialog(*this);
    PKDocumentBase* const owner = listOwner();
    if (!owner || !chartDocument(key))
        return;
    const std::vector<std::string> doomed = chartsClosedWith(key, *owner, shelf());
    // She is asked about a tab's chart even if a dashboard keeps it.
    const bool asksAboutKept = isMainView() && doomed.empty();
    // If the main view's chart dooms no file, the question is about the chart itself, though the
    // loop below then deletes nothing. After a refusal the list, tabs and files are unchanged.
    if (!mayCloseCharts(*this, shelf(), asksAboutKept ? std::vector { key } : doomed, asksAboutKept))
        return;

    // The tab goes before the file, and takes its panel and a lower view along.
    const int index = _menubar.indexOfKey(key);
    // Read before the rebuild, while the closed tab still has its place. Of three tabs, closing
    // the second gives the third, and closing the third gives the second.
    const std::string neighbour = _menubar.keyAt(index + 1 < _menubar.tabCount() ? index + 1 : index - 1);
    // The name must leave the list first, because rebuildTabs makes the tabs from that list.
    owner->removeChartName(_kind, _sportGroup, key);
    // If another tab is closed, no neighbour is passed, and the selected tab stays selected.
    rebuildTabs(key == selectedChartKey() ? neighbour : std::string());
    for (const std::string& each : doomed)
        _athlete.deleteChartDocument(_kind, _sportGroup, each, true);
    if (!isMainView())
        notify(Notice::linkedChartsChanged, _upperChartKey);
}
