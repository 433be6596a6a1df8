/*
 * Puts a strip of tabs through label breaking, selecting, dragging, scrolling, menus and the chart
 * picker beside it. Most tests go through a window that hands over a menu when one is requested
 * and collects the reported actions, which are then compared with the order and the selection of
 * the tabs. Positions for the mouse are partly measured from the strip's own picture, by the color
 * of the line between tabs. As an open menu holds up the click that opened it, the keys that
 * choose from it have to be scheduled before that click.
 */
#include "platform/controls/menus/PATabLabel.h"
#include "platform/controls/menus/PATabStrip.h"
#include "platform/controls/PANativePeer.h"
#include "platform/qtTexts.h"
#include "support/TestWindowApp.h"
#include "widgets/menus/PKMenubarWidget.h"
#include "widgets/menus/PKPopupMenu.h"
#include "widgets/PKSplitButtonWidget.h"

#include <gtest/gtest.h>
#include <QTest>
#include <QTimer>

using Actions = std::vector<std::string>;

namespace {
// The search for a tab's edge compares pixels with exactly this color, so it has to be the one the
// strip draws.
constexpr std::string_view separator = "#6d6e70";

// A view with tabs, that answers requests for menus.
class View : public ShownWindow {
public:
    View()
        : ShownWindow({ 500, 120 })
    {
        menu.addItem("close", "Close");
        tabs.setFrame({ 0, 0, 480, 40 });
    }
    void add(std::initializer_list<const char*> labels)
    {
        // Key and label differ by the leading "k", so a test can tell which of the two was
        // reported.
        for (const char* label : labels)
            peer.addItem(std::string("k") + label, label);
    }
    bool sendAction(std::string_view sender, std::string_view action, std::string_view argument) override
    {
        // The menu has to be handed over during this call, while the sender is waiting for it.
        // Both "tabmenu" and "buttonmenu" end this way; "changed", "order" and "clicked" do not.
        if (action.ends_with("menu"))
            tabs.setPendingMenu(&menu);
        return ShownWindow::sendAction(sender, action, argument);
    }
    std::string order() const
    {
        std::string keys;
        for (int tab = 0; tab < tabs.tabCount(); ++tab)
            keys += tabs.keyAt(tab).substr(1);
        return keys;
    }
    QWidget& strip() { return *windowOf(tabs); }
    // Walks along the top row of the drawn strip to the first separator and counts that pixel as
    // part of the tab. There must be a tab, as nothing but a separator ends the walk.
    int firstTabWidth()
    {
        const QImage row = strip().grab({ 0, 0, strip().width(), 1 }).toImage();
        int x = 0;
        while (row.pixelColor(x, 0).name().toStdString() != separator)
            ++x;
        return x + 1;
    }

    // The order of declaration counts: peer is taken from tabs, so tabs must be made first.
    PKPopupMenu menu { "tabpopup" };
    PKMenubarWidget& tabs = make<PKMenubarWidget>("menubar");
    PKNativeMenubarWidget& peer = *tabs.nativeWidget();
};

// Takes the first item of the menu that opens.
void chooseSoon()
{
    // To be called before the click that opens the menu. The click does not return until the menu
    // is closed, and the timer fires in the event loop that runs in the meantime.
    QTimer::singleShot(0, qApp, [] {
        ASSERT_TRUE(QApplication::activePopupWidget());
        QTest::keyClick(QApplication::activePopupWidget(), Qt::Key_Down);
        QTest::keyClick(QApplication::activePopupWidget(), Qt::Key_Return);
    });
}
} // namespace

TEST(Tabs, BreakTheirLabelsWhereTheWiderLineIsShortest)
{
    const QFontMetrics metrics(QApplication::font());
    // The bar marks the break. "one two six|four five" has lines of 11 and 9 characters; breaking
    // one word earlier would give 7 and 13, whose wider line is longer. A bullet is not parted
    // from its word, a single long word is split inside, and what exceeds two lines ends in an
    // ellipsis.
    const std::pair<const char*, const char*> labels[] = {
        { "", "" },
        { " \t ", "" },
        { "Power", "Power" },
        { "• Dashboard", "• Dashboard" },
        { "Power and heart", "Power|and heart" },
        { "one two six four five", "one two six|four five" },
        { "Geschwindigkeitsentwicklung", "Geschwindigkeitsentwic|klung" },
        { "Mean maximal power of all rides in this year and the years before it",
            "Mean maximal power of all rides|in this year and the y…" },
    };
    for (const auto& [label, lines] : labels)
        EXPECT_EQ(breakTabLabel(label, metrics).join('|').toStdString(), lines) << label;
}

