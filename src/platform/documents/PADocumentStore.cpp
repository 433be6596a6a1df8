#include "platform/documents/PADocumentStore.h"

#include "core/app/PKApp.h"
#include "core/documents/PKSettingsDocumentBase.h"
#include "core/documents/sideCopies.h"
#include "core/encoding/PKReader.h"
#include "core/encoding/PKWriter.h"
#include "core/keys.h"
#include "core/text/shortList.h"
#include "platform/app/PACoreApp.h"
#include "platform/app/PASession.h"
#include "platform/documents/documentBackups.h"
#include "platform/files/links.h"
#include "platform/files/replaceFile.h"
#include "platform/files/systemReason.h"

#include <algorithm>
#include <cerrno>
#include <limits>
#include <map>
#include <QThread>

namespace {

bool isInDataStore(std::string_view path)
{
    const auto* settings = PKApp::current()->settingsBase();
    return settings && settings->isInDataStore(path);
}

bool hasBackups(const PKDocumentKind& kind, std::string_view path)
{
    return kind.backups == PKDocumentKind::Backups::Always
        || (kind.backups == PKDocumentKind::Backups::InDataStore && isInDataStore(path));
}

bool mayOpen(const PKDocumentKind& kind, std::string_view path)
{
    return !(kind.isTaken && kind.isTaken()) && (!kind.onlyInDataStore || isInDataStore(path));
}

} // namespace

// A document on its way from the disk into the store, or the reason why there is none.
struct LoadedDocument {
    std::unique_ptr<PKDocumentBase> document;
    PADocumentHost* host = nullptr;
    std::string bytes;
    unsigned writes = 0; // of the file, before it was read
    std::string error;
    bool isDamaged = false; // read, but not understood
};

PADocumentStore::PADocumentStore(std::function<void(const std::string&)> tellUser)
    : _tellUser(std::move(tellUser))
{
}

void PADocumentStore::destroyAll()
{
    // Children first: they were opened after their parents.
    while (!_entries.empty()) {
        const Entry last = std::move(_entries.back());
        _entries.pop_back();
    }
}

// Opening

PKDocumentBase* PADocumentStore::open(std::string_view path, std::string& handle, const PKOpener& opener)
{
    auto& app = *PKApp::current();
    const auto* kind = findDocumentKind(app.fileExtension(path));
    const std::string file = path.empty() ? std::string() : resolvedPath(path);
    while (true) {
        {
            PKUniqueLock lock("PAApp::openDocument", app.documentMutex());
            if (auto* document = findFile(file)) {
                handle = document->addHandleToTree(handle, opener);
                return document;
            }
            if (!kind || !mayOpen(*kind, path))
                return nullptr;
        }
        // Reads the file without the document mutex, so that everybody else can go on.
        LoadedDocument loaded = load(*kind, path);
        const bool isLost = !loaded.document && !isGoing(file) && app.isMissing(path);
        if ((loaded.isDamaged || isLost) && hasBackups(*kind, path))
            loaded = recover(*kind, path, std::move(loaded));
        if (!loaded.document) {
            handle = loaded.error;
            return nullptr;
        }

        PKUniqueLock lock("PAApp::openDocument", app.documentMutex());
        // Another thread has opened the document meanwhile, or has written the file since it was read.
        if (findFile(file) || isGoing(file) || writesOf(file) != loaded.writes)
            continue;
        auto* document = add(std::move(loaded.document), *loaded.host);
        document->setName(path);
        if (auto* parent = kind->findParent ? kind->findParent(path) : nullptr)
            parent->addChildDocument(*document);
        handle = document->addHandleToTree({}, opener);
        document->documentOpened();
        lock.release();
        if (hasBackups(*kind, path)) {
            std::lock_guard backups(_backups);
            keepBackup(file, loaded.bytes);
        }
        return document;
    }
}

