/*
 * Shows linked charts as a scrolling grid of tiles and keeps them in step with notices. onUpdate
 * is the way in: it either makes all tiles anew through rebuildTiles or patches the ones
 * concerned. A tile remembers its chart by file name, not by pointer, so openChart looks the
 * document up at each use and its callers must expect null. A tile can itself be a dashboard,
 * which builds its own tiles when it is told that a document is shown; isInside and the count
 * taken at the outermost dashboard keep that nesting finite.
 */
#include "panels/dashboard/PKDashboardPanel.h"

#include "athlete/document/PKAthleteDocument.h"
#include "charts/PKChartPane.h"
#include "charts/widget/PKGraphWidget.h"
#include "core/app/PKApp.h"
#include "core/app/PKNotices.h"
#include "core/channelTables.h"
#include "core/documents/PKChartDocument.h"
#include "widgets/contents/PKFont.h"
#include "widgets/PKSplitButtonWidget.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace {

// Sizes are counted in lines of the standard font, so tiles grow with the text: a line height of
// 20 makes a cell 360 high.
constexpr float linesInRow = 18;
constexpr float linesInTitleBar = 2;
constexpr float linesInGap = 2;
constexpr float linesAcrossNarrowestColumn = 18; // below that, names and numbers in a tile would be cut
constexpr float titleFontPercent = 120;

// Never gives a negative size: a width of 10 with 8 taken off at either side becomes 0, not -6.
// The origin moves by the full left and top edge even then.
PKRect inset(const PKRect& rect, PKEdges by)
{
    return { rect.x + by.left, rect.y + by.top, std::max(rect.width - by.left - by.right, 0.f),
        std::max(rect.height - by.top - by.bottom, 0.f) };
}

PKRect inset(const PKRect& rect, float by)
{
    return inset(rect, { by, by, by, by });
}

void placeTile(const PKGraphWidgetItem& tile, const PKRect& frame, const PKFont& font)
{
    const float barHeight = std::round(linesInTitleBar * font.lineHeight());
    const float indent = font.averageCharacterWidth();
    tile.content->setFrame(frame);
    // Cuts away everything below the title bar: in a frame 320 high with a bar of 40, the bottom
    // edge takes 280 and leaves 40.
    tile.titleButton->setSize(inset(frame, { indent, 0, indent, frame.height - barHeight }));
    tile.chartWidget->setFrame(inset(frame, { 1, barHeight, 1, 1 }));
}

// The bullet marks a chart with unsaved changes. The title comes from the caller, because a notice
// about a new title brings it along.
void showCaption(const PKGraphWidgetItem& tile, const PKChartDocument& chart, std::string_view title)
{
    tile.titleButton->primary().setText(formatString(chart.isChartModified() ? "•\u00a0%s" : "%s", title));
    tile.titleButton->relayout();
}

// Looks at the direct parent only, which is enough because addTile creates a tile's panel with its
// dashboard as the parent.
const PKDashboardPanel* dashboardAround(const PKWidgetBase& widget)
{
    return dynamic_cast<const PKDashboardPanel*>(widget.parent());
}

} // namespace

PKDashboardPanel::PKDashboardPanel(PKCustomWidget* parent)
    : PKCustomScrollingWidget(parent)
{
    setRootContent(std::make_unique<PKContent>());
    rootContent()->setHorizontalAlignment(HorizontalAlignment::Center);
    rootContent()->setVerticalAlignment(VerticalAlignment::Middle);
}

PKDashboardPanel::~PKDashboardPanel()
{
    deletePeer();
    closeChartConfigDialog(*this);
}

// Names the place where linked charts are looked up. Only a workout has a sport group; any other
// document is treated as an athlete's, with an empty group. Without a pane the athlete is null, on
// which openChart gives null and onUpdate does nothing.
ChartShelf PKDashboardPanel::shelf() const
{
    const PKChartPane* const pane = PKChartPane::of(*this);
    if (!pane)
        return {};
    if (const auto* workout = dynamic_cast<const PKWorkoutDocument*>(pane->document()))
        return { pane->currentAthleteDocument(), std::string(DocumentKind::workout),
            std::string(sportGroup(workout->sportType())) };
    return { pane->currentAthleteDocument(), std::string(DocumentKind::athlete), {} };
}

