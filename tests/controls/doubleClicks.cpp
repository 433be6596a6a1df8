/*
 * Plays double clicks on a real window and checks that the second click does not reach a button
 * which the first one has uncovered. Each synthetic event goes to the window that is on top at
 * that moment, with a time stamp that the tests count up themselves. The window logs what its
 * widgets raise, and the tests count or compare these entries.
 */
#include "platform/controls/PANativePeer.h"
#include "support/TestWindowApp.h"
#include "widgets/PKButtonWidget.h"

#include <gtest/gtest.h>
#include <QAbstractButton>
#include <QMenu>
#include <QTest>

namespace {
// The clock of all events. It only grows, also from one test to the next, so a later click never
// seems older than an earlier one.
int milliseconds = 0;

// Tells the window that lies on top, as the desktop does.
void sendMouse(QPoint place, QEvent::Type type, Qt::MouseButtons pressed, Qt::MouseButton changed)
{
    // Looked up again for each event, since the event before may have closed a menu or dialog.
    QWindow* const window = QGuiApplication::topLevelAt(place);
    ASSERT_TRUE(window);
    qt_handleMouseEvent(
        window, window->mapFromGlobal(place), place, pressed, changed, type, {}, ++milliseconds);
    QCoreApplication::processEvents();
}

// Qt tells by itself which clicks are double.
void click(QPoint place, int times)
{
    // Parts this call from the last one, so that only clicks within one call, two milliseconds
    // apart, can become a double click.
    milliseconds += 2 * QApplication::doubleClickInterval();
    for (int step = 0; step < times; ++step) {
        sendMouse(place, QEvent::MouseButtonPress, Qt::LeftButton, Qt::LeftButton);
        sendMouse(place, QEvent::MouseButtonRelease, Qt::NoButton, Qt::LeftButton);
    }
}

struct MouseWatcher : PKCustomWidget {
    explicit MouseWatcher(PKCustomWidget* parent)
        : PKCustomWidget("PANativeCustomWidget", parent)
    {
    }
    bool mouseMove(PKPoint) override { return raise("moved"), true; }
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
        auto& button = parent.make<PKButtonWidget>("cover");
        button.setFrame(area);
        button.nativeWidget()->bringToFront();
        return button;
    }
    void onClick(PKButtonWidget& button, std::function<void()> action)
    {
        QObject::connect(static_cast<QAbstractButton*>(windowOf(button)), &QAbstractButton::clicked,
            windowOf(button), std::move(action));
    }

    const PKRect area { 100, 100, 100, 100 };
    ShownWindow window;
    std::unique_ptr<ShownWindow> dialog;
    // Needs the window declared above it, as does the place below: members are built in the order
    // of their declaration.
    PKButtonWidget& behind = window.make<PKButtonWidget>("behind");
    const QPoint place = windowOf(window)->mapToGlobal(QPoint(150, 150));
    QMenu menu;
};
} // namespace

TEST_F(DoubleClicks, HitNothingThatTheirFirstClickHasLaidBare)
{
    const struct {
        const char* name;
        std::function<void()> prepare;
        // With a menu elsewhere it is 1: the first press only closes the menu, and the second
        // click arrives. The other menu opens 10 pixels up and left of the place, so the click
        // hits its item.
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
        QCoreApplication::processEvents();
        window.actions.clear();
        click(place, 2);
        EXPECT_EQ(clicksBehind(), test.clicks) << test.name;
        // This click comes after a pause and must count again, or the button would stay deaf.
        click(place, 1);
        EXPECT_EQ(clicksBehind(), test.clicks + 1) << test.name << ", and another click";
    }
}

TEST_F(DoubleClicks, LeaveTheMouseFreeForOtherWidgets)
{
    window.make<MouseWatcher>("other").setFrame({ 250, 100, 100, 100 });
    auto& cover = coverWithButton(window);
    onClick(cover, [&] { cover.setVisible(false); });
    click(place, 2);
    window.actions.clear();
    // The point (300, 150) is the middle of the other widget, which spans 250 to 350.
    sendMouse(place + QPoint(150, 0), QEvent::MouseMove, Qt::NoButton, Qt::NoButton);
    EXPECT_EQ(window.actions, std::vector<std::string>({ "other moved" }));
}