LoadedDocument PADocumentStore::load(const PKDocumentKind& kind, std::string_view path)
{
    const std::string file = resolvedPath(path);
    const unsigned writes = writesOf(file);
    std::string bytes, error;
    PKFileAttributes attributes;
    if (path.empty())
        error = "Filename is required.";
    else if (isGoing(file))
        error = formatString("Unable to read %s. %s", path, systemReason(ENOENT));
    else if (PKApp::current()->fileAttributes(path, attributes)
        && attributes.size > std::numeric_limits<uint32_t>::max())
        error = formatString("Unable to read %s. %s", path, systemReason(EFBIG));
    else if (!PKApp::current()->readFile(path, bytes, error))
        error = formatString("Unable to read %s. %s", path, error);
    LoadedDocument loaded;
    if (error.empty())
        loaded = parse(kind, path, std::move(bytes));
    else
        loaded.error = error;
    loaded.writes = writes;
    if (!loaded.document)
        PKApp::current()->log("%s", loaded.error);
    return loaded;
}

LoadedDocument PADocumentStore::parse(const PKDocumentKind& kind, std::string_view path, std::string bytes)
{
    auto& app = *PKApp::current();
    LoadedDocument loaded;
    loaded.bytes = std::move(bytes);
    std::string reason;
    try {
        auto document = kind.create();
        auto host = std::make_unique<PADocumentHost>(*this, *document, kind, path);
        loaded.host = host.get();
        document->attachHost(std::move(host));
        PKMemoryReader reader(loaded.bytes, path);
        if (document->loadDocument(reader, app.fileExtension(path), reason)) {
            document->setModified(false);
            loaded.host->noteLoaded(loaded.bytes);
            loaded.document = std::move(document);
            return loaded;
        }
        loaded.isDamaged = !document->isRefusedForBuild();
        loaded.error = loaded.isDamaged ? formatString("Unable to load contents of %s.", path) : reason;
        if (loaded.isDamaged && !reason.empty())
            app.log("%s: %s", path, reason);
    } catch (const std::exception& exception) {
        loaded.isDamaged = true;
        loaded.error = formatString("Unable to load contents of %s.", path);
        if (kind.extension == homeExtension)
            app.logUnlocked(formatString(
                "An exception was thrown attempting to open %s: %s", path, std::string(exception.what())));
        else
            app.log("%s: %s", path, std::string(exception.what()));
    }
    return loaded;
}

// The newest copy that loads takes the place of a lost or damaged file. The damaged one stays beside it.
LoadedDocument PADocumentStore::recover(
    const PKDocumentKind& kind, std::string_view path, LoadedDocument damaged)
{
    const std::string file = resolvedPath(path);
    std::lock_guard backups(_backups);
    if (writesOf(file) != damaged.writes)
        return load(kind, path); // another thread has just recovered it
    for (int generation = 1; generation <= backupGenerations; ++generation) {
        std::string bytes, error;
        if (!PKApp::current()->readFile(backupPath(file, generation), bytes, error))
            continue;
        if (LoadedDocument copy = parse(kind, path, std::move(bytes)); copy.document)
            return takePlace(file, std::move(copy), std::move(damaged),
                "Its last good copy was opened instead; what changed since then is missing.");
    }
    if (kind.extension != homeExtension)
        return damaged;
    // Makes a new home: the athletes have files of their own, and the next scan lists them.
    PKMemoryWriter blank(path);
    if (!kind.create()->writeDocument(blank))
        return damaged;
    return takePlace(file, parse(kind, path, blank.takeBytes()), std::move(damaged),
        "A new one was made: the athletes are all there, but what the preferences said is missing.");
}

LoadedDocument PADocumentStore::takePlace(
    const std::string& file, LoadedDocument loaded, LoadedDocument damaged, std::string_view outcome)
{
    auto& app = *PKApp::current();
    std::string error, keptAs;
    const bool isKept = damaged.isDamaged && keepAside(file, keptAs, error);
    if (isKept != damaged.isDamaged || !replaceFile(file, loaded.bytes, error)) {
        const std::string reason = formatString("Unable to replace %s. %s", file, error);
        app.log("%s", reason);
        damaged.error += "\n\n" + reason;
        if (isKept) // the file is still in its old place, too: each try would add a name
            app.deleteFile(keptAs, error);
        return damaged;
    }
    noteWrite(file);
    loaded.writes = writesOf(file);
    const std::string report = formatString("%s was %s. %s", file, isKept ? "damaged" : "gone", outcome)
        + (isKept ? formatString(" The damaged file is kept as %s.", keptAs) : "");
    tell(report);
    return loaded;
}

