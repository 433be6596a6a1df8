/*
 * Plays random weeks of coaching with the import code and keeps a model of what each library
 * should hold, then compares the two. Deeds such as plan(), ride() and give() change both sides of
 * this: they work on documents through edit() or deliver files through bringIn(), and they bring
 * the matching Workout up to date. A Workout and its documents are tied together by a tag, which
 * pathsOf() looks for. Imports run in the background, so waitUntilIdle() has to come before the
 * result is read. The choices come from one seeded generator, so an added roll() changes the story
 * of a seed.
 */
#include "core/app/waitUntilIdle.h"
#include "core/documents/OpenedDocument.h"
#include "core/text/text.h"
#include "import/FitRecording.h"
#include "import/intake/importReport.h"
#include "import/intake/PKCopyFilesThread.h"
#include "support/soakRounds.h"
#include "support/TestLibrary.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <iostream>
#include <random>
#include <sstream>

namespace fs = std::filesystem;

namespace {

// The values are indexes into the pairs of the model, such as isAt and title, so they have to stay
// 0 and 1.
enum Side { His, Hers };
constexpr Side otherSide(Side side)
{
    return side == His ? Hers : His;
}
constexpr const char* nameOf(Side side)
{
    return side == His ? "his" : "her";
}

// Two weeks of a coach and his two athletes, who give each other ZEQ4 files. Days are crowded, and plans
// share titles, numbers and words. What was moved, retitled and done, and what was written, is kept beside
// the program: each workout has a tag that the program only hands on. His library and theirs are one here, so
// it has each athlete twice.
class CoachedWeeks : public testing::Test, public testing::WithParamInterface<unsigned> {
protected:
    using Opened = OpenedDocument<PKWorkoutDocument>;

    struct Note {
        std::string text; // with more behind it once somebody has edited it
        // What addNote() returned. A note is expected to keep it on its way into the other
        // library, where expectAllOnce() looks for it.
        std::string id = {};
        bool isAt[2] = {};
    };
    struct Athlete {
        std::string firstName;
        PKAthleteDocument* at[2] = {};
        std::set<std::string> onWatch = {}; // files
    };
    struct Workout {
        explicit Workout(Athlete& athlete)
            : athlete(athlete)
        {
        }

        Athlete& athlete;
        std::string tag, sport;
        uint32_t seconds = 0; // of its recording
        // It follows her moves, not his start, since her library is where rides meet plans.
        std::string minute; // for which she has it planned, and the sport; empty when nobody has planned it
        bool isDone = false, isGiven = false; // to him, once it was done
        bool isAt[2] = {};
        std::string title[2];
        // A set, because the order in which paragraphs are joined does not count.
        std::set<std::string> words[2]; // its description's paragraphs
        std::vector<Note> notes;
    };

    // The first member is the living entry, the second a copy from the moment when the file was
    // written. An old file brings the old state, so takeOver() has to read the copy and write to
    // the entry.
    struct Sent {
        Workout& workout;
        Workout then; // as it was
        Side from;
        std::string file;
    };

    CoachedWeeks()
    {
        registerImport();
        for (Athlete& athlete : _athletes)
            for (PKAthleteDocument*& document : athlete.at)
                document = _library.addAthlete("Smith", athlete.firstName);
        setImportListener([this](const PKImportReport& report) {
            if (report.source.empty())
                tell("  ", report.importName, ": ", report.reason.empty() ? "into " : report.reason,
                    report.reason.empty() ? report.path : " " + report.original);
        });
        waitUntilIdle();
    }
    // An import that is still running could call the listener, which uses this object. So the work
    // ends first, and then the listener goes.
    ~CoachedWeeks() override
    {
        waitUntilIdle();
        setImportListener(nullptr);
    }

    // From 0 to sides - 1, and sides must not be 0. As a condition, roll(4) holds three times in
    // four, and roll(4) == 0 once in four.
    unsigned roll(unsigned sides) { return unsigned(_chance() % sides); }
    template <class Value, size_t count> const Value& anyOf(const Value (&values)[count])
    {
        return values[roll(unsigned(count))];
    }
    Athlete& anyAthlete() { return _athletes[roll(2)]; }
    static std::string minuteFor(const Athlete& athlete, const PKDateTime& start, const std::string& sport)
    {
        return athlete.firstName + start.isoString() + sport;
    }
    template <class... Parts> void tell(const Parts&... parts) { (_story << ... << parts) << '\n'; }
    std::string newWord() { return formatString("word %u.", ++_lastWord); }

