/*
 * Runs a PKThread's body on a thread that the application starts, and settles when the object may
 * be deleted. start hands a Body to threadEntry, which runs it and calls finish; that tells the
 * application, then deletes the object or wakes those who wait. Object and body share the control,
 * whose mutex guards the decision between the two ends.
 */
#include "core/objects/PKThread.h"

#include "core/app/PKApp.h"

#include <exception>

namespace {
// Runs the thread's body and answers why it ended early, if it did.
std::string runBody(PKThread& thread)
{
    // An exception becomes a text here, so that threadEntry still reaches finish and nobody waits
    // forever.
    try {
        thread.run();
        return {};
    } catch (const std::exception& error) {
        return error.what();
    } catch (...) {
        return "unknown exception";
    }
}
} // namespace

PKThread::PKThread(std::string_view name)
    : PKObject(name)
{
    if (auto* app = PKApp::current())
        _identifier = app->newUUID();
    if (name.empty())
        setName(std::string_view(_identifier).substr(0, 8));
}

PKThread::~PKThread()
{
    _control->ownerGone = true;
}

void PKThreadControl::requestQuit()
{
    std::lock_guard lock(mutex);
    if (!finished)
        quitRequested = true;
}

void PKThread::requestQuit()
{
    _control->requestQuit();
}

void PKThread::quitAndWait()
{
    requestQuit();
    wait();
}

void PKThread::quitAndDelete()
{
    {
        std::lock_guard lock(_control->mutex);
        // finish looks at deleteWhenFinished under the same mutex, so either this call or finish
        // deletes the object, not both.
        if (_control->started && !_control->finished) {
            _control->quitRequested = true;
            _control->deleteWhenFinished = true;
            return;
        }
    }
    delete this;
}

void PKThread::wait() const
{
    std::unique_lock lock(_control->mutex);
    _control->finishedCondition.wait(lock, [this] { return _control->finished || !_control->started; });
}

bool PKThread::isFinished() const
{
    std::lock_guard lock(_control->mutex);
    return _control->finished;
}

void PKThread::start()
{
    {
        std::lock_guard lock(_control->mutex);
        // Set before the thread exists, so that a wait right after start does not return at once.
        _control->started = true;
    }
    auto body = std::make_unique<Body>(this, _control);
    try {
        PKApp::current()->startThread(threadEntry, body.get());
        // From here on threadEntry owns the Body. After a failed start it stays here, and finish
        // ends the thread as usual.
        body.release();
    } catch (const std::exception& error) {
        PKApp::current()->log("ERROR: thread %s did not start: %s", name(), error.what());
        finish(*body);
    }
}

static thread_local const PKThread* runningThread = nullptr;

const PKThread* PKThread::current()
{
    return runningThread;
}

void PKThread::threadEntry(void* argument)
{
    const std::unique_ptr<Body> body(static_cast<Body*>(argument));
    // The object may be gone before its thread gets to run; then only the control can be asked.
    if (body->control->ownerGone)
        return;
    // A copy, as the object may be gone when a failure is logged.
    const std::string name = body->thread->name();
    runningThread = body->thread;
    if (auto failure = runBody(*body->thread); !failure.empty())
        PKApp::current()->log("ERROR: thread %s failed: %s", name, failure);
    runningThread = nullptr;
    finish(*body);
}

void PKThread::finish(const Body& body)
{
    auto& control = *body.control;
    if (control.ownerGone)
        return;
    // Lets the queue go on, also after a job that failed before it handed itself back.
    PKApp::current()->threadFinished(body.thread);

    std::unique_lock lock(control.mutex);
    if (control.deleteWhenFinished) {
        // Nobody waits for a thread that was given up.
        lock.unlock();
        delete body.thread;
        return;
    }
    // Once a thread counts as finished, the application may go: nothing below may use it.
    control.finished = true;
    control.finishedCondition.notify_all();
}
