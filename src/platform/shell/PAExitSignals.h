#pragma once

#include <functional>
#include <memory>
#include <QObject>

// From now on SIGTERM, SIGINT and SIGHUP do not end the process, but wait for a PAExitSignals. Call it before
// any thread is started.
void catchExitSignals();
bool hasExitSignalCome();

// Tells the main thread when the system or the desktop wants the program to end.
class PAExitSignals : public QObject {
public:
    explicit PAExitSignals(std::function<void()> end);

protected:
    bool eventFilter(QObject*, QEvent*) override;

private:
    std::function<void()> _end;
};