    // More than one path means that the workout lies there twice, which is right only for a moment
    // within changePlan(). No path means that it was lost.
    static std::vector<std::string> pathsOf(Side side, const Workout& workout)
    {
        std::vector<std::string> paths;
        const PKAthleteDocument& athlete = *workout.athlete.at[side];
        for (const auto& listed : athlete.workouts())
            if (listed->fields.tags.contains(workout.tag))
                paths.push_back(PKApp::current()->joinPath(athlete.folderPath(), listed->path));
        return paths;
    }
    void edit(Side side, const Workout& workout, const std::function<void(PKWorkoutDocument&)>& change)
    {
        // A failed ASSERT leaves this method but not its caller. Callers therefore go on, and
        // playWeeks() looks for a fatal failure before the next deed.
        const auto paths = pathsOf(side, workout);
        ASSERT_FALSE(paths.empty()) << workout.tag << " is gone from " << nameOf(side) << " library";
        const Opened opened(paths[0]);
        change(*opened);
        opened->fastUpdateDocument();
        std::string error;
        EXPECT_TRUE(opened->saveDocumentNow(error)) << error;
    }
    // Null when nothing fits, and then no number is taken from the generator. The callers take
    // this as a deed that cannot be done now.
    template <class Condition> Workout* anyWorkout(Condition condition)
    {
        std::vector<Workout*> found;
        for (const auto& workout : _workouts)
            if (condition(*workout))
                found.push_back(workout.get());
        return found.empty() ? nullptr : found[roll(unsigned(found.size()))];
    }
    Workout& newWorkout(Athlete& athlete)
    {
        // The tag is numbered after the entry has been added, so the first one is "workout 1".
        // Tags are compared whole, and "workout 1" is not found in "workout 12".
        _workouts.push_back(std::make_unique<Workout>(athlete));
        _workouts.back()->tag = formatString("workout %u", unsigned(_workouts.size()));
        return *_workouts.back();
    }

    using Files = std::map<const Athlete*, std::set<std::string>>;

    // Files are dropped on the window, or put into "Import" under the name that they have.
    void bringIn(Side side, Files files)
    {
        waitUntilIdle();
        // About one path in four is tried for the Import folder. The test copies the file as it
        // goes, and a path is dropped from the list only if that worked, so no file gets lost or
        // goes both ways.
        for (auto& [athlete, paths] : files)
            std::erase_if(paths, [&, athlete = athlete](const std::string& path) {
                return roll(4) == 0 && isPutIntoImport(side, *athlete, path);
            });
        for (const auto& [athlete, paths] : files)
            PKApp::current()->queueThread(
                std::make_unique<PKCopyFilesThread>(athlete->at[side]->relativeDirectory(), paths));
        waitUntilIdle();
        // This runs for both athletes after each delivery, whichever side got it. With no new
        // recordings takeRides() leaves the model as it is.
        for (Athlete& athlete : _athletes)
            takeRides(athlete);
    }
    // False for a recording, whose name does not tell whose it is, and where a file of that name lies there.
    bool isPutIntoImport(Side side, const Athlete& athlete, const std::string& path) const
    {
        // The sender's folder at the front of the name is replaced by the receiver's. With the
        // folders S and R, the file S1.zeq4 is put there as R1.zeq4.
        const std::string name = fs::path(path).filename(),
                          sender = athlete.at[otherSide(side)]->relativeDirectory();
        // With skip_existing, copy_file returns false when the name is taken, and the file then
        // goes through the window instead.
        return name.starts_with(sender)
            && fs::copy_file(path,
                fs::path(_library.home->importFolder())
                    / (athlete.at[side]->relativeDirectory() + name.substr(sender.size())),
                fs::copy_options::skip_existing);
    }

