#include "athlete/athleteLink.h"
#include "athlete/document/PKAthleteDocument.h"
#include "athlete/library/athleteFolders.h"
#include "athlete/library/folderNames.h"
#include "athlete/library/PKHomeDocument.h"
#include "core/app/PKApp.h"
#include "core/app/PKCoreHooks.h"
#include "core/documents/OpenedDocument.h"
#include "core/documents/PKDocumentHost.h"
#include "core/encoding/storedMembers.h"
#include "core/objects/PKClassRegistry.h"

#include <algorithm>
#include <chrono>

namespace {

using ListedAthlete = std::shared_ptr<const PKAthleteCacheItem>;

bool lessByName(const ListedAthlete& a, const ListedAthlete& b)
{
    for (const auto name : { &PKAthleteCacheItem::lastName, &PKAthleteCacheItem::firstName })
        if (const int order = compareNoCase((*a).*name, (*b).*name))
            return order < 0;
    return compareNoCase(a->uniqueName(), b->uniqueName()) < 0; // so that namesakes keep their places
}

auto findFolder(const PKHomeDocument::Athletes& athletes, std::string_view folder)
{
    return std::ranges::find_if(athletes, [folder](const ListedAthlete& athlete) {
        return !folder.empty() && compareNoCase(athlete->uniqueName(), folder) == 0;
    });
}

// "Ann_Smith", or with a number when that is taken; empty when all are.
std::string freeFolderName(const PKHomeDocument& home, const std::string& stem)
{
    constexpr int mostTries = 10'000; // whoever was added with "+" keeps "New_Athlete_7", also in the trash
    const auto& app = *PKApp::current();
    const std::string trash = app.joinPath(home.folderPath(), "Trash");
    const auto isFree = [&](const std::string& name) {
        // The name of an athlete in the trash is kept for her, in case she is taken back.
        if (isReservedFolderName(name) || !home.athletePathFromUniqueName(name).empty()
            || app.fileExists(app.joinPath(trash, name)))
            return false;
        // An empty folder is free: a program that was killed, or found the disk full, left it before it had
        // saved her.
        const std::string folder = app.joinPath(home.folderPath(), name);
        PKFileAttributes attributes;
        return !app.fileAttributes(folder, attributes)
            || (attributes.isFolder() && app.listFolder(folder, {}, 0, ListKinds::Both).empty()
                && !app.findOpenDocument(athleteFilePath(home.folderPath(), name)));
    };
    for (int number = 1; number <= mostTries; ++number)
        if (const std::string name = number == 1 ? stem : formatString("%s_%d", stem, number); isFree(name))
            return name;
    return {};
}

// Drops the view settings of an athlete who goes. Their keys begin or end with her folder's name, or hold a
// path through it.
void forgetViewsOf(std::string_view athleteFolder, std::map<std::string, PKStringPairs>& viewSettings)
{
    const auto folded
        = [&app = *PKApp::current()](std::string_view text) { return app.lower(app.composed(text)); };
    const std::string name = folded(athleteFolder);
    const auto isHers = [&](const std::string& key) {
        const std::string text = '|' + folded(key) + '|', part = '|' + name + '|';
        return text.starts_with(part) || text.ends_with(part) || text.find(':' + name + '/') != text.npos;
    };
    for (auto& [group, settings] : viewSettings) {
        PKStringPairs others;
        for (const auto& [key, value] : settings.pairs())
            if (!isHers(key))
                others.setValueForKey(key, value);
        settings = std::move(others);
    }
}

// Answers the new path of her file; empty when that fails.
std::string renameNamesake(const PKHomeDocument& home, const std::string& relativePath)
{
    auto& app = *PKApp::current();
    const std::string name = app.parentFolder(relativePath), newName = freeFolderName(home, name);
    std::string error = "Unable to make a unique name.";
    if (newName.empty() || !renameAthleteFolder(home.folderPath(), name, newName, error)) {
        app.log("Unable to rename the athlete's folder %s. %s", name, error);
        return {};
    }
    app.log("The athlete's folder %s has a namesake, and is %s now.", name, newName);
    return athleteFilePath(home.folderPath(), newName);
}

// Unlinks an athlete whose folder was copied together with its link: two who are linked to one athlete of the
// service would delete each other's workouts.
void unlinkCopy(const PKHomeDocument& home, PKAthleteDocument& athlete)
{
    const int id = athlete.fields().serviceAthleteId;
    const auto isLinkedTwice = [id](const ListedAthlete& listed) { return listed->serviceAthleteId == id; };
    if (id <= 0 || std::ranges::none_of(home.athletes(), isLinkedTwice))
        return;
    auto& app = *PKApp::current();
    athlete.editFields(unlinkAthlete);
    std::string error;
    if (!athlete.saveDocumentNow(error))
        app.log("Error saving %s: %s", athlete.path(), error);
    app.log("%s is not synchronized: somebody else here is linked to the same athlete.", athlete.path());
}

} // namespace