PKDocumentBase* PADocumentStore::create(std::string_view extension)
{
    const auto* kind = findDocumentKind(extension);
    if (!kind)
        return nullptr;
    auto document = kind->create();
    auto host = std::make_unique<PADocumentHost>(*this, *document, *kind, std::string_view());
    auto& hostReference = *host;
    document->attachHost(std::move(host));
    document->setModified(true);
    return add(std::move(document), hostReference);
}

// The list

PKDocumentBase* PADocumentStore::add(std::unique_ptr<PKDocumentBase> document, PADocumentHost& host)
{
    std::lock_guard lock(_mutex);
    return _entries.emplace_back(std::move(document), &host).document.get();
}

std::unique_ptr<PKDocumentBase> PADocumentStore::remove(PADocumentHost& host, bool fileGoes)
{
    std::lock_guard lock(_mutex);
    auto entry = std::ranges::find(_entries, &host, &Entry::host);
    if (entry == _entries.end())
        return nullptr;
    auto document = std::move(entry->document);
    _entries.erase(entry);
    if (fileGoes)
        _goingFiles.emplace_back(&host, host.file());
    return document;
}

void PADocumentStore::forget(const PADocumentHost& host)
{
    std::lock_guard lock(_mutex);
    std::erase_if(_goingFiles, [&](const auto& going) { return going.first == &host; });
}

bool PADocumentStore::isGoing(const std::string& file) const
{
    std::lock_guard lock(_mutex);
    return std::ranges::any_of(_goingFiles, [&](const auto& going) { return going.second == file; });
}

PKDocumentBase* PADocumentStore::findFile(const std::string& file) const
{
    if (file.empty())
        return nullptr;
    std::lock_guard lock(_mutex);
    auto entry
        = std::ranges::find_if(_entries, [&](const Entry& entry) { return entry.host->file() == file; });
    return entry != _entries.end() ? entry->document.get() : nullptr;
}

PKDocumentBase* PADocumentStore::find(std::string_view path) const
{
    return path.empty() ? nullptr : findFile(resolvedPath(path));
}

bool PADocumentStore::contains(const PKDocumentBase& document) const
{
    std::lock_guard lock(_mutex);
    return std::ranges::any_of(
        _entries, [&](const Entry& entry) { return entry.document.get() == &document; });
}

std::vector<PKDocumentBase*> PADocumentStore::listed() const
{
    std::vector<PKDocumentBase*> documents;
    std::lock_guard lock(_mutex);
    for (const auto* kind : documentKinds())
        for (const Entry& entry : _entries)
            if (kind->isListed && &entry.host->kind() == kind)
                documents.push_back(entry.document.get());
    return documents;
}

std::string PADocumentStore::reasonAgainstPlace(const std::string& path, const std::string& file) const
{
    std::string library, athlete;
    {
        std::lock_guard lock(_mutex);
        for (const Entry& entry : _entries) {
            const std::string_view extension = entry.host->kind().extension;
            if (extension == homeExtension && entry.host->hasBeside(path, file))
                library = entry.document->folderPath();
            else if (extension == athleteExtension && entry.host->hasBeside(path, file))
                athlete = entry.document->folderPath();
        }
    }
    if (!library.empty() && !holdsLibrary(library))
        return formatString("The library folder %s is not there.", library);
    if (!athlete.empty() && PKApp::current()->isMissing(athlete))
        return formatString("The athlete's folder %s is not there.", athlete);
    return {};
}

// Saves

// Counts the writes of a file. Some files share a count, which at worst has one of them read twice.
std::atomic<unsigned>& PADocumentStore::writesOf(const std::string& file)
{
    return _writes[std::hash<std::string>()(file) % _writes.size()];
}

void PADocumentStore::noteWrite(const std::string& file)
{
    ++writesOf(file);
}

void PADocumentStore::saveBegins()
{
    ++_pendingSaves;
    ++_busySaves;
}

void PADocumentStore::saveIsJudged()
{
    --_busySaves;
}

void PADocumentStore::saveEnds()
{
    if (!--_pendingSaves)
        _pendingSaves.notify_all();
}

