/*
 * Keeps a comment on a workout, writes and reads it as numbered fields, and compares two lists of
 * such comments. encode and decode must agree on field numbers and types. setText tidies the text,
 * whereas decode takes it as stored, and notesNotIn compares texts exactly.
 */
#include "workout/PKWorkoutNote.h"

#include "core/app/PKApp.h"
#include "core/encoding/fieldNumbers.h"
#include "core/encoding/PKDecoder.h"
#include "core/text/text.h"

#include <algorithm>
#include <iterator>

PKWorkoutNote::PKWorkoutNote()
    : PKObject(PKApp::current()->newUUID())
{
}

void PKWorkoutNote::setText(std::string_view text)
{
    _text = text;
    replaceAll(_text, "\r\n", "\n");
    trimText(_text);
}

std::string PKWorkoutNote::headerText() const
{
    // If one name is empty, trimming removes the space that is left over; if both are, nothing
    // remains and the substitute is used.
    std::string header = firstName + ' ' + lastName;
    trimText(header);
    if (header.empty())
        header = "Unknown Person";
    if (created.isSet())
        header += " wrote " + created.longDateTimeString();
    return header + ':';
}

void PKWorkoutNote::encode(PKEncoder& encoder) const
{
    encoder.encodeString(Field::noteId, name());
    encoder.encodeString(Field::noteText, _text);
    encoder.encodeString(Field::noteServiceText, serviceText);
    encoder.encodeString(Field::noteFirstName, firstName);
    encoder.encodeString(Field::noteLastName, lastName);
    encoder.encodeInt(Field::noteServiceCommentId, serviceCommentId);
    encoder.encodeInt(Field::notePersonId, personId);
    encoder.encodeBool(Field::noteCoach, isCoach);
    created.encode(encoder.addObject(Field::noteCreated));
}

bool PKWorkoutNote::decode(std::string_view bytes)
{
    // Fields may come in any order, and unknown ones are skipped. A field that is absent leaves
    // its member as it was, so a new note without a stored id keeps the one from its constructor.
    PKDecoder fields(bytes);
    while (fields.readNext()) {
        switch (fields.fieldNumber()) {
        case Field::noteId:
            setName(fields.valueSpan());
            break;
        case Field::noteText:
            _text = fields.stringValue();
            break;
        case Field::noteServiceText:
            serviceText = fields.stringValue();
            break;
        case Field::noteFirstName:
            firstName = fields.stringValue();
            break;
        case Field::noteLastName:
            lastName = fields.stringValue();
            break;
        case Field::noteServiceCommentId:
            serviceCommentId = fields.intValue();
            break;
        case Field::notePersonId:
            personId = fields.intValue();
            break;
        case Field::noteCoach:
            isCoach = fields.boolValue();
            break;
        case Field::noteCreated:
            created.decode(fields.valueSpan());
            break;
        }
    }
    return !name().empty();
}

std::vector<PKWorkoutNote> notesNotIn(
    const std::vector<PKWorkoutNote>& notes, const std::vector<PKWorkoutNote>& others)
{
    const auto isAmong = [](const std::vector<PKWorkoutNote>& notes, const PKWorkoutNote& note) {
        return std::ranges::count(notes, note.name(), &PKWorkoutNote::name) > 0;
    };
    std::vector<PKWorkoutNote> unpaired, missing;
    // Only notes whose id the others lack may be paired by text. One that is matched by its id is
    // thus not used up for a second note with the same words.
    std::ranges::copy_if(notes, std::back_inserter(unpaired),
        [&](const PKWorkoutNote& note) { return !isAmong(others, note); });
    for (const PKWorkoutNote& note : others) {
        if (note.text().empty() || isAmong(notes, note))
            continue;
        const auto same = std::ranges::find_if(unpaired, [&](const PKWorkoutNote& known) {
            return known.text() == note.text() && known.firstName == note.firstName
                && known.lastName == note.lastName;
        });
        // Each known note pairs once. If there is one "Yes" here and two by the same person in
        // others, all with different ids, the first takes the known one out of unpaired and the
        // second is returned as missing.
        if (same == unpaired.end())
            missing.push_back(note);
        else
            unpaired.erase(same);
    }
    return missing;
}
