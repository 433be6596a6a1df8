/*
 * Shows charts as tabs with the panel of the selected one below. Panels are made when first shown
 * and then kept in _panels by chart key, while _shownKey names the current one. showPanel switches
 * between them, and onUpdate turns notices from elsewhere into new keys, labels, configurations or
 * tabs. Whether this is the main or the lower view depends solely on _upperChartKey being empty.
 */
#include "mainwindow/views/PKViewWidget.h"

#include "athlete/document/PKAthleteDocument.h"
#include "core/app/PKNotices.h"
#include "core/documents/PKChartDocument.h"
#include "mainwindow/lineHeights.h"
#include "mainwindow/root/PKRootWidget.h"
#include "widgets/menus/PKMenubarWidget.h"
#include "widgets/PKStaticWidget.h"

namespace {
constexpr float tabStripLines = 2.5f;
} // namespace

PKViewWidget::PKViewWidget(PKCustomWidget* parent, PKAthleteDocument& athlete, std::string_view kind,
    std::string_view sportGroup, std::string_view upperChartKey)
    : PKCustomWidget("PANativeCustomWidget", parent)
    , _athlete(athlete)
    , _kind(kind)
    , _sportGroup(sportGroup)
    , _upperChartKey(upperChartKey)
    , _menubar(make<PKMenubarWidget>("menubar"))
    , _noTabsText(make<PKStaticWidget>("notabs"))
{
    _menubar.nativeWidget()->setPickerVisible(isMainView());
    _noTabsText.setVisible(false);
    _noTabsText.rootContent()->setHorizontalAlignment(HorizontalAlignment::Center);
    _noTabsText.rootContent()->setVerticalAlignment(VerticalAlignment::Middle);
    _noTabsText.setText("None of the linked charts can be opened."); // the main view says more
}

PKViewWidget::PKViewWidget(
    PKCustomWidget* parent, PKAthleteDocument& athlete, std::string_view kind, std::string_view sportGroup)
    : PKViewWidget(parent, athlete, kind, sportGroup, {})
{
}

// The view above needs a selected chart, as an empty key would make this one a main view, too.
PKViewWidget::PKViewWidget(PKCustomWidget* parent, const PKViewWidget& above)
    : PKViewWidget(parent, above._athlete, above._kind, above._sportGroup, above.selectedChartKey())
{
}

const PKActionMap& PKViewWidget::actionMap() const
{
    static constexpr PKActionEntry entries[] = {
        { "", "hide", actionHandler<&PKViewWidget::onHide> },
        { "menubar", "changed", actionHandler<&PKViewWidget::onMenubarChanged> },
        { "menubar", "order", actionHandler<&PKViewWidget::onTabOrderChanged> },
        { "menubar", "tabmenu", actionHandler<&PKViewWidget::onTabMenu> },
        { "menubar", "buttonmenu", actionHandler<&PKViewWidget::onButtonMenu> },
        { "menubar", "clicked", actionHandler<&PKViewWidget::onCommand> },
        { "tabpopup", "clicked", actionHandler<&PKViewWidget::onCommand> },
        { "seriespopup", "clicked", actionHandler<&PKViewWidget::onSeriesPopup> },
        { "xaxispopup", "clicked", actionHandler<&PKViewWidget::configurePressedItem> },
        { "yaxispopup", "clicked", actionHandler<&PKViewWidget::onYAxisPopup> },
    };
    // Built at the first call and shared by all views. It refers to the base class's map as well
    // as to the entries here.
    static const PKActionMap map { &PKCustomWidget::actionMap(), entries };
    return map;
}

void PKViewWidget::onHide(std::string_view)
{
    closeChartConfigDialog(*this);
}

PKChartDocument* PKViewWidget::chartDocument(std::string_view key) const
{
    return _athlete.openChartDocument(_kind, _sportGroup, key);
}

PKDocumentBase* PKViewWidget::listOwner() const
{
    if (isMainView())
        return &_athlete;
    // Null when the chart above does not open, so callers have to test the result.
    return chartDocument(_upperChartKey);
}

void PKViewWidget::notify(int noticeFlags, std::string_view key)
{
    // The hint lives on the stack until sendNotice returns, so a receiver must copy the key and
    // not keep the pointer.
    const PKStringObject hint(key);
    rootWidget()->sendNotice(noticeFlags, &hint);
}

PKCustomWidget* PKViewWidget::currentPanel() const
{
    return panelOf(_shownKey);
}

PKCustomWidget* PKViewWidget::panelOf(std::string_view key) const
{
    // The map's transparent comparison lets a string_view be looked up without making a string of
    // it.
    const auto found = _panels.find(key);
    return found != _panels.end() ? found->second : nullptr;
}

PKCustomWidget* PKViewWidget::panelForKey(std::string_view key)
{
    if (PKCustomWidget* const made = panelOf(key))
        return made;
    // A chart that does not open, or gives no panel, leaves no entry in _panels, so the next call
    // for its key tries again.
    PKChartDocument* const chart = chartDocument(key);
    if (!chart)
        return nullptr;
    // Adapts the chart to the current document first, as both the label and the panel are made
    // from its configuration.
    adaptChart(*chart, rootWidget()->document());
    updateTabLabel(*chart, chart->configuration()->title());
    PKCustomWidget* const panel = chart->configuration()->createPanel(*this);
    if (!panel)
        return nullptr;
    _panels.emplace(key, panel);
    panel->setVisible(false);
    // The new panel did not exist when earlier notices went round, so it is told of the shown
    // document directly.
    panel->onUpdate(Notice::documentShown, nullptr);
    return panel;
}

