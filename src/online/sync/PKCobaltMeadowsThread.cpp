/*
 * Syncs the linked athletes with the online service, one after the other on a thread of its own.
 * run() takes the list and shows the outcome; syncAthletes() gives each athlete a new client;
 * syncAthlete() logs in, opens the document, checks the link, has the data synced and saves.
 * Athlete info comes before workouts, and the sync times are written only after both. Errors
 * travel back as text, and the first one ends up in the progress line, while those that need the
 * user's action are told at once.
 */
#include "online/sync/PKCobaltMeadowsThread.h"

#include "athlete/document/PKAthleteDocument.h"
#include "athlete/library/PKHomeDocument.h"
#include "core/documents/OpenedDocument.h"
#include "import/intake/QueuedJob.h"
#include "mainwindow/root/PKRootWidget.h"
#include "online/service/accountTypes.h"
#include "online/service/CobaltMeadows.h"
#include "online/sync/athleteInfo.h"
#include "online/sync/WorkoutSync.h"

#include <algorithm>

namespace {

// Names the thread, its job and the recurring task alike.
constexpr std::string_view syncThreadName = "CobaltmeadowsSyncThread";
constexpr std::string_view linkAgain = "Link the athlete again on \"Athlete Details\".";

std::string unableToSync(const std::string& reason)
{
    return formatString("Unable to sync with CobaltMeadows. %s", reason);
}

// Logs nothing when neither direction is allowed.
void logPermissions(const SyncPermissions& may, std::string_view athleteName)
{
    if (may.upload || may.download)
        PKApp::current()->log("[SYNC]Permissions for %s allows %s.", athleteName,
            !may.upload         ? "only download"
                : !may.download ? "only upload"
                                : "both upload and download");
}

} // namespace

PKCobaltMeadowsThread::PKCobaltMeadowsThread()
    : PKThread(syncThreadName)
{
    // The shown athlete is looked up here, on the thread that creates the object; run() uses only
    // the folder name kept from it.
    const PKRootWidget* const root = PKApp::current()->rootWidget();
    if (const PKAthleteDocument* shown = root ? root->currentAthleteDocument() : nullptr)
        _shownAthleteFolder = shown->relativeDirectory();
    _hadLinkedAthletes = !linkedAthletes().empty();
}

void PKCobaltMeadowsThread::run()
{
    // The list is taken anew, as it may have changed since the construction. If it was empty then
    // and still is, the run goes on and reports that nobody is linked.
    const Athletes athletes = linkedAthletes();
    // Somebody has unlinked or deleted the last one since, and need not hear that nobody is linked.
    if (_hadLinkedAthletes && athletes.empty())
        return;
    auto& app = *PKApp::current();
    app.log("[SYNC] Starting sync with CobaltMeadows");
    const QueuedJob job(*this, syncThreadName, _progress);
    _progress.title = "Syncing with CobaltMeadows";
    _progress.minimum = _progress.value = 0;
    _progress.maximum = 3;
    showStatus("Starting", {});

    const std::string error = app.addresses().hasService() ? syncAthletes(athletes) : noServiceMessage;
    if (!shouldQuit())
        _progress.recurringTask = syncThreadName;
    // A run that was told to quit shows neither an error nor "Finished."
    if (shouldQuit())
        _progress.removalDelay = 0;
    else if (error.empty()) {
        _progress.message = "Finished.";
        _progress.removalDelay = 1;
    } else {
        _progress.error = error;
        app.log("[SYNC] ERROR: %s", error);
    }
    app.log(shouldQuit() ? "[SYNC] Quit sync with CobaltMeadows in %f seconds"
                         : "[SYNC] Finished sync with CobaltMeadows in %f seconds",
        job.seconds());
}

void PKCobaltMeadowsThread::showStatus(std::string_view athleteName, std::string_view doing)
{
    // With nothing to do named, "Starting" gives "Starting..."; an athlete's name with "info"
    // gives the name, three dots and "info".
    _progress.message = formatString("%s...%s", athleteName, doing);
    PKApp::current()->postProgressHint(_progress);
}

// Tells at once, as the run may yet be ended by a ride that comes in.
void PKCobaltMeadowsThread::tellForGood(const std::string& error)
{
    _errorsForGood.push_back(error);
    // A separate hint, so that the next showStatus() does not write over the error.
    PKProgressHint ownLine;
    ownLine.error = error;
    PKApp::current()->postProgressHint(ownLine);
}

