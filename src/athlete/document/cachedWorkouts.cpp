#include "athlete/copiedWorkouts.h"
#include "athlete/document/athleteContents.h"
#include "athlete/library/PKHomeDocument.h"
#include "athlete/unreadableWorkouts.h"
#include "core/app/PKApp.h"
#include "core/app/PKNotices.h"
#include "core/documents/DocumentFile.h"
#include "core/documents/OpenedDocument.h"
#include "core/objects/PKClassRegistry.h"
#include "core/text/text.h"
#include "workout/rows.h"

#include <algorithm>

// The list

PKWorkouts PKAthleteDocument::workouts() const
{
    PKSharedLock lock("PKAthleteDocument::workouts", updateMutex());
    return _contents->workouts.items();
}

size_t PKAthleteDocument::countWorkouts() const
{
    return workouts().size();
}

PKDate PKAthleteDocument::firstWorkoutDate() const
{
    const auto workouts = this->workouts();
    return workouts.empty() ? PKDate() : workouts[0]->fields.start.date;
}

PKDate PKAthleteDocument::lastWorkoutDate() const
{
    const auto workouts = this->workouts();
    return workouts.empty() ? PKDate() : workouts[workouts.size() - 1]->fields.start.date;
}

std::shared_ptr<const PKWorkoutCacheItem> PKAthleteDocument::findWorkoutByDateTime(
    const PKDateTime& start) const
{
    PKSharedLock lock("PKAthleteDocument::findWorkoutByDateTime", updateMutex());
    return _contents->workouts.findByStart(start);
}

std::shared_ptr<const PKWorkoutCacheItem> PKAthleteDocument::findWorkoutByPath(
    std::string_view relativePath) const
{
    PKSharedLock lock("PKAthleteDocument::findWorkoutByPath", updateMutex());
    return _contents->workouts.findByPath(relativePath);
}

void PKAthleteDocument::visitWorkouts(
    const PKRangeItemBase* range, const std::function<void(const PKListedWorkout&)>& visit) const
{
    const auto* dates = dynamic_cast<const PKAthleteRangeItem*>(range);
    const PKDateRange span = dates ? dates->dateRange() : PKDateRange();
    for (const auto& workout : workouts())
        if (!dates || span.containsToMinute(workout->fields.start))
            visit(*workout);
}

uint64_t PKAthleteDocument::contentStamp() const
{
    return _contents->stamp;
}

uint64_t PKAthleteDocument::levelsStamp(const PKDate& day) const
{
    return workouts().levelsStamp(day);
}

std::vector<std::string> PKAthleteDocument::sportTypesInUse() const
{
    PKTagSet sports;
    for (const auto& workout : workouts())
        sports.insert(workout->fields.sport);
    return { sports.begin(), sports.end() };
}

bool PKAthleteDocument::isSportTypeInUse(std::string_view sport) const
{
    return std::ranges::any_of(
        workouts(), [sport](const auto& workout) { return equalsIgnoreCase(workout->fields.sport, sport); });
}

PKTagSet PKAthleteDocument::workoutTags() const
{
    PKTagSet tags;
    for (const auto& workout : workouts())
        tags.insert(workout->fields.tags.begin(), workout->fields.tags.end());
    return tags;
}

// Changes

PKWorkoutDocument* PKAthleteDocument::newWorkoutDocument(const PKDateTime& start)
{
    auto* workout = dynamic_cast<PKWorkoutDocument*>(PKApp::current()->newDocument(workoutExtension));
    if (!workout)
        return nullptr;
    addChildDocument(*workout);
    setModified(true);
    workout->setStartDateTime(start);
    workout->editFields([name = personName()](PKWorkoutFields& fields) {
        fields.firstName = name.first;
        fields.lastName = name.last;
    });
    return workout;
}

// A new time for new contents: files tell theirs to the second, and a workout is often saved twice within
// one.
static PKDateTime contentTimeAfter(const PKWorkoutCacheItem& known, const PKWorkoutCacheItem& saved)
{
    if (saved.fileTime == known.fileTime && saved.fileChecksum == known.fileChecksum)
        return known.contentTime;
    const PKTime next(known.contentTime.time.millisecondsOfDay() + 1);
    return std::max(saved.fileTime, PKDateTime(known.contentTime.date, next));
}

