#include "athlete/library/PKHomeDocument.h"
#include "core/app/chartLinks.h"
#include "core/app/PKCoreHooks.h"
#include "core/app/PKNotices.h"
#include "mainwindow/root/PKRootWidget.h"
#include "platform/app/PAApp.h"
#include "platform/controls/PANativeRootWidget.h"
#include "platform/shell/updateCheck.h"
#include "platform/window/PAMainWindow.h"
#include "platform/window/PATypingFilter.h"
#include "widgets/dialogs/PKDialogFrameBase.h"

#include <QAbstractEventDispatcher>
#include <QApplication>
#include <QFileDialog>
#include <QTimer>

namespace {
using namespace std::chrono_literals;

// The widgets that have a window of their own: panes and dialogs.
std::vector<PKWeakPointer<PKWidgetBase>> widgetTrees()
{
    std::vector<PKWeakPointer<PKWidgetBase>> trees;
    for (const QWidget* window : QApplication::allWidgets()) {
        const auto* drawn = dynamic_cast<const PACustomWindow*>(window);
        if (drawn && drawn->owner() && (drawn->isWindow() || !drawn->owner()->parent()))
            trees.emplace_back(drawn->owner());
    }
    return trees;
}

void bringToTop(QWidget& window)
{
    window.setWindowState(window.windowState() & ~Qt::WindowMinimized);
    window.raise();
    window.activateWindow();
}

// Makes of a call one whose boxes nobody has asked for.
std::function<void()> sparingWhoTypes(std::function<void()> call)
{
    return [call = std::move(call)] {
        const PATypingFilter typing;
        call();
    };
}
} // namespace

PKRootWidget* PAApp::rootWidget() const
{
    if (!isMainThread() || PANativeRootWidget::all().empty())
        return nullptr;
    return dynamic_cast<PKRootWidget*>(PANativeRootWidget::all().back()->owner());
}

void PAApp::newMainWindow()
{
    if (_mainWindow)
        return bringToTop(*_mainWindow);
    if (!homeDocument() || !settingsBase())
        return;
    homeDocument()->chartLibraryFolder({}); // fills a new chart library before views look for tabs
    _mainWindow = std::make_unique<PAMainWindow>();
    qApp->installEventFilter(&_drags); // anew, to hear of each drag before the window takes its files
    _mainWindow->show();
    coreHooks().whenWindowIsFree = [this](std::function<void()> call) { whenWindowIsFree(std::move(call)); };
    // The rest comes when the code that asked for the window has finished, the wizard for instance.
    QTimer::singleShot(0, _mainWindow.get(), [this] {
        checkForUpdatesWhenDue();
        {
            const PATypingFilter typing; // as this may ask about a device that is there already
            programReady();
        }
        _isWindowReady = true;
        runWaitingCall();
    });
}

void PAApp::raiseWindow()
{
    if (_mainWindow)
        bringToTop(*_mainWindow);
    for (QWidget* const window : QApplication::topLevelWidgets()) {
        if (window->isVisible() && window->windowType() == Qt::Dialog && (window->isModal() || !_mainWindow))
            bringToTop(*window);
    }
}

void PAApp::wakeMainWindow()
{
    QAbstractEventDispatcher::instance(qApp->thread())->wakeUp();
}

bool PAApp::isDialogOpen() const
{
    return QApplication::activeModalWidget();
}

void PAApp::checkForUpdatesWithUI()
{
    checkForUpdatesNow();
}

// What comes from outside

void PAApp::openArguments(std::vector<std::string> arguments)
{
    if (arguments.empty())
        return;
    auto open = [this, arguments = std::move(arguments)] {
        std::vector<std::string> paths;
        for (const std::string& argument : arguments)
            paths.push_back(isChartLink(argument) ? argument : fullPath(argument));
        rootWidget()->openDroppedFiles(paths);
    };
    addWaitingCall({ std::move(open), true }); // asked for: she may type at once whose files they are
}

void PAApp::whenWindowIsFree(std::function<void()> call)
{
    addWaitingCall({ sparingWhoTypes(std::move(call)), true });
}

