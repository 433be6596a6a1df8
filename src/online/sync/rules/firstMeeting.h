#pragma once

#include <vector>

class PKJsonMember;
class PKWorkoutNote;
struct PKWorkoutFields;

// Joins the texts of a workout and its new record, where both sides may have written. The service's title
// counts; her title and her text stand above its description.
void joinTexts(PKWorkoutFields&, const PKJsonMember& record);

// Removes what a ride has from the plan that it was imported into: it leaves the plan's record.
void leavePlan(PKWorkoutFields&, std::vector<PKWorkoutNote>&);
