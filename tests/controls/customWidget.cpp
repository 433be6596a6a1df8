/*
 * Checks how self-drawn widgets work with Qt: input, drags, stacking, pictures, actions posted
 * from threads, and deletion at awkward moments. NotingWidget writes the events it gets into seen,
 * and FilledWidget paints one plain colour, so a test can compare texts or single pixels. Events
 * go straight to the Qt widget that windowOf returns, and the drag test builds its events by hand,
 * playing the desktop's part too. Work that Qt puts off, such as posted actions and deferred
 * deletion, happens only when a test processes events.
 */
#include "core/objects/PKThread.h"
#include "platform/controls/PANativeCustomWidget.h"
#include "platform/drawing/PAImage.h"
#include "support/TestWindowApp.h"
#include "support/waitUntil.h"

#include "widgets/PKDragData.h"
#include "widgets/PKMailbox.h"

#include <gtest/gtest.h>
#include <QClipboard>
#include <QDrag>
#include <QMimeData>
#include <QTest>

#include <thread>

namespace {
// Notes what its window hands on.
class NotingWidget : public PKCustomWidget {
public:
    explicit NotingWidget(PKCustomWidget* parent)
        : PKCustomWidget("PANativeCustomWidget", parent)
    {
    }
    bool mouseDown(PKPoint p, unsigned modifiers) override { return note("down", p, modifiers); }
    bool mouseUp(PKPoint p, unsigned modifiers) override { return note("up", p, modifiers); }
    bool mouseDoubleClick(PKPoint p, unsigned modifiers) override { return note("double", p, modifiers); }
    bool rightMouseDown(PKPoint p, unsigned modifiers) override { return note("right", p, modifiers); }
    bool mouseEnter(PKPoint p) override { return note("enter", p); }
    bool mouseMove(PKPoint p) override { return note("move", p); }
    bool mouseDrag(PKPoint p) override { return note("drag", p); }
    bool mouseExit() override { return note("exit", {}); }
    // Answers move to every drag. What drop notes comes from drag.offered instead and can still be
    // copy.
    std::string dragOperations(std::string_view) override { return std::string(DragOperation::move); }
    bool drop(PKPoint, const PKDragData& drag) override { return note(drag.offered); }
    bool keyDown(std::string_view character) override { return note("key " + std::string(character)); }
    bool keyUp(std::string_view character) override { return note("key up " + std::string(character)); }

    std::vector<std::string> seen;

private:
    bool note(const std::string& text)
    {
        seen.push_back(text);
        return false;
    }
    // Events without modifiers end in 0, so leaving is noted as "exit 0 0 0".
    bool note(std::string_view what, PKPoint p, unsigned modifiers = 0)
    {
        return note(formatString("%s %g %g %d", what, p.x, p.y, modifiers));
    }
};

// Draws its frame's area in one colour, as a self-drawn label or panel does.
class FilledWidget : public PKCustomWidget {
public:
    FilledWidget(PKCustomWidget* parent, const PKColor& color)
        : PKCustomWidget("PANativeCustomWidget", parent)
    {
        // The content has to be set first, as the next line fills it.
        setRootContent(std::make_unique<PKContent>());
        rootContent()->setFillColor(color);
    }
};
const PKColor red(1, 0, 0, 1);
const PKColor green(0, 1, 0, 1);
const PKColor halfBlue(0, 0, 1, 0.5);
} // namespace

