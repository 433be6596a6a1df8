#include "platform/shell/PAProgram.h"

#include "core/graphics/colorConstants.h"
#include "core/text/numbers.h"
#include "mainwindow/import/PKDeviceAgentPage.h"
#include "online/upgrade/PKUpgradeZEQ3Thread.h"
#include "platform/app/PAApp.h"
#include "platform/drawing/PAImage.h"
#include "platform/qtTexts.h"
#include "platform/window/PATypingFilter.h"
#include "widgets/dialogs/PKDialogHooks.h"

#include <QApplication>
#include <QDir>
#include <QIcon>
#include <QProcess>

#include <malloc.h>

namespace {

// Replaces Qt's abort, which follows a page of advice for programmers.
void endWithoutDisplay(QtMsgType type, const QMessageLogContext&, const QString&)
{
    if (type != QtFatalMsg)
        return;
    std::fputs("ZEQ4 needs a display and was unable to open one.\n", stderr);
    std::_Exit(1);
}

// How much larger GNOME's "Large Text" is: 1 where that is off, or is not told within a second
double textScaleOfDesktop()
{
    QProcess settings;
    settings.start("gsettings", { "get", "org.gnome.desktop.interface", "text-scaling-factor" });
    if (!settings.waitForFinished(1000)) {
        settings.kill();
        settings.waitForFinished();
    }
    const double scale = settings.readAllStandardOutput().toDouble();
    return scale >= 0.5 && scale <= 3 ? scale : 1; // what GNOME allows
}

// Has Qt use X11 on a Chromebook: ChromeOS breaks the Wayland connection at a popup that is moved before it
// shows, as Qt 6.8 does with each menu. The variable stays set, as other Qt programs, opened by this one,
// would end in the same way.
void avoidWaylandOfChromeOS()
{
    if (qEnvironmentVariableIsSet("SOMMELIER_VERSION") && !qEnvironmentVariableIsSet("QT_QPA_PLATFORM"))
        qputenv("QT_QPA_PLATFORM", "xcb;wayland");
}

constexpr const char* waylandDpi = "QT_WAYLAND_FORCE_DPI";

// Lets everything grow with "Large Text" on Wayland, too, as Qt does on X11. Answers whether it did.
bool followLargeText()
{
    if (!qEnvironmentVariableIsSet("WAYLAND_DISPLAY")
        || !qgetenv("XDG_CURRENT_DESKTOP").split(':').contains("GNOME")
        || qEnvironmentVariableIsSet(waylandDpi) || qEnvironmentVariableIsSet("QT_SCALE_FACTOR"))
        return false;
    constexpr double usualDpi = 96;
    return qputenv(waylandDpi, QByteArray::number(roundToInt(usualDpi * textScaleOfDesktop())));
}

// Draws the icon in each size, as Qt would need a plugin that newer systems keep in a package of its own.
QIcon programIcon()
{
    PAImage drawing;
    drawing.loadNamedImage("icon_256x256", Colors::clear);
    QIcon icon;
    for (const int size : { 16, 32, 48, 64, 128, 256 })
        icon.addPixmap(QPixmap::fromImage(drawing.pixels({ size, size })));
    return icon;
}

} // namespace

void adjustHeaps()
{
#ifdef __GLIBC__
    // The C library would spread our short-lived threads over dozens of heaps, and each keeps what was freed
    // in it.
    constexpr int mostHeaps = 4;
    mallopt(M_ARENA_MAX, mostHeaps);
    // Raises the limit beyond which free memory at the end of a heap goes back to the system: twice the
    // largest block that was ever freed. At first a few channels of a ride are more, and each step of an
    // expression would take them anew. mallopt would fix the limit, which must grow on with the pictures that
    // charts are drawn through.
    constexpr size_t megabyte = 1 << 20;
    void* volatile block = std::malloc(megabyte);
    std::free(block);
#endif
}

