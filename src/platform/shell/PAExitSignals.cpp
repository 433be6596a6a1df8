#include "platform/shell/PAExitSignals.h"

#include <fcntl.h>
#include <unistd.h>

#include <atomic>
#include <cerrno>
#include <csignal>
#include <QCoreApplication>
#include <QSocketNotifier>

namespace {
// A handler may do next to nothing: it puts a byte into the pipe, which wakes the event loop.
int signalPipe[2] = { -1, -1 };
std::atomic<bool> hasSignalCome = false;

void noteSignal(int)
{
    const int interruptedError = errno;
    hasSignalCome = true;
    [[maybe_unused]] const auto written = write(signalPipe[1], "x", 1); // a full pipe wakes it as well
    errno = interruptedError;
}
} // namespace

void catchExitSignals()
{
    if (pipe2(signalPipe, O_CLOEXEC | O_NONBLOCK) != 0)
        return;
    struct sigaction action = {};
    action.sa_handler = noteSignal;
    action.sa_flags = SA_RESTART;
    for (const int signal : { SIGTERM, SIGINT, SIGHUP })
        sigaction(signal, &action, nullptr);
}

bool hasExitSignalCome()
{
    return hasSignalCome;
}

PAExitSignals::PAExitSignals(std::function<void()> end)
    : _end(std::move(end))
{
    qApp->installEventFilter(this);
    if (signalPipe[0] < 0)
        return;
    connect(
        new QSocketNotifier(signalPipe[0], QSocketNotifier::Read, this), &QSocketNotifier::activated, [this] {
            for (char byte; read(signalPipe[0], &byte, 1) == 1;) { }
            _end();
        });
}

// Ends the program with the desktop's session, where Qt would ask every window, and a dialog says no.
bool PAExitSignals::eventFilter(QObject* receiver, QEvent* event)
{
    if (event->type() != QEvent::Quit || receiver != qApp)
        return false;
    _end();
    return true;
}
