#include "platform/documents/PADocumentHost.h"

#include "core/app/PKApp.h"
#include "core/encoding/PKWriter.h"
#include "core/objects/PKThread.h"
#include "core/text/text.h"
#include "platform/documents/PADocumentStore.h"
#include "platform/files/links.h"
#include "platform/files/PathRules.h"
#include "platform/files/replaceFile.h"

#include <sys/stat.h>

#include <cerrno>
#include <filesystem>

// Writes a document in the background. The thread deletes itself.
class PASaveThread final : public PKThread {
public:
    PASaveThread(PADocumentHost& host, std::string_view handle)
        : PKThread("save" + std::string(host.kind().name) + "Document")
        , _host(host)
        , _handle(handle)
    {
    }
    ~PASaveThread() override
    {
        if (!_hasRun)
            _host.saveDidNotStart(_handle);
    }
    void run() override
    {
        _hasRun = true;
        _host.runSaves(_handle);
    }

private:
    PADocumentHost& _host;
    std::string _handle;
    bool _hasRun = false;
};

PADocumentHost::PADocumentHost(
    PADocumentStore& store, PKDocumentBase& document, const PKDocumentKind& kind, std::string_view path)
    : _store(store)
    , _document(document)
    , _kind(kind)
    , _path(path)
    , _file(path.empty() ? std::string() : resolvedPath(path))
    , _isBlank(path.empty())
    , _shared(store, document, kind)
{
}

PADocumentHost::~PADocumentHost()
{
    _store.forget(*this);
}

std::string PADocumentHost::path() const
{
    std::lock_guard lock(_mutex);
    return _path;
}

std::string PADocumentHost::file() const
{
    std::lock_guard lock(_mutex);
    return _file;
}

bool PADocumentHost::hasBeside(const std::string& path, const std::string& file) const
{
    constexpr const PathRules& rules = PathRules::posix;
    std::lock_guard lock(_mutex);
    return !_isBlank
        && (rules.pathBelow(path, rules.parentFolder(_path))
            || rules.pathBelow(file, rules.parentFolder(_file)));
}

void PADocumentHost::setPath(std::string_view path)
{
    auto& app = *PKApp::current();
    std::string error;
    if (const std::string folder = app.parentFolder(path); !app.makeFolder(folder, error))
        app.log("Error creating %s. %s\n", folder, error);
    std::string file = resolvedPath(path);
    ++_edits; // nothing is at the new path yet: a failed save must not drop the document
    _shared.forget();
    std::lock_guard lock(_mutex);
    _path = path;
    _file = std::move(file);
    _mustBeNew = false;
}

void PADocumentHost::expectNewFile()
{
    std::lock_guard lock(_mutex);
    _mustBeNew = true;
}

void PADocumentHost::setModified(bool modified)
{
    if (modified) {
        ++_edits; // first, so that a save that has seen the change knows of the edit
        ++_changes;
    } else {
        _savedEdits = _edits.load();
        _savedChanges = _changes.load();
    }
}

std::unique_ptr<PKDocumentBase> PADocumentHost::disconnect(bool fileGoes)
{
    return _store.remove(*this, fileGoes);
}

bool PADocumentHost::releaseFolder(std::string_view folder)
{
    return _store.releaseFolder(folder);
}

std::string PADocumentHost::reasonAgainstWriting() const
{
    const std::string path = this->path();
    if (path.empty())
        return "Filename is required.";
    // Recordings are never overwritten: a workout may have been read from a device's own file.
    return equalsIgnoreCase(PKApp::current()->fileExtension(path), _kind.extension)
        ? std::string()
        : formatString("%s is a recording and stays as it is.", path);
}

// Marks the document as modified now, not when the save starts: an earlier one may have failed by then and
// let go what was only worked out, which would count as an edit.
void PADocumentHost::noteRequest()
{
    if (!isModified())
        setModified(true);
}

