#include "platform/app/PASession.h"

#include "athlete/library/PKSettingsDocument.h"
#include "core/app/PKApp.h"
#include "core/documents/PKHomeDocumentBase.h"
#include "core/text/text.h"
#include "platform/app/crashReport.h"
#include "platform/app/openLibrary.h"
#include "platform/app/sendCrashReport.h"
#include "platform/files/giveToPeopleOf.h"
#include "platform/files/isLockTaken.h"
#include "platform/files/libraryLock.h"
#include "platform/files/systemReason.h"

#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>

// A lock that the system frees however the process ends. A file that locks by merely being there would keep
// the user out for good after a kill at the wrong moment.
class FileLock {
public:
    explicit FileLock(const std::string& path)
    {
        makeFileForPeople(path, 0600);
        _descriptor = open(path.c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0600);
    }
    ~FileLock()
    {
        if (isOpen())
            close(_descriptor);
    }
    FileLock(const FileLock&) = delete;
    FileLock& operator=(const FileLock&) = delete;

    bool isOpen() const { return _descriptor >= 0; }
    // Where the file system knows no locks, nobody else has this one.
    bool take() const { return flock(_descriptor, LOCK_EX | LOCK_NB) == 0 || !isLockTaken(errno); }

private:
    int _descriptor;
};

namespace {

void countStart(PKSettingsDocument& settings)
{
    settings.setCrashCounter(settings.crashCounter() + 1); // a clean exit sets it back
    std::string error;
    if (!settings.saveDocumentNow(error))
        PKApp::current()->log("Error saving %s: %s", settings.path(), error);
}

void logOpenDocuments()
{
    auto& app = *PKApp::current();
    PKSharedLock lock("logOpenDocuments", app.documentMutex());
    const auto documents = app.openDocuments();
    std::string text = formatString("There are %u open documents:\n", unsigned(documents.size()));
    for (const auto* document : documents) {
        text += formatString("  %u: %s\n", unsigned(document->handleCount()), document->documentTitle());
        for (const auto& [handle, opener] : document->handles())
            text += formatString("      %s (%s line %u)\n", handle, opener.file, opener.line);
    }
    app.log("%s", text);
}

bool hasOtherDocuments()
{
    auto& app = *PKApp::current();
    PKSharedLock lock("hasOtherDocuments", app.documentMutex());
    return std::ranges::any_of(app.openDocuments(), [&](const PKDocumentBase* document) {
        return document != app.homeBase() && document != app.settingsBase();
    });
}

} // namespace

PASession::PASession() = default;

PASession::Lock PASession::takeLock(std::string& error)
{
    auto& app = *PKApp::current();
    const std::string folder = app.dataFolder();
    if (!app.makeFolder(folder, error)) {
        error = formatString("Unable to create %s. %s", folder, error);
        return Lock::Failed;
    }
    auto lock = std::make_unique<FileLock>(app.joinPath(folder, "zeq4.lock"));
    if (!lock->isOpen()) {
        error = formatString("Unable to write to %s. %s", folder, asSentence(systemReason(errno)));
        return Lock::Failed;
    }
    if (!lock->take()) {
        error = "ZEQ4 is already running.";
        return Lock::Busy;
    }
    _dataFolderLock = std::move(lock);
    return Lock::Taken;
}

bool PASession::start(std::string& error)
{
    if (!_dataFolderLock && takeLock(error) != Lock::Taken)
        return false;
    auto& app = *PKApp::current();
    if (!app.openSettingsDocument()) {
        error = formatString(
            "Unable to open the settings %s. Move that file away, and ZEQ4 starts with new ones.",
            app.settingsFilePath());
        return false;
    }
    auto& settings = *app.settingsDocument();
    const std::string crashes = app.joinPath(app.dataFolder(), "zeq4-crashes.txt");
    installCrashReport(crashes, app.versionString());
    countStart(settings);
    app.loadAddresses();
    sendCrashReport(crashes);

    error.clear(); // no text: openLibrary asks the user itself
    return openLibrary();
}

PASession::~PASession()
{
    if (!_dataFolderLock)
        return;
    _isEnding = true;
    closeDocuments();
    _isEnding = false;
    // The library is let go before the data folder: a start that waits for the folder's lock opens the
    // library next.
    unlockLibrary();
}

void PASession::closeDocuments()
{
    auto& app = *PKApp::current();
    constexpr float pause = 0.01f;
    const auto stopThreads = [&] {
        while (true) {
            const bool areJobsDone = app.quitBackgroundThreads();
            if (app.stopDocumentThreads() && areJobsDone)
                return;
            app.waitSeconds(pause);
        }
    };
    stopThreads();

    // A document whose last save failed is still open: this is its last chance.
    app.finishSaves();
    constexpr float longestWait = 10;
    for (float waited = 0; hasOtherDocuments() && waited < longestWait; waited += pause)
        app.waitSeconds(pause);
    // After a save, threads bring the document's parents up to date: home and settings must stay open
    // meanwhile.
    stopThreads();
    if (hasOtherDocuments()) {
        logOpenDocuments();
        return;
    }
    app.closeHomeDocument();
    app.finishSaves();
    app.closeSettingsDocument();
    app.finishSaves();
}
