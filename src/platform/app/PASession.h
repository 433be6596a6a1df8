#pragma once

#include <memory>
#include <string>

class FileLock;

// One run of the program around whatever it does: has data folder and library for itself, opens both, and at
// its end waits for everything that still writes, then closes them in order.
class PASession {
public:
    PASession();
    ~PASession();
    PASession(const PASession&) = delete;
    PASession& operator=(const PASession&) = delete;

    enum class Lock { Taken, Busy, Failed }; // busy: another start has it
    Lock takeLock(std::string& error);
    // False when the program cannot run, with a text unless the user chose so. Without a library there is no
    // home document afterwards: it is up to the caller to make one. It takes the lock unless it has it.
    [[nodiscard]] bool start(std::string& error);
    // Whether one is closing its documents. For the main thread.
    static bool isEnding() { return _isEnding; }

private:
    static void closeDocuments();

    static inline bool _isEnding = false;
    std::unique_ptr<FileLock> _dataFolderLock;
};
