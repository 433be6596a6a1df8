/*
 * Shows the charts linked to this one and lets them be added, removed and reordered. Each of these
 * edits goes through changeLinks, which commits it and then rebuilds the rows from the definition,
 * so the grid is no second source of the order. Adding first runs the library dialog and puts a
 * copy of the chosen chart into the athlete's folder; the link is made only after that has
 * succeeded. Notices about this chart also rebuild the rows.
 */
#include "chartlibrary/config/PKLinkedChartsPage.h"

#include "athlete/document/PKAthleteDocument.h"
#include "chartlibrary/loadChartDefinition.h"
#include "core/app/PKNotices.h"
#include "widgets/dialogs/PKDialogFrameBase.h"
#include "widgets/dialogs/PKDialogHooks.h"
#include "widgets/grids/PKVirtualGridWidget.h"

#include <algorithm>

namespace {

constexpr std::string_view linkedChartsLayout
    = R"x(pagetitle, PKStaticTextFieldWidget, 0, 0, 50, 1, "center", "Linked Charts"
grid, PKGridWidget, 1, 2, 48, 10, "", ""
)x";

// Links a chart in front of another one, or last when the other is not linked. A linked chart stays where it
// is.
void linkBefore(PKPanelConfig& definition, const std::string& name, std::string_view other)
{
    std::vector<std::string>& links = definition.linkedCharts();
    // An unknown other gives end(), where insert appends. With links A and B, linking C before B
    // gives A, C, B, and linking it before an unlinked D gives A, B, C.
    if (definition.findLinkedChart(name) == links.end())
        links.insert(definition.findLinkedChart(other), name);
}

} // namespace

PKLinkedChartsPage::PKLinkedChartsPage(PKCustomWidget* parent, ConfiguredChart& chart)
    : PKChartPage(parent, chart, linkedChartsLayout)
{
}

const PKActionMap& PKLinkedChartsPage::actionMap() const
{
    using Page = PKLinkedChartsPage;
    static constexpr PKActionEntry entries[] = {
        { "", "initialupdate", actionHandler<&Page::onInitialUpdate> },
        { "grid", "changed", actionHandler<&Page::onGridChanged> },
        { "grid", "gridadd", actionHandler<&Page::onAddLinkedChart> },
        { "grid", "griddelete", actionHandler<&Page::onDeleteLinkedChart> },
        { "grid", "gridup", actionHandler<&Page::onMoveUp> },
        { "grid", "griddown", actionHandler<&Page::onMoveDown> },
    };
    static const PKActionMap map { &PKChartPage::actionMap(), entries };
    return map;
}

PKGridWidget& PKLinkedChartsPage::grid() const
{
    return control<PKGridWidget>("grid");
}

void PKLinkedChartsPage::onInitialUpdate(std::string_view)
{
    grid().setHeaderVisible(false);
    grid().nativeWidget()->setMultipleSelection(false);
    grid().addColumn("title", ColumnKind::Text, "Chart", 48);
    grid().setColumnWidth("title", grid().size().width);
    grid().setEmptyText("There are no linked charts. Click + to link a chart.");
    // Adding needs no selected row, so this button is set once; the others follow the selection in
    // onGridChanged.
    grid().enableGridButton("gridadd", true);
    reloadLinkedCharts({});
}

void PKLinkedChartsPage::onUpdate(int noticeFlags, const PKObject* hint)
{
    PKChartPage::onUpdate(noticeFlags, hint);
    const auto* const changed = dynamic_cast<const PKStringObject*>(hint);
    // Only a notice that names this chart counts; one without a name is ignored. The tag of the
    // selected row is passed on, so that the selection stays on the same chart when its place has
    // changed.
    if (changed && (noticeFlags & (Notice::linkedChartsChanged | Notice::chartChanged))
        && PKApp::current()->comparePaths(changed->value, chart().document().fileName()) == 0)
        reloadLinkedCharts(grid().cellValue(grid().selectedRow(), tagColumn));
}

void PKLinkedChartsPage::reloadLinkedCharts(const std::string& toSelect)
{
    const auto definition = chart().definition();
    // Read before the rows are removed, since it decides the selection when toSelect is not
    // linked.
    const int place = std::max(grid().selectedRow(), 0);
    PKGridDefaultDataSource& rows = *grid().dataSource();
    rows.removeAllRows();
    // The row's key is the name as linked, which the edits need to find it again. Only the title
    // drops the extension.
    for (const std::string& name : definition->linkedCharts())
        rows.setCellText(rows.addRow(name), "title", PKApp::current()->removeExtension(name));
    grid().reloadData();
    const int row = definition->indexOfLinkedChart(toSelect);
    // When row 1 of three is deleted, min(1, 1) selects the link that moved up; for row 2, min(2,
    // 1) selects the new last one. An empty list gives -1, no row.
    grid().selectRow(row >= 0 ? row : std::min(place, rows.rowCount() - 1), true);
}

