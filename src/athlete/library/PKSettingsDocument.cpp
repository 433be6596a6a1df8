/*
 * Holds the application's own settings in memory, behind the update mutex, and reads and writes
 * them as a file. Most getters and setters go through value and setValue, which copy under the
 * lock and mark the document modified only on a real change. Loading clears everything first and
 * then decodes the fields that are there. The library's location exists twice: the one in use, and
 * the one that is saved for the next start.
 */
#include "athlete/library/PKSettingsDocument.h"

#include "core/app/PKApp.h"
#include "core/documents/DocumentFile.h"
#include "core/documents/PKDocumentKind.h"
#include "core/encoding/PKWriter.h"
#include "core/encoding/storedMembers.h"
#include "core/keys.h"
#include "core/objects/PKClassRegistry.h"

void registerSettingsDocumentKind()
{
    // Documents of this kind are made through create. isTaken answers whether the application has
    // its settings document already.
    registerDocumentKind({ .name = "Settings",
        .extension = settingsExtension,
        .create = []() -> std::unique_ptr<PKDocumentBase> { return std::make_unique<PKSettingsDocument>(); },
        .onlyInDataStore = false,
        .backups = PKDocumentKind::Backups::Always,
        .isTaken = [] { return PKApp::current()->settingsBase() != nullptr; },
        .isListed = true,
        .bookkeeping
        = { Field::writtenBuild, Field::crashCounter, Field::newAthleteCharts, Field::newWorkoutCharts,
            Field::lastUpdateCheck, Field::lastOpenFolder, Field::cloudChartItems, Field::windowState } });
}

PKSettingsDocument* PKApp::settingsDocument() const
{
    // Null when there is no settings document yet, or when it is of another class.
    return dynamic_cast<PKSettingsDocument*>(_settingsDocument);
}

PKSettingsDocument::PKSettingsDocument()
{
    // Gives all members their first values. It asks PKApp for the library folder and the version,
    // so the application object must exist before this document.
    PKSettingsDocument::clearDocument();
}

// Access

template <class Value> Value PKSettingsDocument::value(Value PKSettingsDocument::*member) const
{
    // The copy is made while the lock is held, so the caller's value stays whole whatever other
    // threads set afterwards.
    PKSharedLock lock("PKSettingsDocument::value", updateMutex());
    return this->*member;
}

template <class Value> void PKSettingsDocument::setValue(Value PKSettingsDocument::*member, Value value)
{
    {
        PKUniqueLock lock("PKSettingsDocument::setValue", updateMutex());
        // An equal value ends here, so setting the same thing again does not make the document
        // modified. Comparing and storing share one lock, and no other change can come between
        // them.
        if (this->*member == value)
            return;
        this->*member = std::move(value);
    }
    // Called after the block, when the update mutex is free again.
    setModified(true);
}

// Where the library is; before there was any, where a new one would go.
std::string PKSettingsDocument::dataLocation() const
{
    return value(&PKSettingsDocument::_dataLocation);
}

// An empty text means the usual place.
void PKSettingsDocument::setDataLocation(std::string_view folder)
{
    setValue(&PKSettingsDocument::_dataLocation,
        folder.empty() ? PKApp::current()->newLibraryFolder() : std::string(folder));
    // Passes on the text as it came, not the folder chosen above. When it is empty, writeDocument
    // leaves the location out, and the next load falls back to the usual folder from
    // clearDocument.
    setNextDataLocation(folder);
}

std::string PKSettingsDocument::nextDataLocation() const
{
    return value(&PKSettingsDocument::_nextDataLocation);
}

void PKSettingsDocument::setNextDataLocation(std::string_view folder)
{
    // Changes only what is saved. dataLocation goes on answering the folder in use until the file
    // is loaded again.
    setValue(&PKSettingsDocument::_nextDataLocation, std::string(folder));
}

std::string PKSettingsDocument::homeDocumentPath() const
{
    return PKApp::current()->homeFilePath(*this);
}

bool PKSettingsDocument::isInDataStore(std::string_view path) const
{
    return PKApp::current()->isPathInFolder(path, dataLocation());
}

unsigned PKSettingsDocument::crashCounter() const
{
    return value(&PKSettingsDocument::_crashCounter);
}

void PKSettingsDocument::setCrashCounter(unsigned counter)
{
    setValue(&PKSettingsDocument::_crashCounter, counter);
}

bool PKSettingsDocument::hasCrashedOften() const
{
    // Worked out when the file is loaded. setCrashCounter does not touch it, so resetting the
    // counter during a run leaves this answer as it was.
    return value(&PKSettingsDocument::_hasCrashedOften);
}

