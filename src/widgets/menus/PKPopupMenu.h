#pragma once

#include "core/objects/PKActionTarget.h"
#include "widgets/menus/PKMenuItem.h"
#include "widgets/PKWidgetBase.h"

enum class MenuAlignment { Left = 0, Right = 1 }; // which edge lies at the point

// A context menu. What the user chooses arrives at the widget that opened it, as the menu's "clicked" with
// the item's key.
class PKPopupMenu : public PKObject {
public:
    using PKObject::PKObject;

    void addItem(std::string_view key, std::string_view title, int flags = 0);
    void addItem(PKMenuItem item) { _items.push_back(std::move(item)); }
    void addSeparator() { _items.emplace_back(); }
    void removeAllItems() { _items.clear(); }
    const std::vector<PKMenuItem>& items() const { return _items; }

    // Returns when the menu has closed and the choice was handled. The widget, and this menu, may be gone
    // then.
    void popup(PKWidgetBase&, PKPoint, MenuAlignment = MenuAlignment::Left);

private:
    std::vector<PKMenuItem> _items;
};
