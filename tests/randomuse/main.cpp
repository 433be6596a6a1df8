// randomUse use SEED           the whole program with a monkey at it, until a signal ends it
// randomUse edit SEED LEDGER   the same, and its edits are written down
// randomUse check LEDGER TIME  whether the library loads, and has all that was edited until then

#include "core/app/waitUntilIdle.h"
#include "Ledger.h"
#include "Monkey.h"
#include "platform/app/PAApp.h"
#include "platform/shell/PAProgram.h"
#include "registerRooms.h"

#include <QApplication>
#include <QDeadlineTimer>
#include <QThread>
#include <QTimer>

using namespace std::chrono_literals;

namespace {

class Session {
public:
    Session(unsigned seed, const std::string& ledgerPath)
        : _monkey(seed)
    {
        if (!ledgerPath.empty()) {
            _ledger.emplace(ledgerPath);
            // Dialogs have returned by now, and no document is closed yet.
            QObject::connect(
                qApp, &QCoreApplication::aboutToQuit, &_monkey, [this] { _ledger->takeStock(); });
        }
        tick();
    }

private:
    void tick()
    {
        QTimer::singleShot(40ms, &_monkey, [this] { tick(); }); // first, as a step may stay in a dialog
        // Each key of a step lets timers run, too.
        const int loopLevel = QThread::currentThread()->loopLevel();
        if (!PAApp::current()->rootWidget() || loopLevel == _steppingLevel)
            return;
        tellOfStall();
        // Going on would save an edit that nobody thought of saving.
        if (_ledger && _ledger->takeStock() && _monkey.happensOnceIn(4))
            _rest.setRemainingTime(10s);
        if (!_rest.hasExpired())
            return;
        const int outerLevel = std::exchange(_steppingLevel, loopLevel);
        _monkey.step();
        _steppingLevel = outerLevel;
    }

    // By this thread's share of the processor, which other work on the machine does not change.
    void tellOfStall()
    {
        timespec spent;
        clock_gettime(CLOCK_THREAD_CPUTIME_ID, &spent);
        const long now = spent.tv_sec * 1000 + spent.tv_nsec / 1'000'000;
        if (const long stall = now - std::exchange(_lastTick, now); stall > 200 && stall != now)
            std::printf("STALL %ld ms\n", stall);
    }

    Monkey _monkey;
    std::optional<Ledger> _ledger;
    QDeadlineTimer _rest;
    int _steppingLevel = 0;
    long _lastTick = 0;
};

int check(PAApp& app, const std::string& ledgerPath, double time)
{
    PASession session;
    if (std::string error; !session.start(error) || !app.homeDocument()) {
        std::printf("FAULT It does not start. %s\n", error.c_str());
        return 1;
    }
    app.programReady(); // scans, as every start does
    waitUntilIdle();
    return checkLibrary(ledgerPath, time) ? 0 : 1;
}

} // namespace

int main(int argc, char** argv)
{
    std::vector<std::string> arguments(argv, argv + argc);
    arguments.resize(4);
    catchExitSignals();
    const auto qtApp = makeQtApplication(argv);
    PAApp app;
    registerRooms();
    if (arguments[1] == "check")
        return check(app, arguments[2], std::stod(arguments[3]));
    const Session session(unsigned(std::stoul(arguments[2])), arguments[3]);
    return PAProgram(app).run({});
}
