#include "athlete/document/PKAthleteDocument.h"
#include "panels/workoutpage/PKWorkoutSettingsPage.h"
#include "widgets/entries/PKTextEditWidget.h"

#include <algorithm>

// All notes stand in one edit, each below a header that the user can neither change nor delete. So the text
// after the third header is always that of the third note.

namespace {
std::string headerMarkup(std::string_view id, std::string_view header, bool isFirst)
{
    std::string tag(id);
    std::ranges::replace_if(
        tag, [](char character) { return character == '>' || character == '\33'; }, '_');
    return formatString(
        "\33R\33<%s>%s%s\n\33<>\33N", tag, isFirst ? "" : "\n", withoutEscapes(std::string(header)));
}

bool hasTextBeforeHeaders(const std::vector<PKTextSegment>& segments)
{
    return segments.size() > 1 && segments.front().tag.empty();
}

// The text of each note. What stands before the first header begins the last note, the user's own.
std::vector<std::string> bodiesOf(const std::vector<PKTextSegment>& segments, size_t noteCount)
{
    std::vector<std::string> texts(1);
    for (const PKTextSegment& segment : segments) {
        if (segment.tag.empty())
            texts.back() += segment.text;
        else
            texts.emplace_back();
    }
    texts.resize(noteCount + 1);
    std::ranges::for_each(texts, trimText);
    texts.back() = texts.front() + '\n' + texts.back();
    trimText(texts.back());
    return { texts.begin() + 1, texts.end() };
}
} // namespace

std::vector<PKWorkoutSettingsPage::ShownNote> PKWorkoutSettingsPage::notesToShow() const
{
    std::vector<ShownNote> notes;
    ShownNote own { _ownNoteId, {}, {} };
    for (const PKWorkoutNote& note : _workout->notes()) {
        if (note.name() == _ownNoteId)
            own = { _ownNoteId, note.headerText(), note.text() };
        else if (!note.text().empty() || std::ranges::count(_shownNotes, note.name(), &ShownNote::id))
            notes.push_back({ note.name(), note.headerText(), note.text() });
    }
    if (notes.empty())
        own.header.clear();
    else if (athlete())
        own.header = formatString("%s wrote just now:", athlete()->athleteName());
    notes.push_back(own);
    return notes;
}

void PKWorkoutSettingsPage::showNotes()
{
    auto& edit = widgetNamed<PKTextEditWidget>("notes");
    std::vector<ShownNote> notes = notesToShow();
    if (edit.hasPendingEdit() || (notes == _shownNotes && !hasTextBeforeHeaders(edit.segments())))
        return;
    std::string markup;
    for (const ShownNote& note : notes) {
        if (!note.header.empty())
            markup += headerMarkup(note.id, note.header, &note == &notes.front());
        markup += withoutEscapes(note.text);
        if (!note.text.empty() && &note != &notes.back())
            markup += '\n';
    }
    setTextForName("notes", markup);
    _shownNotes = std::move(notes);
    _noteBodies = bodiesOf(edit.segments(), _shownNotes.size());
    sizeNotesToContent();
    edit.moveCaret(int(edit.text().size())); // no text has more positions than bytes
}

// Stores only the notes that the user changed: a coach may have rewritten or deleted others since they were
// shown.
void PKWorkoutSettingsPage::storeNotes(std::string_view)
{
    const auto bodies = bodiesOf(widgetNamed<PKTextEditWidget>("notes").segments(), _shownNotes.size());
    if (bodies == _noteBodies)
        return;
    for (size_t i = 0; i < bodies.size(); ++i) {
        ShownNote& note = _shownNotes[i];
        if (bodies[i] == _noteBodies[i])
            continue;
        note.text = bodies[i];
        if (_workout->noteText(note.id) != note.text) // so an empty text adds no note
            _workout->setNoteText(note.id, note.text);
    }
    _noteBodies = bodies;
    _workout->startUpdateDocument();
}

// Removes empty notes, but for those that the service has: the sync deletes these there.
void PKWorkoutSettingsPage::removeEmptyNotes()
{
    for (const PKWorkoutNote& note : _workout->notes()) {
        if (note.text().empty() && !note.serviceCommentId)
            _workout->removeNote(note.name());
    }
}