// Tells the user once, as one full disk makes every save fail. The log has a line for each.
void PADocumentStore::tellFailure(const std::string& path, const std::string& error)
{
    if (_userKnows.exchange(true))
        return;
    const std::string text
        = formatString("%s could not be saved. %s\n\nThe changes are kept. ZEQ4 tries again with the next "
                       "save and before it quits.",
            path, error);
    // The save may get through while the message waits, and another fail: then only that one's is shown.
    const unsigned number = ++_toldFailures;
    // Stays silent at the exit, where finishSaves tells what became of the changes. In the exit's own event
    // loops the message would lie over the question that finishSaves asks, with its button over "Quit".
    PKApp::current()->callWhenNobodyTypes([this, text, number] {
        if (_failedDocuments && number == _toldFailures && QThread::currentThread()->loopLevel() > 0
            && !PASession::isEnding())
            PKApp::current()->showError(text);
    });
}

void PADocumentStore::failureEnds()
{
    if (!--_failedDocuments)
        _userKnows = false;
}

std::vector<PADocumentHost*> PADocumentStore::failedHosts() const
{
    std::vector<PADocumentHost*> failed;
    std::lock_guard lock(_mutex);
    for (const Entry& entry : _entries)
        if (entry.host->hasFailed())
            failed.push_back(entry.host);
    return failed;
}

// Tries failed saves again after one that got through. A full disk may have left thousands, so only a few
// start, and each that gets through brings the next.
void PADocumentStore::retryFailedSaves()
{
    constexpr unsigned mostSaves = 8;
    if (!_failedDocuments || _busySaves >= mostSaves)
        return;
    PKUniqueLock tree("PADocumentStore::retryFailedSaves", PKApp::current()->documentMutex());
    const std::vector<PADocumentHost*> failed = failedHosts();
    // Goes on where the last call ended: some saves may never get through, and would keep the others waiting.
    for (size_t tried = 0; tried < failed.size() && _busySaves < mostSaves; ++tried)
        failed[_nextRetry++ % failed.size()]->startSave();
}

// What was edited on other computers

bool PADocumentStore::keepReplaced(const std::string& file, std::string_view bytes, std::string& error)
{
    std::lock_guard backups(_backups);
    std::string newest, ignored;
    const bool isKept = PKApp::current()->readFile(backupPath(file, 1), newest, ignored) && newest == bytes;
    return isKept || addBackup(file, bytes, error);
}

void PADocumentStore::tell(const std::string& report)
{
    PKApp::current()->log("%s", report);
    _tellUser(report);
}

void PADocumentStore::takeOverLater(PKDocumentBase& document)
{
    const std::string handle = document.addHandleToTree({}, PKOpener("PADocumentStore", __LINE__));
    ++_pendingTakeovers;
    {
        std::lock_guard lock(_mutex);
        _takeovers.emplace_back(&document, handle);
    }
    PKApp::current()->callLater([this] { takeOverNow(); });
}

bool PADocumentStore::takeOverNow()
{
    std::vector<std::pair<PKDocumentBase*, std::string>> waiting;
    {
        std::lock_guard lock(_mutex);
        waiting.swap(_takeovers);
    }
    for (const auto& [document, handle] : waiting) {
        static_cast<PADocumentHost*>(document->host())->sharedFile().takeOver();
        // Saves the bookkeeping, which the last save has left.
        if (std::string error; document->isModified() && !document->saveDocument(error))
            PKApp::current()->log("Error saving %s: %s", document->path(), error);
        document->closeDocument(handle);
        --_pendingTakeovers;
    }
    return !waiting.empty();
}

bool PADocumentStore::releaseFolder(std::string_view folder)
{
    const auto& app = *PKApp::current();
    PKUniqueLock tree("PADocumentStore::releaseFolder", app.documentMutex());
    for (PADocumentHost* host : failedHosts())
        if (app.isPathInFolder(host->path(), folder))
            host->startLastSave();
    std::vector<PKDocumentBase*> documents;
    {
        std::lock_guard lock(_mutex);
        for (const Entry& entry : _entries)
            documents.push_back(entry.document.get());
    }
    std::erase_if(documents, [&](const auto* open) { return !app.isPathInFolder(open->path(), folder); });
    for (PKDocumentBase* document : documents)
        document->quitThreadsNoWait();
    return documents.empty();
}