// Puts what the list needs of a workout into it, and answers whether anything there has changed.
bool PKAthleteDocument::cacheWorkout(const PKWorkoutDocument& workout, bool isSaved)
{
    // One thread at a time: else one that has read the workout before a change could list it after one that
    // has seen the change.
    std::lock_guard turn(_listingTurn);
    PKFileAttributes attributes;
    if (!PKApp::current()->fileAttributes(workout.path(), attributes))
        return false;
    auto item = std::make_shared<PKWorkoutCacheItem>();
    item->updateFromDocument(workout, attributes);
    if (!isSaved)
        item->rulesVersion = 0; // the next scan measures the workout again, and may be able to save it
    {
        PKUniqueLock lock("PKAthleteDocument::cacheWorkout", updateMutex());
        const auto known = _contents->workouts.findByPath(item->path);
        if (known) {
            // The ride of a plan is something new to see, unlike totals that she has typed.
            const bool isRideOfPlan = workout.isRecording() && !known->hasWorkoutData;
            item->isRead = known->isRead && !isRideOfPlan;
            item->contentTime = contentTimeAfter(*known, *item);
        }
        item->keepEncoded();
        if (known && known->encoded() == item->encoded())
            return false;
        item->updateLoad(_contents->datedValues.valuesOn(item->fields.start.date));
        _contents->workouts.put(std::move(item));
        ++_contents->stamp;
    }
    // The user may have deleted the workout while a scan or a save had it in hand.
    if (!workout.disposition().empty()) {
        safeRemoveWorkoutFromCache(workout.relativePath());
        return false;
    }
    setModified(true);
    return true;
}

void PKAthleteDocument::updateFromChildDocument(PKDocumentBase& child)
{
    auto* workout = dynamic_cast<PKWorkoutDocument*>(&child);
    // A workout on its way into the trash must not be listed again.
    if (!workout || !workout->disposition().empty())
        return;
    // A threshold typed on the workout's page changes nothing in the workout, but needs an update of the
    // athlete.
    if (!cacheWorkout(*workout) && !_updateNeeded)
        return;
    keepSampledResults(*workout);
    if (auto* home = PKApp::current()->homeDocument())
        home->setAthleteCacheFlag(path(), false); // there is something new to see
    _updateNeeded = true;
    postDocumentChanged();
    startUpdateForWorkouts();
}

// Replaces each workout by what change answers; null drops it. Works without the lock: a workout that another
// thread has changed meanwhile stays as it is.
uint32_t PKAthleteDocument::changeWorkouts(
    const std::function<PKWorkouts::Item(const PKWorkouts::Item&)>& change)
{
    const auto workouts = this->workouts();
    std::unordered_map<const PKWorkoutCacheItem*, PKWorkouts::Item> changes;
    for (const auto& workout : workouts)
        if (auto changed = change(workout); changed != workout)
            changes.emplace(workout.get(), std::move(changed));
    if (changes.empty())
        return 0;

    PKUniqueLock lock("PKAthleteDocument::changeWorkouts", updateMutex());
    uint32_t count = 0;
    PKWorkouts::Items items;
    for (const auto& workout : _contents->workouts.items()) {
        const auto changed = changes.find(workout.get());
        const auto& item = changed == changes.end() ? workout : changed->second;
        count += item != workout;
        if (item)
            items.push_back(item);
    }
    _contents->workouts.assign(std::move(items));
    ++_contents->stamp;
    return count;
}

void PKAthleteDocument::safeRemoveWorkoutFromCache(std::string_view relativePath)
{
    {
        PKUniqueLock lock("PKAthleteDocument::safeRemoveWorkoutFromCache", updateMutex());
        if (!_contents->workouts.remove(relativePath))
            return;
        ++_contents->stamp;
    }
    setModified(true);
}

uint32_t PKAthleteDocument::setWorkoutRead(std::string_view relativePath)
{
    const auto only = relativePath.empty() ? nullptr : findWorkoutByPath(relativePath);
    if (!relativePath.empty() && !only)
        return 0;
    const uint32_t count = changeWorkouts([&](const PKWorkouts::Item& workout) {
        if (workout->isRead || (only && workout != only))
            return workout;
        auto read = std::make_shared<PKWorkoutCacheItem>(*workout);
        read->isRead = true;
        read->keepEncoded();
        return PKWorkouts::Item(std::move(read));
    });
    if (count)
        setModified(true);
    return count;
}

void PKAthleteDocument::refreshLoads()
{
    PKDatedValues datedValues;
    {
        PKSharedLock lock("PKAthleteDocument::refreshLoads", updateMutex());
        datedValues = _contents->datedValues;
    }
    const uint32_t count = changeWorkouts([&](const PKWorkouts::Item& workout) {
        const PKAthleteValues values = datedValues.valuesOn(workout->fields.start.date);
        if (values == workout->fields.athleteValues)
            return workout;
        auto changed = std::make_shared<PKWorkoutCacheItem>(*workout);
        changed->updateLoad(values);
        return PKWorkouts::Item(std::move(changed));
    });
    // The new settings may be saved already, but nobody has heard of the new loads.
    if (count)
        setModified(true);
}

