#include "platform/window/PAMainWindow.h"

#include "athlete/library/PKHomeDocument.h"
#include "athlete/library/PKSettingsDocument.h"
#include "mainwindow/explorer/PKExplorerWidget.h"
#include "mainwindow/lists/PKExplorerListWidget.h"
#include "mainwindow/root/PKRootWidget.h"
#include "platform/app/PAApp.h"
#include "platform/controls/PANativePeer.h"
#include "platform/controls/roomOnScreen.h"
#include "platform/qtTexts.h"
#include "platform/shell/commandLine.h"
#include "platform/window/mainMenus.h"
#include "platform/window/PAWindowState.h"

#include <QApplication>
#include <QCloseEvent>
#include <QMimeData>
#include <QScreen>
#include <QUrl>

namespace {
constexpr QSize firstWindowSize(1280, 800);
constexpr QSize leastWindowSize(600, 260); // so that it fits a small laptop with texts of 200 %
constexpr std::chrono::seconds typingPause(2);

std::vector<std::string> localFiles(const QMimeData& data)
{
    std::vector<std::string> paths;
    for (const QUrl& url : data.urls()) {
        if (std::string path = pathOfFileAddress(url.toEncoded().toStdString()); !path.empty())
            paths.push_back(std::move(path));
    }
    return paths;
}

bool takeFiles(QDropEvent& event)
{
    std::vector<std::string> paths = localFiles(*event.mimeData());
    if (paths.empty())
        return false;
    event.setDropAction(Qt::CopyAction); // after a move the file manager would delete the recording
    event.accept();
    if (event.type() == QEvent::Drop)
        PAApp::current()->openArguments(std::move(paths));
    return true;
}

// Leaves Ctrl+U and Ctrl+K to the menu: text fields would delete their text.
bool leaveToMenu(QKeyEvent& event)
{
    if (event.modifiers() != Qt::ControlModifier || (event.key() != Qt::Key_U && event.key() != Qt::Key_K))
        return false;
    event.ignore();
    return true;
}
} // namespace

PAMainWindow::PAMainWindow()
    : _root(std::make_unique<PKRootWidget>())
{
    QWidget* const pane = windowOf(*_root);
    QWidget* const focused = pane->focusWidget(); // forgotten with the change of parent
    setCentralWidget(pane);
    if (focused)
        focused->setFocus();
    setMinimumSize(leastWindowSize.boundedTo(roomOnScreen(screen()->availableGeometry()).size()));
    setAcceptDrops(true);
    addMainMenus(*this, *_root);
    restorePlace();
    showTitle();
    // Later, so that the moment between two documents does not show.
    connect(pane, &QWidget::windowTitleChanged, this, &PAMainWindow::showTitle, Qt::QueuedConnection);
    qApp->installEventFilter(this);
}

PAMainWindow::~PAMainWindow()
{
    qApp->removeEventFilter(this);
    _root.reset(); // the focus moves while the controls go, and must find that there is no pane
}

void PAMainWindow::restorePlace()
{
    const auto stored = PKApp::current()->settingsDocument()->windowState();
    const auto* state = dynamic_cast<const PAWindowState*>(stored.get());
    if (const auto place = state ? state->placeOn(screen()->virtualGeometry()) : std::nullopt) {
        setGeometry(*place);
    } else {
        const QRect room = roomOnScreen(screen()->availableGeometry());
        QRect centered(QPoint(), firstWindowSize.boundedTo(room.size()));
        centered.moveCenter(room.center());
        setGeometry(centered);
    }
    if (screen()->virtualGeometry().isEmpty())
        _sizeWithoutMonitor = size();
    if (state && state->maximized)
        setWindowState(Qt::WindowMaximized);
}

void PAMainWindow::storeState() const
{
    if (normalGeometry().size() == _sizeWithoutMonitor)
        return;
    PKSettingsDocument& settings = *PKApp::current()->settingsDocument();
    settings.setWindowState(PAWindowState(normalGeometry(), isMaximized()));
    std::string error;
    settings.saveDocument(error);
}

void PAMainWindow::leaveDocuments()
{
    _root->exploreTo({});
}

void PAMainWindow::showTitle()
{
    const PKApp& app = *PKApp::current();
    const QString title = centralWidget()->windowTitle();
    setWindowTitle(
        title.isEmpty() ? toQString(app.buildText() + " - " + app.homeDocument()->documentTitle()) : title);
}

void PAMainWindow::closeEvent(QCloseEvent* event)
{
    event->ignore(); // the exit takes the window down in its turn
    PKApp::current()->quitApplication();
}

// Qt also calls this when the focused control was hidden or disabled. The rows then get the focus: in the
// explorer's filter, keys would filter them away.
bool PAMainWindow::focusNextPrevChild(bool next)
{
    const QWidget* const focused = focusWidget();
    if (!_root || !focused || (focused->isVisible() && focused->isEnabled()))
        return QMainWindow::focusNextPrevChild(next);
    focusRows();
    return true;
}

// When a dialog closes whose button is gone, the rows get the focus, too, and not their filter.
bool PAMainWindow::event(QEvent* event)
{
    if (event->type() == QEvent::WindowActivate && _root && !focusWidget())
        focusRows();
    return QMainWindow::event(event);
}

void PAMainWindow::focusRows()
{
    const PKExplorerListWidget* const list = _root->explorer().visibleList();
    QWidget* const rows = list ? windowOf(*list) : nullptr;
    (rows && rows->isVisible() ? rows : centralWidget())->setFocus();
}

// No import takes the user away from a field of the views that he has gone to since it began, or has typed
// in. The tabulator stops at fields alone.
void PAMainWindow::countUseOfField(const QObject* receiver)
{
    const QWidget* const focused = focusWidget();
    if (focused && focused == receiver && focused->focusPolicy() & Qt::TabFocus && _root->isWorkedIn())
        _root->countMove();
}

// Takes drops and keys that are meant for the window from the control under the mouse, or with the focus, and
// notes when somebody types or goes to a field.
bool PAMainWindow::eventFilter(QObject* receiver, QEvent* event)
{
    const auto isInside
        = [&] { return receiver->isWidgetType() && static_cast<QWidget*>(receiver)->window() == this; };
    switch (event->type()) {
    case QEvent::DragEnter:
    case QEvent::DragMove:
    case QEvent::Drop:
        return isInside() && takeFiles(static_cast<QDropEvent&>(*event));
    case QEvent::ShortcutOverride:
        return isInside() && leaveToMenu(static_cast<QKeyEvent&>(*event));
    case QEvent::FocusIn: // by a click or the tabulator, and not with the window's return
        if (static_cast<QFocusEvent*>(event)->reason() <= Qt::BacktabFocusReason)
            countUseOfField(receiver);
        return false;
    case QEvent::KeyPress:
    case QEvent::InputMethod: // brings letters that take several keys
        countUseOfField(receiver);
        if (receiver->isWidgetType() && !static_cast<QWidget*>(receiver)->window()->isModal())
            _typing.setRemainingTime(typingPause);
        return false;
    default:
        return false;
    }
}