TEST(Tabs, TellWhichOneIsSelected)
{
    View view;
    view.add({ "a", "b", "c" });
    EXPECT_EQ(view.peer.currentIndex(), -1);
    // The steps build on each other. Selecting the same tab again reports nothing, and an unknown
    // key or an index past the end returns false and keeps the selection. While suppressed, the
    // selection moves silently. Removing all tabs forgets it, so "kb" is reported again although
    // it was selected before.
    const struct {
        std::function<void()> act;
        Actions actions;
        const char* current;
    } steps[] = {
        { [&] { view.peer.selectIndex(2); }, { "menubar changed kc" }, "kc" },
        { [&] { view.peer.selectIndex(2); }, {}, "kc" },
        { [&] { EXPECT_FALSE(view.peer.selectKey("")); }, {}, "kc" },
        { [&] { EXPECT_FALSE(view.peer.selectIndex(3)); }, {}, "kc" },
        { [&] {
             QTest::mouseClick(&view.strip(), Qt::LeftButton, {}, { 15, 20 });
         },
            { "menubar changed ka" }, "ka" },
        { [&] {
             view.peer.setChangedSuppressed(true);
             view.peer.selectKey("kb");
             view.peer.setChangedSuppressed(false);
         },
            {}, "kb" },
        { [&] {
             view.peer.removeAllItems();
             view.add({ "a", "b" });
             view.peer.selectKey("kb");
         },
            { "menubar changed kb" }, "kb" },
    };
    for (size_t i = 0; i < std::size(steps); ++i) {
        view.actions.clear();
        steps[i].act();
        EXPECT_EQ(view.actions, steps[i].actions) << i;
        EXPECT_EQ(view.tabs.currentKey(), steps[i].current) << i;
    }
}

TEST(Tabs, AreDraggedToAnotherPlace)
{
    View view;
    view.add({ "a", "b", "c" });
    QWidget& strip = view.strip();
    const int width = view.firstTabWidth(); // one letter more or less is a pixel
    const auto middle = [&](int tab) { return QPoint(width * tab + width / 2, 20); };
    // Each drag starts from the order the previous one left. In the first, "a" is let go 8 pixels
    // right of the third tab's middle and lands behind it: "bca". In the fourth, "b" is let go
    // right of the middle of "a", which is where it already stands, so nothing moves.
    const struct {
        int from;
        int to;
        int side; // of the middle of the tab under the mouse
        const char* order;
    } drags[] = { { 0, 2, 8, "bca" }, { 2, 0, -8, "abc" }, { 1, 1, 8, "abc" }, { 1, 0, 8, "abc" },
        { 0, 1, 8, "bac" } };
    for (const auto& drag : drags) {
        const std::string before = view.order();
        view.actions.clear();
        QTest::mousePress(&strip, Qt::LeftButton, {}, middle(drag.from));
        // Pressing the button may already select the tab and report that; only what the drag
        // itself reports is wanted.
        view.actions.clear();
        // The event is built by hand so that it says the left button is held during the move.
        QMouseEvent move(QEvent::MouseMove, middle(drag.to) + QPoint(drag.side, 0),
            strip.mapToGlobal(middle(drag.to)), Qt::NoButton, Qt::LeftButton, {});
        QApplication::sendEvent(&strip, &move);
        QTest::mouseRelease(&strip, Qt::LeftButton, {}, middle(drag.to) + QPoint(drag.side, 0));
        EXPECT_EQ(view.order(), drag.order);
        // With parentheses this is a count and a value: one "menubar order" if the order changed,
        // and an empty list if not.
        EXPECT_EQ(view.actions, Actions(before != drag.order, "menubar order"));
        EXPECT_EQ(view.tabs.currentKey()[1], before[drag.from]);
    }
}

TEST(Tabs, StayWhereTheyAreWhenADragWasInterrupted)
{
    View view;
    view.add({ "a", "b", "c" });
    QWidget& strip = view.strip();
    const auto moveTo = [&](QPoint point, Qt::MouseButtons buttons) {
        QMouseEvent move(
            QEvent::MouseMove, point, strip.mapToGlobal(point), Qt::NoButton, buttons, Qt::NoModifier);
        QApplication::sendEvent(&strip, &move);
    };
    // Five pixels inside the right edge of the third tab, so a drag still in progress would put
    // "a" last.
    const QPoint end(view.firstTabWidth() * 3 - 5, 20);
    QTest::mousePress(&strip, Qt::LeftButton, {}, { 15, 20 });
    moveTo(end, Qt::LeftButton);
    moveTo(end, Qt::NoButton); // a message had come up, and took the release
    QTest::mouseClick(&strip, Qt::LeftButton, {}, { 15, 20 });
    EXPECT_EQ(view.order(), "abc");
}

