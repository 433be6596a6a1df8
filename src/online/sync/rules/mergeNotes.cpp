/*
 * Merges a workout's notes with the comments in the service's record. mergeNotes pairs the two,
 * settles each pair and each leftover by text and permissions, and writes what is to be uploaded
 * into the body. All of it turns on serviceText, the text that the service was last known to have
 * or was sent for a new note: a side that differs from it was edited. Once the service has
 * answered, confirmNoteEdits and pairNewNotes bring serviceText and the ids up to date from the
 * record that came back.
 */
#include "online/sync/rules/mergeNotes.h"

#include "core/text/formatString.h"
#include "core/text/text.h"
#include "online/service/CobaltMeadows.h"

#include <algorithm>
#include <map>

namespace {

using Notes = std::vector<PKWorkoutNote>;

constexpr std::string_view commentsMember = "workoutComments";

Notes notesOfRecord(const PKJsonMember& record)
{
    const PKJsonMember comments = record.lookupMember(commentsMember);
    Notes notes(comments.isArray() ? comments.size() : 0);
    for (unsigned index = 0; index < notes.size(); ++index) {
        const PKJsonMember comment = comments.at(index);
        const auto idOf = [&](std::string_view name) {
            // An id that is not valid becomes 0, which means "no id" throughout this file.
            const int id = comment.lookupMember(name).intValue();
            return isServiceId(id) ? id : 0;
        };
        PKWorkoutNote& note = notes[index];
        note.setText(comment.lookupMember("comment").stringValue());
        note.serviceText = note.text();
        note.firstName = comment.lookupMember("firstName").stringValue();
        note.lastName = comment.lookupMember("lastName").stringValue();
        note.serviceCommentId = idOf("id");
        note.personId = idOf("commenterPersonId");
        note.isCoach = comment.lookupMember("isCoach").boolValue();
        note.created.parseISO8601(comment.lookupMember("dateCreated").stringValue(), true);
    }
    return notes;
}

void appendComment(PKJsonMember comments, const PKWorkoutNote& note)
{
    PKJsonMember comment = comments.append();
    comment.member("comment").setString(note.text());
    comment.member("dateCreated").setString(note.created.isoString());
    // The names are sent only when there is no person id to tell who wrote the note.
    if (note.personId != 0)
        comment.member("commenterPersonId").setInt(note.personId);
    else if (!note.firstName.empty() || !note.lastName.empty()) {
        comment.member("firstName").setString(note.firstName);
        comment.member("lastName").setString(note.lastName);
    }
}

// The note keeps its own id: an editor that shows it knows it by that.
void takeComment(PKWorkoutNote& note, const PKWorkoutNote& comment)
{
    const PKWorkoutNote before = note;
    note = comment;
    note.setName(before.name());
    if (!comment.created.isSet())
        note.created = before.created;
}

// For each note its comment or null; no comment has two notes.
std::vector<const PKWorkoutNote*> pairNotes(const Notes& notes, const Notes& comments)
{
    std::vector<const PKWorkoutNote*> pairs(notes.size());
    // Each pass fills only the gaps that the earlier ones left, so the order matters: a match by
    // id comes before one by text. Two notes "ok" and two comments "ok" pair off in order, as a
    // comment that is taken is passed over.
    const auto pairWhere = [&](const auto& belongTogether) {
        for (size_t index = 0; index < notes.size(); ++index)
            for (const PKWorkoutNote& comment : comments)
                if (!pairs[index] && belongTogether(notes[index], comment)
                    && !std::ranges::count(pairs, &comment))
                    pairs[index] = &comment;
    };
    pairWhere([](const auto& note, const auto& comment) {
        return note.serviceCommentId != 0 && note.serviceCommentId == comment.serviceCommentId;
    });
    pairWhere([](const auto& note, const auto& comment) {
        return !note.serviceCommentId && note.text() == comment.text();
    });
    // A note that was sent, but whose answer with the id was lost, may have been edited since.
    pairWhere([](const auto& note, const auto& comment) {
        return !note.serviceCommentId && !note.serviceText.empty() && note.serviceText == comment.text();
    });
    return pairs;
}

// Notes that were edited here and deleted on the service become new ones.
void unlinkEditedOrphans(Notes& notes, const Notes& comments)
{
    for (PKWorkoutNote& note : notes) {
        // Must run before the pairing: with its id cleared, such a note counts as new in
        // mergeOurs, where it would otherwise be dropped as deleted.
        const bool isOrphan = note.serviceCommentId != 0
            && !std::ranges::count(comments, note.serviceCommentId, &PKWorkoutNote::serviceCommentId);
        if (isOrphan && !note.text().empty() && note.text() != note.serviceText) {
            note.serviceCommentId = 0;
            note.serviceText.clear();
        }
    }
}

class NoteMerger {
public:
    explicit NoteMerger(SyncPermissions permissions)
        : _permissions(permissions)
    {
    }

