/*
 * Collects the athletes listed in the record of a user who has just logged in. The base class
 * calls userFound() on its thread after its own checks, so the list stays empty when the login
 * fails.
 */
#include "online/service/PKCobaltMeadowsAthleteThread.h"

#include "core/app/PKApp.h"
#include "online/service/CobaltMeadows.h"

#include <algorithm>

void PKCobaltMeadowsAthleteThread::userFound(const PKJsonMember& user)
{
    const PKJsonMember listed = user.lookupMember("athletes");
    for (unsigned index = 0; index < listed.size(); ++index) {
        const PKJsonMember entry = listed.at(index);
        PKCobaltMeadowsAthlete athlete { entry.lookupMember("firstName").stringValue(),
            entry.lookupMember("lastName").stringValue(), entry.lookupMember("userName").stringValue(),
            entry.lookupMember("athleteId").intValue() };
        const bool hasName = !athlete.firstName.empty() || !athlete.lastName.empty();
        // An entry needs a valid id, a user name and at least one of the two names; others are
        // dropped silently.
        if (isServiceId(athlete.athleteId) && !athlete.userName.empty() && hasName)
            _athletes.push_back(std::move(athlete));
    }
    const auto& app = *PKApp::current();
    // Entries with equal names keep the order of the service.
    std::ranges::stable_sort(_athletes, [&](const auto& a, const auto& b) {
        const int byLastName = app.compareNoCase(a.lastName, b.lastName);
        return (byLastName ? byLastName : app.compareNoCase(a.firstName, b.firstName)) < 0;
    });
}
