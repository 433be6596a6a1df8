/*
 * Keeps the tabs and panels of a view in step with the list of chart names in the document that
 * owns it. rebuildTabs empties the strip, adds a tab for each listed chart that opens, selects one
 * and removes panels left without a tab. A newly selected tab has its panel shown and its use
 * counted. Reordering goes the other way: the order of the strip is written back to the list. A
 * tab's key is the file name of its chart, so listed names pass through safeChartName before they
 * are compared with keys.
 */
#include "athlete/document/PKAthleteDocument.h"
#include "athlete/library/myCharts.h"
#include "athlete/library/PKHomeDocument.h"
#include "core/app/chartLinks.h"
#include "core/app/PKApp.h"
#include "core/app/PKNotices.h"
#include "core/documents/OpenedDocument.h"
#include "core/documents/PKChartDocument.h"
#include "core/documents/saveChanged.h"
#include "mainwindow/views/PKViewWidget.h"
#include "widgets/menus/PKMenubarWidget.h"
#include "widgets/PKStaticWidget.h"

#include <algorithm>

namespace {

std::string chartTabLabel(const PKChartDocument& chart, std::string_view title)
{
    return formatString(chart.isChartModified() ? "• %s" : "%s", title);
}

// Charts that do not open have no tab, and keep their places.
std::vector<std::string> inOrderOfTabs(const std::vector<std::string>& listed, std::vector<std::string> tabs)
{
    // With A, B, C listed, B not opening and the tabs now C, A, B goes back to place 1: C, B, A.
    // Going upwards puts earlier names back before later places are counted. The limit matters if
    // a name is listed twice, as there can then be fewer tabs than places.
    for (size_t place = 0; place < listed.size(); ++place) {
        if (std::ranges::count(tabs, safeChartName(listed[place])) == 0)
            tabs.insert(tabs.begin() + std::min(place, tabs.size()), listed[place]);
    }
    return tabs;
}

void countUse(std::string_view kind, std::string_view key)
{
    PKHomeDocument& home = *PKApp::current()->homeDocument();
    {
        // Reading, counting and writing back share one lock, or a use counted by another thread in
        // between would be lost.
        PKUniqueLock lock("PKViewWidget::onMenubarChanged", home.updateMutex());
        PKChartLibraryItem item = home.libraryItem(kind, key);
        ++item.useCount;
        item.lastUsed = PKApp::current()->now();
        home.setLibraryItem(kind, key, item);
    }
    home.setModified(true);
}

} // namespace

std::string PKViewWidget::selectedChartKey() const
{
    return _menubar.currentKey();
}

bool PKViewWidget::selectTab(std::string_view key)
{
    // False when no tab has this key; rebuildTabs relies on that to try its next choice.
    return _menubar.nativeWidget()->selectKey(key);
}

void PKViewWidget::setPickerText(std::string_view text)
{
    _menubar.nativeWidget()->setPickerSelection(text);
}

std::vector<std::string> PKViewWidget::chartList() const
{
    PKDocumentBase* const owner = listOwner();
    if (!owner)
        return {};
    // The list is copied under the lock, so callers can walk through it while names are removed,
    // as addTab may do during rebuildTabs.
    PKUniqueLock lock("PKViewWidget::chartList", owner->updateMutex());
    return *owner->chartNames(_kind, _sportGroup);
}

// Null for a chart without a tab here, even if its document could be opened.
PKChartDocument* PKViewWidget::chartOfTab(std::string_view key) const
{
    return _menubar.indexOfKey(key) >= 0 ? chartDocument(key) : nullptr;
}

void PKViewWidget::rebuildTabs(std::string_view preferredKey)
{
    PKNativeMenubarWidget& strip = *_menubar.nativeWidget();
    // Copied before the strip is emptied, as the key passed in may belong to one of its items.
    const std::string preferred(preferredKey), selected = strip.currentKey();
    const int selectedIndex = strip.currentIndex();
    strip.removeAllItems();
    for (const std::string& key : chartList())
        addTab(key);
    _noTabsText.setVisible(_menubar.tabCount() == 0);
    // Just the main view works out a reason; a lower view shows its text as it stands.
    if (isMainView() && _menubar.tabCount() == 0)
        _noTabsText.setText(reasonAgainstTabs());
    // Tries the preferred tab, the one selected before, the one now at its place, and the first.
    // If the third of four tabs has gone, the former fourth moves up and is selected. With no tab
    // at all, the empty key is reported by hand.
    if (!selectTab(preferred) && !selectTab(selected) && !strip.selectIndex(selectedIndex)
        && !strip.selectIndex(0))
        onMenubarChanged({});

    // Walks through a copy, as removePanel changes _panels. This comes after the selection, when
    // the strip is complete.
    for (const auto& [key, panel] : std::map(_panels)) {
        if (strip.indexOfKey(key) < 0)
            removePanel(key);
    }
}

