#include "core/documents/PKDocumentUpdates.h"

#include "core/app/PKApp.h"
#include "core/app/waitUntilIdle.h"
#include "core/documents/PKDocumentHost.h"

static std::atomic<int> runningUpdates;

class PKUpdateThread final : public PKThread {
public:
    PKUpdateThread(std::string_view name, PKDocumentUpdates& updates, std::string handle)
        : PKThread(name)
        , _updates(updates)
        , _handle(std::move(handle))
    {
    }
    void run() override
    {
        auto& document = _updates._document;
        try {
            _updates.run(*this);
        } catch (const std::exception& error) {
            PKApp::current()->log("ERROR: Updating %s: %s", document.path(), error.what());
        }
        _updates.startNext();
        document.closeDocument(_handle); // from here on the document may be gone, and its updates with it
        --runningUpdates;
    }

private:
    PKDocumentUpdates& _updates;
    std::string _handle;
};

void PKDocumentUpdates::start(std::string_view threadName)
{
    PKUniqueLock tree("PKDocumentUpdates::start", PKApp::current()->documentMutex());
    if (!_document.handleCount())
        return;
    std::unique_lock lock(_mutex);
    _threadName = threadName;
    _isWaiting = true;
    if (_isRunning)
        return;
    lock.unlock();
    startNext();
}

void PKDocumentUpdates::startNext()
{
    PKUniqueLock tree("PKDocumentUpdates::startNext", PKApp::current()->documentMutex());
    std::lock_guard lock(_mutex);
    _isRunning = std::exchange(_isWaiting, false);
    if (!_isRunning)
        return;
    const std::string handle = _document.addHandleToTree({});
    _thread.reset(new PKUpdateThread(_threadName, *this, handle));
    ++runningUpdates;
    _thread->start();
    // To end, the thread needs the lock held here: if it has finished already, it never began.
    _isRunning = !_thread->isFinished();
    if (!_isRunning)
        --runningUpdates;
    for (auto* open = _isRunning ? nullptr : &_document; open; open = open->parentDocument())
        open->removeHandle(handle);
}

void PKDocumentUpdates::run(PKThread& thread)
{
    _document.updateDocument(&thread);
    const auto* host = _document.host();
    // A document that cannot be saved stays modified, and every update would announce it again.
    if (!_document.isModified() || _document.isReadOnly() || !host || !host->reasonAgainstWriting().empty())
        return;
    // Tells of the change only after the save, with which the parent hears of it: who shows a workout also
    // asks her athlete, who would still answer from the workout as it was.
    std::string error;
    const bool isSaved = _document.saveDocumentNow(error);
    // Edits that could not be written go to a save in the background, which tells the user and tries again.
    if (!isSaved && _document.isModified() && !_document.saveDocument(error))
        PKApp::current()->log("Error saving %s: %s", _document.path(), error);
    _document.postDocumentChanged();
}

bool PKDocumentUpdates::quitNoWait()
{
    std::lock_guard lock(_mutex);
    _isWaiting = false;
    if (!_thread || _thread->isFinished())
        return true;
    _thread->requestQuit();
    return false;
}

bool PKDocumentUpdates::isIdle() const
{
    std::lock_guard lock(_mutex);
    return !_isRunning && (!_thread || _thread->isFinished());
}

bool isProgramIdle()
{
    auto& app = *PKApp::current();
    // Jobs come first, as they change documents. Updates and saves start each other before they end, under
    // the document mutex: its holder misses neither.
    if (app.hasQueuedThreads())
        return false;
    PKUniqueLock lock("isProgramIdle", app.documentMutex());
    return runningUpdates == 0 && !app.hasPendingSaves();
}

void waitUntilIdle()
{
    while (!isProgramIdle())
        PKApp::current()->waitSeconds(0.02f);
}