// The files

// Takes the new time of a file with the same bytes: workouts of a copied library need not be opened.
static PKWorkouts::Item withTimeOfCopy(
    const PKWorkouts::Item& workout, const std::string& path, const PKFileAttributes& file)
{
    std::string bytes, error;
    if (workout->fileTime == file.modified || workout->fileSize != file.size
        || !PKApp::current()->readFile(path, bytes, error)
        || DocumentFile::checksumOf(bytes) != workout->fileChecksum)
        return workout;
    auto copy = std::make_shared<PKWorkoutCacheItem>(*workout);
    copy->fileTime = file.modified;
    copy->keepEncoded();
    return copy;
}

// The files of her workouts, by their paths below her folder. A listed workout keeps the path by which the
// list and the caches know it, however the disk spells that now. Where the folder has files of two such
// spellings, the listed one counts: else they would take turns in the list, and each scan would save her.
std::map<std::string, PKFileAttributes> PKAthleteDocument::workoutFiles(PKThread* thread) const
{
    std::map<std::string, PKFileAttributes> files;
    for (const auto& file :
        PKApp::current()->listFolder(folderPath(), workoutExtension, 1, ListKinds::Files, thread)) {
        const auto listed = findWorkoutByPath(file.path);
        if (listed && listed->path != file.path)
            files.emplace(listed->path, file);
        else
            files.insert_or_assign(file.path, file);
    }
    return files;
}

bool PKAthleteDocument::updateWorkoutCache(PKThread* thread, PKProgressHint& hint, FilesToRead filesToRead)
{
    auto& app = *PKApp::current();
    const auto shouldQuit = [thread] { return thread && thread->shouldQuit(); };
    const std::string folder = folderPath();
    auto files = workoutFiles(thread);
    // A disk that has gone away shows an empty folder: no reason to forget her workouts.
    if (shouldQuit() || !app.fileExists(path()))
        return false;

    const uint64_t stamp = contentStamp();
    changeWorkouts([&](const PKWorkouts::Item& workout) {
        const std::string path = app.joinPath(folder, workout->path);
        const auto file = files.find(workout->path);
        // The list of files lacks workouts that were saved since it was read, and those in a folder that
        // cannot be read.
        if (file == files.end())
            return app.isMissing(path) ? nullptr : workout;
        return shouldQuit() ? workout : withTimeOfCopy(workout, path, file->second);
    });
    std::erase_if(files, [&](const auto& file) {
        const auto known = findWorkoutByPath(file.first);
        const bool isUpToDate = known && known->fileTime == file.second.modified
            && known->fileSize == file.second.size && known->rulesVersion == metricRulesVersion;
        return isUpToDate || (known && filesToRead == FilesToRead::New);
    });

    std::vector<std::string> unreadable, added;
    const HeldUpdates oneSaveForAll(*this);
    unsigned number = 0;
    for (const auto& [relativePath, file] : files) {
        if (shouldQuit())
            break;
        hint.message = formatString("%u/%u", ++number, unsigned(files.size()));
        app.postProgressHint(hint);
        const std::string path = app.joinPath(folder, relativePath);
        if (!findWorkoutByPath(relativePath))
            added.push_back(relativePath);
        const OpenedDocument<PKWorkoutDocument> workout(path);
        if (!workout) {
            if (!app.isMissing(path)) // asked now: at the end its disk may be back
                unreadable.push_back(path);
            continue;
        }
        if (!workout->disposition().empty())
            continue;
        workout->updateDocument(nullptr); // to its end, or the list would keep half of it
        std::string error; // the save has logged it
        const bool isModified = workout->isModified();
        const bool isSaved = !isModified || workout->saveDocumentNow(error);
        // A save has told the athlete of the workout already, so that this answers false.
        if (cacheWorkout(*workout, isSaved) || !isModified)
            keepSampledResults(*workout, thread);
    }
    tellOfUnreadableWorkouts(unreadable);
    tellOfCopiedWorkouts(*this, added);
    const bool isChanged = contentStamp() != stamp;
    if (isChanged)
        setModified(true);
    if (isChanged || _updateNeeded)
        startUpdateForWorkouts();
    return isChanged;
}

void PKAthleteDocument::forceRecalculate()
{
    changeWorkouts([](const PKWorkouts::Item& workout) {
        auto forgotten = std::make_shared<PKWorkoutCacheItem>(*workout);
        forgotten->rulesVersion = 0;
        forgotten->keepEncoded();
        return PKWorkouts::Item(std::move(forgotten));
    });
    setModified(true);
    PKApp::current()->queueThread(createByName<PKThread>("PAScanFilesThread"));
}