    // As "Save Workout As..." writes it, and as it comes out of the mail.
    std::string fileOf(Side side, const Workout& workout)
    {
        std::string path;
        // The path is noted while the document is open, but the copy is made after edit() has
        // saved it. If edit() failed, the path is still empty.
        edit(side, workout, [&](const PKWorkoutDocument& opened) { path = opened.path(); });
        if (path.empty())
            return {};
        // Each file gets a folder of its own, so two copies of one workout can have the same name.
        // One in three bears the " (1)" of a repeated download.
        const std::string folder = _outside / std::to_string(++_lastFolder);
        fs::create_directory(folder);
        const std::string file
            = formatString("%s/%s%s.zeq4", folder, fs::path(path).stem().string(), roll(3) ? "" : " (1)");
        fs::copy(path, file);
        return file;
    }

    // One thing that happens in such weeks
    void plan()
    {
        Athlete& athlete = anyAthlete();
        const PKDateTime start(_monday + int(roll(7)), anyOf(_times));
        const std::string sport(anyOf(_sports)), title = anyOf(_titles);
        const PKWorkoutTotals planned { .duration = 60. + 10 * roll(4),
            .distance = roll(2) ? 5 : missingValue };
        const std::string text = anyOf(_texts);
        // In half of the cases the same plan follows a week later, with nothing but the date to
        // tell the two apart.
        for (const int weekLater : { 0, 7 })
            if (weekLater == 0 || roll(2))
                planFor(athlete, { start.date + weekLater, start.time }, sport, title, text, planned);
    }
    void planFor(Athlete& athlete, const PKDateTime& start, const std::string& sport,
        const std::string& title, const std::string& text, const PKWorkoutTotals& planned)
    {
        // For one minute and sport he plans no two of one title or length.
        const std::string minute = minuteFor(athlete, start, sport);
        // Both keys are reserved, and the title stays so even if the length is refused. After
        // "Easy" with 60 s, "Hills" with 60 s is turned away, and for that minute and sport
        // "Hills" with 70 s will be too.
        if (!_planned.insert(minute + title).second
            || !_planned.insert(minute + std::to_string(planned.duration)).second)
            return;
        Workout& workout = newWorkout(athlete);
        workout.minute = minute;
        workout.sport = sport;
        workout.isAt[His] = true;
        workout.title[His] = title;
        if (!text.empty())
            workout.words[His].insert(text);
        // One plan in four is first saved four weeks early, so that the date in its file name is
        // wrong once it has been moved.
        const PKDateTime firstStart { start.date - (roll(4) ? 0 : 28), start.time }; // moved since, or not
        auto* const document = athlete.at[His]->newWorkoutDocument(firstStart);
        document->setSportType(sport);
        document->setTitle(title);
        document->setDescription(text);
        document->setPlannedTotals(planned);
        if (roll(3) == 0) // bought as a PWX file, whose bytes stay in the plan
            document->setOriginalFile(
                "pwx", formatString("<pwx><workout><title>%s</title></workout></pwx>", title));
        saveAndMove(*document, workout, start);
        tell("He plans ", workout.tag, " for ", athlete.firstName, ", \"", title, "\" ", sport, ' ',
            planned.duration, " s, at ", start.isoString());
    }
    // The file keeps the name of the first start.
    static void saveAndMove(PKWorkoutDocument& document, const Workout& workout, const PKDateTime& start)
    {
        document.addTag(workout.tag);
        document.fastUpdateDocument();
        std::string handle, error;
        // The handle is needed to close the document. Should saving fail, it is what the message
        // shows.
        ASSERT_TRUE(document.saveDocumentAsNew(handle)) << handle;
        document.setStartDateTime(start);
        EXPECT_TRUE(document.saveDocumentNow(error)) << error;
        document.closeDocument(handle);
        waitUntilIdle();
    }
    // He changes a plan and gives it once more. She deletes the one from before.
    void changePlan()
    {
        Workout* const workout = anyWorkout([](const Workout& workout) {
            return workout.isAt[His] && workout.isAt[Hers] && !workout.isDone;
        });
        if (!workout)
            return;
        // Her path is taken before the delivery. Afterwards two files bear the tag, and the old
        // one could not be told from the new.
        const auto before = pathsOf(Hers, *workout);
        edit(His, *workout, [&](PKWorkoutDocument& opened) {
            PKWorkoutTotals planned = opened.plannedTotals();
            // One second more makes it another plan than the one she has, so it must come in
            // beside it and not be refused as known.
            planned.duration += 1;
            opened.setPlannedTotals(planned);
        });
        tell("He changes ", workout->tag, ", and gives it again");
        bringIn(Hers, { { &workout->athlete, { fileOf(His, *workout) } } });
        ASSERT_EQ(pathsOf(Hers, *workout).size(), 2u) << workout->tag << " was refused";
        fs::remove(before.at(0));
        PKAthleteDocument& athlete = *workout->athlete.at[Hers];
        // The file was removed behind the program's back, so the list has to be told as well. It
        // knows the file by its path within the athlete's folder.
        athlete.safeRemoveWorkoutFromCache(fs::relative(before.at(0), athlete.folderPath()).string());
        // What she had typed into the old copy went with it. Title, words and notes are now his,
        // and a note that he has not got is gone from her library.
        workout->title[Hers] = workout->title[His];
        workout->words[Hers] = workout->words[His];
        for (Note& note : workout->notes)
            note.isAt[Hers] = note.isAt[His];
    }
    void move()
    {
        Workout* const workout
            = anyWorkout([](const Workout& workout) { return workout.isAt[Hers] && !workout.isDone; });
        if (!workout)
            return;
        const PKDateTime start(_monday + int(roll(14)), anyOf(_times));
        // The key holds the start, so it has to be made anew, or hasMovedOneThere() and
        // isAloneInItsMinute() would look at the old minute.
        workout->minute = minuteFor(workout->athlete, start, workout->sport);
        edit(Hers, *workout, [&](PKWorkoutDocument& opened) { opened.setStartDateTime(start); });
        tell("She moves ", workout->tag, " to ", start.isoString());
    }
    static bool hasSharedNote(const Workout& workout)
    {
        return std::ranges::any_of(
            workout.notes, [](const Note& note) { return note.isAt[His] && note.isAt[Hers]; });
    }
    void retitle()
    {
        // Of what was typed in, titles tell which it is, until both have a note of it.
        Workout* const workout = anyWorkout([](const Workout& workout) {
            // No minute means a ride without a plan or a session typed in, and these keep their
            // titles. Of the others, a recording, a workout he has not been given as done, or a
            // shared note allows the change.
            return workout.isAt[Hers] && !workout.minute.empty()
                && (workout.seconds > 0 || !workout.isGiven || hasSharedNote(workout));
        });
        if (!workout)
            return;
        // One title in four is emptied. An empty title gives way to the other side's in
        // takeOver().
        workout->title[Hers] = roll(4) ? anyOf(_titles) : "";
        edit(Hers, *workout, [&](PKWorkoutDocument& opened) { opened.setTitle(workout->title[Hers]); });
        tell("She calls ", workout->tag, " \"", workout->title[Hers], '"');
    }
    void writeNote(Side side)
    {
        Workout* const workout = anyWorkout([&](const Workout& workout) { return workout.isAt[side]; });
        if (!workout)
            return;
        for (unsigned left = 1 + roll(3); left > 0; --left) {
            // Without an account all notes bear her name, and two equal ones that cross are taken for one.
            const bool isYesOnItsWay = std::ranges::any_of(
                workout->notes, [side](const Note& note) { return note.text == yes && !note.isAt[side]; });
            // If he has written "Yes." and it has not reached her, she writes a new word instead.
            // Otherwise it is "Yes." in half of the cases, so a workout can have several equal
            // notes.
            Note note { isYesOnItsWay || roll(2) ? newWord() : yes };
            note.isAt[side] = true;
            edit(side, *workout, [&](PKWorkoutDocument& opened) { note.id = opened.addNote({}, note.text); });
            workout->notes.push_back(note);
            tell(side == His ? "He" : "She", " notes \"", note.text, "\" on ", workout->tag);
        }
    }
    void editNote(Side side)
    {
        const Workout* const workout = anyWorkout([&](const Workout& workout) { return workout.isAt[side]; });
        if (!workout)
            return;
        edit(side, *workout, [&](PKWorkoutDocument& opened) {
            const auto notes = opened.notes();
            if (notes.empty())
                return;
            const PKWorkoutNote& note = notes[roll(unsigned(notes.size()))];
            // The model keeps the old text. That will do, because the new one still begins with it
            // and expectAllOnce() compares just the beginning.
            opened.setNoteText(note.name(), note.text() + " More.");
            tell("In ", nameOf(side), " library \"", note.text(), "\" on ", workout->tag, " is edited");
        });
    }
    void describe(Side side)
    {
        Workout* const workout = anyWorkout([&](const Workout& workout) { return workout.isAt[side]; });
        if (!workout)
            return;
        const std::string word = newWord();
        workout->words[side].insert(word);
        // The blank line keeps the word a paragraph of its own: "word 3." before "Warm up." is
        // later split into these two, and the empty line between them is dropped.
        edit(side, *workout,
            [&](PKWorkoutDocument& opened) { opened.setDescription(word + "\n\n" + opened.description()); });
        tell("In ", nameOf(side), " library ", workout->tag, " is described by \"", word, '"');
    }