// The list

PKHomeDocument::Athletes PKHomeDocument::athletes() const
{
    PKSharedLock lock("athlete cache", updateMutex());
    return _athletes;
}

size_t PKHomeDocument::athleteCount() const
{
    PKSharedLock lock("athlete cache", updateMutex());
    return _athletes.size();
}

std::vector<std::string> PKHomeDocument::athleteNames() const
{
    std::vector<std::string> names;
    for (const auto& athlete : athletes())
        names.push_back(athlete->athleteName());
    return names;
}

PKTagSet PKHomeDocument::athleteTags() const
{
    PKTagSet tags;
    for (const auto& athlete : athletes())
        tags.insert(athlete->tags.begin(), athlete->tags.end());
    return tags;
}

// The name of the athlete's folder that a path leads through, or that of something else in the library.
std::string PKHomeDocument::folderNameOf(std::string_view path) const
{
    const auto& app = *PKApp::current();
    const auto components = app.pathComponents(app.relativePath(path, folderPath()));
    return components.empty() ? std::string() : components.front();
}

std::shared_ptr<const PKAthleteCacheItem> PKHomeDocument::findAthleteByPath(std::string_view path) const
{
    const std::string folder = folderNameOf(path);
    PKSharedLock lock("athlete cache", updateMutex());
    const auto found = findFolder(_athletes, folder);
    return found == _athletes.end() ? nullptr : *found;
}

std::string PKHomeDocument::athletePathFromUniqueName(std::string_view uniqueName) const
{
    PKSharedLock lock("PKHomeDocument::athletePathFromUniqueName", updateMutex());
    const auto found = findFolder(_athletes, uniqueName);
    return found == _athletes.end() ? std::string()
                                    : PKApp::current()->joinPath(folderPath(), (*found)->relativePath);
}

std::string PKHomeDocument::findAthleteByDevice(
    std::string_view manufacturer, std::string_view model, std::string_view serialNumber) const
{
    const PKDevice device(manufacturer, model, serialNumber);
    for (const auto& athlete : athletes())
        for (const PKDevice& hers : athlete->devices)
            if (hers.compareObjects(device))
                return athlete->uniqueName();
    return {};
}

bool PKHomeDocument::setAthlete(PKAthleteCacheItem athlete, const PKAthleteCacheItem* replaced)
{
    {
        PKUniqueLock lock("athlete cache", updateMutex());
        auto old = std::ranges::find(_athletes, replaced, &ListedAthlete::get);
        if (old == _athletes.end())
            old = _athletes.begin() + (findFolder(_athletes, athlete.uniqueName()) - _athletes.cbegin());
        if (old != _athletes.end()) {
            athlete.visited = (*old)->visited; // may have changed while the other fields were read
            if (encodedPayload(**old) == encodedPayload(athlete))
                return false;
            _athletes.erase(old);
        } else if (findFolder(_leavingAthletes, athlete.uniqueName()) != _leavingAthletes.end()) {
            return false; // her last save came too late
        }
        const ListedAthlete item = std::make_shared<const PKAthleteCacheItem>(std::move(athlete));
        _athletes.insert(std::ranges::upper_bound(_athletes, item, lessByName), item);
    }
    setModified(true);
    return true;
}

bool PKHomeDocument::setAthleteCacheFlag(std::string_view path, bool visited)
{
    const std::string folder = folderNameOf(path);
    {
        PKUniqueLock lock("athlete cache", updateMutex());
        const auto found = findFolder(_athletes, folder);
        if (found == _athletes.end() || (*found)->visited == visited)
            return false;
        auto changed = std::make_shared<PKAthleteCacheItem>(**found);
        changed->visited = visited;
        _athletes[size_t(found - _athletes.begin())] = std::move(changed);
    }
    setModified(true);
    return true;
}

// New athletes

std::string PKHomeDocument::assignUniqueAthleteDirectory(
    std::string_view lastName, std::string_view firstName) const
{
    const std::string stem = makeFileNameStem(lastName, firstName);
    // An athlete whose own file was lost finds her workouts again.
    const std::string left = folderWithoutAthlete(folderPath(), stem);
    const bool isHers = !left.empty() && athletePathFromUniqueName(left).empty()
        && !PKApp::current()->findOpenDocument(athleteFilePath(folderPath(), left));
    return isHers ? left : freeFolderName(*this, stem);
}

