#include "core/text/paragraphs.h"
#include "workout/document/PKWorkoutDocument.h"

#include <algorithm>

// The same workout as another computer has saved it

namespace {

constexpr std::pair<const char*, std::string PKWorkoutFields::*> writtenTexts[] = {
    { "title", &PKWorkoutFields::title },
    { "description", &PKWorkoutFields::description },
    { "code", &PKWorkoutFields::code },
};
constexpr std::pair<const char*, double PKWorkoutTotals::*> typedTotals[] = {
    { "stress", &PKWorkoutTotals::stress },
    { "duration", &PKWorkoutTotals::duration },
    { "distance", &PKWorkoutTotals::distance },
    { "work", &PKWorkoutTotals::work },
};
constexpr const char* serviceRecord = "record";

// Of a note that was changed on both computers, or first here and then there
std::string joinedText(const std::string& ours, const std::string& theirs)
{
    if (theirs.find(ours) != theirs.npos)
        return theirs;
    return ours.find(theirs) != ours.npos ? ours : joinParagraphs(ours, paragraphsNotIn({ ours }, theirs));
}

} // namespace

void PKWorkoutDocument::rememberWords()
{
    PKUniqueLock lock("PKWorkoutDocument::rememberWords", updateMutex());
    for (const auto& [name, text] : writtenTexts)
        _words[name].insert(_fields.*text);
    for (const auto& [name, total] : typedTotals)
        _words[name].insert(std::to_string(_fields.completed.*total));
    for (const PKWorkoutNote& note : _notes)
        _words[note.name()].insert(note.text());
    _words[serviceRecord].insert(std::to_string(_fields.serviceWorkoutId));
}

// What it lacks but has had was deleted here, and stays away.
bool PKWorkoutDocument::takeWhatIsMissing(const PKDocumentBase& version)
{
    const auto& other = dynamic_cast<const PKWorkoutDocument&>(version);
    const bool hasRide = !isRecording() && other.isRecording();
    if (hasRide) {
        copySensorDataFrom(other);
        setStartDateTime(other.startDateTime());
    }
    const auto take = [&, theirs = other.fields(), theirNotes = other.notes()](
                          PKWorkoutFields& fields, std::vector<PKWorkoutNote>& notes) {
        const PKWorkoutFields before = fields;
        const auto isNew = [this](const std::string& name, const std::string& text) {
            return !_words[name].contains(text);
        };
        for (const auto& [name, text] : writtenTexts)
            if ((fields.*text).empty() && isNew(name, theirs.*text))
                fields.*text = theirs.*text;
        for (const auto& [name, total] : typedTotals)
            if (isMissingValue(fields.completed.*total)
                && isNew(name, std::to_string(theirs.completed.*total)))
                fields.completed.*total = theirs.completed.*total;
        // Else the next sync would send the ride once more.
        if (!fields.serviceWorkoutId && isNew(serviceRecord, std::to_string(theirs.serviceWorkoutId))) {
            fields.serviceWorkoutId = theirs.serviceWorkoutId;
            fields.serviceAthleteId = theirs.serviceAthleteId;
            fields.serviceSnapshot = theirs.serviceSnapshot;
        }
        if (fields.serviceWorkoutId == theirs.serviceWorkoutId)
            fields.serviceHasDeviceFile |= theirs.serviceHasDeviceFile;

        bool hasNews = fields != before;
        for (PKWorkoutNote& note : notes) {
            const auto theirNote = std::ranges::find(theirNotes, note.name(), &PKWorkoutNote::name);
            if (theirNote == theirNotes.end() || !isNew(note.name(), theirNote->text()))
                continue;
            // Who has never changed it here has only read what was changed there.
            const bool isChangedHere = _words[note.name()].size() > 1;
            note.setText(isChangedHere ? joinedText(note.text(), theirNote->text()) : theirNote->text());
            hasNews = true;
        }
        for (const PKWorkoutNote& note : notesNotIn(notes, theirNotes))
            if (isNew(note.name(), note.text())) {
                notes.push_back(note);
                hasNews = true;
            }
        return hasNews;
    };
    rememberWords();
    const bool hasWords = editFieldsAndNotes(take);
    if (hasRide)
        fastUpdateDocument();
    return hasRide || hasWords;
}
