#pragma once

#include "core/encoding/PKJson.h"
#include "workout/document/PKWorkoutDocument.h"

// The service describes a workout by one JSON object, its record: in hours, metres and kilojoules.

int workoutIdOf(const PKJsonMember& record); // INT_MAX when it has none
PKDateTime serviceStartDateTime(const PKJsonMember& record); // unset when it has none
std::string serviceStartText(const PKJsonMember& record);
bool hasResults(const PKJsonMember& record); // else it is a plan
bool hasWork(const PKJsonMember& record); // which the service works out from a file's power
std::string serviceTitle(const PKJsonMember& record); // as lists here would show it
std::string lastModificationOf(const PKJsonMember& record); // to the second

// "No time of day" is 00:00:00 on the service and 00:00:01 here.
PKDateTime asServiceStart(PKDateTime);
PKDateTime asLocalStart(PKDateTime);
bool hasTimeOfDay(const PKDateTime&); // of either side

int workoutTypeForSport(std::string_view sport);
std::string_view sportForWorkoutType(int type);
// Whether the service has changed the type since the snapshot; then the workout takes its sport.
bool takeChangedSport(PKWorkoutFields&, const PKJsonMember& record);

void setNumberOrNull(PKJsonMember, double);
PKJson newRecordFor(const PKWorkoutFields&, int athleteId);
// Whether the record is what a POST without a good answer has made of this workout.
bool isEchoOfPost(const PKServiceSnapshot&, const PKJsonMember& record);

PKServiceSnapshot snapshotOf(const PKJsonMember& record); // without totals
PKJson recordOf(const PKServiceSnapshot&); // as it was when the two sides last agreed
// Takes a good answer's values.
void refillSnapshot(PKServiceSnapshot&, const PKJsonMember& answer);
// Those values of a PUT's body that differ from the record.
PKJson changesOf(const PKJsonMember& body, const PKJsonMember& record);
// Without a good answer, takes the values that were sent and are on the service now.
void confirmValues(PKServiceSnapshot&, const PKJsonMember& sent, const PKJsonMember& record);