void PKLinkedChartsPage::onGridChanged(std::string_view)
{
    const int row = grid().selectedRow();
    grid().enableGridButton("griddelete", row >= 0);
    grid().enableGridButton("gridup", row > 0);
    // Row 2 of three gives 3 < 3, so the last link can't go down. A single link can move neither
    // way, and without a selection all three buttons are off.
    grid().enableGridButton("griddown", row >= 0 && row + 1 < grid().shownRowCount());
}

void PKLinkedChartsPage::changeLinks(
    const std::string& toSelect, const std::function<void(PKPanelConfig&)>& edit)
{
    const auto alive = life().watch();
    const auto change = [&](PKPanelConfig& definition) {
        // The edits don't report whether they did anything, so the list is compared with a copy.
        // Linking a chart that is already there, for example, stores nothing.
        const std::vector<std::string> before = definition.linkedCharts();
        edit(definition);
        return definition.linkedCharts() != before;
    };
    commitChartChange(change, Notice::linkedChartsChanged);
    // Runs even when nothing was changed, so that adding a chart that is already linked still
    // selects its row. It also sets the selection wanted here after any reload that the notice
    // caused.
    if (alive)
        reloadLinkedCharts(toSelect);
}

// Copies a library chart into the athlete's folder, where links look. A copy that is there stays.
bool PKLinkedChartsPage::checkOut(const std::string& libraryPath) const
{
    auto& app = *PKApp::current();
    // Needs an athlete, which onAddLinkedChart checks before it comes here.
    const std::string folder
        = chart().athlete()->chartsFolder(chart().document().documentType(), chart().sportGroup());
    const std::string copy = app.joinPath(folder, app.fileName(libraryPath));
    std::string bytes, error;
    // The order matters: an existing copy ends the test before anything is read or overwritten,
    // and the definition must load before the file is written. The bytes are written as they were
    // read, and the loaded definition serves only as a test.
    if (app.fileExists(copy)
        || (app.readFile(libraryPath, bytes, error) && loadChartDefinition(bytes, libraryPath, error)
            && app.writeFile(copy, bytes, error)))
        return true;
    app.showError(formatString("Unable to link the chart %s. %s", libraryPath, error));
    return false;
}

void PKLinkedChartsPage::onAddLinkedChart(std::string_view selected)
{
    if (!chart().athlete())
        return;
    const auto alive = life().watch();
    // Copied, because the rows behind the view may be rebuilt while the library dialog is open.
    const std::string before(selected);
    std::string path;
    // Centres the library on the owner: this dialog stands aside.
    PKWidgetBase* const owner = dialogFrame() ? dialogFrame()->parent() : nullptr;
    const std::string result
        = dialogHooks().runChartLibraryDialog(owner, chart().document().documentType(), {}, path);
    // The watch is tested first, since checkOut uses this page. Any result but "checkout" leaves
    // the links as they were.
    if (!alive || result != "checkout" || !checkOut(path))
        return;
    const std::string name = PKApp::current()->fileName(path);
    changeLinks(name, [&](PKPanelConfig& definition) { linkBefore(definition, name, before); });
}

// Only takes the name off the list. Her own version of the chart stays, for when she links it again.
void PKLinkedChartsPage::onDeleteLinkedChart(std::string_view selected)
{
    // No row is asked for, so the selection goes by the place of the removed link.
    changeLinks({}, [&](PKPanelConfig& definition) { definition.removeLinkedChart(selected); });
}

void PKLinkedChartsPage::onMoveUp(std::string_view selected)
{
    // The name is copied for the reload after the commit, when the rows that the view may point
    // into can already have been replaced. The edit itself uses the view before that.
    changeLinks(
        std::string(selected), [&](PKPanelConfig& definition) { definition.moveLinkedChartUp(selected); });
}

void PKLinkedChartsPage::onMoveDown(std::string_view selected)
{
    changeLinks(
        std::string(selected), [&](PKPanelConfig& definition) { definition.moveLinkedChartDown(selected); });
}
