#pragma once

#include <memory>
#include <string>

class FileLock;

// One run of the program around whatever it does: has the data folder for itself, opens settings and library,
// and at its end waits for everything that still writes, then closes them in order.
class PASession {
public:
    PASession();
    ~PASession();
    PASession(const PASession&) = delete;
    PASession& operator=(const PASession&) = delete;

    enum class Lock { Taken, Busy, Failed }; // busy: another start has it
    Lock takeLock(std::string& error);
    // False with a text for the user when the program cannot run. Without a library there is no home document
    // afterwards: it is up to the caller to make one. It takes the lock unless it has it.
    [[nodiscard]] bool start(std::string& error);

private:
    std::unique_ptr<FileLock> _dataFolderLock;
};