void PAApp::callWhenNobodyTypes(std::function<void()> call)
{
    callLater([this, call = sparingWhoTypes(std::move(call))] {
        if (_isWindowReady)
            addWaitingCall({ call, false });
        else
            call();
    });
}

void PAApp::addWaitingCall(WaitingCall call)
{
    _waitingCalls.push_back(std::move(call));
    if (_waitingCalls.size() == 1 && _isWindowReady)
        QTimer::singleShot(0, _mainWindow.get(), [this] { runWaitingCall(); });
}

void PAApp::runWaitingCall()
{
    if (_waitingCalls.empty())
        return;
    const bool isFree = !isDialogOpen() && !QApplication::activePopupWidget() && !_mainWindow->isTypedIn();
    std::function<void()> call;
    if (isFree) {
        call = std::move(_waitingCalls.front().call);
        _waitingCalls.pop_front();
    }
    if (!_waitingCalls.empty())
        QTimer::singleShot(isFree ? 0ms : 100ms, _mainWindow.get(), [this] { runWaitingCall(); });
    if (call)
        call();
}

// Notices

void PAApp::forwardToRootWidget(std::string_view sender, std::string_view action, std::string_view argument)
{
    callLater(
        [this, sender = std::string(sender), action = std::string(action), argument = std::string(argument)] {
            if (PKRootWidget* const root = rootWidget())
                root->sendAction(sender, action, argument);
        });
}

void PAApp::broadcastNotification(int flags, const PKObject* hint)
{
    if (!isMainThread())
        return;
    std::vector<PKWeakPointer<PKWidgetBase>> roots;
    for (PANativeRootWidget* pane : PANativeRootWidget::all()) {
        roots.emplace_back(pane->owner());
        if (flags & Notice::documentChanged) // the document may have a new name
            pane->showDocumentTitle();
    }
    for (const auto& root : roots) {
        if (root)
            root->onUpdate(flags, hint);
    }
}

void PAApp::postNotification(int flags, std::unique_ptr<PKObject> hint)
{
    const auto* path = dynamic_cast<const PKStringObject*>(hint.get());
    if (flags == Notice::documentChanged && path)
        callLater([this, path = path->value] { announceChange(path); });
    else
        PACoreApp::postNotification(flags, std::move(hint));
}

// At most four times a second: while rides come in, their athlete changes a hundred times a second, and every
// list and chart would follow.
void PAApp::announceChange(const std::string& path)
{
    if (const auto [entry, isNew] = _changedAgain.try_emplace(path, false); !isNew) {
        entry->second = true;
        return;
    }
    QTimer::singleShot(250ms, Qt::PreciseTimer, &_timerContext, [this, path] {
        if (_changedAgain.extract(path).mapped())
            announceChange(path);
    });
    sendStringNotification(Notice::documentChanged, path);
}

// The exit

void PAApp::quitApplication()
{
    for (const auto& tree : widgetTrees()) {
        if (tree)
            tree->commitPending();
    }
    // The desktop's own dialog for files runs a loop that Qt does not end.
    if (auto* const fileDialog = qobject_cast<QFileDialog*>(QApplication::activeModalWidget()))
        fileDialog->reject();
    QCoreApplication::exit(); // quit would ask the windows, and a dialog says no
}

void PAApp::closeWindows()
{
    stopTimersAndWatchers();
    _isWindowReady = false;
    // In a single call: while a box is open, others are made, and would lay theirs over it.
    callLater([calls = std::exchange(_waitingCalls, {})] {
        for (const WaitingCall& waiting : calls) {
            if (!waiting.needsWindow)
                waiting.call();
        }
    });
    if (_mainWindow) {
        _mainWindow->storeState();
        _mainWindow->hide();
        _mainWindow->leaveDocuments();
    }
    for (const auto& tree : widgetTrees()) {
        if (auto* dialog = dynamic_cast<PKModelessDialog*>(tree.get()))
            dialog->endDialog("cancel");
    }
    _mainWindow.reset();
    QCoreApplication::processEvents();
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
}
