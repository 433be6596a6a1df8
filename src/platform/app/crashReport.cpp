#include "platform/app/crashReport.h"

#include <csignal>
#include <cstring>
#include <ctime>
#include <execinfo.h>
#include <fcntl.h>
#include <unistd.h>

namespace {
// The handler runs in a program that may have lost its heap: all it needs is made beforehand.
char reportPath[4096];
char heading[256];

void writeText(int file, const char* text)
{
    [[maybe_unused]] const auto written = write(file, text, std::strlen(text));
}

void report(int signalNumber)
{
    const int file = open(reportPath, O_WRONLY | O_CREAT | O_APPEND | O_CLOEXEC, 0600);
    if (file >= 0) {
        writeText(file, heading);
        writeText(file,
            signalNumber == SIGABRT      ? "Aborted\n"
                : signalNumber == SIGFPE ? "Arithmetic error\n"
                : signalNumber == SIGILL ? "Illegal instruction\n"
                                         : "Access to memory that is not there\n");
        void* frames[100];
        backtrace_symbols_fd(frames, backtrace(frames, 100), file);
        writeText(file, "\n");
        close(file);
    }
    // The handler is gone by now, so this ends the program as it would have ended without us.
    raise(signalNumber);
}
} // namespace

bool installCrashReport(const std::string& path, const std::string& version)
{
    if (path.size() >= sizeof(reportPath))
        return false;
    std::strcpy(reportPath, path.c_str());
    const std::time_t now = std::time(nullptr);
    std::tm calendar;
    localtime_r(&now, &calendar);
    char started[40];
    std::strftime(started, sizeof(started), "%Y-%m-%d %H:%M:%S", &calendar);
    std::snprintf(heading, sizeof(heading), "ZEQ4 %s, started %s\n", version.c_str(), started);

    void* frame;
    backtrace(&frame, 1); // the first call loads a library, which the handler must not do

    static const CrashReportStack stack;
    struct sigaction action { };
    action.sa_handler = report;
    action.sa_flags = SA_ONSTACK | SA_RESETHAND | SA_NODEFER;
    for (const int signalNumber : { SIGSEGV, SIGBUS, SIGFPE, SIGILL, SIGABRT })
        sigaction(signalNumber, &action, nullptr);
    return true;
}

CrashReportStack::CrashReportStack()
{
    constexpr size_t size = 64 * 1024;
    _memory = std::make_unique_for_overwrite<char[]>(size);
    stack_t stack {};
    stack.ss_sp = _memory.get();
    stack.ss_size = size;
    sigaltstack(&stack, &_previous);
}

CrashReportStack::~CrashReportStack()
{
    sigaltstack(&_previous, nullptr);
}
