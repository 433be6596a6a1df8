#include "online/sync/rules/serviceNews.h"

#include "online/sync/rules/mergeValues.h"
#include "online/sync/rules/serviceRecord.h"

#include <algorithm>

bool hasServiceNews(const PKWorkoutDocument& workout)
{
    PKWorkoutFields fields = workout.fields();
    PKServiceSnapshot& snapshot = fields.serviceSnapshot;
    if (snapshot.lastModification.empty() || !snapshot.unconfirmed.empty())
        return true;
    const MeasuredWorkout measured = measureWorkout(workout);
    if (measured.hasSamples && !fields.serviceHasDeviceFile)
        return true;
    if (std::ranges::any_of(workout.notes(), [](const PKWorkoutNote& note) {
            return note.serviceCommentId ? note.text() != note.serviceText : !note.text().empty();
        }))
        return true;

    // Older files do not tell who has worked out the service's stress. If one was typed here, that counts as
    // typed, too.
    if (isMissingValue(snapshot.stressSource) && !isMissingValue(fields.completed.stress))
        snapshot.stressSource = 0;
    const PKJson record = recordOf(snapshot);
    PKJson body = record;
    mergeValues({ record, measured, { .upload = true }, {} }, fields, body);
    return !body.equals(record);
}