PKChartDocument* PKDashboardPanel::openChart(std::string_view fileName) const
{
    const auto [athlete, kind, group] = shelf();
    return athlete ? athlete->openChartDocument(kind, group, fileName) : nullptr;
}

PKChartDocument* PKDashboardPanel::ownChart() const
{
    return panelConfig() ? openChart(panelConfig()->name()) : nullptr;
}

// The same chart may be linked twice, and then the later tile wins. The pointer leads into _tiles
// and is void once tiles are added or rebuilt.
const PKGraphWidgetItem* PKDashboardPanel::lastTileNamed(std::string_view name) const
{
    const auto found = std::ranges::find(_tiles.rbegin(), _tiles.rend(), name, &PKGraphWidgetItem::name);
    return found != _tiles.rend() ? &*found : nullptr;
}

void PKDashboardPanel::onUpdate(int noticeFlags, const PKObject* hint)
{
    if (!PKApp::current()->isMainThread() || !panelConfig() || !shelf().athlete)
        return;
    // Renames come first: the steps below find charts, this dashboard's own included, by the names
    // that are stored here.
    if (const auto* pair = dynamic_cast<const PKStringPair*>(hint)) {
        if (noticeFlags & Notice::chartRenamed)
            renameChart(pair->key, pair->value);
        if (noticeFlags & Notice::chartTitleChanged)
            retitleTiles(pair->key, pair->value);
    }
    // An empty subject stands for all charts. A changed chart with a name only has its tiles
    // redefined, while one without a name leads to a rebuild.
    const auto* text = dynamic_cast<const PKStringObject*>(hint);
    const std::string subject = text ? text->value : std::string();
    // New tiles have nothing to catch up with, and telling them would double the work at each level of
    // dashboards in dashboards.
    if (needsRebuild(noticeFlags, subject))
        return rebuildTiles();
    if (noticeFlags & Notice::chartChanged)
        redefineTiles(subject);
    if (noticeFlags & Notice::channelsChanged)
        adaptTiles();
    if (noticeFlags & Notice::chartTabsChanged) { // a tab may have saved its chart to My Charts
        for (const PKGraphWidgetItem& tile : _tiles) {
            if (const PKChartDocument* const chart = openChart(tile.name))
                showCaption(tile, *chart, chart->configuration()->title());
        }
    }
    PKCustomScrollingWidget::onUpdate(noticeFlags, hint);
}

// A change of links matters only to the dashboard whose links they are: with the subject "a", a
// dashboard whose own file is "b" keeps its tiles. If its own chart does not open, such a notice
// is passed over.
bool PKDashboardPanel::needsRebuild(int noticeFlags, std::string_view subject) const
{
    if (noticeFlags & Notice::documentShown || (noticeFlags & Notice::chartChanged && subject.empty()))
        return true;
    const PKChartDocument* const own = noticeFlags & Notice::linkedChartsChanged ? ownChart() : nullptr;
    return own && (subject.empty() || subject == own->fileName());
}

void PKDashboardPanel::rebuildTiles()
{
    // Must precede the loop, which reads the links from this definition. If the dashboard's own
    // chart does not open, the definition at hand stays in use.
    if (const PKChartDocument* const own = ownChart())
        setPanelConfig(own->configuration());
    deleteTiles();
    for (const std::string& name : panelConfig()->linkedCharts()) {
        // Counted over the whole nest, not for this dashboard alone: if the outermost has 150
        // tiles and one of them is a dashboard with 100 links, that one stops after adding 50.
        if (outermost().tileCount() >= mostTiles)
            break;
        if (PKChartDocument* const chart = openChart(name); chart && !isInside(*chart)) {
            adaptChart(*chart, PKChartPane::of(*this)->document());
            addTile(*chart);
        }
    }
    rootContent()->setTitle(
        _tiles.empty() ? "This dashboard has no charts. Choose Configure... to link some." : "");
    relayout();
    refresh();
    // Only now, with all tiles of this level made and laid out, do the panels hear of the
    // document. An inner dashboard answers by running rebuildTiles itself, so the nest is built
    // level by level.
    for (const PKGraphWidgetItem& tile : _tiles) {
        tile.chartWidget->setVisible(true);
        tile.chartWidget->onUpdate(Notice::documentShown, nullptr);
    }
}

