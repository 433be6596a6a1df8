/*
 * Creates, empties, loads and saves the home document, and registers its kind. Loading empties the
 * document first, hands a file of the older format to a hook, and otherwise decodes one root
 * record field by field over the defaults. Saving encodes the members into such a record and then
 * writes it out. decodeRecord and writeDocument have to agree on the number and encoding of a
 * field, so a new stored member needs a line in both and a default in clearDocument.
 */
#include "athlete/library/PKHomeDocument.h"
#include "core/app/PKApp.h"
#include "core/app/PKCoreHooks.h"
#include "core/documents/DocumentFile.h"
#include "core/documents/PKDocumentKind.h"
#include "core/encoding/PKWriter.h"
#include "core/encoding/storedMembers.h"

// isTaken looks at the application when it is called, not at registration, so its answer changes
// once a home document is there.
void registerHomeDocumentKind()
{
    registerDocumentKind({ .name = "Home",
        .extension = homeExtension,
        .create = []() -> std::unique_ptr<PKDocumentBase> { return std::make_unique<PKHomeDocument>(); },
        .backups = PKDocumentKind::Backups::InDataStore,
        .isTaken = [] { return PKApp::current()->homeBase() != nullptr; },
        .isListed = true,
        .bookkeeping = { Field::writtenBuild, Field::lastSyncAttempt, Field::athleteList, Field::knownDevices,
            Field::viewSettings, Field::usageRecords, Field::author, Field::fileTime, Field::itemDigest,
            Field::itemAdded, Field::itemUpdated, Field::itemLastUsed, Field::itemUseCount } });
}

PKHomeDocument* PKApp::homeDocument() const
{
    // Null when there is no home document, and also when it is of another class, so callers have
    // to test the result.
    return dynamic_cast<PKHomeDocument*>(_homeDocument);
}

PKHomeDocument::PKHomeDocument()
{
    // Virtual dispatch does not reach a derived class from a constructor, and the qualified name
    // makes that plain. A new document starts with the defaults and an identifier of its own.
    PKHomeDocument::clearDocument();
}

PKHomeDocument::~PKHomeDocument() = default;

std::string PKHomeDocument::documentType() const
{
    return std::string(DocumentKind::home);
}

// Sets the values that loading builds on: a field missing from the file keeps what it gets here.
// The exception is _createdBuild, which decodeRecord clears again.
void PKHomeDocument::clearDocument()
{
    constexpr int metric = 1;
    constexpr int monday = 1;
    auto& app = *PKApp::current();
    PKHomeDocumentBase::clearDocument();
    PKUniqueLock lock("PKHomeDocument::clearDocument", updateMutex());
    _unitSystem = metric;
    _weekStart = monday;
    _choices = {};
    // Has to follow the reset of _choices, which would wipe it. An identifier in a loaded file
    // replaces this one.
    _choices.anonymousId = app.newUUID();
    _athletes.clear();
    _leavingAthletes.clear();
    _knownDevices.clear();
    _accounts.clear();
    _athleteLinks = PKStringPairs();
    _viewSettings.clear();
    _libraryItems = {};
    _usageRecords.clear();
    _runRecord = PKStringPairs();
    // Counts records at the front of _usageRecords, so it falls to zero along with them. Otherwise
    // purgeUsageInfo would erase past the end of the emptied list.
    _postedRecords = 0;
    _createdBuild = app.versionString();
}

bool PKHomeDocument::loadDocument(PKReader& reader, std::string_view, std::string& error)
{
    clearDocument();
    constexpr std::string_view olderMagic = "Marrowbright Application File\x1A";
    std::string magic(olderMagic.size(), '\0');
    reader.readBytes(magic.data(), uint32_t(magic.size()), true);
    // The older format is known by its first bytes alone. The hook's result is returned as it is,
    // without the build check below. With no hook set, such a file takes the path of the current
    // format.
    if (const auto& loadOlder = coreHooks().loadOlderHome; loadOlder && magic == olderMagic)
        return loadOlder(*this, reader, error);

    const DocumentFile file(reader, homeExtension, Field::homeRoot);
    if (!file.rootRecord() || !decodeRecord(*file.rootRecord())) {
        error = "Invalid home file.";
        return false;
    }
    // The build comes from the file by now. A file without that field passes on an empty string,
    // not the running version that clearDocument had put there.
    return checkCreatedBuild(std::string(_createdBuild), error);
}

