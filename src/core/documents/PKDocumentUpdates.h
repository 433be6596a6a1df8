#pragma once

#include "core/documents/PKDocumentBase.h"
#include "core/objects/PKThread.h"

#include <mutex>

// The update threads of one workout, athlete or home document: at most one runs and one waits for its turn. A
// thread holds the document open, calls its updateDocument, and saves and announces it only when something
// changed, which is what ends every circle of updates.
class PKDocumentUpdates {
public:
    explicit PKDocumentUpdates(PKDocumentBase& document)
        : _document(document)
    {
    }
    // Nothing happens to a document that nobody has open. The caller holds no update mutex.
    void start(std::string_view threadName);
    bool quitNoWait(); // drops the waiting update, asks the running one to quit; true when none runs
    bool isIdle() const;

private:
    friend class PKUpdateThread;
    void run(PKThread&);
    void startNext();

    PKDocumentBase& _document;
    mutable std::mutex _mutex; // taken after the application's document mutex
    std::string _threadName;
    PKRunningThread _thread; // the last one stays until the next starts
    bool _isRunning = false;
    bool _isWaiting = false;
};