void PADocumentStore::finishSaves()
{
    const auto waitForThreads = [this] {
        do
            while (const unsigned pending = _pendingSaves)
                _pendingSaves.wait(pending);
        while (takeOverNow());
    };
    constexpr size_t mostNames = 5;
    constexpr const char* adviceOnCopies
        = "\n\nTo get the changes back, copy each kept file over the one that it is named after, before you "
          "start ZEQ4 again.";
    std::vector<std::string> rescued;
    bool hasCopies = false;
    std::map<const PKDocumentBase*, int> attempts;
    std::string handle;
    const auto holdNextUnsaved = [&] {
        // Takes a handle, as another thread may close the document at any moment.
        PKUniqueLock tree("PADocumentStore::finishSaves", PKApp::current()->documentMutex());
        auto* document = nextUnsaved(attempts);
        if (document)
            handle = document->addHandleToTree({});
        return document;
    };
    waitForThreads();
    while (auto* document = holdNextUnsaved()) {
        ++attempts[document];
        std::string error;
        if (!document->host()->saveNow(error))
            if (const std::string line = rescue(*document, error, hasCopies); !line.empty())
                rescued.push_back(line);
        document->closeDocument(handle);
        waitForThreads();
    }
    if (rescued.empty())
        return;
    auto& app = *PKApp::current();
    // Names the log by its path: the menu that shows it has gone, and the copies are for before the next
    // start.
    const std::string log = app.joinPath(app.dataFolder(), "zeq4.log");
    app.showError("Some files could not be saved in their places:\n"
        + shortList(rescued, mostNames, "\n", log) + (hasCopies ? adviceOnCopies : ""));
}

// Children first, because their parents change with them.
PKDocumentBase* PADocumentStore::nextUnsaved(const std::map<const PKDocumentBase*, int>& attempts) const
{
    // A document that changes with every save must not keep the program from ending.
    constexpr int mostAttempts = 3;
    std::lock_guard lock(_mutex);
    for (auto entry = _entries.rbegin(); entry != _entries.rend(); ++entry) {
        const auto* document = entry->document.get();
        const auto tried = attempts.find(document);
        if (document->isModified() && !document->isReadOnly() && entry->host->reasonAgainstWriting().empty()
            && (tried == attempts.end() || tried->second < mostAttempts))
            return entry->document.get();
    }
    return nullptr;
}

// The last resort at exit, where a save has failed. Answers a line for the user.
std::string PADocumentStore::rescue(PKDocumentBase& document, std::string reason, bool& hasCopies)
{
    auto& app = *PKApp::current();
    const std::string path = document.path();
    std::string line;
    auto& host = *static_cast<PADocumentHost*>(document.host());
    if (host.hasEdits()) {
        // Home and settings change once more when they are closed: that takes no second copy, nor message.
        auto& [copy, told] = _rescued[path];
        std::string error;
        bool isKept = writeRescueCopy(document, copy, error);
        const bool isAsked = !isKept && !_isGivenUp;
        // Often the copy fails, too: library and data folder lie on the same full disk.
        while (!isKept && !_isGivenUp) {
            enum Answer { Quit, TryAgain };
            const int answer = app.alert("ZEQ4",
                formatString("%s could not be saved. %s\n\nUnsaved changes are lost if ZEQ4 quits now. "
                             "Make room for them, and try again.",
                    path, reason),
                "Quit|Try Again");
            // Where nobody sees the question, its answer would be the same for ever.
            _isGivenUp = answer == Quit || !PACoreApp::current()->isAttended();
            if (!_isGivenUp && host.saveNow(reason))
                return {};
            isKept = writeRescueCopy(document, copy, error);
        }
        hasCopies |= isKept;
        if (reason.ends_with('.')) // it goes into brackets
            reason.pop_back();
        if (isKept)
            line = formatString("%s (%s). A copy is kept as %s.", path, reason, copy);
        else
            line = formatString("%s (%s). Nor could a copy be kept. %s", path, reason, asSentence(error));
        app.log("%s", line);
        if (line == std::exchange(told, line) || (isAsked && !isKept))
            line.clear();
    }
    document.setModified(false);
    const std::string unsaved = host.takeUnsavedHandle();
    if (!unsaved.empty())
        document.closeDocument(unsaved);
    return line;
}
