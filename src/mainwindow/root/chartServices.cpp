/*
 * Keeps the selected ranges, the chart cursor and the lower view in step with the selected tab.
 * All tabs share _cursor, except that a tab with an entry under its chart key in _pinnedCursors
 * reads its own place from there. Notices of a new tab or of changed links go to updateLowerView,
 * which removes, builds or refreshes the view of the linked charts.
 */
#include "charts/definitions/PKGraphConfig.h"
#include "core/app/PKNotices.h"
#include "core/documents/PKChartDocument.h"
#include "core/keys.h"
#include "mainwindow/explorer/PKExplorerWidget.h"
#include "mainwindow/root/PKRootWidget.h"
#include "mainwindow/root/PKTwoUpWidget.h"
#include "mainwindow/views/PKViewWidget.h"
#include "panels/dashboard/PKDashboardPanel.h"

#include <algorithm>

namespace {

bool highlightsRanges(const PKCustomWidget* panel)
{
    const auto* graph = panel ? dynamic_cast<const PKGraphConfig*>(panel->panelConfig()) : nullptr;
    return graph && graph->type == GraphType::Chart && graph->rangeMode == RangeMode::Highlight;
}

// Whether it shows everything, with any range selected.
bool onlyMarksRanges(const PKCustomWidget* panel)
{
    // A dashboard passes only if each of its tiles does, so an empty one passes, while a tile
    // without a chart widget does not.
    if (const auto* const dashboard = dynamic_cast<const PKDashboardPanel*>(panel))
        return std::ranges::all_of(dashboard->tiles(), onlyMarksRanges, &PKGraphWidgetItem::chartWidget);
    return highlightsRanges(panel) || (panel && dynamic_cast<const PKMapPanelConfig*>(panel->panelConfig()));
}

// False for a dashboard, which shows its linked charts itself.
bool wantsLowerView(const PKChartDocument* chart)
{
    return chart && !chart->configuration()->linkedCharts().empty() && !chart->configuration()->isDashboard();
}

} // namespace

std::vector<std::string> PKRootWidget::selectedRanges() const
{
    std::vector<std::string> keys;
    for (const auto& item : _rangeExplorer.selectedItems())
        keys.push_back(item->key());
    return keys;
}

void PKRootWidget::addRangeToSelection(std::string_view rangeKey)
{
    PKTagSet keys = _rangeExplorer.selectedKeys();
    keys.emplace(rangeKey);
    _rangeExplorer.selectKeys(keys);
}

std::vector<std::string> PKRootWidget::selectedSportTypes() const
{
    const PKTagSet sports = _rangeExplorer.selectedSportTypes();
    return { sports.begin(), sports.end() };
}

bool PKRootWidget::isHighlightingRanges() const
{
    const auto highlights
        = [](const PKViewWidget* view) { return view && highlightsRanges(view->currentPanel()); };
    return highlights(_mainView) || highlights(_lowerView);
}

PKChartCursor PKRootWidget::cursor() const
{
    const auto pinned = _pinnedCursors.find(selectedChartKey());
    return pinned != _pinnedCursors.end() ? pinned->second : _cursor;
}

void PKRootWidget::setCursor(const PKChartCursor& cursor)
{
    // The shared cursor moves even if this tab is pinned, so that the tabs without a pin follow.
    // The pin has to move as well, or cursor() would go on giving the old place.
    _cursor = cursor;
    if (const auto pinned = _pinnedCursors.find(selectedChartKey()); pinned != _pinnedCursors.end())
        pinned->second = cursor;
}

bool PKRootWidget::isCursorTracking() const
{
    return !_pinnedCursors.contains(selectedChartKey());
}

void PKRootWidget::setCursorTracking(bool isTracking)
{
    if (const std::string key = selectedChartKey(); isTracking)
        _pinnedCursors.erase(key);
    else if (!key.empty())
        _pinnedCursors.emplace(key, _cursor);
}

// Lets the cursor follow the mouse again in the tabs that show only the selected ranges: others may have no
// sample at its pinned place, and would tell no value until the next click. A mark only joins the ranges, or
// leaves them.
void PKRootWidget::releaseCursorsOfOtherRanges()
{
    std::vector<std::string> ranges = selectedRanges();
    // Without the mark, going from one lap to that lap and a mark compares as equal, and the pins
    // stay.
    std::erase(ranges, RangeId::transient);
    if (ranges == _rangesAtCursor)
        return;
    _rangesAtCursor = std::move(ranges);

    const auto showsOthers
        = [this](const auto& pinned) { return !onlyMarksRanges(_mainView->panelOf(pinned.first)); };
    // The view is tested first because the test for each pin asks it for the panel. A pin whose
    // tab has no panel is dropped, too.
    if (_mainView && std::erase_if(_pinnedCursors, showsOthers) > 0)
        sendNotice(Notice::cursorChanged); // for the lines to turn dotted
}

std::string PKRootWidget::selectedChartKey() const
{
    return _mainView ? _mainView->selectedChartKey() : std::string();
}

PKChartDocument* PKRootWidget::currentChartDocument() const
{
    return _mainView ? _mainView->chartDocument(selectedChartKey()) : nullptr;
}

void PKRootWidget::selectChartTab(std::string_view chartFileName)
{
    if (_mainView)
        _mainView->rebuildTabs(chartFileName);
}

void PKRootWidget::updateLowerView(int noticeFlags, const PKObject* hint)
{
    // The tabs come first, because the steps below ask for the current chart and the rebuild may
    // change it.
    if (noticeFlags & Notice::linkedChartsChanged && _mainView)
        _mainView->rebuildTabs();
    // Another tab always loses the old lower view, even if it has linked charts itself, and gets a
    // new one below. Changed links alone keep the view and just rebuild its tabs.
    if (noticeFlags & Notice::selectedChartChanged || !wantsLowerView(currentChartDocument()))
        hideLowerView();

    const auto* key = dynamic_cast<const PKStringObject*>(hint);
    // A hint without a chart name concerns whichever chart is shown.
    const bool isAboutShownChart
        = !key || key->value.empty() || PKApp::current()->comparePaths(key->value, selectedChartKey()) == 0;
    if (noticeFlags & (Notice::linkedChartsChanged | Notice::selectedChartChanged) && isAboutShownChart
        && wantsLowerView(currentChartDocument()))
        showLowerView();
}

void PKRootWidget::showLowerView()
{
    // There is a main view here, as without one there is no current chart to want a lower view.
    if (!_lowerView) {
        _lowerView = &_viewSplit.make<PKViewWidget>("bottomview", *_mainView);
        _viewSplit.setSecondView(_lowerView);
    }
    // Expanding needs both views, so it follows setSecondView.
    _viewSplit.expandSecond();
    _lowerView->rebuildTabs();
    updateSplitButtons();
}

void PKRootWidget::hideLowerView()
{
    if (!_lowerView)
        return;
    // The member is cleared first, so that whatever runs during the removal finds no lower view.
    // Taking the view out of the split only hides it; it stays a child until it is deleted.
    PKViewWidget& view = *std::exchange(_lowerView, nullptr);
    _viewSplit.setSecondView(nullptr);
    _viewSplit.deleteChild(view);
    updateSplitButtons();
}