PKCobaltMeadowsThread::Athletes PKCobaltMeadowsThread::linkedAthletes() const
{
    const PKHomeDocument* const home = PKApp::current()->homeDocument();
    Athletes athletes = home ? home->athletes() : Athletes();
    // Having a login name is what makes an athlete linked.
    std::erase_if(athletes, [](const auto& athlete) { return athlete->serviceLoginName.empty(); });
    // The athlete whom the user looks at comes first, then the one who has waited longest.
    std::ranges::stable_sort(athletes, {}, [this](const auto& athlete) {
        // false sorts before true, so the comparison puts the shown athlete in front. The names
        // only decide between equal sync times.
        return std::tuple(athlete->uniqueName() != _shownAthleteFolder, athlete->lastSync(),
            athlete->lastName, athlete->firstName);
    });
    return athletes;
}

std::string PKCobaltMeadowsThread::syncAthletes(const Athletes& athletes)
{
    auto& app = *PKApp::current();
    if (!app.homeDocument())
        return {};
    // Noted before anything can fail, so an attempt counts even when nobody is linked.
    app.homeDocument()->setLastSyncAttempt(app.utcNow());
    if (athletes.empty())
        return "No athlete is linked to CobaltMeadows. Link one on \"Athlete Details\".";
    for (const auto& athlete : athletes)
        app.log("[SYNC]Will attempt to sync %s with username %s via %s. Last synced %s.",
            athlete->relativePath, athlete->athleteName(), athlete->serviceLoginName,
            athlete->lastSync().longDateTimeString());

    std::string firstError;
    for (const auto& athlete : athletes) {
        if (shouldQuit())
            break;
        // The list dates from the start of the run, and earlier athletes may have taken long.
        const bool isDeleted = !app.homeDocument()->findAthleteByPath(athlete->relativePath); // meanwhile
        // Athletes may share a login. If three do and the first is refused, the other two are
        // skipped, and the same password is not tried again.
        if (isDeleted || _refusedLogins.contains(athlete->serviceLoginName))
            continue;
        // Token, status and counts belong to one athlete's turn, so an outage in one turn does not
        // cut off the next.
        CobaltMeadows client(*this);
        std::string error;
        const bool isOnline = app.isNetworkAvailable();
        const bool isThrough = isOnline && syncAthlete(client, *athlete, error);
        // Tells the user which connection failed; the reason, "Connection closed" for instance, is for the
        // log.
        if (!isOnline || (!isThrough && client.hasLostConnection()))
            error = connectionMessage;
        // One athlete's failure does not stop the others; the first text that is not empty is
        // kept. An athlete who got through may bring one, too.
        if (firstError.empty())
            firstError = error;
    }
    return firstError;
}

// On success the user's record is in "user" and the account is stored in the library. A false with
// an empty error means that the thread should quit.
bool PKCobaltMeadowsThread::authenticate(
    CobaltMeadows& client, const PKAthleteCacheItem& athlete, PKJson& user, std::string& error)
{
    auto& app = *PKApp::current();
    PKCobaltMeadowsAccount account;
    account.userName = athlete.serviceLoginName;
    account.password = app.storedPassword(account.userName, *this);
    if (shouldQuit()) // the keyring may not have answered yet, which is no blank password
        return false;
    if (account.password.empty()) {
        app.log("[SYNC]Username or password is blank.");
        error
            = formatString("No password for CobaltMeadows is stored for %s. %s", account.userName, linkAgain);
        return false;
    }
    showStatus(athlete.athleteName(), "authenticating");
    const bool isLoggedIn = client.login(account.userName, account.password, error);
    const bool isAnswered = isLoggedIn && client.getUser(user, error);
    if (!isAnswered && shouldQuit())
        return false;
    // An answer without the list would read as "sees nobody", and cost the athlete her link.
    if (!isAnswered || !user.lookupMember("athletes").isArray()) {
        // The request itself succeeded here, so there is no error text yet.
        if (isAnswered)
            error = "The answer lists no athletes.";
        app.log("[SYNC] Unable to authenticate. %s", error);
        // Neither a server that is down nor what it answers after the login says anything about the password.
        const bool isRefused = client.wasUnauthorized() || (!isLoggedIn && !client.wasOutage());
        // A login answered with 401, or with 400 and readable JSON, is refused and remembered for
        // this run. After a 503 or a lost answer it is not, and the next athlete with this login
        // gets a try.
        if (isRefused && !isLoggedIn)
            _refusedLogins.insert(account.userName);
        error = formatString("Unable to log in to CobaltMeadows as %s. %s", account.userName,
            isRefused ? "Check the username and password on \"Athlete Details\"." : error);
        app.log("[SYNC]Unable to authenticate user %s (%s)", account.userName, error);
        return false;
    }
    readUser(user, account);
    app.log("[SYNC]Authenticated user %s (%s %s)", user.lookupMember("userName").stringValue(),
        account.firstName, account.lastName);
    // Comes after all checks, so a failed attempt leaves the stored account as it was.
    app.homeDocument()->setServiceAccount(account);
    return true;
}