TEST(CustomWindow, HandsOnMouseAndKeys)
{
    ShownWindow shown;
    auto& widget = shown.make<NotingWidget>("noting");
    // Frames keep to whole pixels: 10.5 becomes 11 and 100.4 becomes 100.
    widget.setFrame({ 10.5f, 20, 100.4f, 50 });
    EXPECT_EQ(widget.frame(), PKRect(11, 20, 100, 50));

    QWidget* const window = windowOf(widget);
    QTest::mouseMove(window, { 5, 6 });
    QTest::mouseMove(window, { 7, 8 });
    QTest::mousePress(window, Qt::LeftButton, Qt::ControlModifier | Qt::ShiftModifier, { 7, 8 });
    QTest::mouseRelease(window, Qt::LeftButton, {}, { 9, 8 });
    QTest::mouseClick(window, Qt::RightButton, {}, { 1, 1 });
    QTest::keyClick(window, 'a');
    QTest::mouseMove(windowOf(shown), { 300, 200 });
    // The first move over the widget counts as entering and not also as a move. Ctrl and Shift
    // together arrive as 3. The exit comes from the move on the parent window to 300,200, outside
    // the frame.
    const std::vector<std::string> expected { "enter 5 6 0", "move 7 8 0", "down 7 8 3", "up 9 8 0",
        "right 1 1 0", "key a", "key up a", "exit 0 0 0" };
    EXPECT_EQ(widget.seen, expected);
}

TEST(CustomWindow, AFingerBeginsNoDrag)
{
    ShownWindow shown;
    auto& widget = shown.make<NotingWidget>("noting");
    widget.setFrame({ 0, 0, 200, 200 });
    QWidget* const window = windowOf(widget);
    const QPoint from(20, 20), to(20, 120);
    const auto beginsDrag
        = [&] { return widget.nativeWidget()->beginDrag("ride.zeq4", "workout", PAImage(), {}); };
    const std::unique_ptr<QPointingDevice> touchScreen(QTest::createTouchDevice());
    // Each touch sequence is sent when its temporary object dies at the end of the statement, so
    // press and move arrive one after the other.
    QTest::touchEvent(window, touchScreen.get()).press(0, from);
    QTest::touchEvent(window, touchScreen.get()).move(0, to);
    EXPECT_FALSE(beginsDrag());
    QTest::touchEvent(window, touchScreen.get()).release(0, to);

    // The same way of 100 pixels with the mouse does begin a drag, so it is the finger and not the
    // distance that prevents it.
    QTest::mousePress(window, Qt::LeftButton, {}, from);
    QTest::mouseMove(window, to);
    EXPECT_TRUE(beginsDrag());
    QTest::mouseRelease(window, Qt::LeftButton, {}, to);
}

// One kind of desktop chooses by the keys, the other always chooses "move".
TEST(CustomWindow, OnWaylandCtrlCopiesAlsoWhereTheDesktopIgnoresIt)
{
    ShownWindow shown;
    auto& widget = shown.make<NotingWidget>("noting");
    widget.nativeWidget()->registerDragFormat("workout");
    QWidget* const window = windowOf(widget);

    const std::string copies(DragOperation::copy), moves(DragOperation::move);
    // Where the keys count, the state of Ctrl at the drop decides; where they do not, its state at
    // the start does. With Ctrl released on the way, the first kind of desktop therefore moves and
    // the second copies.
    const struct {
        const char* name;
        bool ctrlAtStart, ctrlAtDrop;
        std::string whereKeysCount, whereTheyDoNot;
    } cases[] = {
        { "Ctrl from the start", true, true, copies, copies },
        { "Ctrl pressed on the way", false, true, copies, moves },
        { "Ctrl released on the way", true, false, moves, copies },
        { "no Ctrl", false, false, moves, moves },
    };
    for (const auto& [name, ctrlAtStart, ctrlAtDrop, whereKeysCount, whereTheyDoNot] : cases) {
        for (const bool keysCount : { true, false }) {
            const Qt::KeyboardModifiers keys = ctrlAtStart ? Qt::ControlModifier : Qt::NoModifier;
            QTest::mousePress(window, Qt::LeftButton, keys);
            QDrag drag(window);
            // The drag takes ownership of the data, and both must live until the drop has been
            // sent.
            auto* const data = new QMimeData;
            data->setData("workout", "ride.zeq4");
            drag.setMimeData(data);
            PACustomWindow::letDesktopChoose(drag);

            const Qt::DropActions actions = Qt::MoveAction | Qt::CopyAction;
            QDragEnterEvent enter({}, actions, data, Qt::LeftButton, keys);
            QApplication::sendEvent(window, &enter);
            // Two rounds, first with Ctrl as at the start, then as at the drop. The second
            // actionChanged is the desktop's answer: without keysCount it is move even while Ctrl
            // is down.
            for (const bool ctrl : { ctrlAtStart, ctrlAtDrop }) {
                QDragMoveEvent move({}, actions, data, Qt::LeftButton, keys);
                QApplication::sendEvent(window, &move);
                drag.actionChanged(move.dropAction()); // as Qt tells the drag
                drag.actionChanged(keysCount && ctrl ? Qt::CopyAction : Qt::MoveAction);
            }
            // Still carries the keys of the start, so a change of Ctrl on the way shows only in
            // the actions the desktop has chosen.
            QDropEvent drop({}, actions, data, Qt::LeftButton, keys);
            QApplication::sendEvent(window, &drop);
            // Read before the release, which would add a note of its own. The list grows over all
            // rounds, so only its last entry belongs to this drop.
            EXPECT_EQ(widget.seen.back(), keysCount ? whereKeysCount : whereTheyDoNot) << name;
            QTest::mouseRelease(window, Qt::LeftButton);
        }
    }
}

