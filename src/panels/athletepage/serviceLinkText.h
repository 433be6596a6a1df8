#pragma once

#include <string>

class PKCobaltMeadowsAccount;
struct PKAthleteFields;

// Who she is at the online service, through whose account, and in which directions she syncs.
std::string serviceLinkText(const PKAthleteFields&, const PKCobaltMeadowsAccount&);
