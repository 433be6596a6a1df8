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

QDBusUnixFileDescriptor askToStayAwake()
{
    QDBusMessage request = QDBusMessage::createMethodCall(
        "org.freedesktop.login1", "/org/freedesktop/login1", "org.freedesktop.login1.Manager", "Inhibit");
    request << "sleep"
            << "ZEQ4"
            << "Workouts are being processed"
            << "block";
    const QDBusMessage reply = QDBusConnection::systemBus().call(request, QDBus::Block, 2000);
    return reply.arguments().isEmpty() ? QDBusUnixFileDescriptor()
                                       : reply.arguments().first().value<QDBusUnixFileDescriptor>();
}

} // namespace

// Without a login manager this only counts requests: nothing could send the machine to sleep, or be asked not
// to.
int PACoreApp::keepAwake(bool allowSleep)
{
    WakeLock& state = *_wakeLock;
    std::lock_guard guard(state.mutex);
    if (!allowSleep && state.requests++ == 0)
        state.lock = askToStayAwake();
    else if (allowSleep && state.requests > 0 && --state.requests == 0)
        state.lock = {};
    return state.requests;
}
