/*
 * Handles the two moments when a workout's link to a record changes: joinTexts merges the texts
 * with those of a new record, and leavePlan strips a ride of what it took from its plan. Both
 * compare with what the service holds, so that only the athlete's own words and values are kept
 * apart from it.
 */
#include "online/sync/rules/firstMeeting.h"

#include "core/text/paragraphs.h"
#include "core/text/text.h"
#include "online/sync/rules/mergeValues.h"
#include "online/sync/rules/serviceRecord.h"

void joinTexts(PKWorkoutFields& fields, const PKJsonMember& record)
{
    const PKServiceSnapshot service = snapshotOf(record);
    std::string ours = fields.description;
    if (!service.title.empty()) {
        // Her title gives way to the service's but is kept as the first paragraph of her text,
        // unless the two differ only in case or outer blanks.
        const std::string title = std::exchange(fields.title, service.title);
        if (compareNoCase(trimmedText(title), trimmedText(service.title)) != 0)
            ours = joinParagraphs(title, ours);
    }
    const std::string own
        = paragraphsNotIn({ service.title, service.description, service.coachComments }, ours);
    // Her paragraphs stand above the service's description: below it they would count as the coach's
    // comments.
    fields.description = joinParagraphs(own, trimmedText(service.description));
    fields.serviceSnapshot.description = service.description;
}

void leavePlan(PKWorkoutFields& fields, std::vector<PKWorkoutNote>& notes)
{
    const PKServiceSnapshot plan = fields.serviceSnapshot;
    const PKJson record = recordOf(plan);
    PKJson edits = record;
    PKWorkoutFields ride = fields;
    // Merges into copies, with upload alone: a member of edits that still equals the plan's shows
    // that the ride has no value of its own there.
    mergeValues({ record, {}, { .upload = true }, {} }, ride, edits);
    const auto isThePlans
        = [&](std::string_view name) { return edits.lookupMember(name).equals(record.lookupMember(name)); };
    for (const auto& [name, text] :
        { std::pair("title", &PKWorkoutFields::title), { "code", &PKWorkoutFields::code } })
        if (isThePlans(name))
            (fields.*text).clear();
    for (const auto& [name, total] : { std::pair("tssPlanned", &PKWorkoutTotals::stress),
             { "energyPlanned", &PKWorkoutTotals::work }, { "totalTimePlanned", &PKWorkoutTotals::duration },
             { "distancePlanned", &PKWorkoutTotals::distance } })
        if (isThePlans(name))
            fields.planned.*total = missingValue;
    fields.description = paragraphsNotIn({ plan.description, plan.coachComments }, fields.description);
    // Notes written here have no comment id and stay, as do the plan's notes that were edited
    // since.
    std::erase_if(notes, [](const PKWorkoutNote& note) {
        return note.serviceCommentId != 0 && note.text() == note.serviceText;
    });
}
