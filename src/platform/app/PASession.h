#pragma once

#include <memory>
#include <string>

class FileLock;

// One run of the program, whatever it does: locks the data folder and the library, opens both, and at its end
// waits for everything that still writes, then closes them in order.
class PASession {
public:
    PASession();
    ~PASession();
    PASession(const PASession&) = delete;
    PASession& operator=(const PASession&) = delete;

    enum class Lock { Taken, Busy, Failed }; // busy: another run has it
    Lock takeLock(std::string& error);
    // Takes the lock, unless takeLock has, and opens settings and library. False when the program cannot run,
    // with a text unless the user chose so. Without a library the caller has to make a home document.
    [[nodiscard]] bool start(std::string& error);
    // Whether a session is closing its documents. For the main thread.
    static bool isEnding() { return _isEnding; }

private:
    static void closeDocuments();

    static inline bool _isEnding = false;
    std::unique_ptr<FileLock> _dataFolderLock;
};