int PKSettingsDocument::appearance() const
{
    return value(&PKSettingsDocument::_appearance);
}

void PKSettingsDocument::setAppearance(int appearance)
{
    setValue(&PKSettingsDocument::_appearance, appearance);
}

bool PKSettingsDocument::nativeAppearance() const
{
    return value(&PKSettingsDocument::_nativeAppearance);
}

void PKSettingsDocument::setNativeAppearance(bool native)
{
    setValue(&PKSettingsDocument::_nativeAppearance, native);
}

PKDateTime PKSettingsDocument::lastUpdateCheck() const
{
    return value(&PKSettingsDocument::_lastUpdateCheck);
}

void PKSettingsDocument::setLastUpdateCheck(const PKDateTime& moment)
{
    setValue(&PKSettingsDocument::_lastUpdateCheck, moment);
}

std::string PKSettingsDocument::lastOpenFolder() const
{
    return value(&PKSettingsDocument::_lastOpenFolder);
}

void PKSettingsDocument::setLastOpenFolder(std::string_view folder)
{
    setValue(&PKSettingsDocument::_lastOpenFolder, std::string(folder));
}

std::unique_ptr<PKObject> PKSettingsDocument::windowState() const
{
    // Copies the bytes out under the lock and decodes them without it. The object is made by the
    // name of its class, so no header of that class is needed here. The answer is null without a
    // record, without such a class, or when the bytes are rejected; the caller owns the object.
    const std::string record = value(&PKSettingsDocument::_windowState);
    auto state = record.empty() ? nullptr : createObjectByName("PAWindowState");
    return state && state->decode(record) ? std::move(state) : nullptr;
}

void PKSettingsDocument::setWindowState(const PKObject& state)
{
    PKEncoder encoder(Field::windowState);
    state.encode(encoder);
    // Keeps the encoded payload alone, without the field around it. As setValue compares the
    // bytes, an unchanged window does not mark the document modified.
    setValue(&PKSettingsDocument::_windowState, encoder.payload());
}

// Cloud charts

PKChartLibraryItem PKSettingsDocument::libraryItem(
    std::string_view documentKind, std::string_view fileName) const
{
    PKSharedLock lock("PKSettingsDocument::libraryItem", updateMutex());
    return _libraryItems.item(documentKind, fileName);
}

void PKSettingsDocument::setLibraryItem(
    std::string_view documentKind, std::string_view fileName, const PKChartLibraryItem& item)
{
    {
        PKUniqueLock lock("PKSettingsDocument::setLibraryItem", updateMutex());
        // setItem tells whether the item differs; without news the document is not marked
        // modified.
        if (!_libraryItems.setItem(documentKind, fileName, item))
            return;
    }
    setModified(true);
}

std::string PKSettingsDocument::cloudLibraryFolder(std::string_view documentKind) const
{
    auto& app = *PKApp::current();
    const std::string folder = chartFolderForKind(app.joinPath(folderPath(), "Cloud Library"), documentKind);
    // A folder that cannot be made is only logged. The path is returned all the same, so callers
    // cannot conclude that it exists.
    std::string error;
    if (!app.makeFolder(folder, error))
        app.log("Unable to create %s. %s", folder, error);
    return folder;
}

uint32_t PKSettingsDocument::newLibraryChartCount(std::string_view documentKind) const
{
    // The two counters are read and set without the update mutex. Any other kind of document has
    // no counter and gives 0.
    if (documentKind == DocumentKind::athlete)
        return _newAthleteCharts;
    return documentKind == DocumentKind::workout ? _newWorkoutCharts.load() : 0;
}

void PKSettingsDocument::setNewLibraryChartCount(std::string_view documentKind, uint32_t count)
{
    // Does not mark the document modified, so a new count by itself asks for no save; it is
    // written along with the next one. Other kinds are ignored.
    if (documentKind == DocumentKind::athlete)
        _newAthleteCharts = count;
    else if (documentKind == DocumentKind::workout)
        _newWorkoutCharts = count;
}

// The file

void PKSettingsDocument::clearDocument()
{
    // The base class clears its part before the mutex is taken here.
    PKSettingsDocumentBase::clearDocument();
    PKUniqueLock lock("PKSettingsDocument::clearDocument", updateMutex());
    // These are the defaults for every field that a settings file leaves out, so a new member
    // needs its line here.
    _dataLocation = PKApp::current()->newLibraryFolder();
    _nextDataLocation.clear();
    _crashCounter = 0;
    _hasCrashedOften = false;
    _appearance = 0;
    _nativeAppearance = false;
    _lastUpdateCheck = {};
    _lastOpenFolder.clear();
    _newAthleteCharts = 0;
    _newWorkoutCharts = 0;
    _libraryItems = {};
    _windowState.clear();
    // A new document counts as created by the running version. Loading a file replaces this with
    // what the file says.
    _createdBuild = PKApp::current()->versionString();
}

