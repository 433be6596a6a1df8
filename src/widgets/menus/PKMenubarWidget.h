#pragma once

#include "widgets/PKNativeWidgets.h"
#include "widgets/PKWidgetBase.h"

class PKPopupMenu;

// The tabs above a chart view. The peer keeps them; the view that owns the bar supplies the menus.
class PKMenubarWidget : public PKWidgetBase {
public:
    explicit PKMenubarWidget(PKCustomWidget* parent);

    PKNativeMenubarWidget* nativeWidget() const { return peerAs<PKNativeMenubarWidget>(); }
    int tabCount() const;
    std::string currentKey() const;
    std::string keyAt(int index) const;
    std::string titleForKey(std::string_view key) const;
    int indexOfKey(std::string_view key) const; // -1 when no tab has it
    void refresh() override;

    // The menu of a tab or of the menu button, when the peer asks for it. Whoever handles "tabmenu" or
    // "buttonmenu" sets it and keeps owning it. Null when nobody sets one.
    PKPopupMenu* tabMenu(std::string_view key);
    PKPopupMenu* buttonMenu();
    void setPendingMenu(PKPopupMenu* menu) { _pendingMenu = menu; }

private:
    PKPopupMenu* requestMenu(std::string_view action, std::string_view argument);

    PKPopupMenu* _pendingMenu = nullptr;
};
