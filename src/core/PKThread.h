#pragma once

#include "core/PKObject.h"

#include <condition_variable>
#include <mutex>

// Shared by the PKThread object and the running body, so that either may end first.
struct PKThreadControl {
    std::mutex mutex;
    std::condition_variable finishedCondition;
    bool finished = false;
    bool ownerGone = false;
    bool quitRequested = false;
    bool deleteWhenFinished = false;
};

// A background activity. Bodies poll shouldQuit and return early.
class PKThread : public PKObject {
public:
    // Without a name the thread is named after the first 8 characters of its identifier.
    explicit PKThread(std::string_view name = {});
    ~PKThread() override;

    virtual void run() { }
    virtual void requestQuit();
    virtual void quitAndWait();
    // Deletes a finished thread now, a running one when its body has returned.
    virtual void quitAndDelete();

    void start();
    void wait() const;
    bool isFinished() const;
    bool shouldQuit() const;
    const std::string& identifier() const { return _identifier; }

private:
    static void threadEntry(void* thread);

    std::shared_ptr<PKThreadControl> _control = std::make_shared<PKThreadControl>();
    std::string _identifier;
};
