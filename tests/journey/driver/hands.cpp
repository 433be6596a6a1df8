/*
 * Makes the mouse, the keyboard and drops out of events that are handed straight to Qt's windows.
 * A gesture expects a spot that reach() has just accepted, since it uses the widget without
 * checking it. Each gesture makes a Pointer, and these share a clock of their own and the window
 * that the last one was in. All of it belongs on the thread of the user interface.
 */
#include "journey/driver/hands.h"

#include <QAbstractScrollArea>
#include <QApplication>
#include <QDropEvent>
#include <QScrollBar>
#include <QTest>
#include <QWindow>

namespace {

void scrollIntoView(const Spot& spot)
{
    // Goes outwards from the widget to its window, so that nested scroll areas are each moved in
    // turn, the inner ones first.
    for (QWidget* around = spot.widget; !around->isWindow(); around = around->parentWidget()) {
        const auto* area = qobject_cast<QAbstractScrollArea*>(around);
        if (!area || !area->viewport()->isAncestorOf(spot.widget))
            continue;
        const QRect view = area->viewport()->rect();
        const QPoint point = spot.widget->mapTo(area->viewport(), spot.point);
        if (view.contains(point))
            continue;
        // Brings the point to the middle: at y 500 in a view 200 high, whose centre is 99, the bar
        // moves by 401. A bar stops at its ends, so the point may come to rest elsewhere in the
        // view.
        const QPoint step = point - view.center();
        area->horizontalScrollBar()->setValue(area->horizontalScrollBar()->value() + step.x());
        area->verticalScrollBar()->setValue(area->verticalScrollBar()->value() + step.y());
    }
}

// QTest's own functions serve the event loop between press and release. The widget may be gone after either.
class Pointer {
public:
    explicit Pointer(const Spot& spot)
        : _window(spot.widget->window()->windowHandle())
        , _place(spot.widget->mapToGlobal(spot.point))
    {
        // The clock is made up and does not follow real time. With an interval of 400 it jumps by
        // 800 for a new gesture, but by just 1 for each event within one.
        milliseconds += 2 * QApplication::doubleClickInterval(); // two gestures make no double click
        // The pointer remembers the window across gestures, so enter and leave are sent only when
        // it changes. A window that has been destroyed meanwhile reads as null and gets no leave.
        if (const QPointer<QWindow> left = std::exchange(windowUnderPointer, _window); left != _window)
            crossOverFrom(left);
        send(QEvent::MouseMove, Qt::NoButton);
    }
    void moveTo(QPoint globalPlace)
    {
        _place = globalPlace;
        send(QEvent::MouseMove, Qt::NoButton);
    }
    void press(Qt::MouseButton button)
    {
        _held = button;
        send(QEvent::MouseButtonPress, button);
    }
    // The button is cleared before the event goes out, because a release reports the buttons that
    // are still down after it.
    void release() { send(QEvent::MouseButtonRelease, std::exchange(_held, Qt::NoButton)); }

private:
    void crossOverFrom(QWindow* left)
    {
        QEvent leave(QEvent::Leave);
        if (left)
            QCoreApplication::sendEvent(left, &leave);
        const QPoint inWindow = _window->mapFromGlobal(_place);
        QEnterEvent enter(inWindow, inWindow, _place);
        QCoreApplication::sendEvent(_window, &enter);
    }
    void send(QEvent::Type type, Qt::MouseButton button)
    {
        // An earlier event of the same gesture may have closed the window; the rest is then
        // dropped.
        if (_window)
            qt_handleMouseEvent(
                _window, _window->mapFromGlobal(_place), _place, _held, button, type, {}, ++milliseconds);
    }

    static inline int milliseconds = 0;
    static inline QPointer<QWindow> windowUnderPointer;
    QPointer<QWindow> _window;
    QPoint _place;
    Qt::MouseButton _held = Qt::NoButton;
};

void strike(QKeyCombination key, const QString& text)
{
    // Kept for both events: the press may move the focus or close the window, and the release must
    // not go to another one.
    const QPointer<QWindow> window = QGuiApplication::focusWindow();
    for (const QEvent::Type type : { QEvent::KeyPress, QEvent::KeyRelease }) {
        if (window)
            qt_handleKeyEvent(window, type, key.key(), key.keyboardModifiers(), text);
    }
}

} // namespace

// The invisible screen has no window manager that would do this.
bool activate(QWidget* window)
{
    if (window->windowType() == Qt::Popup || QGuiApplication::focusWindow() == window->windowHandle())
        return true;
    // An open popup is left alone: asking for another window waits until it has closed.
    if (!QApplication::activePopupWidget())
        window->activateWindow();
    // False even after asking, as the focus may come later. The caller tries again and then takes
    // the branch above.
    return false;
}

bool reach(const FoundSpot& spot)
{
    if (!spot || !spot->widget->isVisible() || !spot->widget->isEnabled())
        return false;
    QWidget* const window = spot->widget->window();
    if (!activate(window))
        return false;
    scrollIntoView(*spot);
    // Asks what really lies at the point. A child of the widget is as good as the widget itself,
    // but anything that covers it makes the answer false. Where no child is found, only the window
    // itself can be the target.
    const QWidget* const hit = window->childAt(spot->widget->mapTo(window, spot->point));
    return spot->widget->isAncestorOf(hit ? hit : window);
}

void moveMouseTo(const Spot& spot)
{
    // The constructor already sends the move, so nothing is left to do.
    Pointer { spot };
}

void clickAt(const Spot& spot, Qt::MouseButton button)
{
    Pointer pointer(spot);
    pointer.press(button);
    pointer.release();
}

void doubleClickAt(const Spot& spot)
{
    // One Pointer for both clicks keeps them a few ticks apart on its clock, which is what makes
    // them a double click.
    Pointer pointer(spot);
    for (int click = 0; click < 2; ++click) {
        pointer.press(Qt::LeftButton);
        pointer.release();
    }
}

void dragMouse(const Spot& from, const Spot& to)
{
    const QPoint start = from.widget->mapToGlobal(from.point), end = to.widget->mapToGlobal(to.point);
    Pointer pointer(from);
    pointer.press(Qt::LeftButton);
    // A stop halfway, so the program sees the mouse move with the button held before it arrives.
    pointer.moveTo((start + end) / 2);
    pointer.moveTo(end);
    pointer.release();
}

bool dropAt(const Spot& spot, const QMimeData& data)
{
    QWindow* const window = spot.widget->window()->windowHandle();
    const QPoint place = spot.widget->mapTo(spot.widget->window(), spot.point);
    const Qt::DropActions actions = Qt::MoveAction | Qt::CopyAction;
    QDragEnterEvent enter(place, actions, &data, Qt::LeftButton, {});
    QDragMoveEvent move(place, actions, &data, Qt::LeftButton, {});
    QDropEvent drop(place, actions, &data, Qt::LeftButton, {});
    // The order matters: a window has to be entered before it can take a move or a drop. Each
    // event is delivered before the next, so the answer of the drop is there to be read.
    for (QEvent* event : std::initializer_list<QEvent*> { &enter, &move, &drop })
        QCoreApplication::sendEvent(window, event);
    return drop.isAccepted();
}

void pressKey(QKeyCombination key)
{
    strike(key, {});
}

void typeText(const QString& text)
{
    // The key is that of the capital letter and the text is the character as it stands: "a" is
    // sent as Key_A with "a", without any modifier.
    for (const QChar character : text)
        strike(Qt::Key(character.toUpper().unicode()), character);
}