    // She rides by a plan, or as she likes.
    void ride()
    {
        const Workout* const plan
            = anyWorkout([](const Workout& workout) { return workout.isAt[Hers] && !workout.isDone; });
        PKDateTime start(_monday + int(roll(14)), noTimeOfDay);
        std::string sport(anyOf(_sports));
        Athlete& athlete = plan ? plan->athlete : anyAthlete();
        // Four times in five she keeps to the day and sport of the plan. Otherwise the ride is the
        // plan's athlete's, but its day and sport are left to chance.
        if (plan && roll(5)) {
            edit(Hers, *plan, [&](const PKWorkoutDocument& opened) { start = opened.startDateTime(); });
            sport = plan->sport;
        }
        // A ride needs a time of day, so one without gets it here, from 6:00:00 to 20:59:59. Where
        // the plan has a time, it is kept once in four.
        if (start.time == noTimeOfDay || roll(4))
            start.time = PKTime(6 + roll(15), roll(60), roll(60));
        // The lengths are 83, 86, 89 and so on. No two recordings share one, and so the length
        // tells which ride a workout holds.
        const uint32_t seconds = 80 + 3 * ++_lastRide;
        // The file waits here until the next give() to her side takes it along.
        athlete.onWatch.insert(recordingOf(start, sport, seconds));
        tell(athlete.firstName, " does ", seconds, " s of ", sport, " at ", start.isoString());
    }
    // Finds out which plans the program has filled with her rides.
    void takeRides(Athlete& athlete)
    {
        for (const auto& listed : athlete.at[Hers]->workouts()) {
            const Opened opened(PKApp::current()->joinPath(athlete.at[Hers]->folderPath(), listed->path));
            const double length = opened->recordedLength();
            const auto isIt = [&](const auto& workout) { return listed->fields.tags.contains(workout->tag); };
            const auto known = std::ranges::find_if(_workouts, isIt);
            const bool isPlanned = known != _workouts.end();
            // Passed over are workouts without a recording and those whose recording the model
            // knows already. What is left is a plan that has just been filled, or a ride that
            // became a workout of its own.
            if (isMissingValue(length) || (isPlanned && (*known)->seconds))
                continue;
            Workout& workout = isPlanned ? **known : newWorkout(athlete);
            if (!isPlanned) {
                workout.sport = listed->fields.sport;
                workout.isAt[Hers] = true;
                workout.title[Hers] = "Commute";
                opened->setTitle("Commute");
                // The program made this workout, so it has no tag yet. Without one, the next call
                // would take it for another new ride.
                opened->addTag(workout.tag);
                std::string error;
                EXPECT_TRUE(opened->saveDocumentNow(error)) << error;
            }
            workout.isDone = true;
            workout.seconds = roundToUnsigned(length);
            tell("  ", athlete.firstName, "'s ", workout.seconds, " s are ", workout.tag);
        }
        waitUntilIdle();
    }
    std::string recordingOf(const PKDateTime& start, std::string_view sport, uint32_t seconds)
    {
        const PKDateTime firstStart(PKDate(2021, 9, 8), PKTime(1, 46, 40)); // of fitStart
        FitRecording fit;
        // The difference is in milliseconds and the recording counts seconds: a start one day
        // after the first one adds 86400.
        fit.start += double(start.millisecondsSinceStart() - firstStart.millisecondsSinceStart()) / 1000;
        fit.timer(0, 0);
        // The power differs between recordings too: 83 s give 332 to 341 W and 86 s give 344 to
        // 353 W, with no value in common.
        for (uint32_t second = 1; second <= seconds; ++second)
            fit.record(second, { { FitRecord::power, UInt16, 4. * seconds + second % 10 } });
        fit.session(seconds, sport == Sport::run ? 1 : 2);
        fit.activity(0);
        const std::string path = _outside / formatString("%u.fit", seconds);
        // The stream lives for this statement only, so the file is written and closed before its
        // path is handed on.
        std::ofstream(path, std::ios::binary) << fit.finish();
        return path;
    }
    bool isAloneInItsMinute(const Workout& workout) const
    {
        const auto minuteOf = [](const auto& other) { return other->minute; };
        // The workout counts itself, hence 1. Plans that he has not given yet count as well.
        return std::ranges::count(_workouts, workout.minute, minuteOf) == 1;
    }
    void typeAsDone()
    {
        // Two of one title and minute would be the same.
        Workout* const workout = anyWorkout([this](const Workout& workout) {
            return workout.isAt[Hers] && !workout.isDone && isAloneInItsMinute(workout);
        });
        if (!workout)
            return;
        workout->isDone = true;
        edit(Hers, *workout,
            [&](PKWorkoutDocument& opened) { opened.setCompletedTotals({ .duration = 70. + roll(3) }); });
        tell("She types ", workout->tag, " as done");
    }

