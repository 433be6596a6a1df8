#pragma once

#include "core/PKDocumentBase.h"

#include <mutex>

class PKUpdateThread;

// The update threads of one workout, athlete or home document: at most one runs and one waits. A thread holds
// the document open, calls its updateDocument, and saves and announces it only when something changed, which
// is what ends every circle of updates.
class PKDocumentUpdates {
public:
    explicit PKDocumentUpdates(PKDocumentBase&);
    ~PKDocumentUpdates();
    void start(std::string_view threadName);
    bool quitNoWait(); // asks both to quit; true when none is left
    bool isIdle() const;

private:
    friend PKUpdateThread;

    PKDocumentBase& _document;
    mutable std::mutex _mutex;
    std::unique_ptr<PKUpdateThread> _running;
    std::unique_ptr<PKUpdateThread> _waiting;
};