// Deletes only what belongs to the tiles: the dialog that configures one is another child, and stays open.
void PKDashboardPanel::deleteTiles()
{
    commitPending();
    // The exchange empties _tiles before the first widget goes, so that the list at no time holds
    // a pointer to a deleted one.
    for (const PKGraphWidgetItem& tile : std::exchange(_tiles, {})) {
        deleteChild(*tile.titleButton);
        deleteChild(*tile.chartWidget);
    }
    rootContent()->deleteChildren();
}

void PKDashboardPanel::addTile(const PKChartDocument& chart)
{
    const PKPanelConfig& definition = *chart.configuration();
    PKCustomWidget* const panel = definition.createPanel(*this);
    // Without a panel there is no tile, and nothing else has been made yet that would have to be
    // removed.
    if (!panel)
        return;
    if (auto* const graph = dynamic_cast<PKGraphWidget*>(panel))
        graph->markAsTile();
    // The button bears the chart's file name, and renameChart has to keep it equal to the tile's
    // name.
    auto& button = make<PKSplitButtonWidget>(chart.fileName());
    button.setBorderEdges(0);
    button.setFillColorIndex(InterfaceColor::bar);
    for (PKButtonWidget* part : { &button.primary(), &button.secondary() })
        part->setColors({ .background = InterfaceColor::bar, .pressedBackground = InterfaceColor::bar });
    button.primary().nativeWidget()->setFont(PKApp::current()->font(titleFontPercent, false, false, false));
    _tiles.push_back({ chart.fileName(), panel, &PKContent::make<PKContent>(*rootContent()), &button });
    showCaption(_tiles.back(), chart, definition.title());
}

// Whether the chart is this dashboard or one around it: its tile would contain itself.
bool PKDashboardPanel::isInside(const PKChartDocument& chart) const
{
    // Climbs from this dashboard to the outermost. If A links B and B links A, the tile for A
    // inside B is refused, as the second step up reaches A; without this they would nest until
    // mostTiles stops them.
    for (const PKDashboardPanel* board = this; board; board = dashboardAround(*board)) {
        if (PKApp::current()->comparePaths(board->panelConfig()->name(), chart.fileName()) == 0)
            return true;
    }
    return false;
}

const PKDashboardPanel& PKDashboardPanel::outermost() const
{
    const PKDashboardPanel* const around = dashboardAround(*this);
    return around ? around->outermost() : *this;
}

// A dashboard counts as a tile itself, besides what it holds: three tiles, one of them a dashboard
// with four, make seven.
size_t PKDashboardPanel::tileCount() const
{
    size_t count = _tiles.size();
    for (const PKGraphWidgetItem& tile : _tiles) {
        if (const auto* inner = dynamic_cast<const PKDashboardPanel*>(tile.chartWidget))
            count += inner->tileCount();
    }
    return count;
}

void PKDashboardPanel::renameChart(const std::string& oldName, const std::string& newName)
{
    if (panelConfig()->name() == oldName) { // or it would not find its own file again
        const auto renamed = panelConfig()->clone();
        renamed->setName(newName);
        setPanelConfig(renamed.get());
    }
    // Goes through all tiles instead of stopping at the first, since a chart that is linked twice
    // has two.
    for (PKGraphWidgetItem& tile : _tiles) {
        if (tile.name != oldName)
            continue;
        tile.name = newName;
        tile.titleButton->setName(newName);
    }
}

// Changes the caption alone; the tile's panel keeps its definition.
void PKDashboardPanel::retitleTiles(std::string_view name, std::string_view title)
{
    for (const PKGraphWidgetItem& tile : _tiles) {
        if (const PKChartDocument* const chart = tile.name == name ? openChart(name) : nullptr)
            showCaption(tile, *chart, title);
    }
}

