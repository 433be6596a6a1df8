#pragma once

#include "core/objects/PKObject.h"
#include "core/time/PKDateTime.h"

#include <vector>

// A comment on a workout, the athlete's or a coach's. The object's name is its id.
class PKWorkoutNote : public PKObject {
public:
    PKWorkoutNote(); // with a new id

    const std::string& text() const { return _text; }
    void setText(std::string_view); // trimmed, with line feeds
    std::string headerText() const; // "Ann Smith wrote Friday, 27 April 2018 at 10:30:"

    std::string serviceText; // as the online service last knew it
    std::string firstName;
    std::string lastName;
    int serviceCommentId = 0; // 0: the service does not have it
    int personId = 0;
    bool isCoach = false;
    PKDateTime created;

    void encode(PKEncoder&) const override;
    bool decode(std::string_view bytes) override;

private:
    std::string _text;
};

// The notes of others that are not among these. A note keeps its id from library to library, but has another
// in each where it came by the online service or with a recording: then equal texts are one note. Two of the
// same text, like the "Yes" to two questions, are two.
std::vector<PKWorkoutNote> notesNotIn(
    const std::vector<PKWorkoutNote>& notes, const std::vector<PKWorkoutNote>& others);
