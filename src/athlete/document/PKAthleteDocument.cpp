#include "athlete/document/PKAthleteDocument.h"

#include "athlete/document/athleteContents.h"
#include "core/app/PKApp.h"
#include "core/app/PKNotices.h"
#include "core/documents/PKDocumentKind.h"
#include "core/documents/PKHomeDocumentBase.h"
#include "core/encoding/fieldNumbers.h"
#include "core/keys.h"

#include <algorithm>

void registerAthleteDocumentKind()
{
    registerDocumentKind({ .name = "Athlete",
        .extension = athleteExtension,
        .create = []() -> std::unique_ptr<PKDocumentBase> { return std::make_unique<PKAthleteDocument>(); },
        .backups = PKDocumentKind::Backups::InDataStore,
        .findParent = [](std::string_view) -> PKDocumentBase* { return PKApp::current()->homeBase(); },
        .isListed = true,
        .parentFollowsSaves = true,
        .bookkeeping
        = { Field::writtenBuild, Field::workoutCache, Field::athleteMetrics, Field::athleteMetricsDay,
            Field::rangeStart, Field::rangeLength, // the texts of a range say the same
            Field::lastFullSync, Field::lastQuickSync, Field::daysToSyncAgain, Field::deviceCopiedFiles },
        .agesByEdits = true });
}

PKAthleteDocument::PKAthleteDocument()
{
    PKAthleteDocument::clearDocument();
}

PKAthleteDocument::~PKAthleteDocument() = default;

std::string PKAthleteDocument::documentType() const
{
    return std::string(DocumentKind::athlete);
}

std::string PKAthleteDocument::documentTitle() const
{
    return athleteName();
}

std::string PKAthleteDocument::documentKey() const
{
    return relativePath();
}

void PKAthleteDocument::documentOpened()
{
    fillDefaultSettings();
}

void PKAthleteDocument::keepOpen(PKDocumentBase& document, std::string_view handle)
{
    PKUniqueLock lock("PKAthleteDocument::keepOpen", PKApp::current()->documentMutex());
    _contents->keptDocuments.push_back({ &document, std::string(handle) });
}

void PKAthleteDocument::closeDocument(std::string_view handle, const PKOpener& opener)
{
    // Threads may open and close her while this one closes what she has kept open. So each handle is first
    // marked as closing, and the last to be marked closes what is left.
    PKUniqueLock lock("PKAthleteDocument::closeDocument", PKApp::current()->documentMutex());
    auto& kept = _contents->keptDocuments;
    auto& closing = _contents->closingHandles;
    std::erase_if(closing, [this](const std::string& gone) { return !handles().contains(gone); });
    closing.emplace(handle);
    const bool isLast = std::ranges::all_of(handles(), [&](const auto& open) {
        return closing.contains(open.first)
            || std::ranges::count(kept, open.first, &Contents::KeptDocument::handle);
    });
    const auto leaving = isLast ? std::exchange(kept, {}) : std::vector<Contents::KeptDocument>();
    lock.release();
    for (const auto& [document, itsHandle] : leaving)
        document->closeDocument(itsHandle);
    PKAthleteDocumentBase::closeDocument(handle, opener);
}

// Updates

void PKAthleteDocument::startUpdateDocument()
{
    _contents->updateWaitsUntil.store({});
    _updates.start("updateAthleteDocument");
}

// What she enters herself never waits: a long sync would show it only at its end, and a crash would lose it.
void PKAthleteDocument::startUpdateForWorkouts()
{
    if (!deferUpdate() || hasWaitedLong())
        startUpdateDocument();
}

// Lets an update through now and then although they are held: a first sync may take an hour, and until one
// has moved the start of "All Workouts", that range shows none of what has come. Each update saves her, with
// her whole list. So the more workouts she has, the rarer they are. Those that come while one waits do not
// put it off.
bool PKAthleteDocument::hasWaitedLong()
{
    using namespace std::chrono_literals;
    const auto now = std::chrono::steady_clock::now();
    std::chrono::steady_clock::time_point end;
    const bool isFirst
        = _contents->updateWaitsUntil.compare_exchange_strong(end, now + 2s + countWorkouts() * 20ms);
    return !isFirst && now > end;
}

bool PKAthleteDocument::quitThreadsNoWait()
{
    return _updates.quitNoWait();
}

void PKAthleteDocument::updateDocument(PKThread* thread)
{
    _updateNeeded = false;
    refreshLoads();
    refreshSports();
    refreshRanges();
    if (refreshMetrics(thread))
        setModified(true);
}

void PKAthleteDocument::refreshSports()
{
    const auto inUse = sportTypesInUse();
    const PKTagSet sports(inUse.begin(), inUse.end());
    {
        PKUniqueLock lock("PKAthleteDocument::refreshSports", updateMutex());
        if (std::exchange(_contents->announcedSports, sports) == sports)
            return;
    }
    PKApp::current()->postNotice(Notice::sportsChanged);
}
