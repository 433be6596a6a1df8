#pragma once

#include "core/encoding/PKJson.h"
#include "online/sync/rules/SyncPermissions.h"
#include "workout/PKWorkoutNote.h"

#include <vector>

// A workout's notes are the service's comments. They pair by the comment's id, else by their text; a note
// that was edited on both sides keeps our text.

struct NoteMerge {
    // What the body changes of known comments: an array of their "id" and new "comment", empty to delete one.
    PKJson edits;
    std::string log;
};

// Brings the service's changes into the notes, and ours into the comments of the body, a copy of the record.
NoteMerge mergeNotes(
    std::vector<PKWorkoutNote>&, const PKDateTime& workoutStart, SyncPermissions, PKJson& body);

// Notes whose edits have arrived, as the record shows, count as unchanged until they are edited again.
void confirmNoteEdits(std::vector<PKWorkoutNote>&, const PKJsonMember& edits, const PKJsonMember& record);
// Notes that were sent as new ones learn the ids of their comments.
void pairNewNotes(std::vector<PKWorkoutNote>&, const PKJsonMember& record);

bool areSameNotes(const std::vector<PKWorkoutNote>&, const std::vector<PKWorkoutNote>&);