TEST(CustomWindow, NewChildrenLieBelowTheirElders)
{
    ShownWindow shown;
    auto& field = shown.make<NotingWidget>("field");
    auto& box = shown.make<NotingWidget>("box");
    field.setFrame({ 50, 50, 100, 20 });
    box.setFrame({ 10, 10, 300, 200 });
    QWidget* const window = windowOf(shown);
    // The point 100,60 lies in both frames, so childAt returns whichever widget is on top.
    EXPECT_EQ(window->childAt(100, 60), windowOf(field));
    box.nativeWidget()->bringToFront();
    EXPECT_EQ(window->childAt(100, 60), windowOf(box));
}

TEST(CustomWindow, PicturesShowWhatIsOnTheScreen)
{
    ShownWindow shown;
    auto& panel = shown.make<FilledWidget>("panel", red);
    panel.setFrame({ 20, 20, 200, 100 });
    auto& label = panel.make<FilledWidget>("label", halfBlue);
    label.setFrame({ 50, 40, 100, 20 });
    auto& mark = label.make<FilledWidget>("mark", green);
    mark.setFrame({ 80, 0, 20, 20 });
    shown.relayout();

    // Self-drawn widgets show their parents behind them.
    EXPECT_EQ(colorAt(panel, { 10, 10 }), "#ff0000");
    // Half of blue over red: 255 times 0.5 is 127.5, which gives 7f for red and 80 for blue.
    EXPECT_EQ(colorAt(label, { 10, 10 }), "#7f0080");
    EXPECT_EQ(colorAt(mark, { 10, 10 }), "#00ff00");

    const QClipboard& clipboard = *QGuiApplication::clipboard();
    // The rectangle is in the label's own coordinates. The mark begins at 80 there and so at 20 in
    // the copy: pixel 5 shows the label and pixel 30 the mark.
    label.copyImageToClipboard({ 60, 5, 40, 10 });
    QImage copied = clipboard.image();
    EXPECT_EQ(copied.size(), QSize(40, 10));
    EXPECT_EQ(copied.pixelColor(5, 5).name(), "#7f0080");
    EXPECT_EQ(copied.pixelColor(30, 5).name(), "#00ff00");
    label.copyImage();
    EXPECT_EQ(clipboard.image().size(), QSize(100, 20));

    // Also what is scrolled away, on the background of its pane
    auto& pane = shown.make<PKCustomScrollingWidget>("pane");
    pane.setBackgroundColor(red);
    pane.setFrame({ 250, 0, 100, 100 });
    pane.setContentSize({ 80, 500 });
    auto& below = pane.make<FilledWidget>("below", halfBlue);
    // At y 400 in a pane 100 high, this is out of sight until scrolled to.
    below.setFrame({ 0, 400, 50, 50 });
    below.relayout(true);
    // An empty rectangle means the whole widget, here 50 by 50.
    below.copyImageToClipboard({});
    EXPECT_EQ(clipboard.image().pixelColor(20, 20).name(), "#7f0080");
    // Counted in the pane's content, not in its visible part. The widget below ends at x 50, which
    // is 10 in the copy, so pixel 15 shows the bare background.
    pane.copyImageToClipboard({ 40, 410, 20, 10 });
    copied = clipboard.image();
    EXPECT_EQ(copied.pixelColor(5, 5).name(), "#7f0080");
    EXPECT_EQ(copied.pixelColor(15, 5).name(), "#ff0000");

    pane.copyImage();
    EXPECT_EQ(clipboard.image().size(), QSize(80, 500));

    // A snapshot is the widget alone.
    const auto snapshot = label.snapshotImage({ 10, 0, 30, 20 });
    ASSERT_TRUE(snapshot);
    EXPECT_EQ(snapshot->width(), 30);
    // An alpha of 128 is the label's own half; with the red panel behind it, as in the copies
    // above, the pixel would be opaque.
    EXPECT_EQ(static_cast<PAImage&>(*snapshot).pixels({}).pixelColor(3, 3).alpha(), 128);
}