    // "+" makes a workout for the day after the latest one, which is a race of next month.
    void typeSession()
    {
        Workout& workout = newWorkout(anyAthlete());
        workout.isDone = workout.isAt[Hers] = true;
        workout.sport = anyOf(_sports);
        workout.title[Hers] = anyOf(_titles);
        // The document starts out 40 days after the first Monday, and saveAndMove() then gives it
        // the real start. Its file name therefore tells the wrong day.
        auto* const document = workout.athlete.at[Hers]->newWorkoutDocument({ _monday + 40, noTimeOfDay });
        document->setSportType(workout.sport);
        document->setTitle(workout.title[Hers]);
        // The number of workouts makes each length another one: the fifth workout gets 1005 s.
        document->setCompletedTotals({ .duration = 1000. + double(_workouts.size()) });
        const PKDateTime start(_monday + int(roll(14)), anyOf(_times));
        saveAndMove(*document, workout, start);
        tell("She types in ", workout.tag, ", \"", workout.title[Hers], "\" ", workout.sport, ", at ",
            start.isoString());
    }

    // What the other one has of a workout, once a file of it has come in.
    static void takeOver(Workout& workout, const Workout& sent, Side from)
    {
        const Side to = otherSide(from);
        // True for the first delivery of the workout as done. A plan does not touch isGiven,
        // because the right side is skipped then, so what was given once stays given.
        const bool fillsPlan = sent.isDone && !std::exchange(workout.isGiven, sent.isDone);
        // The exchange has to come first, as it also notes that the workout has arrived. The
        // receiver's own title stays unless the workout is new there, has no title there, or
        // arrives as done for the first time. If he planned "Hills" and she did it as "Long", he
        // gets "Long" once and keeps his title after that.
        if (!std::exchange(workout.isAt[to], true) || workout.title[to].empty()
            || (fillsPlan && !sent.title[from].empty()))
            workout.title[to] = sent.title[from];
        // Paragraphs are added to those that are there, none is taken away. Where the receiver has
        // some and the workout is not newly done, his or her own description stands.
        if (workout.words[to].empty() || fillsPlan)
            workout.words[to].insert(sent.words[from].begin(), sent.words[from].end());
        // Notes are only ever added at the end, so the places in the copy still fit the living
        // entry. Notes written after the file was made lie behind them and are left alone.
        for (size_t note = 0; note < sent.notes.size(); ++note)
            workout.notes[note].isAt[to] |= sent.notes[note].isAt[from];
    }

