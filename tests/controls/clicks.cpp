/*
 * Plays mouse sequences through Qt's own event handling, at global positions, to test double
 * clicks, small movements during a click, and menus. The helpers press, release and click end in
 * sendMouse, which stamps events with the shared counter milliseconds instead of real time. Qt
 * judges double clicks by these stamps, so letTimePass has to run before a press that should count
 * as a first one; click does so itself. MouseWatcher turns what reaches a widget into action texts
 * that the tests compare.
 */
#include "platform/controls/PANativePeer.h"
#include "support/TestWindowApp.h"
#include "widgets/PKButtonWidget.h"

#include <gtest/gtest.h>
#include <QAbstractButton>
#include <QMenu>
#include <QTest>

namespace {
// The clock of the sent events. It only grows, across all tests here, so no event seems older than
// the one before it.
int milliseconds = 0;

// Tells the window that lies on top, as the desktop does.
void sendMouse(QPoint place, QEvent::Type type, Qt::MouseButtons pressed, Qt::MouseButton changed)
{
    // Looked up anew for each event, since the event before may have opened or closed a menu or
    // dialog at this place.
    QWindow* const window = QGuiApplication::topLevelAt(place);
    ASSERT_TRUE(window);
    qt_handleMouseEvent(
        window, window->mapFromGlobal(place), place, pressed, changed, type, {}, ++milliseconds);
    // Lets the handlers finish before the next event looks for its window.
    QCoreApplication::processEvents();
}

void press(QPoint place)
{
    sendMouse(place, QEvent::MouseButtonPress, Qt::LeftButton, Qt::LeftButton);
}

void release(QPoint place)
{
    sendMouse(place, QEvent::MouseButtonRelease, Qt::NoButton, Qt::LeftButton);
}

// Long enough for the next click to be a first one.
void letTimePass()
{
    milliseconds += 2 * QApplication::doubleClickInterval();
}

// Qt tells by itself which clicks are double.
void click(QPoint place, int times)
{
    // Called once, not per step: with times at 2, the second press is stamped 2 ms after the first
    // and so makes a double click.
    letTimePass();
    for (int step = 0; step < times; ++step) {
        press(place);
        release(place);
    }
}

struct MouseWatcher : PKCustomWidget {
    explicit MouseWatcher(PKCustomWidget* parent)
        : PKCustomWidget("PANativeCustomWidget", parent)
    {
    }
    bool mouseMove(PKPoint) override { return raise("moved"), true; }
    bool mouseDown(PKPoint place, unsigned) override { return tell("pressed", place); }
    bool mouseDrag(PKPoint place) override { return tell("dragged", place); }
    bool mouseUp(PKPoint place, unsigned) override { return tell("released", place); }
    bool tell(std::string_view action, PKPoint place)
    {
        raise(action, std::to_string(int(place.x)) + "," + std::to_string(int(place.y)));
        return true;
    }
};

// A button that lies behind what a first click takes away.
class DoubleClicks : public testing::Test {
protected:
    DoubleClicks()
    {
        behind.setFrame(area);
        menu.setAttribute(Qt::WA_NoMouseReplay); // as on X11, where the press beside a menu only closes it
        menu.addAction("Item");
    }
    PKButtonWidget& coverWithButton(PKCustomWidget& parent)
    {
        // The cover has the same frame as behind and must be raised, because new children lie
        // below their elders.
        auto& button = parent.make<PKButtonWidget>("cover");
        button.setFrame(area);
        button.nativeWidget()->bringToFront();
        return button;
    }
    void onClick(PKButtonWidget& button, std::function<void()> action)
    {
        // The button's Qt widget is also the context, so the connection ends with it when the
        // action deletes the button.
        QObject::connect(static_cast<QAbstractButton*>(windowOf(button)), &QAbstractButton::clicked,
            windowOf(button), std::move(action));
    }

    const PKRect area { 100, 100, 100, 100 };
    ShownWindow window;
    std::unique_ptr<ShownWindow> dialog;
    // Built from window, as place is, so both must be declared after it. The point 150,150 is the
    // middle of area.
    PKButtonWidget& behind = window.make<PKButtonWidget>("behind");
    const QPoint place = windowOf(window)->mapToGlobal(QPoint(150, 150));
    QMenu menu;
};
} // namespace

