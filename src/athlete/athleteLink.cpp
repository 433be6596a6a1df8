/*
 * Cuts the link between what is stored here and the online service: for an athlete by resetting
 * the fields that name the account and its syncs, for a workout by editing its fields and notes
 * together.
 */
#include "athlete/athleteLink.h"

#include "athlete/document/PKAthleteDocument.h"
#include "workout/document/PKWorkoutDocument.h"
#include "workout/serviceLink.h"

#include <algorithm>

void unlinkAthlete(PKAthleteFields& fields)
{
    fields.serviceLoginName.clear();
    fields.serviceUserType = 0;
    fields.serviceAthleteId = 0;
    fields.serviceFirstName.clear();
    fields.serviceLastName.clear();
    fields.lastFullSync = {};
    fields.lastQuickSync = {};
    fields.daysToSyncAgain.clear();
}

void unlinkWorkout(PKWorkoutDocument& workout, const PKAthleteDocument& athlete)
{
    // Id 0 means that there is no link, so such a workout is not edited.
    const int id = workout.serviceWorkoutId();
    if (id != 0 && std::ranges::count(athlete.fields().deletedServiceWorkoutIds, id) == 0)
        workout.editFieldsAndNotes([](PKWorkoutFields& fields, std::vector<PKWorkoutNote>& notes) {
            unlinkFromService(fields, notes);
            return true;
        });
}
