/*
 * Turns a span of dates, or a start and length within a workout, into a range with tag and metrics
 * and offers it to the document. addSelectionAsRange reads the transient range and passes its
 * start and length to the overload that fits the document's type.
 */
#include "charts/userRanges.h"

#include "athlete/document/PKAthleteDocument.h"
#include "core/keys.h"
#include "workout/document/PKWorkoutDocument.h"

std::shared_ptr<PKRangeItemBase> addUserRange(PKAthleteDocument& athlete, const PKDateRange& dates)
{
    const auto range
        = std::make_shared<PKAthleteRangeItem>(athlete.uniqueRangeName(), athlete.newRangeId(), dates, true);
    range->addTag(RangeTag::user);
    // Worked out before the range is added, so the document receives it with its metrics.
    athlete.calculateRangeMetrics(*range);
    return athlete.addAthleteRange(range) ? range : nullptr;
}

std::shared_ptr<PKRangeItemBase> addUserRange(PKWorkoutDocument& workout, double start, double length)
{
    const auto range = std::make_shared<PKWorkoutRangeItem>(
        workout.uniqueRangeName(), workout.newRangeId(), PKWorkoutRangeItem::Kind::User, start, length);
    range->addTag(RangeTag::user);
    range->updateMetrics(workout);
    return workout.addRange(range) ? range : nullptr;
}

std::shared_ptr<PKRangeItemBase> addSelectionAsRange(PKDocumentBase& document)
{
    const auto selection = document.transientRange();
    if (!selection)
        return nullptr;
    if (auto* const workout = dynamic_cast<PKWorkoutDocument*>(&document))
        return addUserRange(*workout, selection->start(), selection->length());
    PKDateRange dates;
    dates.setStartAndLength(PKDateTime(selection->start()), selection->length());
    // A document that is not a workout has to be an athlete's; the cast to a reference throws
    // std::bad_cast for another kind.
    return addUserRange(dynamic_cast<PKAthleteDocument&>(document), dates);
}
