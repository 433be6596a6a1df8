#pragma once

#include "core/app/PKNotices.h"
#include "core/objects/PKThread.h"
#include "online/sync/rules/SyncPermissions.h"

#include <vector>

class CobaltMeadows;
class PKAthleteCacheItem;
class PKAthleteDocument;
class PKJson;

// One synchronisation of every linked athlete with the online service; a job of the application's queue. An
// athlete who fails does not stop the others, and the run ends with the first error.
class PKCobaltMeadowsThread : public PKThread {
public:
    PKCobaltMeadowsThread(); // on the user-interface thread
    void run() override;

    const PKProgressHint& progress() const { return _progress; } // once it has finished

private:
    using Athletes = std::vector<std::shared_ptr<const PKAthleteCacheItem>>;
    Athletes linkedAthletes() const; // in the order of their turns
    std::string syncAthletes(); // answers the first error
    bool syncAthlete(CobaltMeadows&, const PKAthleteCacheItem&, std::string& error);
    bool authenticate(CobaltMeadows&, const PKAthleteCacheItem&, PKJson& user, std::string& error);
    bool syncLinkedAthlete(CobaltMeadows&, PKAthleteDocument&, int loginType, std::string& error);
    void showStatus(std::string_view athleteName, std::string_view doing);

    std::string _shownAthleteFolder;
    bool _hadLinkedAthletes = false; // when it was made
    PKProgressHint _progress;
};

// The name by which the queue and its users know it.
class PACobaltMeadowsThread final : public PKCobaltMeadowsThread { };
