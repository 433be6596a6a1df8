#pragma once

#include "core/app/PKNotices.h"
#include "core/objects/PKThread.h"
#include "online/sync/rules/SyncPermissions.h"

#include <set>
#include <vector>

class CobaltMeadows;
class PKAthleteCacheItem;
class PKAthleteDocument;
class PKJson;

// One synchronisation of every linked athlete with the online service; a job of the application's queue. An
// athlete who fails does not stop the others. The run ends with the first error that the next one meets again
// if nothing has changed, and takes away the one before. What no later run may tell again has a status line
// of its own, which stays.
class PKCobaltMeadowsThread : public PKThread {
public:
    PKCobaltMeadowsThread(); // on the user-interface thread
    void run() override;

    // Once it has finished
    const PKProgressHint& progress() const { return _progress; }
    const std::vector<std::string>& errorsForGood() const { return _errorsForGood; }

private:
    using Athletes = std::vector<std::shared_ptr<const PKAthleteCacheItem>>;
    Athletes linkedAthletes() const; // in the order of their turns
    std::string syncAthletes(const Athletes&); // answers the first error
    bool syncAthlete(CobaltMeadows&, const PKAthleteCacheItem&, std::string& error);
    bool authenticate(CobaltMeadows&, const PKAthleteCacheItem&, PKJson& user, std::string& error);
    bool syncLinkedAthlete(CobaltMeadows&, PKAthleteDocument&, int loginType, std::string& error);
    void showStatus(std::string_view athleteName, std::string_view doing);
    void tellForGood(const std::string& error);

    std::string _shownAthleteFolder;
    std::set<std::string> _refusedLogins; // by user name; each is tried once, or the service may lock it
    bool _hadLinkedAthletes = false; // when it was made
    PKProgressHint _progress;
    std::vector<std::string> _errorsForGood;
};

// The name by which the queue and its users know it.
class PACobaltMeadowsThread final : public PKCobaltMeadowsThread { };
