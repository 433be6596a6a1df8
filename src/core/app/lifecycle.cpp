/*
 * Takes the program from its settings to its library and back down again. openSettingsDocument has
 * to succeed before openHomeDocument can find the library, and programReady does nothing without a
 * home document. On the way out, quitBackgroundThreads and stopDocumentThreads only ask and
 * report, without waiting, while the two close methods write their last values and give up the
 * handles. The crash counter runs through all of it: it is set to 1 once a run has lasted a while
 * and to 0 at a regular exit.
 */
#include "core/app/PKApp.h"
#include "core/documents/PKHomeDocumentBase.h"
#include "core/documents/PKSettingsDocumentBase.h"
#include "core/documents/sideCopies.h"
#include "core/objects/PKClassRegistry.h"

namespace {

// Opens a document; one of another kind is closed again.
template <class Document> Document* openAs(PKApp& app, std::string_view path, std::string& handle)
{
    auto* opened = app.openDocument(path, handle);
    auto* document = dynamic_cast<Document*>(opened);
    // The caller gets null and would never close it, so the handle has to be given back here.
    if (opened && !document)
        opened->closeDocument(handle);
    return document;
}

} // namespace

PKSettingsDocumentBase* PKApp::openSettingsDocument()
{
    log("Starting up %s", versionString());
    log("Executable is %s", executablePath());
    if (!_settingsDocument) {
        const auto path = settingsFilePath();
        // Lost settings are opened, too, where there is a backup: it takes their place.
        if (!isMissing(path) || hasBackup(path))
            _settingsDocument = openAs<PKSettingsDocumentBase>(*this, path, _settingsHandle);
        // Settings that are there but cannot be read are never replaced by blank ones.
        std::string blankHandle;
        auto* blank = !_settingsDocument && isMissing(path) ? makeSettingsFile(path, blankHandle) : nullptr;
        if (blank)
            _settingsDocument = openAs<PKSettingsDocumentBase>(*this, path, _settingsHandle);
        if (!_settingsDocument) {
            // After a failed opening the handle holds the reason in words. It is cleared next, so
            // that it cannot be taken for a real handle.
            log("Failed to open settings document: %s", _settingsHandle);
            _settingsHandle.clear();
        }
        // The blank document is kept until openAs has had its turn with the same path, and is
        // closed even if that failed.
        if (blank)
            blank->closeDocument(blankHandle);
    }
    if (!_settingsDocument)
        return nullptr;
    loadColorScheme(_settingsDocument->appearance());
    log("Crash detect is %u at startup (0 is normal).", _settingsDocument->crashCounter());
    log("Data store is %s", _settingsDocument->dataLocation());
    return _settingsDocument;
}

PKDocumentBase* PKApp::makeSettingsFile(std::string_view path, std::string& handle)
{
    std::string error;
    if (!makeFolder(parentFolder(path), error)) {
        log("Error saving new settings document: Unable to create %s. %s", parentFolder(path), error);
        return nullptr;
    }
    PKDocumentBase* settings;
    {
        PKUniqueLock lock("PKApp::openSettingsDocument", &_documentMutex);
        settings = newDocument(settingsExtension);
        if (!settings)
            return nullptr;
        // The handle is added under the same lock as the document is made, so no other holder of
        // the lock meets the document without one.
        handle = settings->addHandle({});
    }
    settings->setPath(path);
    // A failed save is only logged. The document is returned all the same, since the caller has to
    // close its handle.
    if (!settings->saveDocumentNow(error))
        log("Error saving new settings document: %s", error);
    return settings;
}

PKHomeDocumentBase* PKApp::openHomeDocument()
{
    if (!_settingsDocument)
        return nullptr;
    const auto path = homeFilePath(*_settingsDocument);
    // Without a library the first-run wizard makes one.
    if (!holdsLibrary(parentFolder(path))) {
        setHomeDocument(nullptr, {});
        return nullptr;
    }
    std::string handle;
    auto* home = openAs<PKHomeDocumentBase>(*this, path, handle);
    setHomeDocument(home, handle);
    if (!home)
        showError(handle);
    return home;
}

void PKApp::setHomeDocument(PKHomeDocumentBase* home, std::string_view handle)
{
    _homeDocument = home;
    // Without a document the text in handle is an error message, not a handle, and must not be
    // kept.
    _homeHandle = home ? handle : std::string_view();
    if (home)
        home->becameLibrary();
}

