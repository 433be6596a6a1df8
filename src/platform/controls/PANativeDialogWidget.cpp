#include "platform/controls/PANativeDialogWidget.h"

#include "platform/controls/roomOnScreen.h"
#include "platform/controls/windowInFront.h"
#include "platform/qtTexts.h"
#include "widgets/dialogs/PKDialogFrameBase.h"

#include <QApplication>
#include <QCloseEvent>
#include <QComboBox>
#include <QEventLoop>
#include <QLineEdit>
#include <QScreen>
#include <QShortcut>
#include <QThread>
#include <QTimer>

#include <algorithm>

namespace {
class DialogWindow : public PACustomWindow {
public:
    DialogWindow(PANativeDialogWidget& peer, QWidget* parent)
        : PACustomWindow(peer, parent, Qt::Dialog)
        , _peer(peer)
    {
        auto* const escape = new QShortcut(Qt::Key_Escape, this);
        escape->setAutoRepeat(false); // held to close a dialog, it would also close the one below
        connect(escape, &QShortcut::activated, this, [this] {
            // The shortcut also works while a field shows its list of completions.
            if (QWidget* const list = QApplication::activePopupWidget())
                list->close();
            else
                cancel();
        });
    }

protected:
    void closeEvent(QCloseEvent* event) override
    {
        event->ignore(); // the widget says when it ends
        cancel();
    }
    // Keeps the size of the page. GNOME on Wayland sends that of the first page whenever another window takes
    // the keyboard, and that of the screen after a double click on the title. X11 decides by itself: with a
    // window manager that insists, this would never end.
    void resizeEvent(QResizeEvent*) override
    {
        if (size() == minimumSize() || QGuiApplication::platformName() == "xcb")
            return;
        setWindowState(windowState() & ~Qt::WindowMaximized);
        resize(minimumSize());
    }
    bool focusNextPrevChild(bool next) override
    {
        const bool moved = PACustomWindow::focusNextPrevChild(next);
        // A field hidden with its page would go on taking the keys where no other does.
        if (focusWidget() && !focusWidget()->isVisible())
            setFocus();
        // Selects the text of a page's only field, too, which is its own next one.
        if (auto* field = qobject_cast<QLineEdit*>(focusWidget()))
            field->selectAll();
        return moved;
    }

private:
    void cancel()
    {
        if (_peer)
            _peer->cancel();
    }
    PAPeerPointer<PANativeDialogWidget> _peer;
};

bool isAnyWindowOpen()
{
    return std::ranges::any_of(QApplication::topLevelWidgets(), [](const QWidget* window) {
        return window->isVisible()
            && (window->windowType() == Qt::Window || window->windowType() == Qt::Dialog);
    });
}
} // namespace

bool PANativeDialogWidget::createWindow(PKWidgetBase& owner, PKNativeWidgetBase* parentPeer)
{
    _parentWindow = windowOf(parentPeer);
    takeWindow(
        owner, [this] { return new DialogWindow(*this, _parentWindow ? _parentWindow->window() : nullptr); });
    control()->setWindowTitle(QCoreApplication::applicationName());
    setFrame({ 0, 0, 100, 100 });
    return true;
}

void PANativeDialogWidget::setFrame(const PKRect& frame)
{
    if (!control())
        return;
    const QRect room = roomOnScreen(control()->screen()->availableGeometry());
    QRect wanted = windowRect(frame);
    wanted.setHeight(std::min(wanted.height(), room.height()));
    // Moves the dialog when a larger page would leave the screen. Otherwise it stays where the user has put
    // it.
    if (_active && !control()->rect().contains(QRect(QPoint(), wanted.size())))
        wanted = movedInto(room, wanted);
    control()->setFixedSize(wanted.size());
    place(rectOf(wanted));
}

void PANativeDialogWidget::setVisible(bool visible)
{
    _visible = visible;
    if (_active)
        PANativeCustomWidget::setVisible(visible);
}

