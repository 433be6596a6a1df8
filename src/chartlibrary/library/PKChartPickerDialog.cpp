/*
 * Runs the modal chart library: it lists the chart files of one kind, lets the user search, sort
 * and delete them, and gives back the path of the chosen one. The initial update builds the grid,
 * brings the stored items up to date and then lists the charts; searching, switching the source,
 * sorting and deleting come back to updateCharts, which rebuilds the rows from the folder. The
 * current source decides which folder, which document's items and which stored sort order are
 * used. Until the grid exists, changes of the search and source controls are ignored.
 */
#include "chartlibrary/library/PKChartPickerDialog.h"

#include "athlete/library/PKHomeDocument.h"
#include "athlete/library/PKSettingsDocument.h"
#include "chartlibrary/library/libraryRules.h"
#include "chartlibrary/library/PKChartGridWidget.h"
#include "chartlibrary/loadChartDefinition.h"
#include "core/app/PKApp.h"
#include "core/app/PKNotices.h"
#include "core/documents/saveChanged.h"
#include "core/encoding/digest.h"
#include "widgets/dialogs/PKDialogFrameBase.h"
#include "widgets/entries/PKSegmentedWidget.h"
#include "widgets/entries/PKTextFieldWidget.h"
#include "widgets/menus/PKPopupMenu.h"

#include <algorithm>

namespace {

constexpr std::string_view pickerName = "chartpicker"; // of the dialog and of its view settings

// The entry for the charts is a placeholder whose place makeGrid gives to the grid. The segment
// keys have to equal the ChartSource constants, as the control's text is taken over as the source.
constexpr std::string_view pickerLayout = R"x(search, PKTextFieldWidget, 3, 1, 45, 1, "limit(100)", ""
source, PKSegmentedWidget, 55, 1, 30, 1, "right", "mycharts|My Charts|cloudcharts|Chart Library"
charts, PKStaticWidget, 1, 3.5, 86, 30, "", ""
cancel, PKButtonWidget, 31, 10, 10, 1.5, "", "Close"
)x";

struct SortChoice {
    std::string_view source;
    std::string_view key;
    std::string_view title;
};
// The menu shows the rows of the current source in this order: two for the cloud, three for My
// Charts.
constexpr SortChoice sortChoices[] = {
    { ChartSource::cloud, ChartSortKey::newAndUpdated, "Sort by New and Updated" },
    { ChartSource::cloud, ChartSortKey::title, "Sort by Chart Title" },
    { ChartSource::mine, ChartSortKey::title, "Sort by Chart Title" },
    { ChartSource::mine, ChartSortKey::mostUsed, "Sort by Most Used" },
    { ChartSource::mine, ChartSortKey::recentlyUsed, "Sort by Recently Used" },
};

std::vector<PKFileAttributes> chartFilesIn(std::string_view folder)
{
    return PKApp::current()->listFolder(folder, chartExtension, 0, ListKinds::Files);
}

// Updates the items of changed files, as the search looks at authors and tags without opening a file.
void refreshMyChartItems(std::string_view kind)
{
    const auto& app = *PKApp::current();
    PKHomeDocument& home = *app.homeDocument();
    const std::string folder = home.chartLibraryFolder(kind);
    for (const PKFileAttributes& file : chartFilesIn(folder)) {
        // The item holds the file's time as of the last refresh, so an unchanged file is not
        // opened.
        if (home.libraryItem(kind, file.path).modified == file.modified)
            continue;
        const std::string path = app.joinPath(folder, file.path);
        std::string bytes, error;
        const bool isRead = app.readFile(path, bytes, error);
        const auto definition = isRead ? loadChartDefinition(bytes, path, error) : nullptr;

        // Taken for each changed file after it has been read and parsed, so the lock is not held
        // during the slow part.
        PKUniqueLock lock("PKChartPickerDialog::onInitialUpdate", home.updateMutex());
        // Fetched under the lock and changed field by field, so that the use count and the other
        // fields keep their latest values.
        PKChartLibraryItem item = home.libraryItem(kind, file.path);
        // Stored even when the file cannot be read or is no chart. Such a file keeps its old tags
        // and author and is not tried again until its time changes.
        item.modified = file.modified;
        if (isRead)
            item.digest = hexDigest(app.digest(bytes));
        if (definition) {
            item.tags = definition->tagSet();
            item.author = definition->author();
        }
        home.setLibraryItem(kind, file.path, item);
    }
}

