/*
 * Keeps documents alive by named handles and links them in a tree of parents and children. A
 * handle added through addHandleToTree is entered under the same name in each ancestor, and
 * closeDocument climbs the same way to remove it, so a parent outlasts its open descendants. The
 * document mutex guards handles, links and dispositions, and nested calls take it again on the
 * same thread; the update mutex guards contents against a save that runs meanwhile. Path, modified
 * state and saving are passed on to the attached host, without which a document exists only in
 * memory.
 */
#include "core/documents/PKDocumentBase.h"

#include "core/app/PKApp.h"
#include "core/app/PKNotices.h"
#include "core/documents/DocumentFile.h"
#include "core/documents/OpenedDocument.h"
#include "core/documents/PKDocumentHost.h"
#include "core/documents/PKHomeDocumentBase.h"
#include "core/documents/PKSettingsDocumentBase.h"
#include "core/documents/saveChanged.h"
#include "core/encoding/PKReader.h"
#include "core/encoding/PKWriter.h"
#include "core/keys.h"
#include "core/samples/PKDataFrame.h"

#include <algorithm>
#include <charconv>

namespace {

constexpr int oldestReadableBuild = 19;

// Guards the handles and the tree of all documents. Null when the application has gone.
PKMutex* documentMutex()
{
    auto* app = PKApp::current();
    return app ? app->documentMutex() : nullptr;
}

auto findChartName(std::vector<std::string>& names, std::string_view name)
{
    // Names are compared as paths, not as plain text, so the rules for paths decide what counts as
    // a duplicate.
    return std::find_if(names.begin(), names.end(),
        [&](const std::string& listed) { return PKApp::current()->comparePaths(listed, name) == 0; });
}

} // namespace

PKOpener::PKOpener(std::source_location where)
    : line(where.line())
{
    file = where.file_name();
    // "/src/app/Main.cpp" becomes "Main.cpp" and then "Main". Without a slash, npos + 1 is 0 and
    // nothing is erased; without a dot, min falls back to the full size.
    file.erase(0, file.find_last_of('/') + 1);
    file.resize(std::min(file.rfind('.'), file.size()));
}

PKDocumentBase::PKDocumentBase() = default;

PKDocumentBase::~PKDocumentBase()
{
    // A document without relatives has no links to undo and needs no lock.
    if (!_parent && _children.empty())
        return;
    PKUniqueLock lock("PKDocumentBase::~PKDocumentBase", documentMutex());
    // Children don't belong to their parent and may outlive it, so their pointers back are
    // cleared.
    for (auto* child : _children)
        child->_parent = nullptr;
    if (_parent)
        _parent->removeChildDocument(*this);
}

// Handles

std::string PKDocumentBase::addHandle(std::string_view wanted, const PKOpener& opener)
{
    std::string handle = wanted.empty() ? PKApp::current()->newUUID() : std::string(wanted);
    PKUniqueLock lock("PKDocumentBase::addHandle", documentMutex());
    // A handle that is already in use keeps its first opener. The clash is only logged, and the
    // handle is returned all the same.
    if (!_handles.emplace(handle, opener).second)
        PKApp::current()->log(
            "ERROR: Document %s handle %s already in use. %s(%u).", name(), handle, opener.file, opener.line);
    return handle;
}

std::string PKDocumentBase::addHandleToTree(std::string_view wanted, const PKOpener& opener)
{
    // Held over the whole climb, so that the chain of parents cannot change halfway.
    PKUniqueLock lock("PKDocumentBase::addHandle", documentMutex());
    // An empty request gets its UUID here, once. The ancestors must receive this very name, as
    // closeDocument looks for it in each of them.
    const std::string handle = addHandle(wanted, opener);
    for (auto* ancestor = _parent; ancestor; ancestor = ancestor->_parent)
        ancestor->addHandle(handle, opener);
    return handle;
}