std::string PKViewWidget::reasonAgainstTabs() const
{
    std::vector<std::string> listed = chartList();
    // Names without any file do not count as charts that fail to open. If no others are left, the
    // text is the invitation to choose a chart.
    std::erase_if(listed, [this](const std::string& key) { return hasNoFile(key); });
    if (listed.empty())
        return "No chart is open. Click the chart button at the top right to choose one.";
    // Opened for its error message; the first chart speaks for the rest.
    const OpenedDocument<PKChartDocument> first(herChartPath(listed.front()));
    return "None of the charts can be opened. " + first.error();
}

std::string PKViewWidget::herChartPath(std::string_view listedKey) const
{
    return PKApp::current()->joinPath(_athlete.chartsFolder(_kind, _sportGroup), safeChartName(listedKey));
}

// Both places must lack the file: the athlete's own folder, where it counts as deleted, and My
// Charts. A copy in either one keeps the name in the list.
bool PKViewWidget::hasNoFile(std::string_view listedKey) const
{
    return _athlete.isChartDeleted(herChartPath(listedKey))
        && PKApp::current()->isMissing(myChartsPath(_kind, safeChartName(listedKey)));
}

void PKViewWidget::addTab(const std::string& listedKey)
{
    if (const PKChartDocument* const chart = chartDocument(listedKey)) {
        // Two listed names may lead to the same file; the second gets no tab.
        if (const std::string key = chart->fileName(); _menubar.indexOfKey(key) < 0)
            _menubar.nativeWidget()->addItem(key, chartTabLabel(*chart, chart->configuration()->title()));
        return;
    }
    // A chart that does not open keeps its place in the list: it may open tomorrow, when its disk is back, a
    // newer program reads it, or a cloud has brought its file. Only a link to no file at all is dropped, as
    // the lower view would go on taking room for it.
    PKApp::current()->log("Unable to open the chart %s", herChartPath(listedKey));
    // The owner exists here, as rebuildTabs took the key from its list. The main view keeps such a
    // name, and reasonAgainstTabs leaves it out.
    if (!isMainView() && hasNoFile(listedKey))
        listOwner()->removeChartName(_kind, _sportGroup, listedKey);
}

void PKViewWidget::updateTabLabel(const PKChartDocument& chart, std::string_view title)
{
    const std::string key = chart.fileName(), label = chartTabLabel(chart, title);
    // The strip is touched just when the text differs.
    if (_menubar.titleForKey(key) != label)
        _menubar.nativeWidget()->setTextForKey(key, label);
}

void PKViewWidget::onMenubarChanged(std::string_view key)
{
    // Rebuilding the tabs often selects the same chart again, which must not count as another use.
    if (key == _shownKey)
        return;
    showPanel(key);
    // The empty key means that no tab is left: there is no use to count, but the main view still
    // sends its notice.
    if (!key.empty())
        countUse(_kind, key);
    if (isMainView())
        notify(Notice::selectedChartChanged, key);
}

void PKViewWidget::onTabOrderChanged(std::string_view)
{
    PKDocumentBase* const owner = listOwner();
    if (!owner)
        return;
    // The strip has no tabs for charts that do not open, so its order cannot simply replace the
    // list; inOrderOfTabs puts the others back.
    std::vector<std::string> tabs;
    for (int index = 0; index < _menubar.tabCount(); ++index)
        tabs.push_back(_menubar.keyAt(index));
    {
        PKUniqueLock lock("PKViewWidget::onTabOrderChanged", owner->updateMutex());
        // A reference into the owner's document: the assignment below changes the document itself
        // and needs the lock.
        std::vector<std::string>& listed = *owner->chartNames(_kind, _sportGroup);
        listed = inOrderOfTabs(listed, std::move(tabs));
    }
    saveChanged(*owner);
    // A lower view's charts hang on the upper chart, so the notice carries that chart's key.
    if (!isMainView())
        notify(Notice::chartChanged, _upperChartKey);
}