void PANativeDialogWidget::setTitle(std::string_view title)
{
    if (control())
        control()->setWindowTitle(toQString(title));
}

void PANativeDialogWidget::focusFirstField()
{
    if (!control())
        return;
    for (QWidget* field = control()->nextInFocusChain(); field != control();
         field = field->nextInFocusChain()) {
        if ((field->focusPolicy() & Qt::TabFocus) && field->isEnabled() && field->isVisibleTo(control())) {
            field->setFocus(Qt::TabFocusReason);
            // Qt selects the text only in a window that is active already.
            const auto* const box = qobject_cast<QComboBox*>(field);
            if (auto* const line = box ? box->lineEdit() : qobject_cast<QLineEdit*>(field))
                line->selectAll();
            return;
        }
    }
}

void PANativeDialogWidget::setCancelButton(PKWidgetBase* button)
{
    _canCancel = button != nullptr;
    // Taking the keyboard focus from a field would complete the edit that is being cancelled.
    if (QWidget* const window = button ? windowOf(*button) : nullptr)
        window->setFocusPolicy(Qt::NoFocus);
}

void PANativeDialogWidget::cancel()
{
    if (_canCancel && _owner)
        _owner->sendAction("cancel", "clicked", {});
    else if (_owner)
        _owner->keyDown(PKDialogFrameBase::escapeKey); // some desktops show a close box all the same
}

void PANativeDialogWidget::takeFirstPlace()
{
    QWidget* const window = control();
    const QRect screen = window->screen()->availableGeometry();
    const QRect around
        = _parentWindow ? QRect(_parentWindow->mapToGlobal(QPoint()), _parentWindow->size()) : screen;
    QRect place(QPoint(), window->size());
    place.moveCenter(around.center());
    // Covers little of the parent, as the user works with both windows: from the middle down, on the side
    // with more room.
    if (_parentWindow && !window->isModal()) {
        const bool isRightFreer = screen.right() - around.right() > around.left() - screen.left();
        place.moveTopLeft(
            { isRightFreer ? around.right() + 1 : around.left() - place.width(), around.center().y() });
    }
    window->setGeometry(movedInto(roomOnScreen(screen), place));
}

void PANativeDialogWidget::show()
{
    Qt::WindowFlags flags = Qt::Dialog | Qt::CustomizeWindowHint | Qt::WindowTitleHint;
    if (_canCancel)
        flags |= Qt::WindowSystemMenuHint | Qt::WindowCloseButtonHint;
    control()->setWindowFlags(flags);
    // "Configure" may be open beside the parent. With a click on it, she would lose sight of a modal dialog
    // that does not belong to it; X11 keeps that in front.
    if (control()->isModal() && QGuiApplication::platformName() != "xcb")
        control()->setParent(windowInFront(), flags);
    takeFirstPlace();
    _active = true;
    setVisible(true);
    control()->activateWindow();
}

void PANativeDialogWidget::hide()
{
    setVisible(false);
    _active = false;
}

void PANativeModalDialogWidget::activate()
{
    if (!control() || _loop)
        return;
    control()->setWindowModality(Qt::ApplicationModal);
    QEventLoop loop;
    QObject::connect(control(), &QObject::destroyed, &loop, &QEventLoop::quit);
    const QPointer<QObject> alive(context());
    _loop = &loop;
    show();
    loop.exec();
    if (!alive)
        return;
    _loop = nullptr;
    hide();
}

void PANativeModalDialogWidget::close()
{
    if (_loop)
        _loop->quit();
}

void PANativeModelessDialogWidget::activate()
{
    if (control())
        show();
}

// Ends the program with its last window, as a dialog may be at the start. Whoever ended the dialog may open
// the next window first.
void PANativeModelessDialogWidget::close()
{
    if (!control())
        return;
    hide();
    QTimer::singleShot(0, qApp, [] {
        if (!isAnyWindowOpen() && QThread::currentThread()->loopLevel() > 0)
            QCoreApplication::exit();
    });
}
