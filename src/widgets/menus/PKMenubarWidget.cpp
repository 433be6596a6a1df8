/*
 * Draws the tab bar in the app's colours and looks up its tabs. Nothing about the tabs is stored
 * here: each query goes to the peer, and without one the answer is 0, an empty string or -1. Menus
 * travel the other way: requestMenu raises an action, and whoever handles it must call
 * setPendingMenu before raise returns.
 */
#include "widgets/menus/PKMenubarWidget.h"

#include "core/app/PKApp.h"
#include "widgets/interfaceColors.h"

PKMenubarWidget::PKMenubarWidget(PKCustomWidget* parent)
    : PKWidgetBase("PANativeMenubarWidget", parent)
{
    refresh();
}

int PKMenubarWidget::tabCount() const
{
    return nativeWidget() ? nativeWidget()->itemCount() : 0;
}

std::string PKMenubarWidget::currentKey() const
{
    return nativeWidget() ? nativeWidget()->currentKey() : std::string();
}

std::string PKMenubarWidget::keyAt(int index) const
{
    return nativeWidget() ? nativeWidget()->keyAt(index) : std::string();
}

std::string PKMenubarWidget::titleForKey(std::string_view key) const
{
    return nativeWidget() ? nativeWidget()->textForKey(key) : std::string();
}

int PKMenubarWidget::indexOfKey(std::string_view key) const
{
    return nativeWidget() ? nativeWidget()->indexOfKey(key) : -1;
}

void PKMenubarWidget::refresh()
{
    auto* peer = nativeWidget();
    if (!peer)
        return;
    const PKApp& app = *PKApp::current();
    peer->setSeparatorColor(app.paletteColor(InterfaceColor::tabLine));
    peer->setSelectedTextColor(app.paletteColor(InterfaceColor::selectedText));
    peer->setSelectedBackgroundColor(app.paletteColor(InterfaceColor::view));
    peer->setTextColor(app.paletteColor(InterfaceColor::text));
    peer->setBackgroundColor(app.paletteColor(InterfaceColor::bar));
}

PKPopupMenu* PKMenubarWidget::tabMenu(std::string_view key)
{
    return requestMenu("tabmenu", key);
}

PKPopupMenu* PKMenubarWidget::buttonMenu()
{
    return requestMenu("buttonmenu", {});
}

PKPopupMenu* PKMenubarWidget::requestMenu(std::string_view action, std::string_view argument)
{
    // Clears what was set outside a request, so that an unanswered action gives null.
    _pendingMenu = nullptr;
    // The handler may delete this bar, so _pendingMenu is read only if the watch still holds.
    // Reading also empties it, as the menu belongs to someone else.
    const auto alive = life().watch();
    raise(action, argument);
    return alive ? std::exchange(_pendingMenu, nullptr) : nullptr;
}
