/*
 * Works the combo box, the pull-down list and the popup menu through key and mouse events and
 * compares the actions that the window has recorded, in their order. Most tests run a table of
 * steps in which a step starts from the state the previous one left, so rows can't be moved or
 * removed on their own. Open lists and menus are windows of their own, which is why the helpers
 * look up the popup instead of sending keys to the widget. Two gallery pictures show an open menu
 * and an open list.
 */
#include "platform/controls/PANativePeer.h"
#include "support/TestWindowApp.h"
#include "widgets/entries/PKComboWidget.h"
#include "widgets/entries/PKPullDownWidget.h"
#include "widgets/menus/PKPopupMenu.h"

#include <gtest/gtest.h>
#include <QAbstractItemView>
#include <QComboBox>
#include <QLineEdit>
#include <QMenu>
#include <QTest>
#include <QTimer>

using Actions = std::vector<std::string>;

namespace {
// Opens the list and takes an item, as a user does.
void pick(const PKWidgetBase& widget, int item)
{
    auto* const list = static_cast<QComboBox*>(windowOf(widget));
    list->showPopup();
    QAbstractItemView& view = *list->view();
    ASSERT_TRUE(QTest::qWaitForWindowExposed(view.window()));
    // Only moves the highlight; it is the Return key that takes the item and closes the list.
    view.setCurrentIndex(view.model()->index(item, 0));
    QTest::keyClick(&view, Qt::Key_Return);
}

} // namespace

TEST(Combo, ReportsWhatIsTypedAndPicked)
{
    ShownWindow window;
    // Keyboard focus, and with it the completion on leaving the field, works only in an active
    // window.
    ASSERT_TRUE(QTest::qWaitForWindowActive(windowOf(window)));
    auto& combo = window.make<PKComboWidget>("combo");
    combo.setFrame({ 10, 10, 100, 200 });
    // The height asked for is 200, but the combo box keeps its own.
    EXPECT_EQ(combo.frame(), PKRect(10, 10, 100, 23));
    auto& next = window.make<PKComboWidget>("next");
    combo.nativeWidget()->addItem("Power");
    combo.nativeWidget()->addItem("Pace");
    EXPECT_EQ(combo.text(), "");
    EXPECT_TRUE(window.actions.empty());

    // A text set by code reports the change and its completion at once, unlike typing, which
    // leaves the completion open.
    combo.setText("pow");
    EXPECT_EQ(window.actions, (Actions { "combo changed pow", "combo completed pow" }));

    // Typing reports one change per letter. Completion comes with Return, with the loss of focus,
    // with a pick from the list or with commitPending, and only if the text has changed since the
    // last one: the second Return in a row reports nothing.
    const struct {
        std::function<void()> act;
        Actions actions;
    } steps[] = {
        { [&] { windowOf(combo)->setFocus(); }, {} },
        { [&] { QTest::keyClicks(windowOf(combo), "er"); }, { "combo changed powe", "combo changed power" } },
        { [&] { QTest::keyClick(windowOf(combo), Qt::Key_Return); }, { "combo completed power" } },
        { [&] { QTest::keyClick(windowOf(combo), Qt::Key_Return); }, {} },
        { [&] { QTest::keyClicks(windowOf(combo), "s"); }, { "combo changed powers" } },
        { [&] { windowOf(next)->setFocus(); }, { "combo completed powers" } },
        { [&] { pick(combo, 1); }, { "combo changed Pace", "combo completed Pace" } },
        { [&] {
             windowOf(combo)->setFocus();
             QTest::keyClicks(windowOf(combo), "!");
         },
            { "combo changed Pace!" } },
        { [&] { window.commitPending(); }, { "combo completed Pace!" } },
    };
    for (size_t i = 0; i < std::size(steps); ++i) {
        window.actions.clear();
        steps[i].act();
        EXPECT_EQ(window.actions, steps[i].actions) << i;
    }
    // The list and the text are separate, so emptying the list leaves what was typed.
    combo.nativeWidget()->removeAllItems();
    EXPECT_EQ(combo.text(), "Pace!");
}