// Marks the new charts of the kind as seen. With a count of zero it neither saves nor sends a
// notice; otherwise the notice makes onUpdate take the badge away.
void clearNewChartCount(std::string_view kind)
{
    auto& app = *PKApp::current();
    PKSettingsDocument& settings = *app.settingsDocument();
    {
        // The block ends the lock before the settings are saved and the notice is posted.
        PKUniqueLock lock("PKChartPickerDialog::onSourceChanged", settings.updateMutex());
        if (settings.newLibraryChartCount(kind) == 0)
            return;
        settings.setNewLibraryChartCount(kind, 0);
    }
    saveChanged(settings);
    app.postNotice(Notice::newChartCountChanged);
}

// Segments are as wide as their titles, so a count would cover the last letter.
void widenForBadge(PKSegmentedWidget& segments)
{
    // The control grows to the left and its right edge stays. With a height of 20, a frame at 300
    // with a width of 200 moves to 260 and becomes 240 wide, so both end at 500.
    const PKRect place = segments.frame();
    const float room = 2 * place.height;
    segments.setFrame({ place.x - room, place.y, place.width + room, place.height });
    segments.relayout(true);
}

// Cuts the page to its dialog, which never outgrows the screen: the list can do with less.
void shrinkToWindow(PKDialogPageBase& page)
{
    PKCustomWidget& dialog = *page.parent();
    dialog.setFrame(PKRect(dialog.frame().origin(), page.frame().size()));
    // The dialog's size is read back here, as it may have got less than it was asked for.
    page.setFrame(PKRect(page.frame().origin(), dialog.frame().size()));
}

} // namespace

// Anything but the cloud key, an empty source included, means My Charts.
PKChartPickerDialog::PKChartPickerDialog(
    PKCustomWidget* dialog, std::string_view documentKind, std::string_view source)
    : PKDialogPageBase(dialog, pickerLayout)
    , _documentKind(documentKind)
    , _source(source == ChartSource::cloud ? ChartSource::cloud : ChartSource::mine)
{
}

const PKActionMap& PKChartPickerDialog::actionMap() const
{
    using Page = PKChartPickerDialog;
    // The grid that replaces the placeholder has the same name, so the entries for the charts
    // apply to it. The entry for the chart menu gets its clicks from the popup menu of that name.
    static constexpr PKActionEntry entries[] = {
        { "", "initialupdate", actionHandler<&Page::onInitialUpdate> },
        { "search", "changed", actionHandler<&Page::onSearchChanged> },
        { "source", "changed", actionHandler<&Page::onSourceChanged> },
        { "charts", "doubleclicked", actionHandler<&Page::onChartDoubleClicked> },
        { "charts", "delete", actionHandler<&Page::onDeleteChart> },
        { "charts", "griddelete", actionHandler<&Page::onDeleteChart> },
        { "charts", "gridmenu", actionHandler<&Page::onChartMenu> },
        { "chartexchange", "clicked", actionHandler<&Page::onChartExchange> },
        { "chartmenu", "clicked", actionHandler<&Page::onSortChosen> },
    };
    static const PKActionMap map { &PKDialogPageBase::actionMap(), entries };
    return map;
}