bool PKDocumentBase::removeHandle(std::string_view handle)
{
    PKUniqueLock lock("PKDocumentBase::removeHandle", documentMutex());
    // Concerns this document alone: the ancestors keep their entry, and nothing is saved or
    // destroyed, even if this was the last handle.
    auto found = _handles.find(handle);
    if (found == _handles.end())
        return false;
    _handles.erase(found);
    return true;
}

// Gives a document that comes back from the trash the changes that never reached its file, and saves them.
static void restoreContents(PKDocumentBase& document, const std::string& contents)
{
    const std::string path = document.path();
    PKMemoryWriter onDisk(path);
    // Empty contents mean that they could not be encoded in full. Equal bytes mean that the file
    // already holds everything, and then the document stays unmodified.
    if (contents.empty() || !document.writeDocument(onDisk) || onDisk.bytes() == contents)
        return;
    PKMemoryReader reader(contents, path);
    std::string error;
    if (!document.loadDocument(reader, PKApp::current()->fileExtension(path), error))
        PKApp::current()->log("ERROR: The last changes of %s are lost. %s", path, error);
    else
        document.setModified(true);
}

// Brings back a document that could not be trashed. The message box comes later, as code that closes a
// document is not ready for one.
static void takeBackFromTrash(
    PKDocumentBase* parent, const std::string& file, const std::string& contents, const std::string& reason)
{
    auto& app = *PKApp::current();
    app.log("ERROR: Failed to trash %s. %s", file, reason);
    if (const OpenedDocument<PKDocumentBase> document(file); document)
        restoreContents(*document, contents);
    // The document that failed to go was taken out of its parent, which now reads it again from
    // its file.
    if (parent)
        parent->updateFromChildPath(app.relativePath(file, parent->folderPath()));
    // The text is formatted now and captured by value, as the references are gone by the time the
    // box appears.
    app.callWhenNobodyTypes([text = formatString("Unable to move %s to the trash. %s", file, reason)] {
        PKApp::current()->showError(text);
    });
}

void PKDocumentBase::closeDocument(std::string_view handleToClose, const PKOpener& opener)
{
    auto& app = *PKApp::current();
    const std::string handle(handleToClose); // the text may belong to what this call destroys
    std::unique_ptr<PKDocumentBase> leaving;
    std::string disposition;

    PKUniqueLock lock("PKDocumentBase::closeDocument", app.documentMutex());
    if (!app.isDocumentOpen(*this)) {
        app.log("ERROR: Attempt to close a document %s that's not open %s(%u).", name(), opener.file,
            opener.line);
        for (const auto& [open, by] : _handles)
            app.log("%s: %s %s %u", name(), open, by.file, by.line);
        return;
    }
    // Stops here without going on to the parent, so a wrong handle has no effect on the ancestors.
    if (!removeHandle(handle)) {
        app.log("ERROR: Unrecognized handle %s attempting to close %s\n", handle, path());
        return;
    }
    // Remembered now: removeChildDocument clears the member, and the object itself may be
    // destroyed before the parent's turn.
    auto* parent = _parent;
    if (_handles.empty()) {
        // The save branch leaves the disposition alone, so that it still applies at the later
        // close that does destroy the document.
        if (isModified() && !_readOnly && _host->reasonAgainstWriting().empty()) {
            // The save takes its own handle, here under the lock, so that nobody destroys the document first;
            // closing that handle does.
            std::string error;
            if (!saveDocument(error))
                app.log("Error saving %s: %s", path(), error);
        } else {
            disposition = std::exchange(_disposition, {});
            if (_parent)
                _parent->removeChildDocument(*this);
            // Hands over the ownership of this very object. Its members remain usable until
            // leaving is reset.
            leaving = _host->disconnect(!disposition.empty());
        }
    }
    // File operations, encoding and destruction take place without the document mutex. Writing may
    // take the update mutex, as charts do, and would otherwise nest the two.
    lock.release();

    if (leaving) {
        const std::string file = leaving->path();
        std::string error;
        if (disposition == "delete" && !app.deleteFile(file, error))
            app.log("ERROR: Failed to delete %s. %s", file, error);
        // Only when the file could not be trashed are the contents encoded from memory, which has
        // to happen before the object is destroyed.
        const bool staysBehind = disposition == "trash" && !app.trashFile(file, error);
        PKMemoryWriter contents(file);
        const bool isWhole = staysBehind && leaving->writeDocument(contents);
        leaving.reset(); // from here on this object is gone
        // Contents that were encoded only in part are passed on as empty, so that they never
        // replace what the file holds.
        if (staysBehind)
            takeBackFromTrash(parent, file, isWhole ? contents.takeBytes() : std::string(), error);
    }
    // Comes last, because the parent is still needed to take a document back, and this handle may
    // be the one that keeps it open.
    if (parent)
        parent->closeDocument(handle);
}