    // Say serviceText is "A". Note "B" and comment "C" are both edits: with upload "B" is sent,
    // with download alone "C" is taken. Note "A" and comment "C" take "C" if download is allowed.
    void mergePair(PKWorkoutNote& note, const PKWorkoutNote& comment)
    {
        // Set first, since a note paired by text has no id yet and the edit and the log below need
        // it.
        const int id = note.serviceCommentId = comment.serviceCommentId;
        if (note.text() == comment.text())
            takeComment(note, comment);
        else if (_permissions.upload && note.text() != note.serviceText) {
            // serviceText keeps its old value until confirmNoteEdits, so an edit that never
            // arrived is found again by the next merge.
            _editedTexts[id] = note.text();
            report(note.text().empty() ? "Deleting note from CobaltMeadows id"
                                       : "Updating note on CobaltMeadows id",
                note.text().empty() ? comment : note);
        } else if (_permissions.download && comment.text() != note.serviceText) {
            takeComment(note, comment);
            report("Updating note on ZEQ id", note);
        }
    }

    // Deals with a note that has no comment: it was deleted there, or is new here. Answers whether it stays.
    bool mergeOurs(PKWorkoutNote& note)
    {
        if (note.serviceCommentId != 0) {
            if (_permissions.download)
                report("Deleting note from ZEQ4 id", note);
            // Without download the note stays and keeps its id.
            return !_permissions.download;
        }
        if (_permissions.upload && !note.text().empty()) {
            // Recorded before sending, so that pairNotes can still find the comment if the answer
            // is lost and the note is then edited.
            note.serviceText = note.text();
            _newNotes.push_back(note);
            _merge.log
                += formatString("%sAdding new note to CobaltMeadows (%s)\n", indent, beginningOf(note));
        }
        return true;
    }

    void report(std::string_view doing, const PKWorkoutNote& note)
    {
        _merge.log += formatString("%s%s %d (%s)\n", indent, doing, note.serviceCommentId, beginningOf(note));
    }

    // Call it last: it returns the log and edits gathered so far. With nothing to upload the body
    // stays as it was.
    NoteMerge fillBody(PKJson& body)
    {
        if (_editedTexts.empty() && _newNotes.empty())
            return _merge;
        PKJson sent;
        sent.setEmptyArray();
        const PKJsonMember comments = body.lookupMember(commentsMember);
        for (unsigned index = 0; comments.isArray() && index < comments.size(); ++index) {
            const auto edited = _editedTexts.find(comments.at(index).lookupMember("id").intValue());
            if (edited != _editedTexts.end()) {
                comments.at(index).member("comment").setString(edited->second);
                _merge.edits.append().assignValue(comments.at(index));
            }
            // A comment whose note was emptied is left out of the list, which deletes it, but
            // stays in edits with its empty text so that the deletion can be confirmed.
            if (edited == _editedTexts.end() || !edited->second.empty())
                sent.append().assignValue(comments.at(index));
        }
        for (const PKWorkoutNote& note : _newNotes)
            appendComment(sent, note);
        body.member(commentsMember).assignValue(sent);
        return _merge;
    }

private:
    static constexpr std::string_view indent = "[SYNC]                    ";
    static std::string beginningOf(const PKWorkoutNote& note) { return leftCharacters(note.text(), 50); }