// Holds the exclusive lock for the whole record, so readers that lock do not see it half decoded.
// Fields may come in any order, and unknown numbers are passed over. A repeated plain field takes
// its last value, while athletes, devices and usage records add up. Damage is reported only after
// the loop, so what was decoded until then stays in the document although the result is false.
bool PKHomeDocument::decodeRecord(std::string_view bytes)
{
    PKUniqueLock lock("PKHomeDocument::loadDocument", updateMutex());
    _createdBuild.clear();
    PKDecoder root(bytes);
    while (root.readNext()) {
        switch (root.fieldNumber()) {
        case Field::createdBuild:
            _createdBuild = root.stringValue();
            break;
        case Field::unitSystem:
            _unitSystem = root.intValue() ? 1 : 0;
            break;
        case Field::weekStart:
            // Keeps the day within the 0 to 6 that setWeekStart demands: a stored 8 becomes 1.
            _weekStart = int(root.unsignedValue() % 7);
            break;
        case Field::syncMode:
            _choices.syncMode = root.stringValue();
            break;
        case Field::usageReporting:
            _choices.usageReporting = root.boolValue();
            break;
        case Field::chartSetLevel:
            _choices.chartSetLevel = root.stringValue();
            break;
        case Field::anonymousId:
            _choices.anonymousId = root.stringValue();
            break;
        case Field::lastSyncAttempt:
            _choices.lastSyncAttempt.decode(root.valueSpan());
            break;
        case Field::athleteList:
            forEachRecord(root.valueSpan(), [this](std::string_view record) {
                auto athlete = std::make_shared<PKAthleteCacheItem>();
                // A record that does not decode is dropped, so the list gets no half-filled
                // athlete.
                if (athlete->decode(record))
                    _athletes.push_back(std::move(athlete));
            });
            break;
        case Field::knownDevices:
            forEachRecord(root.valueSpan(),
                [this](std::string_view record) { _knownDevices.emplace_back().decode(record); });
            break;
        case Field::serviceAccounts:
            forEachRecord(root.valueSpan(), [this](std::string_view record) {
                PKCobaltMeadowsAccount account;
                // The result is ignored, since writeDocument leaves passwords out and an account
                // without one must still load. Only the user name is needed, as the key of the
                // map; a later account of the same name replaces the earlier.
                account.decode(record); // false without a password
                if (!account.userName.empty())
                    _accounts.insert_or_assign(account.userName, account);
            });
            break;
        case Field::viewSettings:
            forEachMapEntry(root.valueSpan(), [this](const std::string& group, std::string_view record) {
                _viewSettings[group].decode(record);
            });
            break;
        case Field::usageRecords:
            forEachRecord(root.valueSpan(),
                [this](std::string_view record) { _usageRecords.emplace_back().decode(record); });
            break;
        case Field::myChartItems:
            _libraryItems.decode(root.valueSpan());
            break;
        case Field::athleteLinks:
            _athleteLinks.decode(root.valueSpan());
            break;
        }
    }
    return !root.isDamaged();
}

bool PKHomeDocument::writeDocument(PKWriter& writer)
{
    PKEncoder root = DocumentFile::makeRoot(Field::homeRoot);
    {
        // The shared lock keeps setters that need the exclusive one out until all members are
        // encoded, so the record fits together. It ends before the file is written, so slow output
        // does not hold them up.
        PKSharedLock lock("PKHomeDocument::writeDocument", updateMutex());
        // The creating build is carried along from save to save; the running one goes into
        // writtenBuild.
        root.encodeString(Field::createdBuild, _createdBuild);
        root.encodeString(Field::writtenBuild, PKApp::current()->versionString());
        root.encodeInt(Field::unitSystem, _unitSystem);
        root.encodeVarint(Field::weekStart, uint32_t(_weekStart));
        root.encodeString(Field::syncMode, _choices.syncMode);
        root.encodeBool(Field::usageReporting, _choices.usageReporting);
        root.encodeString(Field::chartSetLevel, _choices.chartSetLevel);
        root.encodeString(Field::anonymousId, _choices.anonymousId);
        encodeMember(root, Field::lastSyncAttempt, _choices.lastSyncAttempt);

        const auto encodeObject
            = [](PKEncoder& list, const PKObject& object) { object.encode(list.addObject(Field::value)); };
        PKEncoder& athletes = root.addObject(Field::athleteList);
        for (const auto& athlete : _athletes)
            encodeObject(athletes, *athlete);
        PKEncoder& devices = root.addObject(Field::knownDevices);
        for (const PKDevice& device : _knownDevices)
            encodeObject(devices, device);
        PKEncoder& accounts = root.addObject(Field::serviceAccounts);
        // Each pair is a copy, so clearing the password leaves the one in memory usable.
        for (auto [userName, account] : _accounts) {
            account.password.clear(); // people copy and share their library
            encodeObject(accounts, account);
        }
        PKEncoder& views = root.addObject(Field::viewSettings);
        for (const auto& [group, settings] : _viewSettings)
            settings.encode(addMapEntry(views, group));
        PKEncoder& usage = root.addObject(Field::usageRecords);
        for (const PKStringPairs& record : _usageRecords)
            encodeObject(usage, record);
        // The current run is held apart in memory but goes last into the same list. With three
        // stored records the file gets four. After the next load all four are in _usageRecords and
        // _runRecord is empty, so usageInfoJson can include this run only from then on.
        if (!_runRecord.pairs().empty())
            encodeObject(usage, _runRecord);
        _libraryItems.encode(root.addObject(Field::myChartItems));
        _athleteLinks.encode(root.addObject(Field::athleteLinks));
    }
    return DocumentFile::write(writer, homeExtension, root);
}