// A chart's thread may post to a widget that has just gone.
TEST(CustomWindow, DeliversPostedActionsInOrderWhileTheWidgetLives)
{
    constexpr int threadCount = 4;
    constexpr int actionCount = 1000;
    ShownWindow shown;
    auto* widget = new FilledWidget(&shown, red); // deleted below
    std::vector<std::thread> threads;
    for (int number = 0; number < threadCount; ++number) {
        // The threads hold the mailbox and never the widget, so they can go on posting after it is
        // deleted.
        threads.emplace_back([number, mailbox = widget->mailbox()] {
            for (int i = 0; i < actionCount; ++i)
                mailbox->post(std::to_string(number), "completed", std::to_string(i));
        });
    }
    // One thread posts only 1000 actions, so more than 1000 means that at least two threads have
    // been heard.
    EXPECT_TRUE(waitUntil([&] {
        QCoreApplication::processEvents();
        return shown.actions.size() > actionCount;
    }));
    // The threads may still be posting now. No events are processed between this and the count,
    // and whatever is left in the queue must not arrive later.
    delete widget;
    const size_t delivered = shown.actions.size();
    for (std::thread& thread : threads)
        thread.join();
    QCoreApplication::processEvents();
    EXPECT_EQ(shown.actions.size(), delivered);

    // The next number expected from each thread. Threads may mix freely, but each one's actions
    // must come without gaps and in order. The sender is read from a single digit, which limits
    // threadCount to 10.
    std::vector<int> next(threadCount, 0);
    for (const std::string& action : shown.actions) {
        const int number = action[0] - '0';
        EXPECT_EQ(action, formatString("%d completed %d", number, next[size_t(number)]++));
    }
}

TEST(CustomWindow, OutlivesAHandlerThatDeletesItsWidget)
{
    class Closing : public PKCustomWidget {
    public:
        explicit Closing(PKCustomWidget* parent)
            : PKCustomWidget("PANativeCustomWidget", parent)
        {
        }
        bool mouseDown(PKPoint, unsigned) override
        {
            // The click consists of a press and a release on the same Qt widget, so the release
            // comes when this object is already gone.
            delete this;
            return true;
        }
    };
    ShownWindow shown;
    auto* closing = new Closing(&shown);
    closing->setFrame({ 0, 0, 50, 50 });
    const QPointer<QWidget> window = windowOf(*closing);
    QTest::mouseClick(window, Qt::LeftButton);
    EXPECT_TRUE(shown.children().empty());
    // Deferred deletions are sent explicitly, as processEvents alone would not carry them out
    // here. The QPointer turns null once the Qt widget is destroyed.
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    EXPECT_FALSE(window);
}

TEST(CustomWindow, NeedsASelfDrawnParent)
{
    FilledWidget orphan(nullptr, red);
    EXPECT_FALSE(orphan.isVisible());
    EXPECT_EQ(orphan.frame(), PKRect());
    // Without a parent there is no place to show or draw the widget; these calls must simply
    // return, and the snapshot is null.
    orphan.setFrame({ 1, 2, 3, 4 });
    orphan.copyImageToClipboard({});
    EXPECT_FALSE(orphan.snapshotImage({}));
}
