/*
 * Builds a QMenu from a list of items, opens it and waits for the choice. The result is the key of
 * the chosen item, or nothing if the menu was dismissed.
 */
#include "platform/controls/menus/PANativePopupMenu.h"

#include "platform/controls/PANativePeer.h"
#include "platform/qtTexts.h"

#include <QMenu>
#include <QPointer>

#include <cmath>

namespace {
void addItems(QMenu& menu, const std::vector<PKMenuItem>& items)
{
    for (const PKMenuItem& item : items) {
        if (item.title.empty()) {
            menu.addSeparator();
            continue;
        }
        // Qt reads a single ampersand as the mark of a shortcut key, so "Run & Bike" must be
        // passed as "Run && Bike" to show as written.
        const QString title = toQString(item.title).replace('&', "&&"); // names of workouts and charts
        QAction* action = nullptr;
        if (item.subItems.empty()) {
            action = menu.addAction(title);
            action->setData(QByteArray::fromStdString(item.key));
            action->setCheckable(item.flags & PKMenuItem::checked);
            action->setChecked(item.flags & PKMenuItem::checked);
        } else {
            QMenu* const subMenu = menu.addMenu(title);
            addItems(*subMenu, item.subItems);
            // An item with a submenu only opens it, so its key and its checked flag are not used.
            action = subMenu->menuAction();
        }
        action->setEnabled(!(item.flags & PKMenuItem::disabled));
    }
}
} // namespace

std::optional<std::string> PANativePopupMenu::popup(
    PKWidgetBase& widget, PKPoint position, bool rightAligned, const std::vector<PKMenuItem>& items)
{
    if (items.empty())
        return std::nullopt;
    QWidget* const window = windowOf(widget);
    const QPointer<QMenu> menu = new QMenu(window); // goes with the window, even while it is open
    addItems(*menu, items);
    QPoint place(int(std::lround(position.x)), int(std::lround(position.y)));
    if (rightAligned)
        place.rx() -= menu->sizeHint().width();
    // Runs an event loop until the menu closes, during which the window can be deleted. Without a
    // window the position is taken as one on the screen.
    const QAction* const chosen = menu->exec(window ? window->mapToGlobal(place) : place);
    std::optional<std::string> key;
    // Copied before the menu is deleted, because the action belongs to it.
    if (chosen)
        key = chosen->data().toByteArray().toStdString();
    delete menu;
    return key;
}