void PKDocumentBase::trashDocument(std::string_view handle, const PKOpener& opener)
{
    // Set before the save: if closeDocument leaves the destruction to the handle of a save, the
    // close of that one finds the disposition.
    setDisposition("trash");
    // Saves the last changes for the trash. If that fails, the file goes there all the same.
    std::string error;
    if (isModified())
        saveDocument(error);
    closeDocument(handle, opener);
}

std::string PKDocumentBase::disposition() const
{
    PKSharedLock lock("PKDocumentBase::disposition", documentMutex());
    return _disposition;
}

void PKDocumentBase::setDisposition(std::string_view disposition)
{
    PKUniqueLock lock("PKDocumentBase::setDisposition", documentMutex());
    _disposition = disposition;
}

// The tree

void PKDocumentBase::addChildDocument(PKDocumentBase& child)
{
    PKUniqueLock lock("PKDocumentBase::addChildDocument", documentMutex());
    // Without this, a second call would detach the child and move it to the end of the list.
    if (child._parent == this)
        return;
    if (child._parent)
        child._parent->removeChildDocument(child);
    // Handles are not carried over. Those that the child already has are unknown to the new
    // parent, so the link belongs before addHandleToTree.
    _children.push_back(&child);
    child._parent = this;
}

void PKDocumentBase::removeChildDocument(PKDocumentBase& child)
{
    PKUniqueLock lock("PKDocumentBase::removeChildDocument", documentMutex());
    // The pointer is cleared only if the child was in this list; a child of another parent keeps
    // its link.
    if (std::erase(_children, &child))
        child._parent = nullptr;
}

PKDocumentBase* PKDocumentBase::findChildDocument(std::string_view path) const
{
    auto& app = *PKApp::current();
    PKSharedLock lock("PKDocumentBase::findChildDocument", app.documentMutex());
    // Searches direct children only. The lock ends with the call, so it is an open handle, not
    // this method, that keeps the result alive.
    auto found = std::find_if(_children.begin(), _children.end(),
        [&](const PKDocumentBase* child) { return app.comparePaths(child->path(), path) == 0; });
    return found != _children.end() ? *found : nullptr;
}

// The file

void PKDocumentBase::attachHost(std::unique_ptr<PKDocumentHost> host)
{
    _host = std::move(host);
}

std::string PKDocumentBase::path() const
{
    return _host ? _host->path() : std::string();
}

void PKDocumentBase::setPath(std::string_view path)
{
    // Without a host the name stays as it was, too.
    if (!_host)
        return;
    _host->setPath(path);
    setName(path);
}

bool PKDocumentBase::isModified() const
{
    return _host && _host->isModified();
}

void PKDocumentBase::setModified(bool modified)
{
    if (_host)
        _host->setModified(modified);
}

void PKDocumentBase::noteRecomputed()
{
    if (_host)
        _host->noteRecomputed();
}

std::string PKDocumentBase::fileName() const
{
    return PKApp::current()->fileName(path());
}

