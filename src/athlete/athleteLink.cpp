#include "athlete/athleteLink.h"

#include "athlete/document/PKAthleteDocument.h"

void unlinkAthlete(PKAthleteFields& fields)
{
    fields.serviceLoginName.clear();
    fields.serviceUserType = 0;
    fields.serviceAthleteId = 0;
    fields.serviceFirstName.clear();
    fields.serviceLastName.clear();
    fields.lastFullSync = {};
    fields.lastQuickSync = {};
}