TEST(Tabs, KeepTheSelectedOneInSightWhenAWidthChanges)
{
    const std::function<void(PATabStrip&)> changes[] = {
        [](PATabStrip& strip) { strip.setLabel(2, "Pace of all runs"); },
        [](PATabStrip& strip) { strip.setFont(QFont(strip.font().family(), 13)); },
        [](PATabStrip& strip) { strip.resize(strip.width() - 20, 40); },
    };
    for (size_t i = 0; i < std::size(changes); ++i) {
        PATabStrip strip(nullptr);
        int width = 0;
        for (const char* label : { "Power", "Cadence", "Pace" }) {
            strip.addTab(label, label);
            width += strip.tabs().back().width;
        }
        // The strip is exactly as wide as its tabs together. Any of the changes then makes the
        // last tab, which is selected, stick out unless the strip scrolls.
        strip.resize(width, 40);
        strip.select(2);
        changes[i](strip);
        const QImage row = strip.grab({ 0, 0, strip.width(), 1 }).toImage();
        int inSight = 1; // its separator
        for (int x = 0; x < row.width(); ++x)
            inSight += row.pixelColor(x, 0) == strip.colors().selectedBackground;
        EXPECT_EQ(inSight, strip.tabs()[2].width) << i;
    }
}

TEST(Tabs, OpenNoMenuWhenSelectingMovesTheirArrowUnderTheMouse)
{
    ShownWindow window;
    auto& tabs = window.make<PKMenubarWidget>("menubar");
    tabs.setFrame({ 0, 0, 200, 40 });
    for (const char* label : { "a", "Geschwindigkeit" })
        tabs.nativeWidget()->addItem(label, label);
    for (int x = 80; x < 160; x += 10) {
        // Selecting the first tab again makes the next click a change of tabs. The click positions
        // run along the second one, so some may meet the arrow it shows once selected; a menu
        // would appear as an additional action.
        tabs.nativeWidget()->selectIndex(0);
        window.actions.clear();
        QTest::mouseClick(windowOf(tabs), Qt::LeftButton, {}, { x, 20 });
        EXPECT_EQ(window.actions, Actions { "menubar changed Geschwindigkeit" }) << x;
    }
}

TEST(Tabs, OpenTheMenuOfTheirArrow)
{
    View view;
    view.add({ "a", "b" });
    // The tab is selected beforehand, so the click on its arrow opens the menu and reports no
    // change.
    view.peer.selectIndex(0);
    view.actions.clear();
    chooseSoon();
    QTest::mouseClick(&view.strip(), Qt::LeftButton, {}, { view.firstTabWidth() - 10, 20 });
    EXPECT_EQ(view.actions, (Actions { "menubar tabmenu ka", "tabpopup clicked close" }));
}

TEST(Tabs, MakeRoomForTheChartPicker)
{
    View view;
    view.add({ "a" });
    view.peer.setPickerVisible(true);
    // Asking twice must not make a second picker: the window has just the tabs and one picker
    // below. The frame of the tabs keeps its 480, and the strip within gives up the picker's
    // share.
    view.peer.setPickerVisible(true);
    view.peer.setPickerSelection("3");
    auto* const picker = dynamic_cast<PKSplitButtonWidget*>(view.childNamed("chartpicker"));
    ASSERT_TRUE(picker);
    EXPECT_EQ(view.children().size(), 2);
    EXPECT_EQ(picker->primary().nativeWidget()->badge(), "3");
    EXPECT_EQ(view.tabs.frame(), PKRect(0, 0, 480, 40));
    EXPECT_EQ(float(view.strip().width()), picker->frame().x);
    EXPECT_EQ(picker->frame().right(), 480);

    picker->mouseEnter({});
    chooseSoon();
    QTest::mouseClick(windowOf(picker->secondary()), Qt::LeftButton);
    QTest::mouseClick(windowOf(picker->primary()), Qt::LeftButton);
    EXPECT_EQ(view.actions, (Actions { "menubar buttonmenu", "tabpopup clicked close", "menubar clicked" }));
    view.peer.setPickerVisible(false);
    EXPECT_EQ(view.strip().width(), 480);
    // The picker is a child of the window and not of the tabs, and still has to go when they are
    // deleted. The references tabs and peer are dead after that.
    view.peer.setPickerVisible(true);
    view.deleteChild(view.tabs);
    EXPECT_TRUE(view.children().empty());
}

TEST(Gallery, Tabs)
{
    writeGalleryPicture("tabs", { 620, 100 }, [](ShownWindow& window) {
        for (const float y : { 5.f, 55.f }) {
            auto& tabs = window.make<PKMenubarWidget>("menubar");
            for (const char* label : { "Leistung", "Herzfrequenz und Leistung", "Geschwindigkeit über Grund",
                     "Mean maximal power of all rides in this year", "Karte" })
                tabs.nativeWidget()->addItem(label, label);
            // The lower row gets a sixth tab and no picker. It must be added before index 5 is
            // selected, which puts the selection at the far end of a crowded strip.
            if (y > 10)
                tabs.nativeWidget()->addItem("more", "Trainingsbelastung der Saison");
            tabs.nativeWidget()->setPickerVisible(y < 10);
            tabs.nativeWidget()->setPickerSelection("3");
            tabs.setFrame({ 5, y, 610, 38 });
            tabs.nativeWidget()->selectIndex(y < 10 ? 1 : 5);
            QTest::mouseMove(windowOf(tabs), { 100, 10 });
        }
    });
}
