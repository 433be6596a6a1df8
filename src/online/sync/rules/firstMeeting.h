#pragma once

#include <vector>

class PKJsonMember;
class PKWorkoutNote;
struct PKWorkoutFields;

// A workout that somebody has written about here takes a record that somebody has written about there. The
// service's title counts; her title and her text stand above its description.
void joinTexts(PKWorkoutFields&, const PKJsonMember& record);

// A ride that was imported into its plan leaves the plan's record: what it has from there stays behind.
void leavePlan(PKWorkoutFields&, std::vector<PKWorkoutNote>&);
