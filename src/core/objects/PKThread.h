#pragma once

#include "core/objects/PKObject.h"

#include <atomic>
#include <condition_variable>
#include <mutex>

// Shared by the PKThread object and the running body, so that either may end first.
struct PKThreadControl {
    void requestQuit(); // does nothing once the body has finished

    std::mutex mutex;
    std::condition_variable finishedCondition;
    bool started = false;
    bool finished = false;
    bool deleteWhenFinished = false;
    std::atomic<bool> ownerGone { false };
    std::atomic<bool> quitRequested { false }; // bodies poll it, some for every sample
};

// A background activity. Bodies poll shouldQuit and return early. To part with a thread that may still run,
// call quitAndDelete.
class PKThread : public PKObject {
public:
    // Without a name the thread takes the first 8 characters of its identifier.
    explicit PKThread(std::string_view name = {});
    ~PKThread() override;

    virtual void run() { }
    virtual void requestQuit();
    virtual void quitAndWait();
    // Deletes the object: now when no body runs, else as soon as the body has returned.
    virtual void quitAndDelete();

    static const PKThread* current(); // the thread whose body calls; null on others
    void start();
    void wait() const; // returns at once when never started
    bool isFinished() const;
    bool shouldQuit() const { return _control->quitRequested.load(std::memory_order_relaxed); }
    const std::string& identifier() const { return _identifier; }
    const std::shared_ptr<PKThreadControl>& control() const { return _control; }

private:
    struct Body {
        PKThread* thread;
        std::shared_ptr<PKThreadControl> control;
    };
    static void threadEntry(void* body);
    static void finish(const Body&);

    std::shared_ptr<PKThreadControl> _control = std::make_shared<PKThreadControl>();
    std::string _identifier;
};

// Holds a thread that may still run: letting go asks it to quit, and it deletes itself when its body is over.
struct PKQuitAndDelete {
    void operator()(PKThread* thread) const { thread->quitAndDelete(); }
};
using PKRunningThread = std::unique_ptr<PKThread, PKQuitAndDelete>;