bool PKCobaltMeadowsThread::syncAthlete(
    CobaltMeadows& client, const PKAthleteCacheItem& item, std::string& error)
{
    auto& app = *PKApp::current();
    app.log("[SYNC]Syncing athlete %s", item.athleteName());
    _progress.value = 0;
    _progress.maximum = 100;
    showStatus(item.athleteName(), {});
    PKJson user;
    if (!authenticate(client, item, user, error) || shouldQuit())
        return false;

    const std::string path = app.joinPath(app.homeDocument()->folderPath(), item.relativePath);
    const OpenedDocument<PKAthleteDocument> athlete(path);
    if (!athlete) {
        app.log("[SYNC]ERROR OPENING ATHLETE %s (%s)", path, athlete.error());
        error = unableToSync(formatString("Unable to open %s.", path));
        return false;
    }
    // Leaves out an athlete who was linked through another login while she waited for her turn.
    if (athlete->fields().serviceLoginName != item.serviceLoginName)
        return true;

    std::string refusal;
    // A refusal goes to tellForGood() and not into "error", so this athlete adds nothing to the
    // error of the run.
    const bool isLinked = linkAthlete(*athlete, user, refusal);
    if (!isLinked)
        tellForGood(formatString("%s %s", refusal, linkAgain));
    const bool isSynced
        = isLinked && syncLinkedAthlete(client, *athlete, user.lookupMember("userType").intValue(), error);
    showStatus(athlete->athleteName(), "updating");
    // Saves after a failed sync as well, to keep what was changed up to then. A failure to save is
    // logged and leaves the result alone.
    if (std::string reason; athlete->isModified() && !athlete->saveDocument(reason))
        app.log("Error saving %s: %s", path, reason);
    return isSynced;
}

bool PKCobaltMeadowsThread::syncLinkedAthlete(
    CobaltMeadows& client, PKAthleteDocument& athlete, int loginType, std::string& error)
{
    auto& app = *PKApp::current();
    // A copy from before the sync. Permissions, athlete id, window and kind of sync are all taken
    // from it, even if the fields change meanwhile.
    const PKAthleteFields before = athlete.fields();
    // A coach's login may download but not upload; a premium athlete's own login may do both.
    const SyncPermissions permissions { mayUpload(loginType),
        mayDownload(loginType, before.serviceUserType) };
    logPermissions(permissions, athlete.athleteName());
    app.log("[SYNC]Last full sync was %s", before.lastFullSync.longDateTimeString());
    app.log("[SYNC]Last quick sync was %s", before.lastQuickSync.longDateTimeString());
    // The time of the last full sync is set below only when a run gets through, so a first sync
    // that was broken off is full again next time.
    const bool isFull = !before.lastFullSync.isSet();
    app.log("[SYNC]Performing a %s sync.", isFull ? "full" : "quick");

    showStatus(athlete.athleteName(), "info");
    std::string reason;
    if (!syncAthleteInfo(client, athlete, reason)) {
        error = unableToSync(reason);
        return false;
    }

    const HeldUpdates oneUpdateForAll(athlete);
    WorkoutSync workouts(*this, client, athlete, before.serviceAthleteId, permissions, _progress);
    // shouldQuit() is asked after the workouts, so a run that was told to quit during them does
    // not count as complete.
    const bool isThrough
        = workouts.syncAthleteWorkouts(syncWindow(before, PKDate::today()), reason) && !shouldQuit();
    const SyncTroubles& troubles = workouts.troubles();
    if (const std::string refusals = troubles.forGood(); !refusals.empty())
        tellForGood(refusals);
    std::set<PKDate> daysLeft = troubles.daysLeft();
    // A run that broke off without any days left over has nothing to write.
    if (isThrough || !daysLeft.empty())
        athlete.editFields([&, now = app.now()](PKAthleteFields& fields) {
            // If the athlete was linked to another id meanwhile, these results are not hers and
            // are dropped.
            if (fields.serviceAthleteId != before.serviceAthleteId)
                return;
            // A complete run replaces the list of days, an incomplete one adds to it. With the 3rd
            // left from earlier and trouble on the 5th, a complete run keeps only the 5th, a
            // broken one both.
            if (isThrough)
                (isFull ? fields.lastFullSync : fields.lastQuickSync) = now;
            else
                daysLeft.merge(fields.daysToSyncAgain);
            fields.daysToSyncAgain = std::move(daysLeft);
        });
    // Getting through and having an error do not exclude each other: what is left for the next run
    // is reported although the result is true.
    if (isThrough && !troubles.forNextRun().empty())
        error = troubles.forNextRun();
    else if (!reason.empty())
        error = unableToSync(reason);
    return isThrough;
}