void PKApp::programReady()
{
    if (!rootWidget() || !_homeDocument)
        return;
    _homeDocument->chartLibraryFolder({}); // made and filled on first use
    // If the queue is empty, this starts at once. The import queued further down does not
    // interrupt it but waits for its end, as only a copy job makes a running scan give way.
    queueThread(createByName<PKThread>("PAScanFilesThread"));
    for (const auto& volume : mountedVolumes())
        volumeMounted(volume);
    queueThread(createByName<PKThread>("PAImportFilesThread"));

    log("Crash detect is %u on program ready (1 is normal).\n", _settingsDocument->crashCounter());
    // Resets the crash counter later: the restored chart is not built yet, and a crash of it must count.
    constexpr float probation = 10;
    startTimer("crashtimer", *this, probation, false);
    startChartExchange();
}

void PKApp::forgetCrashes(std::string_view)
{
    // A counter that is 1 already needs no further save.
    if (!_settingsDocument || _settingsDocument->crashCounter() == 1)
        return;
    _settingsDocument->setCrashCounter(1);
    std::string error;
    _settingsDocument->saveDocument(error);
}

void PKApp::startChartExchange()
{
    // One exchange at a time: two would write the same files, and the exit would wait for only one of them.
    if (_chartExchangeThread && !_chartExchangeThread->isFinished())
        return;
    _chartExchangeThread.reset(createByName<PKThread>("PKChartExchangeThread").release());
    if (_chartExchangeThread)
        _chartExchangeThread->start();
}

// Does not wait, so it has to be called again until it returns true. A chart exchange that still
// runs is asked to quit by the first call, and a later call finds it finished and drops it.
bool PKApp::quitBackgroundThreads()
{
    // Asks a thread to quit. True when it has finished, and is gone.
    auto quit = [](PKRunningThread& thread) {
        if (thread && thread->isFinished())
            thread.reset();
        if (thread)
            thread->requestQuit();
        return !thread;
    };
    bool done = quit(_chartExchangeThread);
    {
        PKUniqueLock lock("PKApp::quitBackgroundThreads", &_threadMutex);
        // The waiting jobs are asked as well, because threadFinished starts the next one as soon
        // as the running one ends. It is also what empties the queue.
        for (auto& thread : _threadQueue)
            thread->requestQuit();
        done &= _threadQueue.empty();
        for (auto& errand : _errands) {
            errand->requestQuit();
            // Finished errands stay in the list until runInBackground clears them out, so an empty
            // list cannot be the test here.
            done &= errand->isFinished();
        }
    }
    PKUniqueLock lock("PKApp::quitBackgroundThreads", &_devicesMutex);
    // The operator &= does not stop at the first false as && would, so every thread is asked in
    // the same round.
    for (auto& [path, mounted] : _devices)
        done &= quit(mounted.levelsThread);
    return done;
}

bool PKApp::stopDocumentThreads()
{
    PKUniqueLock lock("PKApp::stopDocumentThreads", &_documentMutex);
    bool done = !hasPendingSaves();
    for (auto* document : openDocuments())
        done &= document->quitThreadsNoWait();
    return done;
}

void PKApp::closeHomeDocument()
{
    if (!_homeDocument)
        return;
    auto* home = _homeDocument;
    // A copy, as setHomeDocument clears _homeHandle. The members are reset before the document is
    // closed, so nothing finds it through them while it goes.
    const auto handle = _homeHandle;
    setHomeDocument(nullptr, {});
    home->setRunRecordValue("CleanExit", "1");
    home->setRunRecordValue("AthleteCount", formatString("%u", home->athleteCount()));
    home->setModified(true);
    home->closeDocument(handle);
}

void PKApp::closeSettingsDocument()
{
    if (!_settingsDocument)
        return;
    // Taken out of the member first, so a second call returns at once.
    auto* settings = std::exchange(_settingsDocument, nullptr);
    settings->setCrashCounter(0);
    settings->setModified(true);
    log("Crash detect is %u at exit (0 is normal).\n", settings->crashCounter());
    settings->closeDocument(std::exchange(_settingsHandle, {}));
}

std::string PKApp::homeFilePath(const PKSettingsDocumentBase& settings) const
{
    return joinPath(settings.dataLocation(), homeFileName);
}