TEST(Combo, IsTypedOverAfterTheClickThatGivesItTheKeyboard)
{
    ShownWindow window;
    ASSERT_TRUE(QTest::qWaitForWindowActive(windowOf(window)));
    auto& combo = window.make<PKComboWidget>("combo");
    auto& next = window.make<PKComboWidget>("next");
    combo.setFrame({ 10, 10, 200, 0 });
    combo.nativeWidget()->addItem("All Ranges");
    QWidget* const field = windowOf(combo)->findChild<QLineEdit*>();
    // So far left that the cursor lands before the first letter; text typed after a click that
    // selects nothing therefore goes to the front.
    const auto click = [&] { QTest::mouseClick(field, Qt::LeftButton, {}, { 3, 10 }); };
    const auto pressReturn = [&] { QTest::keyClick(windowOf(combo), Qt::Key_Return); };
    const auto drag = [&] {
        QTest::mousePress(field, Qt::LeftButton, {}, { 3, 10 });
        QTest::mouseMove(field, { 190, 10 });
        QTest::mouseRelease(field, Qt::LeftButton, {}, { 190, 10 });
        // Drops the selection made by dragging and puts the cursor at the start.
        QTest::keyClick(windowOf(combo), Qt::Key_Home);
    };
    // The click that brings the keyboard selects the whole text, so "race" replaces it; a second
    // click just sets the cursor and gives "raceLast 30 Days". Return, an opened and closed list,
    // or a picked item makes the next click select everything again. Return by itself selects
    // nothing, as the row with the End key shows: there "race" is appended.
    const std::pair<std::function<void()>, const char*> cases[] = {
        { click, "race" },
        { [&] { click(), click(); }, "raceLast 30 Days" },
        { drag, "raceLast 30 Days" },
        { [&] { click(), pressReturn(), click(); }, "race" },
        { [&] { click(), pressReturn(), click(), click(); }, "raceLast 30 Days" },
        { [&] { QTest::keyClick(windowOf(combo), Qt::Key_End), pressReturn(); }, "Last 30 Daysrace" },
        { [&] {
             click(), click();
             QTest::keyClicks(windowOf(combo), "!");
             static_cast<QComboBox*>(windowOf(combo))->showPopup();
             static_cast<QComboBox*>(windowOf(combo))->hidePopup();
             click();
         },
            "race" },
        { [&] {
             // Gives the field the keyboard for the reason a click would, but without a click in
             // the text.
             windowOf(combo)->setFocus(Qt::MouseFocusReason);
             pick(combo, 0);
             click();
         },
            "race" },
    };
    for (const auto& [enter, text] : cases) {
        // Takes the keyboard away, so that the next case starts with a combo box that has yet to
        // receive it.
        windowOf(next)->setFocus();
        combo.setText("Last 30 Days");
        enter();
        QTest::keyClicks(windowOf(combo), "race");
        EXPECT_EQ(combo.text(), text);
    }
}

TEST(Combo, ArrowKeysGoOnFromTheTextThatIsShown)
{
    ShownWindow window;
    auto& combo = window.make<PKComboWidget>("combo");
    PKNativeComboWidget& box = *combo.nativeWidget();
    const auto fill = [&] {
        box.removeAllItems();
        for (const char* item : { "All Workouts", "Last 30 Days", "Race", "Race", "Season" })
            box.addItem(item);
    };
    // The key is captured by value because the returned function outlives this call's parameter.
    const auto press = [&](Qt::Key key) { return [&, key] { QTest::keyClick(windowOf(combo), key); }; };
    // Arrows start from the item whose text is shown, found without regard to case: from "last 30
    // days" Up leads to "All Workouts". Equal items still count as two, so the second Down stays
    // on "Race" and the third reaches "Season". A refilled list keeps its place through the text.
    // With a text that isn't in the list, Up does nothing and Down takes the first item.
    const std::pair<std::function<void()>, const char*> steps[] = {
        { [&] { fill(), combo.setText("Last 30 Days"); }, "Last 30 Days" },
        { press(Qt::Key_Down), "Race" },
        { press(Qt::Key_Down), "Race" }, // the other one
        { press(Qt::Key_Down), "Season" },
        { press(Qt::Key_Down), "Season" },
        { fill, "Season" },
        { press(Qt::Key_Up), "Race" },
        { [&] { combo.setText("last 30 days"); }, "last 30 days" },
        { press(Qt::Key_Up), "All Workouts" },
        { [&] { combo.setText("power > 200"); }, "power > 200" },
        { press(Qt::Key_Up), "power > 200" },
        { press(Qt::Key_Down), "All Workouts" },
    };
    for (size_t i = 0; i < std::size(steps); ++i) {
        steps[i].first();
        EXPECT_EQ(combo.text(), steps[i].second) << i;
    }
}