TEST_F(DoubleClicks, HitNothingThatTheirFirstClickHasLaidBare)
{
    // The number is how much of a double click reaches behind. With nothing in the way both clicks
    // do. A menu elsewhere opens at x 210, outside area, and uses up the first click to close,
    // which leaves 1. Where the first click removes the very thing it hit, the second must not
    // fall through, hence 0.
    const struct {
        const char* name;
        std::function<void()> prepare;
        int clicks; // that the button behind gets
    } cases[] = {
        { "nothing before it", [] {}, 2 },
        { "a button that goes",
            [&] {
                auto& cover = coverWithButton(window);
                onClick(cover, [&] { window.deleteChild(cover); });
            },
            0 },
        { "a button that hides",
            [&] {
                auto& cover = coverWithButton(window);
                onClick(cover, [&] { cover.setVisible(false); });
            },
            0 },
        { "a dialog that closes",
            [&] {
                dialog = std::make_unique<ShownWindow>();
                onClick(coverWithButton(*dialog), [&] { dialog.reset(); });
            },
            0 },
        { "the item of a menu", [&] { menu.popup(place - QPoint(10, 10)); }, 0 },
        { "a menu elsewhere", [&] { menu.popup(place + QPoint(60, 0)); }, 1 },
    };
    for (const auto& test : cases) {
        const auto clicksBehind = [&] { return std::ranges::count(window.actions, "behind clicked"); };
        test.prepare();
        // Lets the menu or dialog appear, so that sendMouse finds it on top.
        QCoreApplication::processEvents();
        window.actions.clear();
        click(place, 2);
        EXPECT_EQ(clicksBehind(), test.clicks) << test.name;
        // A later single click must arrive again, so only the rest of the double click is held
        // back: 0 becomes 1.
        click(place, 1);
        EXPECT_EQ(clicksBehind(), test.clicks + 1) << test.name << ", and another click";
    }
}

TEST_F(DoubleClicks, ChooseNothingInAMenuThatTheirFirstClickHasOpened)
{
    int chosen = 0;
    QObject::connect(&menu, &QMenu::triggered, [&] { ++chosen; });
    auto* const opener = static_cast<QAbstractButton*>(windowOf(behind));
    const std::pair<const char*, void (QAbstractButton::*)()> cases[] = {
        { "by its press", &QAbstractButton::pressed },
        { "by its release", &QAbstractButton::released },
    };
    for (const auto& [name, opens] : cases) {
        // The menu's corner lies 10 pixels up and left of the mouse, so the second click falls on
        // the open menu, where it must neither choose nor close.
        const auto opening = QObject::connect(opener, opens, [&] { menu.popup(place - QPoint(10, 10)); });
        chosen = 0;
        click(place, 2);
        EXPECT_EQ(chosen, 0) << name;
        EXPECT_TRUE(menu.isVisible()) << name;
        // Otherwise the opening of the first case would still act in the second.
        QObject::disconnect(opening);
        const QPoint aside(20, 0); // as newer menus take no click where the mouse was when they opened
        sendMouse(place + aside, QEvent::MouseMove, Qt::NoButton, Qt::NoButton);
        click(place + aside, 1);
        EXPECT_EQ(chosen, 1) << name;
    }
}

TEST_F(DoubleClicks, LeaveTheMouseFreeForOtherWidgets)
{
    window.make<MouseWatcher>("other").setFrame({ 250, 100, 100, 100 });
    auto& cover = coverWithButton(window);
    onClick(cover, [&] { cover.setVisible(false); });
    click(place, 2);
    window.actions.clear();
    // From 150,150 this goes to 300,150, inside the frame of other. The move must reach it
    // although cover vanished in the midst of a double click.
    sendMouse(place + QPoint(150, 0), QEvent::MouseMove, Qt::NoButton, Qt::NoButton);
    EXPECT_EQ(window.actions, std::vector<std::string>({ "other moved" }));
}