    // An equal plan that she has moved to that minute would be taken for the new one.
    bool hasMovedOneThere(const Workout& plan) const
    {
        return std::ranges::any_of(_workouts, [&](const auto& workout) {
            return workout->isAt[Hers] && !workout->isDone && workout->minute == plan.minute;
        });
    }

    // He gives them new plans and workouts that they have done, they give him what they have done. They drop
    // it on the window with what is on their watches. Some files are late, and some come twice.
    void give(Side from, bool isAll = false)
    {
        const Side to = otherSide(from);
        Files files;
        for (Athlete& athlete : _athletes)
            if (to == Hers)
                files[&athlete].swap(athlete.onWatch);
        for (const auto& workout : _workouts) {
            const bool isNewPlan = from == His && !workout->isAt[Hers] && !hasMovedOneThere(*workout);
            // She gives what she has done. He gives back what has reached him as done, and with it
            // his notes and words.
            const bool isFinished
                = workout->isAt[from] && workout->isDone && (from == Hers || workout->isGiven);
            if ((!isNewPlan && !isFinished) || (!isAll && roll(3) == 0))
                continue;
            // The copy and the file are made together, before takeOver() changes the entry, so
            // they show the same state.
            const Sent sent { *workout, *workout, from, fileOf(from, *workout) };
            if (workout->seconds) // its samples tell which it is, whatever has been typed since
                _mail.push_back(sent);
            const bool isLate = workout->seconds && !isAll && roll(4) == 0;
            tell(from == His ? "He" : "She", " gives ", workout->tag, isLate ? ", which is late" : "");
            // The library gets nothing now, so the model must not change either. The file waits in
            // _mail until openOldMail() picks it, or is overtaken by a later one.
            if (isLate)
                continue;
            files[&workout->athlete].insert(sent.file);
            // The second file has the same content and lies in another folder, so one delivery
            // holds the workout twice. The model does not change for it.
            if (roll(8) == 0)
                files[&workout->athlete].insert(fileOf(from, *workout));
            takeOver(*workout, sent.then, from);
        }
        // This has to wait until the loop is over, since takeRides() may add to _workouts while
        // the loop still walks through it.
        bringIn(to, files);
    }
    void openOldMail()
    {
        if (_mail.empty())
            return;
        // The mail is not taken out of the list, so the same file may come again, even long after
        // newer ones.
        const Sent& sent = _mail[roll(unsigned(_mail.size()))];
        tell("An old mail brings ", sent.workout.tag, " into ", nameOf(otherSide(sent.from)), " library");
        takeOver(sent.workout, sent.then, sent.from);
        bringIn(otherSide(sent.from), { { &sent.workout.athlete, { sent.file } } });
    }