std::unique_ptr<QApplication> makeQtApplication(char** argv, const std::string& session)
{
    adjustHeaps();
    QCoreApplication::setAttribute(Qt::AA_ShareOpenGLContexts); // for pages of the web
    QCoreApplication::setApplicationName("ZEQ4");
    QGuiApplication::setDesktopFileName("com.zeq4.zeq4");
    avoidWaylandOfChromeOS();
    const bool followsLargeText = followLargeText();
    // Qt must not read our other arguments. It keeps these for as long as it runs.
    static std::string option = "-session", id = session;
    static char* arguments[] = { argv[0], option.data(), id.data(), nullptr };
    static int count = id.empty() ? 1 : 3;
    const QtMessageHandler usualHandler = qInstallMessageHandler(endWithoutDisplay);
    auto application = std::make_unique<QApplication>(count, arguments);
    qInstallMessageHandler(usualHandler);
    // Each program that this one opens would inherit what was meant for this start. Qt has read the scale and
    // the id by now, but on Wayland it still needs the token, and uses it up.
    if (followsLargeText)
        qunsetenv(waylandDpi);
    qunsetenv("DESKTOP_STARTUP_ID");
    if (QGuiApplication::platformName() == "xcb")
        qunsetenv(activationTokenVariable);
    return application;
}

PAProgram::PAProgram(PAApp& app)
    : _app(app)
    , _signals([&app] {
        app.setAttended(false);
        app.quitApplication();
    })
{
    QApplication::setWindowIcon(programIcon());
}

int PAProgram::run(const std::vector<std::string>& arguments)
{
    // Starts inside the event loop, which forgets a request to end that came before it.
    _app.callLater([&] { start(arguments); });
    QCoreApplication::exec();
    end();
    return _status;
}

void PAProgram::start(const std::vector<std::string>& arguments)
{
    // Offscreen, the start could only show a refusal, which nobody could click away.
    _app.setAttended(QGuiApplication::platformName() != "offscreen");
    std::string error;
    _session.emplace();
    const Start start = becomeFirstOrHandOver(arguments, error);
    if (start == Start::HandedOver)
        endBusyPointer();
    if (start == Start::HandedOver || hasExitSignalCome())
        return _app.quitApplication();
    if (start == Start::First) {
        _server.emplace([this](const HandedMessage& message) { receive(message); });
        _app.openArguments(arguments);
        if (_session->start(error)) {
            // Leaves the folder of the recording that is opened, where some desktops start the program: a
            // stick could not be ejected while it runs. Not earlier, as ZEQ_ADDRESSES may name a file there.
            QDir::setCurrent(QDir::homePath());
            showFirstWindow();
            return _app.setAttended(!hasExitSignalCome());
        }
    }
    _server.reset();
    _status = 1;
    if (!error.empty()) {
        if (_app.isAttended())
            _app.PKApp::showError(error); // prints it in the terminal, too
        _app.showError(error);
    }
    _app.quitApplication();
}

// Becomes the running program, or hands its arguments to the one that has the lock, which may not listen yet,
// or no more.
PAProgram::Start PAProgram::becomeFirstOrHandOver(
    const std::vector<std::string>& arguments, std::string& error)
{
    constexpr float pause = 0.02f;
    const QDeadlineTimer deadline(std::chrono::seconds(5));
    auto messages = messagesWithArguments(arguments);
    while (true) {
        const PASession::Lock lock = _session->takeLock(error);
        if (lock != PASession::Lock::Busy)
            return lock == PASession::Lock::Taken ? Start::First : Start::Refused;
        if (handToFirstStart(messages, deadline))
            return Start::HandedOver;
        if (deadline.hasExpired() || hasExitSignalCome()) {
            error = "ZEQ4 is already running, but does not answer. If it is open in another session of your "
                    "account, such as a remote desktop, quit it there. If not, try again in a minute.";
            return Start::Refused;
        }
        _app.sleepSeconds(pause);
    }
}

void PAProgram::showFirstWindow()
{
    if (!_app.homeDocument())
        return dialogHooks().runFirstTimeDialog();
    if (const std::string message = interruptedUpgradeMessage(*_app.homeDocument()); !message.empty())
        _app.whenWindowIsFree([this, message] { _app.showError(message); });
    _app.newMainWindow();
}

void PAProgram::receive(const HandedMessage& message)
{
    switch (message.code) {
    case HandedMessage::arguments:
        _app.openArguments(argumentsIn(message));
        break;
    case HandedMessage::deviceAgentFiles:
    case HandedMessage::moreDeviceAgentFiles:
        _app.whenWindowIsFree([text = message.text] { PKDeviceAgentPage::run(text); });
        break;
    default:
        return;
    }
    _app.raiseWindow();
}

void PAProgram::end()
{
    const PATypingFilter typing; // whoever has quit the program goes on in another one
    _server.reset(); // a start that comes now waits for the lock
    _app.closeWindows();
    _session.reset();
    QCoreApplication::processEvents(); // delivers the messages of the last saves
}
