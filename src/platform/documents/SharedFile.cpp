#include "platform/documents/SharedFile.h"

#include "core/app/PKApp.h"
#include "core/app/PKNotices.h"
#include "core/documents/DocumentFile.h"
#include "core/documents/sideCopies.h"
#include "core/encoding/PKReader.h"
#include "core/encoding/PKWriter.h"
#include "platform/documents/documentBackups.h"
#include "platform/documents/PADocumentStore.h"

#include <sys/stat.h>

// The time of a file that takes the place of another one and says nothing new. Many clouds keep the newer of
// two versions: a computer's first save of the day must not win over what was entered on another one. Nothing
// where the present time does as well.
static std::optional<timespec> hardlyNewerThan(const std::string& file)
{
    constexpr time_t step = 4; // seconds, of which a FAT disk keeps every other
    struct stat old;
    if (stat(file.c_str(), &old) != 0 || old.st_mtim.tv_sec + step >= std::time(nullptr))
        return {};
    return timespec { old.st_mtim.tv_sec + step, old.st_mtim.tv_nsec };
}

SharedFile::SharedFile(PADocumentStore& store, PKDocumentBase& document, const PKDocumentKind& kind)
    : _store(store)
    , _document(document)
    , _kind(kind)
{
}

SharedFile::Version SharedFile::known() const
{
    std::lock_guard lock(_mutex);
    return _known;
}

void SharedFile::setKnown(FileVersion version)
{
    std::lock_guard lock(_mutex);
    _known = std::make_shared<const FileVersion>(std::move(version));
}

bool SharedFile::hasEdits() const
{
    std::lock_guard lock(_mutex);
    return !comparesEdits() || !_known || _triedEdits != _known->edits;
}

std::string SharedFile::encode(const std::string& path) const
{
    PKMemoryWriter writer(path);
    return _document.writeDocument(writer) ? writer.takeBytes() : std::string();
}

std::string SharedFile::editsIn(std::string_view bytes) const
{
    return DocumentFile::contentsWithout(_kind.bookkeeping, bytes);
}

// Takes the edits from what this program would write: an older one may have left out what has its usual
// value.
void SharedFile::noteLoaded(std::string_view bytes)
{
    FileVersion version = FileVersion::fromFile(bytes);
    if (comparesEdits()) {
        version.edits = editsIn(encode({}));
        std::lock_guard lock(_mutex);
        _triedEdits = version.edits;
    }
    setKnown(std::move(version));
}

void SharedFile::forget()
{
    std::lock_guard lock(_mutex);
    _known = nullptr;
    _waiting.reset();
}

// A save

bool SharedFile::takeWhatIsMissing(const std::string& file, bool& hasTaken, std::string& error)
{
    if (!_kind.takesWhatIsMissing || !isReplaced(file, known()))
        return true;
    const Found found = read(file);
    if (!found.document)
        return keep(file, found, error);
    hasTaken = _document.takeWhatIsMissing(*found.document);
    if (hasTaken)
        PKApp::current()->log("%s takes over what another computer has written.", file);
    return true;
}

bool SharedFile::prepare(const std::string& path, const std::string& file, Save& save, std::string& error)
{
    // Before the document is encoded: what it takes over in between is found once more.
    const Version known = this->known();
    save.bytes = encode(path);
    if (save.bytes.empty()) {
        error = "Unable to write the contents.";
        return false;
    }
    if (!comparesEdits()) {
        _prepared = std::make_shared<const FileVersion>(FileVersion::fromFile(save.bytes));
        return true;
    }
    std::string edits = editsIn(save.bytes);
    {
        std::lock_guard lock(_mutex);
        _triedEdits = edits;
    }

    std::optional<Found> found;
    Meeting meeting = Meeting::SameEdits;
    if (isReplaced(file, known))
        found = read(file);
    if (found && found->document) {
        meeting = meetingWith(found->version, *known, edits);
        _document.joinBookkeeping(*found->document);
    }
    if (meeting == Meeting::EditedThere)
        return leave(file, std::move(*found), known, save, error);
    if (found && (!found->document || meeting == Meeting::EditedOnBothSides) && !keep(file, *found, error))
        return false;
    if (meeting == Meeting::EditedOnBothSides)
        _document.joinDeletions(*found->document);
    if (found && found->document) {
        save.bytes = encode(path);
        edits = editsIn(save.bytes);
    }

    const FileVersion* const replaced = found && found->document ? &found->version : nullptr;
    if (_kind.agesByEdits && known && (replaced ? replaced : known.get())->edits == edits)
        save.time = hardlyNewerThan(file);
    FileVersion next = (known ? *known : FileVersion()).next(std::move(edits), replaced);
    next.writeHistory(save.bytes);
    _prepared = std::make_shared<const FileVersion>(std::move(next));
    return true;
}