bool PKSettingsDocument::loadDocument(PKReader& reader, std::string_view, std::string& error)
{
    // Must come before decoding, which sets only the fields that it finds.
    clearDocument();
    const DocumentFile file(reader, settingsExtension, Field::settingsRoot);
    if (!file.rootRecord() || !decodeRecord(*file.rootRecord())) {
        error = "Invalid settings file.";
        return false;
    }
    // Checked last, as the build is known only after decoding, which has released its lock by now;
    // value takes it again.
    return checkCreatedBuild(value(&PKSettingsDocument::_createdBuild), error);
}

bool PKSettingsDocument::decodeRecord(std::string_view bytes)
{
    constexpr unsigned mostOrdinaryCrashes = 2;
    PKUniqueLock lock("PKSettingsDocument::loadDocument", updateMutex());
    // clearDocument has just put the running version here. Without this line a file that names no
    // build would pass for one created by it.
    _createdBuild.clear();
    PKDecoder root(bytes);
    while (root.readNext()) {
        switch (root.fieldNumber()) {
        case Field::createdBuild:
            _createdBuild = root.stringValue();
            break;
        case Field::dataLocation:
            // Sets both: the folder is in use from now on, and it is written again by the next
            // save. Without this field the first is the usual folder and the second stays empty.
            _nextDataLocation = _dataLocation = PKApp::current()->fromUniformPath(root.valueSpan());
            break;
        case Field::crashCounter:
            _crashCounter = root.unsignedValue();
            break;
        case Field::appearance:
            _appearance = root.intValue();
            break;
        case Field::nativeAppearance:
            _nativeAppearance = root.boolValue();
            break;
        case Field::lastUpdateCheck:
            _lastUpdateCheck.decode(root.valueSpan());
            break;
        case Field::lastOpenFolder:
            _lastOpenFolder = PKApp::current()->fromUniformPath(root.valueSpan());
            break;
        case Field::newAthleteCharts:
            _newAthleteCharts = root.unsignedValue();
            break;
        case Field::newWorkoutCharts:
            _newWorkoutCharts = root.unsignedValue();
            break;
        case Field::cloudChartItems:
            _libraryItems.decode(root.valueSpan());
            break;
        case Field::windowState:
            // Kept as bytes; they are decoded when windowState is asked for.
            _windowState = root.stringValue();
            break;
        }
    }
    // Comes after the loop, when the counter has its final value, wherever its field stood: 2
    // crashes give false, 3 give true.
    _hasCrashedOften = _crashCounter > mostOrdinaryCrashes;
    return !root.isDamaged();
}

bool PKSettingsDocument::writeDocument(PKWriter& writer)
{
    PKEncoder root = DocumentFile::makeRoot(Field::settingsRoot);
    {
        // A shared lock is enough, as the members are only read. The record is built in memory
        // under it, and the writing below happens after it is released.
        PKSharedLock lock("PKSettingsDocument::writeDocument", updateMutex());
        root.encodeString(Field::createdBuild, _createdBuild);
        // Written for information on the file: decodeRecord has no case for it and passes over it.
        root.encodeString(Field::writtenBuild, PKApp::current()->versionString());
        // Empty values are left out here and below, since loading starts from the same defaults.
        if (!_nextDataLocation.empty())
            root.encodeString(Field::dataLocation, PKApp::current()->toUniformPath(_nextDataLocation));
        root.encodeVarint(Field::crashCounter, _crashCounter);
        root.encodeInt(Field::appearance, _appearance);
        root.encodeBool(Field::nativeAppearance, _nativeAppearance);
        root.encodeVarint(Field::newAthleteCharts, _newAthleteCharts);
        root.encodeVarint(Field::newWorkoutCharts, _newWorkoutCharts);
        if (_lastUpdateCheck.isSet())
            encodeMember(root, Field::lastUpdateCheck, _lastUpdateCheck);
        if (!_lastOpenFolder.empty())
            root.encodeString(Field::lastOpenFolder, PKApp::current()->toUniformPath(_lastOpenFolder));
        _libraryItems.encode(root.addObject(Field::cloudChartItems));
        // The stored bytes are already an encoded payload, so they go into the nested record as
        // they are, and decodeRecord gets the same bytes back.
        if (!_windowState.empty())
            root.addObject(Field::windowState).writeRawBytes(_windowState.data(), _windowState.size());
    }
    return DocumentFile::write(writer, settingsExtension, root);
}
