#pragma once

#include <string>

class PKCobaltMeadowsAccount;
struct PKAthleteFields;

// Who she is at the online service, through whose account, and which ways her workouts go.
std::string serviceLinkText(const PKAthleteFields&, const PKCobaltMeadowsAccount&);
