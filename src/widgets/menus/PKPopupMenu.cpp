/*
 * Shows the items in a native menu and sends the chosen key to the widget that opened it. Without
 * a native peer nothing happens.
 */
#include "widgets/menus/PKPopupMenu.h"

#include "core/objects/PKClassRegistry.h"
#include "widgets/PKButtonWidget.h"
#include "widgets/untakenClicks.h"

void PKPopupMenu::addItem(std::string_view key, std::string_view title, int flags)
{
    addItem(PKMenuItem { std::string(key), std::string(title), flags, {} });
}

void PKPopupMenu::popup(PKWidgetBase& widget, PKPoint point, MenuAlignment alignment)
{
    const auto peer = createByName<PKNativePopupMenu>("PANativePopupMenu");
    if (!peer)
        return;
    if (auto* button = dynamic_cast<PKButtonWidget*>(&widget); button && button->nativeWidget())
        button->nativeWidget()->setChecked(false);

    // Anything may happen while the menu is open.
    const PKWeakPointer<PKWidgetBase> target(&widget);
    // From here on only locals are used, since this menu may be deleted while it is open. If the
    // widget is gone, the choice is dropped without a report.
    const std::string sender = name();
    const std::vector<PKMenuItem> items = _items;
    const auto chosen = peer->popup(widget, point, alignment == MenuAlignment::Right, items);
    if (chosen && target && !target->sendAction(sender, "clicked", *chosen))
        reportUntakenClick(sender, *chosen);
}