    void playWeeks(unsigned seed)
    {
        _chance.seed(seed);
        for (int plans = 0; plans < 6; ++plans)
            plan();
        // With some plans on both sides from the start, the first deeds have something to work on.
        give(His);
        // Each line is as likely as the next; ride() stands here twice and so comes twice as
        // often.
        const std::function<void()> deeds[] = {
            [this] { plan(); },
            [this] { changePlan(); },
            [this] { move(); },
            [this] { retitle(); },
            [this] { ride(); },
            [this] { ride(); },
            [this] { typeAsDone(); },
            [this] { typeSession(); },
            [this] { writeNote(His); },
            [this] { writeNote(Hers); },
            [this] { editNote(roll(2) ? His : Hers); },
            [this] { describe(roll(2) ? His : Hers); },
            [this] { give(roll(2) ? His : Hers); },
            [this] { openOldMail(); },
        };
        for (unsigned left = 25 + roll(25); left > 0 && !HasFatalFailure(); --left)
            anyOf(deeds)();
        // A second pair is needed: her rides reach him in the first one, and only after that can
        // his notes on them go back to her.
        for (const Side side : { His, Hers, His, Hers })
            if (!HasFatalFailure())
                give(side, true);
    }

    void expectAllOnce(Side side)
    {
        std::map<const Athlete*, size_t> counts;
        for (const auto& workout : _workouts) {
            if (!workout->isAt[side])
                continue;
            ++counts[&workout->athlete];
            const std::string what = formatString("%s in %s library", workout->tag, nameOf(side));
            const auto paths = pathsOf(side, *workout);
            EXPECT_EQ(paths.size(), 1u) << what;
            if (paths.empty())
                continue;
            const Opened opened(paths[0]);
            const double length = opened->recordedLength();
            // A workout without a recording has 0 seconds in the model.
            EXPECT_EQ(isMissingValue(length) ? 0 : roundToUnsigned(length), workout->seconds) << what;
            // She has it as done once she did it, he has it as done once he was given it.
            EXPECT_EQ(!opened->isPlan(), side == Hers ? workout->isDone : workout->isGiven) << what;
            EXPECT_EQ(opened->title(), workout->title[side]) << what;
            auto words = splitString(opened->description(), '\n');
            std::erase(words, "");
            EXPECT_THAT(words, testing::UnorderedElementsAreArray(workout->words[side])) << what;
            auto notes = opened->notes();
            for (const Note& note : workout->notes) {
                const auto isIt = [&](const PKWorkoutNote& other) {
                    return other.name() == note.id && other.text().starts_with(note.text);
                };
                // Exactly one note may match, or none where it has not arrived. What matches is
                // removed, so that anything left over at the end is a note too many.
                EXPECT_EQ(std::erase_if(notes, isIt), note.isAt[side])
                    << "\"" << note.text << "\" on " << what;
            }
            EXPECT_TRUE(notes.empty()) << what;
        }
        // The loop above sees just what bears a tag from the model. The count also finds documents
        // that bear none.
        for (const Athlete& athlete : _athletes)
            EXPECT_EQ(athlete.at[side]->countWorkouts(), counts[&athlete])
                << "of " << athlete.firstName << " in " << nameOf(side) << " library";
    }

