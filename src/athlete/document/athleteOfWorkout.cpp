/*
 * Finds a workout's athlete, null if its parent is something else.
 */
#include "athlete/document/PKAthleteDocument.h"

PKAthleteDocument* PKWorkoutDocument::athleteDocument() const
{
    return dynamic_cast<PKAthleteDocument*>(parentDocument());
}