// Lets the document take over what the file says, in place of writing it.
bool SharedFile::leave(
    const std::string& file, Found found, const Version& known, Save& save, std::string& error)
{
    // A program that writes no history may never have seen what was edited here, which becomes a backup.
    if (found.version.history.empty() && !_store.keepReplaced(file, save.bytes, error))
        return false;
    save.bytes.clear();
    std::lock_guard lock(_mutex);
    _waiting
        = { std::move(found.document), std::make_shared<const FileVersion>(std::move(found.version)), known };
    return true;
}

// Tells by the size and the end of the file alone, as file times are changed and rounded by clouds and
// shares.
bool SharedFile::isReplaced(const std::string& file, const Version& known)
{
    const auto& app = *PKApp::current();
    if (!known || app.isMissing(file))
        return false;
    PKFileAttributes attributes;
    return !app.fileAttributes(file, attributes) || attributes.size != known->size
        || DocumentFile::claimedChecksum(file) != known->checksum;
}

SharedFile::Found SharedFile::read(const std::string& file) const
{
    Found found;
    std::string error;
    if (!PKApp::current()->readFile(file, found.bytes, error))
        return found;
    try {
        auto document = _kind.create();
        PKMemoryReader reader(found.bytes, file);
        if (!document->loadDocument(reader, _kind.extension, error))
            return found;
        found.version = FileVersion::fromFile(found.bytes);
        if (comparesEdits()) {
            PKMemoryWriter writer;
            if (!document->writeDocument(writer))
                return found;
            found.version.edits = editsIn(writer.bytes());
        }
        found.document = std::move(document);
    } catch (const std::exception& exception) {
        PKApp::current()->log("%s: %s", file, std::string(exception.what()));
    }
    return found;
}

bool SharedFile::keep(const std::string& file, const Found& found, std::string& error)
{
    if (found.document) {
        if (!_store.keepReplaced(file, found.bytes, error))
            return false;
        _report
            = formatString("%s was changed on another computer, too. It now says what was entered on this "
                           "one. The other version is kept as %s.",
                file, backupPath(file, 1));
        return true;
    }
    if (!_report.empty())
        return true; // the save is tried again, and has kept it the first time
    std::string keptAs;
    if (!keepAside(file, keptAs, error))
        return false;
    _report
        = formatString("%s was damaged, and is written anew. The damaged file is kept as %s.", file, keptAs);
    return true;
}

void SharedFile::noteWritten()
{
    {
        std::lock_guard lock(_mutex);
        _known = _prepared;
        _waiting.reset();
    }
    _document.documentWritten();
    if (const std::string report = std::exchange(_report, {}); !report.empty())
        _store.tell(report);
}

// What was edited elsewhere

void SharedFile::takeOver()
{
    std::optional<Waiting> waiting;
    {
        std::lock_guard lock(_mutex);
        waiting = std::exchange(_waiting, {});
    }
    if (!waiting)
        return;
    const auto isUntouched = [&] {
        const std::string edits = editsIn(encode({}));
        std::lock_guard lock(_mutex);
        if (_known != waiting->known || edits != _known->edits)
            return false;
        _known = waiting->version;
        _triedEdits = _known->edits;
        return true;
    };
    if (!_document.takeEdits(*waiting->document, isUntouched))
        return;
    PKApp::current()->log("%s was changed on another computer.", _document.path());
    PKApp::current()->postNotice(Notice::documentChanged); // of any document: hers show her thresholds
}