void PKViewWidget::showPanel(std::string_view key)
{
    closeChartConfigDialog(*this);
    if (PKCustomWidget* const before = currentPanel()) {
        // Pending input is committed while the old panel is still the current one, before it is
        // hidden.
        before->commitPending();
        before->setVisible(false);
    }
    // Set before the layout, as layoutContent finds the panel to place through this key. The panel
    // gets its frame while hidden and is shown last. If none can be made, the area below the tabs
    // stays empty.
    _shownKey = key;
    PKCustomWidget* const panel = panelForKey(key);
    relayout(true);
    if (panel)
        panel->setVisible(true);
}

void PKViewWidget::removePanel(std::string_view key)
{
    // The shown panel is first replaced by none, which commits its pending input and keeps
    // _shownKey from naming a deleted one.
    if (key == _shownKey)
        showPanel({});
    if (const auto found = _panels.find(key); found != _panels.end())
        deleteChild(*_panels.extract(found).mapped());
}

void PKViewWidget::renameChart(const std::string& oldKey, const std::string& newKey)
{
    // Taking the node out allows its key to be changed, so the panel lives on under the new name
    // with its state.
    if (auto panel = _panels.extract(oldKey)) {
        panel.key() = newKey;
        _panels.insert(std::move(panel));
    }
    _menubar.nativeWidget()->setKeyAt(_menubar.indexOfKey(oldKey), newKey);
    // In a lower view the renamed chart may be the one above, whose key listOwner needs to find
    // it.
    for (std::string* key : { &_shownKey, &_upperChartKey }) {
        if (*key == oldKey)
            *key = newKey;
    }
    // Charts that link to the renamed one have changed, too.
    for (int index = 0; index < _menubar.tabCount(); ++index) {
        if (const PKChartDocument* const chart = chartDocument(_menubar.keyAt(index)))
            updateTabLabel(*chart, chart->configuration()->title());
    }
}

void PKViewWidget::onUpdate(int noticeFlags, const PKObject* hint)
{
    // The type of the hint selects the branch, and a null hint passes both casts as null. Renames
    // and new titles come as a pair: the old key with the new one, or a key with its title.
    if (const auto* pair = dynamic_cast<const PKStringPair*>(hint)) {
        if (noticeFlags & Notice::chartRenamed)
            renameChart(pair->key, pair->value);
        if (const auto* chart = noticeFlags & Notice::chartTitleChanged ? chartOfTab(pair->key) : nullptr)
            updateTabLabel(*chart, pair->value);
    }
    const auto* key = dynamic_cast<const PKStringObject*>(hint);
    if (key && noticeFlags & (Notice::chartChanged | Notice::linkedChartsChanged)) {
        if (const PKChartDocument* const chart = chartOfTab(key->value)) {
            // A tab that was never selected has no panel to configure, but its label is updated
            // all the same.
            if (const auto panel = _panels.find(key->value); panel != _panels.end())
                panel->second->setPanelConfig(chart->configuration());
            updateTabLabel(*chart, chart->configuration()->title());
        }
    }
    if (noticeFlags & Notice::channelsChanged) {
        // Only panels made so far are adapted; panelForKey adapts the others when it makes them.
        for (const auto& [name, panel] : _panels) {
            if (PKChartDocument* const chart = chartOfTab(name)) {
                adaptChart(*chart, rootWidget()->document());
                panel->setPanelConfig(chart->configuration());
                updateTabLabel(*chart, chart->configuration()->title());
            }
        }
    }
    if (noticeFlags & Notice::chartTabsChanged)
        rebuildTabs();
    PKCustomWidget::onUpdate(noticeFlags, hint);
}

void PKViewWidget::layoutContent()
{
    const PKSize whole = size();
    const float stripHeight = std::round(lineHeights(tabStripLines));
    _menubar.setFrame({ 0, 0, whole.width, stripHeight });
    // In a window lower than the strip the height is kept at 0: a height of 20 under a strip of 50
    // would otherwise give -30.
    const PKRect below(0, stripHeight, whole.width, std::max(0.f, whole.height - stripHeight));
    _noTabsText.setFrame(below);
    // Hidden panels keep their old frames, which is why showPanel lays out again at each switch.
    if (PKCustomWidget* const panel = currentPanel())
        panel->setFrame(below);
}

void PKViewWidget::zoomIn(const PKRangeItemBase& range)
{
    // Without a current panel, zooming does nothing, here and in the two methods below.
    if (PKCustomWidget* const panel = currentPanel())
        panel->zoomIn(range);
}

void PKViewWidget::zoomOut()
{
    if (PKCustomWidget* const panel = currentPanel())
        panel->zoomOut();
}

void PKViewWidget::zoomReset()
{
    if (PKCustomWidget* const panel = currentPanel())
        panel->zoomReset();
}