std::string PKDocumentBase::folderPath() const
{
    return PKApp::current()->parentFolder(path());
}

std::string PKDocumentBase::relativeDirectory() const
{
    // For "/data/a1/x" the folder is "/data/a1" and the answer "a1".
    return PKApp::current()->fileName(folderPath());
}

std::string PKDocumentBase::relativePath() const
{
    auto& app = *PKApp::current();
    // A child is relative to its parent's folder, a document without a parent to the data
    // location. Without settings the full path is returned.
    if (_parent)
        return app.relativePath(path(), _parent->folderPath());
    return app.settingsBase() ? app.relativePath(path(), app.settingsBase()->dataLocation()) : path();
}

bool PKDocumentBase::maySave(std::string& error) const
{
    error.clear();
    // The settings document itself is exempt from needing open settings, or it could not be saved
    // before it is registered. A true answer also guarantees a host, which both save methods rely
    // on.
    if (_readOnly)
        error = "Document is flagged read-only.";
    else if (!PKApp::current()->settingsBase() && !dynamic_cast<const PKSettingsDocumentBase*>(this))
        error = "Settings document not open.";
    else
        error = _host ? _host->reasonAgainstWriting() : "Filename is required.";
    return error.empty();
}

bool PKDocumentBase::saveDocument(std::string& error)
{
    if (!maySave(error))
        return false;
    _host->startSave();
    return true;
}

bool PKDocumentBase::saveDocumentNow(std::string& error)
{
    return maySave(error) && _host->saveNow(error);
}

bool PKDocumentBase::saveDocumentAs(std::string_view path, std::string& error)
{
    // The new path stays even when the save is then refused.
    setPath(path);
    return saveDocument(error);
}

// Contents

std::string PKDocumentBase::documentType() const
{
    return std::string(DocumentKind::invalid);
}

std::string PKDocumentBase::documentTitle() const
{
    return PKApp::current()->removeExtension(fileName());
}

int PKDocumentBase::buildNumber(std::string_view build)
{
    int number = 0;
    // Parsing starts at the first character and skips no blanks, so " 381" gives 0. A number too
    // large for an int leaves 0 as well.
    std::from_chars(build.data(), build.data() + build.size(), number);
    return number;
}

bool PKDocumentBase::checkCreatedBuild(std::string_view createdBuild, std::string& error)
{
    // Set on success, too, so that a later good load lifts an earlier refusal. Build 18 is refused
    // and 19 passes; a text without a leading number counts as 0.
    _refusedForBuild = buildNumber(createdBuild) < oldestReadableBuild;
    if (!_refusedForBuild)
        return true;
    // Formatted before the document is cleared, since createdBuild may be a view of a member that
    // clearDocument changes.
    error = formatString("Your data was created by build %s, which is not supported by this version of %s.",
        createdBuild, PKApp::current()->buildText());
    clearDocument();
    return false;
}

bool PKDocumentBase::readMagic(PKReader& reader, std::string_view word)
{
    const std::string magic = documentMagic(word);
    std::string found(magic.size(), '\0');
    // A file shorter than the magic fails on the count. On success the reader stands at the first
    // byte of the contents.
    return reader.readBytes(found.data(), uint32_t(found.size())) == found.size() && found == magic;
}

bool PKDocumentBase::writeMagic(PKWriter& writer, std::string_view word)
{
    return writer.writeString(documentMagic(word));
}

// Updates

void PKDocumentBase::holdUpdates(bool hold)
{
    if (hold) {
        ++_holdCount;
        return;
    }
    int count = _holdCount;
    // Lowers the count by one but never below zero, even if several threads release at once; a
    // failed exchange reloads count. Afterwards count is the value before this release.
    while (count > 0 && !_holdCount.compare_exchange_weak(count, count - 1)) { }
    // Only the release from 1 to 0 gets through, and a surplus one, which sees 0, does not. The
    // exchange takes all requests together: three deferred updates start one.
    if (count == 1 && _deferredUpdates.exchange(0))
        startUpdateDocument();
}

