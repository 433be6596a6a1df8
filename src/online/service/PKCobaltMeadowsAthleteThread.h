#pragma once

#include "online/service/PKCobaltMeadowsAthlete.h"
#include "online/service/PKCobaltMeadowsLoginThread.h"

#include <vector>

// A login that also lists the athletes whom the user may see.
class PKCobaltMeadowsAthleteThread : public PKCobaltMeadowsLoginThread {
public:
    using PKCobaltMeadowsLoginThread::PKCobaltMeadowsLoginThread;

    const std::vector<PKCobaltMeadowsAthlete>& athletes() const
    {
        return _athletes;
    } // by last, then first name

private:
    void userFound(const PKJsonMember&) override;

    std::vector<PKCobaltMeadowsAthlete> _athletes;
};
