#include "platform/app/PACoreApp.h"

#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusUnixFileDescriptor>

#include <mutex>

struct PACoreApp::WakeLock {
    std::mutex mutex;
    int requests = 0;
    QDBusUnixFileDescriptor lock; // the computer stays awake while it is open, so a crash releases it as well
};

std::shared_ptr<PACoreApp::WakeLock> PACoreApp::makeWakeLock()
{
    return std::make_shared<WakeLock>();
}

namespace {

constexpr const char* workInHand = "Workouts are being processed";
constexpr const char* gnomeConnection = "ZEQ4 at work";

QDBusUnixFileDescriptor askToStayAwake()
{
    QDBusMessage request = QDBusMessage::createMethodCall(
        "org.freedesktop.login1", "/org/freedesktop/login1", "org.freedesktop.login1.Manager", "Inhibit");
    request << "sleep"
            << "ZEQ4" << workInHand << "block";
    const QDBusMessage reply = QDBusConnection::systemBus().call(request, QDBus::Block, 2000);
    return reply.arguments().isEmpty() ? QDBusUnixFileDescriptor()
                                       : reply.arguments().first().value<QDBusUnixFileDescriptor>();
}

// GNOME lets the computer sleep unless its own session manager has been asked, too. A request there lasts as
// long as its connection. Waits for no answer: other desktops give none.
void askGnomeToStayAwake()
{
    constexpr uint32_t noWindow = 0, againstSleep = 4;
    QDBusMessage request = QDBusMessage::createMethodCall(
        "org.gnome.SessionManager", "/org/gnome/SessionManager", "org.gnome.SessionManager", "Inhibit");
    request << "ZEQ4" << noWindow << workInHand << againstSleep;
    request.setAutoStartService(false);
    QDBusConnection::connectToBus(QDBusConnection::SessionBus, gnomeConnection).send(request);
}

} // namespace

// Without a login manager this only counts requests: nothing could send the machine to sleep, or be asked not
// to.
int PACoreApp::keepAwake(bool allowSleep)
{
    WakeLock& state = *_wakeLock;
    std::lock_guard guard(state.mutex);
    if (!allowSleep && state.requests++ == 0) {
        state.lock = askToStayAwake();
        askGnomeToStayAwake();
    } else if (allowSleep && state.requests > 0 && --state.requests == 0) {
        state.lock = {};
        QDBusConnection::disconnectFromBus(gnomeConnection);
    }
    return state.requests;
}
