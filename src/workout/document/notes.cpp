/*
 * Keeps the notes of a workout in a vector that is read and written under the document's update
 * mutex. Readers search a copy and hold no lock meanwhile, while edits run under the unique lock
 * and call setModified after it is released. The name identifies a note: setNote replaces the one
 * of that name or appends it, and addNote fills in time and author before it hands over to
 * setNote.
 */
#include "core/app/PKApp.h"
#include "expression/PKAthleteDocumentBase.h"
#include "workout/document/PKWorkoutDocument.h"

#include <algorithm>

std::vector<PKWorkoutNote> PKWorkoutDocument::notes() const
{
    PKSharedLock lock("PKWorkoutDocument::notes", updateMutex());
    return _notes;
}

std::string PKWorkoutDocument::addNote(std::string_view id, std::string_view text)
{
    PKWorkoutNote note;
    // With an empty id the note keeps the name it has by itself, so the caller learns it from the
    // result.
    if (!id.empty())
        note.setName(id);
    note.setText(text);
    note.created = PKApp::current()->now();
    const auto* athlete = athleteOf(parentDocument());
    const PKPersonName author
        = athlete ? athlete->noteAuthor() : PKPersonName { athleteFirstName(), athleteLastName() };
    note.firstName = author.first;
    note.lastName = author.last;
    setNote(note);
    return note.name();
}

void PKWorkoutDocument::setNote(const PKWorkoutNote& note)
{
    {
        PKUniqueLock lock("PKWorkoutDocument::setNote", updateMutex());
        const auto known = std::ranges::find(_notes, note.name(), &PKWorkoutNote::name);
        if (known == _notes.end())
            _notes.push_back(note);
        else
            *known = note;
    }
    setModified(true);
}

bool PKWorkoutDocument::removeNote(std::string_view id)
{
    {
        PKUniqueLock lock("PKWorkoutDocument::removeNote", updateMutex());
        // An unknown id erases nothing and leaves the document unmodified.
        if (!std::erase_if(_notes, [&](const PKWorkoutNote& note) { return note.name() == id; }))
            return false;
    }
    setModified(true);
    return true;
}

void PKWorkoutDocument::clearNotes()
{
    {
        PKUniqueLock lock("PKWorkoutDocument::clearNotes", updateMutex());
        _notes.clear();
    }
    setModified(true);
}

std::string PKWorkoutDocument::noteText(std::string_view id) const
{
    const auto notes = this->notes();
    const auto note = std::ranges::find(notes, id, &PKWorkoutNote::name);
    return note == notes.end() ? std::string() : note->text();
}

void PKWorkoutDocument::setNoteText(std::string_view id, std::string_view text)
{
    // Edits the note in place: to write back a copy would undo what a sync has learned of it meanwhile.
    const bool isKnown = editFieldsAndNotes([&](PKWorkoutFields&, std::vector<PKWorkoutNote>& notes) {
        const auto note = std::ranges::find(notes, id, &PKWorkoutNote::name);
        if (note != notes.end())
            note->setText(text);
        return note != notes.end();
    });
    if (!isKnown)
        addNote(id, text);
}

bool PKWorkoutDocument::editFieldsAndNotes(
    const std::function<bool(PKWorkoutFields&, std::vector<PKWorkoutNote>&)>& edit)
{
    {
        PKUniqueLock lock("PKWorkoutDocument::editFieldsAndNotes", updateMutex());
        // The edit sees fields and notes under one lock, so no other writer comes between its
        // reading and its changes. Answering false skips setModified but undoes nothing.
        if (!edit(_fields, _notes))
            return false;
    }
    setModified(true);
    return true;
}

void PKWorkoutDocument::addNotesFromText(std::string_view text)
{
    PKWorkoutNote note;
    note.setText(text);
    // What counts is the text the note has kept: if that is empty, no note is added.
    if (!note.text().empty())
        addNote(note.name(), text);
}