void PADocumentHost::startSave()
{
    PKUniqueLock tree("PADocumentHost::startSave", PKApp::current()->documentMutex());
    noteRequest();
    {
        std::lock_guard lock(_mutex);
        ++_requested;
        // A save that has not begun to write serves this request, too; one that writes is followed by
        // another.
        if (std::exchange(_isSaving, true))
            return;
    }
    _store.saveBegins();
    const std::string handle
        = _document.addHandleToTree({}, PKOpener(std::string(_kind.name) + "Doc", __LINE__));
    auto thread = std::make_unique<PASaveThread>(*this, handle);
    thread->start();
    thread.release()->quitAndDelete();
}

void PADocumentHost::startLastSave()
{
    {
        std::lock_guard lock(_mutex);
        if (_isSaving)
            return;
        _isLastSave = true;
    }
    startSave();
}

bool PADocumentHost::saveNow(std::string& error)
{
    noteRequest();
    {
        std::lock_guard lock(_mutex);
        ++_requested;
    }
    error = write(InAnyCase);
    if (!error.empty())
        return false;
    std::string unsaved;
    {
        PKUniqueLock tree("PADocumentHost::saveNow", PKApp::current()->documentMutex());
        if (newestFailure().empty() || !isModified())
            unsaved = takeUnsavedHandle();
    }
    _store.retryFailedSaves();
    if (!unsaved.empty())
        _document.closeDocument(unsaved); // not its last handle: the caller has one
    return true;
}

void PADocumentHost::saveDidNotStart(const std::string& handle)
{
    if (const std::string previous = replaceUnsavedHandle(handle); !previous.empty())
        _document.closeDocument(previous);
    {
        std::lock_guard lock(_mutex);
        _isSaving = false;
    }
    _store.saveIsJudged();
    _store.saveEnds();
}

std::string PADocumentHost::replaceUnsavedHandle(const std::string& handle)
{
    std::lock_guard lock(_mutex);
    if (_unsavedHandle.empty())
        _store.failureBegins();
    return std::exchange(_unsavedHandle, handle);
}

std::string PADocumentHost::takeUnsavedHandle()
{
    std::lock_guard lock(_mutex);
    if (!_unsavedHandle.empty())
        _store.failureEnds();
    return std::exchange(_unsavedHandle, {});
}

std::string PADocumentHost::newestFailure() const
{
    std::lock_guard lock(_mutex);
    return _newestFailure;
}

bool PADocumentHost::hasFailed() const
{
    std::lock_guard lock(_mutex);
    return !_unsavedHandle.empty() && !_isSaving;
}

void PADocumentHost::noteLoaded(std::string_view bytes)
{
    _shared.noteLoaded(bytes);
}

bool PADocumentHost::hasEdits() const
{
    return !_kind.isRecomputable && _edits != _savedEdits && _shared.hasEdits();
}

bool PADocumentHost::isSaveDue()
{
    std::lock_guard lock(_mutex);
    _isSaving = _served < _requested;
    return _isSaving;
}

void PADocumentHost::runSaves(const std::string& handle)
{
    auto& store = _store;
    auto& document = _document;
    while (isSaveDue())
        write(WhenStillDue);

    // What could not be written stays open until it can, unless nobody misses it.
    std::vector<std::string> finished;
    std::string error;
    {
        PKUniqueLock tree("PADocumentHost::runSaves", PKApp::current()->documentMutex());
        error = newestFailure();
        if (mayForget() && !error.empty())
            document.setModified(false);
        if (error.empty() || !document.isModified()) {
            finished = { takeUnsavedHandle(), handle };
        } else {
            finished = { replaceUnsavedHandle(handle) };
            // Under the lock, as the next save may get through and end the document. Told after that, this
            // failure would silence a later one.
            if (hasEdits())
                store.tellFailure(document.path(), error);
        }
    }
    store.saveIsJudged();
    if (error.empty())
        store.retryFailedSaves();
    for (const std::string& last : finished)
        if (!last.empty())
            document.closeDocument(last, PKOpener("PADocumentHost", __LINE__));
    store.saveEnds();
}

