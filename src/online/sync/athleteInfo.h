#pragma once

#include <string>

class CobaltMeadows;
class PKAthleteDocument;
class PKJsonMember;

// Finds her among the athletes in the record of the user. One whom the user does not see loses her link.
[[nodiscard]] bool linkAthlete(PKAthleteDocument&, const PKJsonMember& user, std::string& error);

// Takes her names, gender, birthday and photo where the service has changed them since they were last taken,
// so that an edit here stays until then.
[[nodiscard]] bool syncAthleteInfo(CobaltMeadows&, PKAthleteDocument&, std::string& error);