TEST(Combo, ShowsTheWholeTextsOfItsList)
{
    ShownWindow window;
    auto& combo = window.make<PKComboWidget>("combo");
    combo.setFrame({ 10, 10, 80, 0 });
    combo.nativeWidget()->addItem("Durchschnittliche Herzfrequenz");
    auto* const box = static_cast<QComboBox*>(windowOf(combo));
    box->showPopup();
    // The box is 80 wide and the item needs more, so the list has to be wider than its box.
    EXPECT_GE(box->view()->viewport()->width(), box->view()->sizeHintForColumn(0));
    box->hidePopup();
}

TEST(Combo, AnOpenListGrowsWithItsItems)
{
    ShownWindow window;
    auto& combo = window.make<PKComboWidget>("combo");
    combo.setText("All Athletes");
    auto* const box = static_cast<QComboBox*>(windowOf(combo));
    const QAbstractItemView& list = *box->view();
    const auto fill = [&](const std::vector<const char*>& items) {
        combo.nativeWidget()->removeAllItems();
        for (const char* item : items)
            combo.nativeWidget()->addItem(item);
    };
    fill({ "All Athletes" });
    box->showPopup();
    // Replaces the items while the list is open, as a refresh would; the text must survive the
    // moment without items.
    fill({ "All Athletes", "Juniors", "Team" });
    // The new height may come only after further events, hence the wait instead of a direct check.
    EXPECT_TRUE(QTest::qWaitFor([&] { return list.viewport()->height() >= 3 * list.sizeHintForRow(0); }));
    EXPECT_EQ(combo.text(), "All Athletes");
    box->hidePopup();
}

TEST(PullDown, ReportsOnlyOtherChoices)
{
    ShownWindow window;
    auto& list = window.make<PKPullDownWidget>("list");
    EXPECT_EQ(list.text(), "");
    for (const char* value : { "w", "hr", "W", "hr" })
        list.addItem(value, std::string("label ") + value);
    EXPECT_EQ(list.text(), "w");
    EXPECT_TRUE(window.actions.empty());

    // The first item is chosen silently when it is added. Values differ by case, so "W" is index 2
    // and not 0, and "hr", added twice, gives index 1, the first. An unknown value or an index
    // past the end returns false and keeps the choice, and picking the current item again reports
    // nothing.
    const struct {
        std::function<void()> act;
        Actions actions;
        int index;
    } steps[] = {
        { [&] { EXPECT_TRUE(list.selectValue("W")); }, { "list changed W" }, 2 },
        { [&] { EXPECT_TRUE(list.selectValue("hr")); }, { "list changed hr" }, 1 },
        { [&] { EXPECT_FALSE(list.selectValue("h")); }, {}, 1 },
        { [&] { EXPECT_FALSE(list.nativeWidget()->selectIndex(4)); }, {}, 1 },
        { [&] { pick(list, 1); }, {}, 1 },
        { [&] { pick(list, 0); }, { "list changed w" }, 0 },
    };
    for (size_t i = 0; i < std::size(steps); ++i) {
        window.actions.clear();
        steps[i].act();
        EXPECT_EQ(window.actions, steps[i].actions) << i;
        EXPECT_EQ(static_cast<QComboBox*>(windowOf(list))->currentIndex(), steps[i].index) << i;
    }
}