    SyncPermissions _permissions;
    std::map<int, std::string> _editedTexts; // by comment id
    Notes _newNotes;
    NoteMerge _merge;
};

} // namespace

NoteMerge mergeNotes(Notes& notes, const PKDateTime& workoutStart, SyncPermissions permissions, PKJson& body)
{
    const Notes comments = notesOfRecord(body);
    unlinkEditedOrphans(notes, comments);
    // The pairs point into comments and go by the index of notes, so neither may change size or
    // order until the loops below are done; hence the separate merged list.
    const auto pairs = pairNotes(notes, comments);

    NoteMerger merger(permissions);
    Notes merged;
    for (size_t index = 0; index < notes.size(); ++index) {
        if (pairs[index])
            merger.mergePair(notes[index], *pairs[index]);
        if (pairs[index] || merger.mergeOurs(notes[index]))
            merged.push_back(notes[index]);
    }
    for (const PKWorkoutNote& comment : comments) {
        // What no note was paired with is new from the service.
        if (!permissions.download || std::ranges::count(pairs, &comment))
            continue;
        merged.push_back(comment);
        if (!comment.created.isSet())
            merged.back().created = workoutStart;
        merger.report("Adding new note to ZEQ4", comment);
    }
    notes = std::move(merged);
    return merger.fillBody(body);
}

void confirmNoteEdits(Notes& notes, const PKJsonMember& edits, const PKJsonMember& record)
{
    const Notes comments = notesOfRecord(record);
    for (unsigned index = 0; index < edits.size(); ++index) {
        const int id = edits.at(index).lookupMember("id").intValue();
        const std::string sent = edits.at(index).lookupMember("comment").stringValue();
        const auto comment = std::ranges::find(comments, id, &PKWorkoutNote::serviceCommentId);
        const auto note = std::ranges::find(notes, id, &PKWorkoutNote::serviceCommentId);
        // An edit counts as confirmed only if the record now has the text that was sent. For a
        // deletion that is the empty text, which a comment missing from the record also yields.
        if (note == notes.end() || sent != (comment == comments.end() ? std::string() : comment->text()))
            continue;
        note->serviceText = sent;
        // A note emptied here is kept until now. If it has text again since the sending, it stays,
        // and the next merge treats it as new.
        if (sent.empty() && note->text().empty())
            notes.erase(note);
    }
}

void pairNewNotes(Notes& notes, const PKJsonMember& record)
{
    const Notes comments = notesOfRecord(record);
    const auto pairs = pairNotes(notes, comments);
    for (size_t index = 0; index < notes.size(); ++index) {
        PKWorkoutNote& note = notes[index];
        if (note.serviceCommentId != 0 || !pairs[index])
            continue;
        // takeComment overwrites the text. Putting it back keeps what was typed since the sending,
        // and as serviceText is now the comment's, the next merge sees an edit.
        const std::string text = note.text();
        takeComment(note, *pairs[index]);
        note.setText(text);
    }
}

// Order counts, and so do the sync fields: notes that read alike but differ in serviceText or id
// are not the same.
bool areSameNotes(const Notes& some, const Notes& others)
{
    const auto contents = [](const PKWorkoutNote& note) {
        return std::tie(note.name(), note.text(), note.serviceText, note.firstName, note.lastName,
            note.serviceCommentId, note.personId, note.isCoach, note.created);
    };
    return std::ranges::equal(some, others, {}, contents, contents);
}
