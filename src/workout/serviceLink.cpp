/*
 * Drops or sets a workout's tie to a record of the online service, changing the fields and every
 * note in place.
 */
#include "workout/serviceLink.h"

#include "workout/document/PKWorkoutDocument.h"
#include "workout/PKWorkoutNote.h"

void unlinkFromService(PKWorkoutFields& fields, std::vector<PKWorkoutNote>& notes)
{
    fields.serviceWorkoutId = 0;
    fields.serviceAthleteId = 0;
    fields.serviceHasDeviceFile = false;
    fields.serviceSnapshot = {};
    for (PKWorkoutNote& note : notes) {
        note.serviceCommentId = 0;
        note.serviceText.clear();
    }
}

void linkToRecord(PKWorkoutFields& fields, std::vector<PKWorkoutNote>& notes, int workoutId, int athleteId)
{
    // Linking to the same record again keeps the snapshot and the comment ids. An id of 0 means
    // unlinked, so nothing has to be cleared.
    if (fields.serviceWorkoutId != 0 && fields.serviceWorkoutId != workoutId)
        unlinkFromService(fields, notes);
    fields.serviceWorkoutId = workoutId;
    fields.serviceAthleteId = athleteId;
}