void PKChartPickerDialog::onInitialUpdate(std::string_view)
{
    _grid = nullptr; // filling the controls lists nothing yet
    childNamed("cancel")->setVisible(false);
    childNamed("cancel")->setEnabled(false);
    // A change that this sends finds no grid and is ignored.
    setTextForName("source", _source);
    if (auto* search = static_cast<PKTextFieldWidget*>(childNamed("search"))->nativeWidget())
        search->setPlaceholder("Search");

    widenForBadge(static_cast<PKSegmentedWidget&>(*childNamed("source")));
    // Has to come before makeGrid, which takes the grid's height from the page's final frame.
    shrinkToWindow(*this);
    makeGrid();
    // Has to come before the first listing, which reads authors and tags from these items.
    refreshMyChartItems(_documentKind);
    // Called directly, as changes before the grid existed were ignored. This makes the first list.
    onSourceChanged(textForName("source"));
    // With the cloud as source the count has just been cleared, so no badge appears; with My
    // Charts it tells what waits in the other segment.
    showNewChartCount();
}

void PKChartPickerDialog::makeGrid()
{
    PKWidgetBase& placeholder = *childNamed("charts");
    // Copied, as the placeholder is deleted before the grid gets its place.
    PKRect place = placeholder.frame();
    // The grid reaches from the placeholder's top to the bottom of the page: with a page height of
    // 500 and a top of 60 it gets 440. A page that ends above it gives zero, not a negative
    // height.
    place.setHeight(std::max(frame().height - place.y, 0.0f));
    deleteChild(placeholder);
    _grid = &make<PKChartGridWidget>("charts");
    _grid->setFrame(place);
    // Stays off until updateCharts finds rows in My Charts.
    _grid->enableGridButton("griddelete", false);
    _grid->enableGridButton("gridmenu", true);
}

bool PKChartPickerDialog::showsCloud() const
{
    return _source == ChartSource::cloud;
}

// Each source has its own stored order. Until one is chosen, the cloud starts with its news and My
// Charts with the titles.
std::string PKChartPickerDialog::sortKey() const
{
    const std::string stored = storedViewSetting(pickerName, _source);
    return stored.empty() ? std::string(showsCloud() ? ChartSortKey::newAndUpdated : ChartSortKey::title)
                          : stored;
}

void PKChartPickerDialog::updateCharts(const std::string& pathToSelect)
{
    const auto& app = *PKApp::current();
    const PKSettingsDocument& settings = *app.settingsDocument();
    PKHomeDocument& home = *app.homeDocument();
    const std::string folder
        = showsCloud() ? settings.cloudLibraryFolder(_documentKind) : home.chartLibraryFolder(_documentKind);
    // Kept apart from the rows, so that an empty folder can be told from a search without hits.
    const std::vector<PKFileAttributes> files = chartFilesIn(folder);
    const std::vector<std::string> words = splitString(textForName("search"), ' ');

    PKChartGridSource& charts = _grid->charts();
    charts.removeAllRows();
    for (const PKFileAttributes& file : files) {
        const PKChartLibraryItem item = showsCloud() ? settings.libraryItem(_documentKind, file.path)
                                                     : home.libraryItem(_documentKind, file.path);
        // The title searched is the file's name without its extension; the row itself gets the
        // full path, by which it is found again.
        if (matchesSearch(words, app.removeExtension(file.path), item))
            charts.addChart(app.joinPath(folder, file.path), file.modified, item);
    }
    // Has to come before rowForKey, as sorting changes the row numbers.
    charts.sortCharts(sortKey());

    const bool lacksServer = showsCloud() && files.empty() && app.addresses().chartServer.empty();
    _grid->setEmptyText(lacksServer ? "No charts are offered here. Yours are under \"My Charts\"."
                                    : "There are no charts that match the search criteria.");
    _grid->enableGridButton("griddelete", charts.rowCount() > 0 && !showsCloud());
    _grid->reloadData();
    // A path that is not listed gives a negative number, which becomes the first row.
    const int row = std::max(charts.rowForKey(pathToSelect), 0);
    _grid->selectRow(row, false);
    _grid->nativeWidget()->showRow(row); // also where it was selected before
}

// The badge sits on the cloud segment whichever source is shown, and a count of zero gives an
// empty text in place of a "0".
void PKChartPickerDialog::showNewChartCount()
{
    const uint32_t count = PKApp::current()->settingsDocument()->newLibraryChartCount(_documentKind);
    if (auto* source = dynamic_cast<PKSegmentedWidget*>(childNamed("source")))
        source->setSegmentBadge(ChartSource::cloud, count == 0 ? std::string() : std::to_string(count));
}