bool PKDocumentBase::deferUpdate()
{
    // Counted before looking at the holds: the other way round, a release in between would find
    // nothing to start and the update would be lost. With no hold, the exchange takes the request
    // back and the answer is false: the caller updates by itself.
    ++_deferredUpdates;
    // When updates were released in between, the release has either seen this request and starts it, or has
    // left it to the caller.
    return _holdCount > 0 || !_deferredUpdates.exchange(0);
}

void PKDocumentBase::updateFromChildPath(std::string_view relativePath)
{
    const OpenedDocument<PKDocumentBase> child(PKApp::current()->joinPath(folderPath(), relativePath));
    if (child)
        updateFromChildDocument(*child);
}

void PKDocumentBase::sendDocumentChanged()
{
    PKApp::current()->sendStringNotification(Notice::documentChanged, path());
}

void PKDocumentBase::postDocumentChanged()
{
    PKApp::current()->postStringNotification(Notice::documentChanged, path());
}

bool PKDocumentBase::sendAction(std::string_view sender, std::string_view action, std::string_view argument)
{
    const bool handled = PKActionTarget::sendAction(sender, action, argument);
    // The parent comes first in the condition, so that it gets the action even if this document
    // has handled it.
    return (_parent && _parent->sendAction(sender, action, argument)) || handled;
}

// Units and expressions

const PKUnits& PKDocumentBase::unitsForVariable(std::string_view variable) const
{
    constexpr unsigned metric = 1;
    if (_parent)
        return _parent->unitsForVariable(variable);
    // The topmost document asks the home document, and if that is this one or isn't open, the
    // metric defaults answer. Without the comparison, the home document would call itself forever.
    const PKDocumentBase* home = PKApp::current()->homeBase();
    return home && home != this
        ? home->unitsForVariable(variable)
        : PKApp::current()->allUnits().defaultUnitsByVariable(metric).unitsForVariable(variable);
}

const PKUnits& PKDocumentBase::unitsWithTag(std::string_view unitsKey) const
{
    return _parent ? _parent->unitsWithTag(unitsKey) : PKApp::current()->unitsByName(UnitsKey::none);
}

std::unique_ptr<PKDataFrame> PKDocumentBase::evaluateExpression(
    PKThread*, const PKRangeItemBase*, const std::vector<std::string>&, std::string_view)
{
    return nullptr;
}

// Chart names

bool PKDocumentBase::containsChartName(std::string_view type, std::string_view view, std::string_view name)
{
    auto* names = chartNames(type, view);
    return names && findChartName(*names, name) != names->end();
}

void PKDocumentBase::insertChartName(
    std::string_view type, std::string_view view, std::string_view name, std::string_view anchor)
{
    // A save may read the names at the same time.
    PKUniqueLock lock("PKDocumentBase::insertChartName", updateMutex());
    auto* names = chartNames(type, view);
    if (!names || findChartName(*names, name) != names->end())
        return;
    // The new name goes behind the anchor: x with the anchor a turns {a, b} into {a, x, b}. With
    // an empty or unlisted anchor it goes to the end.
    auto before = anchor.empty() ? names->end() : findChartName(*names, anchor);
    names->emplace(before != names->end() ? before + 1 : before, name);
}

void PKDocumentBase::removeChartName(std::string_view type, std::string_view view, std::string_view name)
{
    if (auto* names = chartNames(type, view)) {
        PKUniqueLock lock("PKDocumentBase::removeChartName", updateMutex());
        std::erase_if(*names,
            [&](const std::string& listed) { return PKApp::current()->comparePaths(listed, name) == 0; });
    }
    // Outside the block above, so the update mutex is free again when the save starts. It is
    // reached even if there is no list; insertChartName, in contrast, starts no save.
    saveChanged(*this);
}