PKAthleteDocument* PKHomeDocument::newAthleteDocument()
{
    auto* athlete = dynamic_cast<PKAthleteDocument*>(PKApp::current()->newDocument(athleteExtension));
    if (athlete)
        addChildDocument(*athlete);
    return athlete;
}

PKAthleteDocument* PKHomeDocument::addAthlete(
    std::string_view lastNameTyped, std::string_view firstNameTyped, std::string& handle)
{
    auto& app = *PKApp::current();
    std::string lastName(lastNameTyped);
    std::string firstName(firstNameTyped);
    trimText(lastName);
    trimText(firstName);

    PKAthleteDocument* athlete;
    {
        // Nobody else may take the folder between the search and its use.
        PKUniqueLock lock("PKHomeDocument::addAthlete", app.documentMutex());
        const std::string folder = assignUniqueAthleteDirectory(lastName, firstName);
        athlete = folder.empty() ? nullptr : newAthleteDocument();
        if (!athlete) {
            handle = formatString("Unable to create a unique athlete name for %s %s", firstName, lastName);
            return nullptr;
        }
        athlete->setPath(athleteFilePath(folderPath(), folder));
        handle = athlete->addHandleToTree({});
        PKUniqueLock settings("PKHomeDocument::addAthlete", updateMutex());
        forgetViewsOf(folder, _viewSettings);
    }
    athlete->editFields([&](PKAthleteFields& fields) {
        fields.lastName = lastName;
        fields.firstName = firstName;
    });
    athlete->documentOpened();
    athlete->installDefaultCharts();

    std::string error;
    if (!athlete->saveDocumentNow(error)) {
        athlete->setModified(false);
        athlete->closeDocument(handle);
        handle = error;
        return nullptr;
    }
    cacheAthlete(*athlete);
    if (holdsWorkouts(athlete->folderPath()))
        app.queueThread(createByName<PKThread>("PAScanFilesThread"));
    return athlete;
}

// Puts what the list needs of an athlete into it, and answers whether anything there has changed.
bool PKHomeDocument::cacheAthlete(const PKAthleteDocument& athlete)
{
    // One thread at a time: else one that has read the athlete before a change could list her after one that
    // has seen the change.
    std::lock_guard turn(_listingTurn);
    PKFileAttributes file;
    if (!PKApp::current()->fileAttributes(athlete.path(), file))
        return false;
    // Changes that are not saved yet may never reach her file. Without a file time the next scan reads her
    // again.
    const PKDateTime fileTime = athlete.isModified() ? PKDateTime() : file.modified;
    PKAthleteCacheItem item;
    item.updateFromDocument(athlete, fileTime);
    return setAthlete(std::move(item));
}

// Athletes that go

void PKHomeDocument::safeRemoveAthleteFromCache(std::string_view relativePath)
{
    const std::string folder = folderNameOf(relativePath);
    {
        PKUniqueLock lock("PKHomeDocument::safeRemoveAthleteFromCache", updateMutex());
        const auto found = findFolder(_athletes, folder);
        if (found == _athletes.end())
            return;
        _leavingAthletes.push_back(*found);
        _athletes.erase(found);
    }
    setModified(true);
}

bool PKHomeDocument::moveAthleteToTrash(std::string_view relativePath, std::string& error)
{
    const std::string name = folderNameOf(relativePath);
    safeRemoveAthleteFromCache(relativePath);
    ListedAthlete athlete;
    {
        PKSharedLock lock("PKHomeDocument::moveAthleteToTrash", updateMutex());
        const auto found = findFolder(_leavingAthletes, name);
        if (found == _leavingAthletes.end()) {
            error = formatString("There is no athlete %s.", relativePath);
            return false;
        }
        athlete = *found;
    }
    const bool isMoved = moveFolderToTrash(PKApp::current()->joinPath(folderPath(), name), error);
    {
        PKUniqueLock lock("PKHomeDocument::moveAthleteToTrash", updateMutex());
        std::erase(_leavingAthletes, athlete);
    }
    if (!isMoved)
        setAthlete(*athlete);
    return isMoved;
}

// Waits until no document below the folder is open: one that stayed open could never be saved again.
bool PKHomeDocument::moveFolderToTrash(const std::string& folder, std::string& error) const
{
    constexpr std::chrono::seconds patience(10);
    auto& app = *PKApp::current();
    // The trash is made before anything is closed: without it the athlete stays, and edits of hers that wait
    // for their disk would be lost.
    if (const std::string trash = trashFolderForDocument(*this); !app.makeFolder(trash, error)) {
        error = formatString("Unable to create %s. %s", trash, error);
        return false;
    }
    if (const auto& leaveFolder = coreHooks().leaveFolder)
        leaveFolder(folder);
    const auto end = std::chrono::steady_clock::now() + patience;
    for (bool isAsked = false; std::chrono::steady_clock::now() < end; isAsked = true) {
        {
            PKUniqueLock lock("PKHomeDocument::moveFolderToTrash", app.documentMutex());
            if (host()->releaseFolder(folder))
                return app.trashFile(folder, error);
        }
        // A scan or a sync would have her open for minutes. The one that follows no longer finds her.
        if (!isAsked)
            app.restartRunningJob();
        app.waitSeconds(0.02f);
    }
    error = formatString("%s is still in use.", folder);
    return false;
}

