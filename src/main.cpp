/*
 * Answers the command line and exits, or else builds the application and runs it.
 */
#include "platform/app/PAApp.h"
#include "platform/shell/commandLine.h"
#include "platform/shell/PAProgram.h"
#include "registerRooms.h"

#include <QApplication>

int main(int argc, char** argv)
{
    const CommandLine commandLine = parseCommandLine({ argv + std::min(argc, 1), argv + argc });
    if (!commandLine.answer.empty()) {
        std::fprintf(commandLine.isWrong ? stderr : stdout, "%s\n", commandLine.answer.c_str());
        return commandLine.isWrong ? 1 : 0;
    }

    // From here order matters: the Qt application is made before PAApp and so destroyed after it,
    // and the rooms are registered before the program runs.
    catchExitSignals();
    const auto qtApp = makeQtApplication(argv, commandLine.session);
    PAApp app;
    registerRooms();
    return PAProgram(app).run(commandLine.arguments);
}