// Whether changes that this run could not write may be lost.
bool PADocumentHost::mayForget()
{
    const bool isThrownAway = !_document.disposition().empty();
    std::lock_guard lock(_mutex);
    return std::exchange(_isLastSave, false) || isThrownAway || _kind.isRecomputable;
}

std::string PADocumentHost::write(Write when)
{
    Attempt attempt;
    std::string error;
    {
        std::lock_guard turn(_turn);
        std::unique_lock lock(_mutex);
        // Another thread may have served the request, and deleted the file since, which must not come back.
        if (when == WhenStillDue && _served == _requested)
            return {};
        const uint64_t request = _requested;
        const std::string path = _path, file = _file;
        const bool isBlank = _isBlank, mustBeNew = _mustBeNew;
        lock.unlock();

        error = writeFile(path, file, isBlank, mustBeNew, attempt);
        _store.noteWrite(file);

        lock.lock();
        _served = request;
        _newestFailure = error;
        if (attempt.fileStays) {
            // The document still has what this save was for.
        } else if (error.empty()) {
            _isBlank = false;
            // A document that got another path meanwhile has not been written where it is now.
            if (_file == file) {
                _savedChanges = attempt.changes;
                _savedEdits = attempt.edits;
                _mustBeNew = false;
            }
        } else if (attempt.edits == _savedEdits) {
            // Lets go what was only worked out: on a full disk, a scan of a library would keep thousands of
            // workouts open.
            _savedChanges = attempt.changes;
        }
    }
    if (!error.empty())
        PKApp::current()->log("Error saving %s: %s", path(), error);
    else if (attempt.fileStays)
        _store.takeOverLater(_document);
    else
        tellParent();
    if (attempt.hasTaken)
        _document.postDocumentChanged(); // whoever shows it asks its parent, too
    return error;
}

void PADocumentHost::tellParent()
{
    auto* parent = _document.parentDocument();
    if (!parent || !_kind.parentFollowsSaves)
        return;
    try {
        parent->updateFromChildDocument(_document);
    } catch (const std::exception& exception) { // the file is written all the same
        PKApp::current()->log("ERROR: %s after saving %s: %s", parent->name(), path(), exception.what());
    }
}

std::string PADocumentHost::writeFile(
    const std::string& path, const std::string& file, bool isBlank, bool mustBeNew, Attempt& attempt)
{
    try {
        std::string error;
        if (!_shared.takeWhatIsMissing(file, attempt.hasTaken, error))
            return error;
        attempt.changes = _changes;
        attempt.edits = _edits;
        SharedFile::Save save;
        if (!_shared.prepare(path, file, save, error))
            return error;
        attempt.fileStays = save.bytes.empty();
        if (attempt.fileStays)
            return {};
        // A blank document must not replace a file: it was made because nothing was found at the path, or
        // nothing that could be read.
        std::error_code ignored;
        if (isBlank && _kind.backups != PKDocumentKind::Backups::Never
            && std::filesystem::exists(std::filesystem::symlink_status(file, ignored)))
            return "There is another file of that name, which could not be read.";
        // Checks the place once the new file is open: a disk that went away before leaves its mount point,
        // which would take the file.
        const FileContents contents = [&](int newFile) {
            const bool isAllowed = _store.reasonAgainstPlace(path, file).empty();
            errno = ENODEV;
            if (!isAllowed || !writeAll(newFile, save.bytes))
                return false;
            const timespec times[] = { { 0, UTIME_OMIT }, save.time.value_or(timespec { 0, UTIME_NOW }) };
            (void)!futimens(newFile, times); // a disk that keeps no such time has the file all the same
            return true;
        };
        if (mustBeNew ? writeNewFile(file, contents, error) : replaceFile(file, contents, error)) {
            _shared.noteWritten();
            return {};
        }
        const std::string reason = _store.reasonAgainstPlace(path, file);
        return reason.empty() ? error : reason;
    } catch (const std::exception& exception) {
        return formatString("Unable to write the contents: %s.", exception.what());
    }
}