// The files

bool PKHomeDocument::updateAthleteList(PKThread* thread)
{
    auto& app = *PKApp::current();
    const auto shouldQuit = [thread] { return thread && thread->shouldQuit(); };
    restoreLostAthletes(folderPath(), thread);
    renameFilesAfterFolders(folderPath(), thread);
    std::map<std::string, PKDateTime> files; // by path below the library's folder
    for (const auto& file : app.listFolder(folderPath(), athleteExtension, 1, ListKinds::Files, thread))
        // A copy that somebody keeps beside the document is no other athlete.
        if (app.removeExtension(app.fileName(file.path)) == app.parentFolder(file.path))
            files.emplace(file.path, file.modified);
    // A disk that has gone away shows an empty folder: no reason to forget the athletes.
    if (shouldQuit() || !app.fileExists(path()))
        return false;

    bool isChanged = false;
    for (const auto& athlete : athletes()) {
        // An athlete without a path came from an older library, whose import has not got to her.
        if (files.contains(athlete->relativePath)
            || (!athlete->relativePath.empty()
                && !app.isMissing(app.joinPath(folderPath(), athlete->relativePath))))
            continue;
        PKUniqueLock lock("PKHomeDocument::updateAthleteList", updateMutex());
        isChanged |= std::erase(_athletes, athlete) > 0;
    }
    for (const auto& [relativePath, modified] : files) {
        if (shouldQuit())
            break;
        const auto known = findAthleteByPath(relativePath);
        // Folders that differ only in capitals are one for the list.
        const bool isNamesake
            = known && known->relativePath != relativePath && files.contains(known->relativePath);
        if (!isNamesake && ((known && known->fileTime == modified) || isLeaving(relativePath)))
            continue;
        const std::string path
            = isNamesake ? renameNamesake(*this, relativePath) : app.joinPath(folderPath(), relativePath);
        const OpenedDocument<PKAthleteDocument> athlete(path);
        if (!athlete)
            continue;
        if (!known || isNamesake)
            unlinkCopy(*this, *athlete);
        isChanged |= cacheAthlete(*athlete);
    }
    if (isChanged) {
        setModified(true);
        startUpdateDocument();
    }
    return isChanged;
}

bool PKHomeDocument::isLeaving(std::string_view relativePath) const
{
    const std::string folder = folderNameOf(relativePath);
    PKSharedLock lock("PKHomeDocument::isLeaving", updateMutex());
    return findFolder(_leavingAthletes, folder) != _leavingAthletes.end();
}

// Updates

void PKHomeDocument::startUpdateDocument()
{
    if (!deferUpdate())
        _updates.start("updateHomeDocument");
}

bool PKHomeDocument::quitThreadsNoWait()
{
    if (_usageThread)
        _usageThread->requestQuit();
    const bool isUpdating = !_updates.quitNoWait();
    return !isUpdating && (!_usageThread || _usageThread->isFinished());
}

void PKHomeDocument::updateFromChildDocument(PKDocumentBase& child)
{
    const auto* athlete = dynamic_cast<PKAthleteDocument*>(&child);
    if (!athlete || !athlete->disposition().empty() || !findAthleteByPath(athlete->path())
        || !cacheAthlete(*athlete))
        return;
    postDocumentChanged();
    startUpdateDocument();
}

// Fitness and form are of a day: each morning every athlete is brought up to date, one at a time.
void PKHomeDocument::updateDocument(PKThread* thread)
{
    auto& app = *PKApp::current();
    const auto shouldQuit = [thread] { return thread && thread->shouldQuit(); };
    for (const auto& listed : athletes()) {
        if (shouldQuit())
            return;
        // Metrics of a day to come are stale, too: a clock once ran ahead.
        if (listed->metricsDay == PKDate::today())
            continue;
        const OpenedDocument<PKAthleteDocument> athlete(app.joinPath(folderPath(), listed->relativePath));
        if (!athlete)
            continue;
        athlete->startUpdateDocument();
        while (athlete->isUpdating() && !shouldQuit())
            app.sleepSeconds(0.02f);
    }
}
