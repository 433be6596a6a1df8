#pragma once

#include "platform/app/PASession.h"
#include "platform/shell/PAExitSignals.h"
#include "platform/shell/secondStart.h"

#include <optional>

class PAApp;
class QApplication;

// Sets how much freed memory is kept at hand. Called before there are threads.
void adjustHeaps();

// Where there is no display, this says so and ends the process with 1.
std::unique_ptr<QApplication> makeQtApplication(char** argv, const std::string& session = {});

// The program from its start to its exit: the session, the first window, and what reaches it from outside.
class PAProgram {
public:
    explicit PAProgram(PAApp&);
    int run(const std::vector<std::string>& arguments); // the exit status

private:
    enum class Start { First, HandedOver, Refused };
    void start(const std::vector<std::string>& arguments);
    Start becomeFirstOrHandOver(const std::vector<std::string>& arguments, std::string& error);
    void showFirstWindow();
    void receive(const HandedMessage&);
    void end();

    PAApp& _app;
    PAExitSignals _signals;
    std::optional<PASession> _session;
    std::optional<PAFirstStartServer> _server;
    int _status = 0;
};
