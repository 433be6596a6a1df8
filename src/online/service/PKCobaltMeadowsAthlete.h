#pragma once

#include <string>

// An athlete whom a user of the service may see.
struct PKCobaltMeadowsAthlete {
    std::string firstName;
    std::string lastName;
    std::string userName;
    int athleteId = 0;
};