TEST(Clicks, MayMoveALittleWithTheButtonDown)
{
    // A drag begins 5 pixels away in x or y. The step to -3,4 stays below that, so the release is
    // told at 50,50 and not at 47,54. Once begun, the drag tells each move, even the one back to
    // 1,0.
    const struct {
        std::vector<QPoint> way;
        std::vector<std::string> told;
        float stepAside = 0; // of what is pressed
    } cases[] = {
        { { { 1, 0 }, { -3, 4 } }, { "it pressed 50,50", "it released 50,50" } },
        { { { 5, 0 }, { 1, 0 } },
            { "it pressed 50,50", "it dragged 55,50", "it dragged 51,50", "it released 51,50" } },
        { { { 2, 0 }, { 2, -5 } }, { "it pressed 50,50", "it dragged 52,45", "it released 52,45" } },
        { { { 2, 0 } }, { "it pressed 50,50", "it released 70,50" }, -20 },
    };
    for (const auto& [way, told, stepAside] : cases) {
        ShownWindow window;
        auto& watcher = window.make<MouseWatcher>("it");
        watcher.setFrame({ 100, 100, 100, 100 });
        const QPoint place = windowOf(watcher)->mapToGlobal(QPoint(50, 50));
        // Each round presses at the same place, so without the pause the press would count as the
        // second of a double click.
        letTimePass();
        sendMouse(place, QEvent::MouseMove, Qt::NoButton, Qt::NoButton);
        window.actions.clear();
        press(place);
        // With -20 the widget goes from x 100 to 80, and the mouse, 2 to the right of its press,
        // is at 72 inside it. The release is expected at 70: the widget's shift counts, the small
        // movement does not.
        watcher.setFrame({ 100 + stepAside, 100, 100, 100 });
        for (const QPoint step : way)
            sendMouse(place + step, QEvent::MouseMove, Qt::LeftButton, Qt::NoButton);
        release(place + way.back());
        EXPECT_EQ(window.actions, told);
    }
}

TEST(Clicks, OfAnotherButtonLeaveADragWhole)
{
    ShownWindow window;
    auto& watcher = window.make<MouseWatcher>("it");
    watcher.setFrame({ 100, 100, 100, 100 });
    const QPoint place = windowOf(watcher)->mapToGlobal(QPoint(50, 50));
    letTimePass();
    press(place);
    sendMouse(place + QPoint(20, 0), QEvent::MouseMove, Qt::LeftButton, Qt::NoButton);
    sendMouse(
        place + QPoint(20, 0), QEvent::MouseButtonPress, Qt::LeftButton | Qt::RightButton, Qt::RightButton);
    sendMouse(place + QPoint(20, 0), QEvent::MouseButtonRelease, Qt::LeftButton, Qt::RightButton);
    window.actions.clear();
    // Two pixels would be too few to begin a drag, so being told of this move shows that the first
    // drag is still going on.
    sendMouse(place + QPoint(22, 0), QEvent::MouseMove, Qt::LeftButton, Qt::NoButton);
    release(place + QPoint(22, 0));
    EXPECT_EQ(window.actions, std::vector<std::string>({ "it dragged 72,50", "it released 72,50" }));
}

TEST(Clicks, ChooseTheItemOfAMenuThatWasPressed)
{
    ShownWindow window;
    QMenu menu;
    std::string chosen;
    // Appends, so that choosing twice would show as well.
    QObject::connect(&menu, &QMenu::triggered, [&](QAction* item) { chosen += item->text().toStdString(); });
    QAction* const item = menu.addAction("First");
    menu.addAction("Second");
    // A menu that has opened under the mouse waits for a move.
    sendMouse(windowOf(window)->mapToGlobal(QPoint(300, 200)), QEvent::MouseMove, Qt::NoButton, Qt::NoButton);
    menu.popup({ 100, 100 });
    // The lowest pixel row of the first item; 3 pixels further down the mouse is over the second,
    // yet the pressed item counts.
    const QPoint place = menu.mapToGlobal(menu.actionGeometry(item).bottomLeft() + QPoint(10, 0));
    letTimePass();
    press(place);
    sendMouse(place + QPoint(0, 3), QEvent::MouseMove, Qt::LeftButton, Qt::NoButton);
    release(place + QPoint(0, 3));
    EXPECT_EQ(chosen, "First");
}