    // Gives all that she has to a new coach, whose library knows nothing of her.
    void expectAllAtNewCoach(const Athlete& athlete)
    {
        // This is a further athlete of the same name, empty so far, so it must come after the
        // checks of the two libraries.
        const PKAthleteDocument& his = *_library.addAthlete("Smith", athlete.firstName);
        std::set<std::string> files;
        for (const auto& workout : _workouts) {
            const bool isHers = &workout->athlete == &athlete && workout->isAt[Hers];
            if (isHers && (workout->isDone || isAloneInItsMinute(*workout))) // else it may be another's twin
                for (const std::string& path : pathsOf(Hers, *workout))
                    files.insert(path);
        }
        tell("A new coach gets all of ", athlete.firstName);
        PKApp::current()->queueThread(std::make_unique<PKCopyFilesThread>(his.relativeDirectory(), files));
        waitUntilIdle();
        // One workout for each file: none was refused, and no two were taken for the same.
        EXPECT_EQ(his.countWorkouts(), files.size()) << athlete.firstName;
    }

    Athlete _athletes[2] = { { "Ann" }, { "Bea" } };
    std::ostringstream _story;

private:
    const PKTime _times[4] = { noTimeOfDay, noTimeOfDay, { 7, 0, 0 }, { 18, 0, 0 } };
    static constexpr const char* yes = "Yes.";
    static constexpr std::string_view _sports[] = { Sport::run, Sport::roadBike };
    static constexpr const char* _titles[] = { "Easy", "Hills", "Long" };
    static constexpr const char* _texts[] = { "", "Warm up.", "4 x 5 min." };

    TestLibrary _library;
    TestFolder _outside;
    std::mt19937 _chance;
    const PKDate _monday { 2021, 12, 27 };
    // The entries are held by pointers so that they stay in place when the list grows, since _mail
    // and the deeds hold references to them.
    std::vector<std::unique_ptr<Workout>> _workouts;
    std::set<std::string> _planned; // minutes with a title or a length
    std::vector<Sent> _mail;
    unsigned _lastWord = 0, _lastRide = 0, _lastFolder = 0;
};

} // namespace

// ZEQ_SOAK=200 plays so many pairs of weeks, and --gtest_filter='*/37' with it only that one. One that fails
// tells its story.
TEST_P(CoachedWeeks, EndWithEachRideNoteAndPlanOnce)
{
    playWeeks(GetParam());
    for (const Side side : { His, Hers })
        expectAllOnce(side);
    for (const Athlete& athlete : _athletes)
        expectAllAtNewCoach(athlete);
    // The story is printed for plain failures too, not just for those that end the test.
    if (HasFailure())
        std::cout << _story.str();
}

INSTANTIATE_TEST_SUITE_P(Seeds, CoachedWeeks, testing::Range(0u, unsigned(soakRounds(4))));