void PKChartPickerDialog::onUpdate(int noticeFlags, const PKObject* hint)
{
    PKDialogPageBase::onUpdate(noticeFlags, hint);
    if (noticeFlags & Notice::newChartCountChanged)
        showNewChartCount();
}

void PKChartPickerDialog::onSearchChanged(std::string_view)
{
    // The selected chart stays selected while the user types, as long as it still matches.
    if (_grid)
        updateCharts(_grid->selectedPath());
}

void PKChartPickerDialog::onSourceChanged(std::string_view source)
{
    if (!_grid)
        return;
    _source = source;
    // An empty path selects the first row, as the old selection belongs to the other source.
    updateCharts({});
    if (showsCloud())
        clearNewChartCount(_documentKind);
}

void PKChartPickerDialog::onChartDoubleClicked(std::string_view)
{
    // Kept in the page, where runChartLibraryDialog reads it after the dialog has ended. Without a
    // selection the dialog stays open.
    _chosenPath = _grid->selectedPath();
    if (!_chosenPath.empty())
        postAction(name(), "enddialog", "checkout");
}

void PKChartPickerDialog::onChartExchange(std::string_view)
{
    postAction(name(), "enddialog", "chartexchange");
}

void PKChartPickerDialog::onDeleteChart(std::string_view)
{
    auto& app = *PKApp::current();
    const std::string path = _grid->selectedPath();
    if (showsCloud() || path.empty())
        return;
    // The page may be deleted while the alert is open, so this watch is asked before a member is
    // used again.
    const auto alive = life().watch();
    const int answer = app.alert(formatString("Delete %s?", app.fileName(app.removeExtension(path))),
        "This action will permanently delete the chart from My Charts.", "Delete|Cancel");
    // Zero is the first button, "Delete".
    if (answer != 0 || !alive)
        return;

    if (std::string error; !app.deleteFile(path, error)) {
        const std::string message = formatString("Unable to delete chart %s. %s", path, error);
        app.logText(message);
        // The list is read anew before the error is shown, with the chart still selected if its
        // file is there.
        updateCharts(path);
        app.showError(message);
        return;
    }
    // The neighbour has to be found while the grid still has the deleted row. Of A, B and C,
    // deleting B selects C and deleting C selects B; after the last chart both paths are empty.
    const std::string next = _grid->charts().nextPath(path);
    updateCharts(next.empty() ? _grid->charts().previousPath(path) : next);
}

void PKChartPickerDialog::onChartMenu(std::string_view)
{
    const std::string current = sortKey();
    PKPopupMenu menu("chartmenu");
    // The sort key serves as the item's name and comes back as the argument of onSortChosen.
    for (const auto& [source, key, title] : sortChoices) {
        if (source == _source)
            menu.addItem(key, title, key == current ? PKMenuItem::checked : 0);
    }
    menu.popup(*this, PKApp::current()->cursorPosition(this));
}

void PKChartPickerDialog::onSortChosen(std::string_view key)
{
    // Compared with the stored value and not with sortKey(), so that choosing the default for the
    // first time stores it too.
    if (storedViewSetting(pickerName, _source) == key)
        return;
    storeViewSetting(pickerName, _source, key);
    updateCharts(_grid->selectedPath());
}

std::string runChartLibraryDialog(
    PKWidgetBase* parent, std::string_view documentKind, std::string_view source, std::string& chosenPath)
{
    PKModalDialog dialog("Chart Library", dynamic_cast<PKCustomWidget*>(parent));
    dialog.setName(pickerName);
    // The page belongs to the dialog, so its path has to be copied before the dialog goes out of
    // scope.
    const auto& page = dialog.make<PKChartPickerDialog>("page", documentKind, source);
    const std::string result = dialog.runModal();
    // Overwritten whatever the result, and empty unless a chart was double-clicked.
    chosenPath = page.chosenChartPath();
    return result;
}