// The definition has to be in place before the panel is told. The notice goes out without a hint,
// so an inner dashboard sees an empty subject and rebuilds its tiles from the new definition.
void PKDashboardPanel::redefineTiles(std::string_view name)
{
    for (const PKGraphWidgetItem& tile : _tiles) {
        const PKChartDocument* const chart = tile.name == name ? openChart(name) : nullptr;
        if (!chart)
            continue;
        showCaption(tile, *chart, chart->configuration()->title());
        tile.chartWidget->setPanelConfig(chart->configuration());
        tile.chartWidget->onUpdate(Notice::chartChanged, nullptr);
    }
}

// Only sets the definitions, without a notice to each panel as in redefineTiles; the base class
// gets the notice at the end of onUpdate, when they are in place.
void PKDashboardPanel::adaptTiles()
{
    for (const PKGraphWidgetItem& tile : _tiles) {
        if (PKChartDocument* const chart = openChart(tile.name)) {
            adaptChart(*chart, PKChartPane::of(*this)->document());
            tile.chartWidget->setPanelConfig(chart->configuration());
            showCaption(tile, *chart, chart->configuration()->title());
        }
    }
}

// Rounds down to whole units: 801 gives columns of 400. layoutContent takes the result only if it
// is wide enough.
float PKDashboardPanel::columnWidth(float width) const
{
    return std::floor(width / 2);
}

void PKDashboardPanel::layoutContent()
{
    const PKFont& font = *PKApp::current()->standardFont();
    const float gap = std::round(linesInGap * font.lineHeight());
    const PKRect area = inset(_lastBounds, font.lineHeight());
    const float half = columnWidth(area.width);
    // With a line height of 20 a column needs 360: an area 700 wide would give halves of 350 and
    // so gets one column of 700, while 720 gets two of 360.
    const float column = half < linesAcrossNarrowestColumn * font.lineHeight() ? area.width : half;
    PKRect cell(area.origin(), { column, std::round(linesInRow * font.lineHeight()) });
    PKSize canvas = _tiles.empty() ? _lastBounds.size() : PKSize(); // the message needs room, too
    for (const PKGraphWidgetItem& tile : _tiles) {
        // Half the gap on each side of a cell adds up to a whole one between neighbours: at a gap
        // of 40, each tile keeps 20 from the edge of its cell.
        placeTile(tile, inset(cell, gap / 2), font);
        canvas = { std::max(canvas.width, cell.right()), cell.bottom() };
        cell.x += cell.width;
        // Starts a new row once the next cell would begin beyond the width. With bounds from 0, a
        // margin of 20 and an area 801 wide, cells of 400 start at 20 and 420; the next would
        // start at 820, so it moves down. The margin in x makes up for what rounding down took
        // from the columns.
        if (cell.x >= area.width)
            cell = PKRect({ area.x, cell.bottom() }, cell.size());
    }
    setContentSize(canvas);
    rootContent()->setFrame(PKRect({}, canvas)); // what lies outside of it is not painted
}

void PKDashboardPanel::refresh()
{
    // The panel's own ground: the pane's does not reach as far down as a copied picture.
    setBackgroundColor(PKApp::current()->paletteColor(InterfaceColor::view));
    rootContent()->setTextColor(PKApp::current()->paletteColor(InterfaceColor::text));
    for (const PKGraphWidgetItem& tile : _tiles)
        tile.content->setFillColor(PKApp::current()->paletteColor(InterfaceColor::bar));
    PKCustomScrollingWidget::refresh();
}

// Tells the panels, too, which put their work off while hidden.
void PKDashboardPanel::setVisible(bool visible)
{
    if (!visible && isVisible()) // first, while its tile can still give a picture
        closeChartConfigDialog(*this);
    PKCustomScrollingWidget::setVisible(visible);
    // Only showing is passed on, after the panel itself has become visible, and a tile that is
    // hidden on its own account stays so.
    for (const PKGraphWidgetItem& tile : _tiles) {
        if (visible && tile.chartWidget->isVisible())
            tile.chartWidget->setVisible(true);
    }
}
