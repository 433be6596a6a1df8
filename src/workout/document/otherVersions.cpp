#include "core/text/paragraphs.h"
#include "workout/document/PKWorkoutDocument.h"

#include <algorithm>

// The same workout as another computer has saved it

namespace {

struct WrittenText {
    const char* name;
    std::string PKWorkoutFields::*text;
    std::initializer_list<std::string PKServiceSnapshot::*> atService;
};
constexpr WrittenText writtenTexts[] = {
    { "title", &PKWorkoutFields::title, { &PKServiceSnapshot::title } },
    { "description", &PKWorkoutFields::description,
        { &PKServiceSnapshot::description, &PKServiceSnapshot::coachComments } },
    { "code", &PKWorkoutFields::code, { &PKServiceSnapshot::code } },
};
constexpr std::pair<const char*, double PKWorkoutTotals::*> typedTotals[] = {
    { "stress", &PKWorkoutTotals::stress },
    { "duration", &PKWorkoutTotals::duration },
    { "distance", &PKWorkoutTotals::distance },
    { "work", &PKWorkoutTotals::work },
};
constexpr const char* serviceRecord = "record";

// Answers whether a text was in no version of the file that was read or written here.
using IsNew = std::function<bool(const std::string& name, const std::string& text)>;

void takeFields(PKWorkoutFields& fields, const PKWorkoutFields& theirs, const IsNew& isNew)
{
    // One that was not changed here gives way to one that was changed there. An empty one never wins.
    for (const auto& [name, text, atService] : writtenTexts) {
        const bool givesWay = (fields.*text).empty() || !isNew(name, fields.*text);
        if (!givesWay || (theirs.*text).empty() || !isNew(name, theirs.*text))
            continue;
        fields.*text = theirs.*text;
        // Else the next sync would take the coach's new words for hers.
        if (fields.serviceWorkoutId == theirs.serviceWorkoutId)
            for (const auto part : atService)
                fields.serviceSnapshot.*part = theirs.serviceSnapshot.*part;
    }
    for (const auto& [name, total] : typedTotals)
        if (isMissingValue(fields.completed.*total) && isNew(name, std::to_string(theirs.completed.*total)))
            fields.completed.*total = theirs.completed.*total;
    // Else the next sync would send the ride once more.
    if (!fields.serviceWorkoutId && isNew(serviceRecord, std::to_string(theirs.serviceWorkoutId))) {
        fields.serviceWorkoutId = theirs.serviceWorkoutId;
        fields.serviceAthleteId = theirs.serviceAthleteId;
        fields.serviceSnapshot = theirs.serviceSnapshot;
    }
    if (fields.serviceWorkoutId == theirs.serviceWorkoutId)
        fields.serviceHasDeviceFile |= theirs.serviceHasDeviceFile;
}

// Answers whether there was anything to take.
bool takeNotes(
    std::vector<PKWorkoutNote>& notes, const std::vector<PKWorkoutNote>& theirs, const IsNew& isNew)
{
    bool hasNews = false;
    for (PKWorkoutNote& note : notes) {
        const auto changed = std::ranges::find(theirs, note.name(), &PKWorkoutNote::name);
        if (changed == theirs.end() || !isNew(note.name(), changed->text()))
            continue;
        // Who has changed a note there has read what was saved here, but not what was typed since.
        note.setText(isNew(note.name(), note.text())
                ? joinParagraphs(note.text(), paragraphsNotIn({ note.text() }, changed->text()))
                : changed->text());
        hasNews = true;
    }
    for (const PKWorkoutNote& note : notesNotIn(notes, theirs))
        if (isNew(note.name(), note.text())) {
            notes.push_back(note);
            hasNews = true;
        }
    return hasNews;
}

} // namespace

void PKWorkoutDocument::documentWritten()
{
    PKUniqueLock lock("PKWorkoutDocument::documentWritten", updateMutex());
    rememberWords(_fields, _notes);
}

void PKWorkoutDocument::rememberWords(const PKWorkoutFields& fields, const std::vector<PKWorkoutNote>& notes)
{
    for (const auto& [name, text, atService] : writtenTexts)
        _words.emplace(name, fields.*text);
    for (const auto& [name, total] : typedTotals)
        if (!isMissingValue(fields.completed.*total))
            _words.emplace(name, std::to_string(fields.completed.*total));
    for (const PKWorkoutNote& note : notes)
        _words.emplace(note.name(), note.text());
    _words.emplace(serviceRecord, std::to_string(fields.serviceWorkoutId));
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
    const IsNew isNew = [this](const auto& name, const auto& text) {
        return !_words.contains({ name, text });
    };
    const bool hasWords = editFieldsAndNotes([&, theirs = other.fields(), theirNotes = other.notes()](
                                                 PKWorkoutFields& fields, std::vector<PKWorkoutNote>& notes) {
        const PKWorkoutFields before = fields;
        takeFields(fields, theirs, isNew);
        const bool hasNotes = takeNotes(notes, theirNotes, isNew);
        rememberWords(theirs, theirNotes);
        return hasNotes || fields != before;
    });
    if (hasRide)
        fastUpdateDocument();
    return hasRide || hasWords;
}
