#pragma once

#include <csignal>
#include <memory>
#include <string>

// From now on a crash leaves its backtrace at the end of that file, which the next start may send.
// The folder must exist. False when the file's name is too long.
bool installCrashReport(const std::string& path, const std::string& version);

// The crash handler's own stack, as an overflowing one has no room for the report. Every running thread holds
// one.
class CrashReportStack {
public:
    CrashReportStack();
    ~CrashReportStack();
    CrashReportStack(const CrashReportStack&) = delete;
    CrashReportStack& operator=(const CrashReportStack&) = delete;

private:
    std::unique_ptr<char[]> _memory;
    stack_t _previous;
};