TEST(PopupMenu, GivesTheKeyThatWasChosenThreeLevelsDown)
{
    PKMenuItem charts { "", "Charts", 0, {} };
    PKMenuItem mine { "", "Mine & yours", 0, {} };
    mine.addSubItem("power", "Power", PKMenuItem::checked);
    mine.addSubItem("pace", "Pace & grade");
    // Stores a copy, so the subitems of mine have to be added before this.
    charts.subItems.push_back(mine);
    PKPopupMenu menu("menu");
    menu.addItem("off", "Off", PKMenuItem::disabled);
    menu.addSeparator();
    menu.addItem(charts);

    // Down has to get past the disabled item and the separator to Charts. The first Right opens it
    // on "Mine & yours", the second opens that on Power, and Down and Return then take pace. The
    // action names just the key of the last item, and Escape reports nothing.
    const struct {
        std::vector<Qt::Key> keys;
        MenuAlignment alignment;
        Actions actions;
    } cases[] = {
        { { Qt::Key_Down, Qt::Key_Right, Qt::Key_Right, Qt::Key_Down, Qt::Key_Return }, MenuAlignment::Left,
            { "menu clicked pace" } },
        { { Qt::Key_Escape }, MenuAlignment::Right, {} },
    };
    for (const auto& test : cases) {
        ShownWindow window;
        // Leaves room on the left, since a right-aligned menu extends to that side of its point.
        windowOf(window)->move(300, 100);
        // The popup call below returns only when the menu has closed, so the keys must be queued
        // beforehand and are sent from within the menu's own event loop.
        QTimer::singleShot(0, qApp, [&] {
            const QRect place = QApplication::activePopupWidget()->geometry();
            const QPoint point = windowOf(window)->mapToGlobal(QPoint(20, 30));
            EXPECT_EQ(place.top(), point.y());
            // QRect::right() is the last pixel inside, one less than the edge: with left 300 and
            // width 100 it is 399.
            EXPECT_EQ(test.alignment == MenuAlignment::Left ? place.left() : place.right() + 1, point.x());
            // The active popup is looked up again for each key, because a submenu that opens
            // becomes the active one.
            for (const Qt::Key key : test.keys)
                QTest::keyClick(QApplication::activePopupWidget(), key);
        });
        menu.popup(window, { 20, 30 }, test.alignment);
        EXPECT_EQ(window.actions, test.actions);
    }

    ShownWindow window;
    writeGalleryPicture("menu", [&] {
        QPixmap picture;
        QTimer::singleShot(0, qApp, [&] {
            QWidget* const top = QApplication::activePopupWidget();
            QTest::keyClick(top, Qt::Key_Down);
            QTest::keyClick(top, Qt::Key_Right);
            QTest::keyClick(QApplication::activePopupWidget(), Qt::Key_Right);
            picture = QApplication::activePopupWidget()->grab();
            // Closes the menus from the innermost outwards; without this the popup call below
            // would never return. The picture has to be taken first.
            while (QWidget* const popup = QApplication::activePopupWidget())
                popup->close();
        });
        menu.popup(window, {});
        return picture;
    });
}

TEST(Gallery, OpenList)
{
    writeGalleryPicture("list", [] {
        ShownWindow window;
        auto& list = window.make<PKPullDownWidget>("list");
        for (const char* label : { "Geschwindigkeit", "Leistung", "Herzfrequenz" })
            list.addItem(label, label);
        list.setFrame({ 10, 10, 130, 0 });
        auto& box = *static_cast<QComboBox*>(windowOf(list));
        box.showPopup();
        QCoreApplication::processEvents();
        // The list lives in a window of its own, so grabbing the test window would miss it.
        return box.view()->window()->grab();
    });
}
