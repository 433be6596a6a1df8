/*
 * Types into the workout page while the document changes underneath, and checks that neither
 * side's text is lost. Input goes through the page to the workout, or to the athlete for
 * thresholds and weight, and is compared with the documents in memory and with the copies that
 * fileOf returns. In the helpers, pause, announce and leave mark the moments at which the page may
 * store or refresh, so their order is what many of these tests are about. A field's text is what
 * was entered, while its hint shows what applies without an entry.
 */
#include "core/app/PKNotices.h"
#include "DetailsPageTest.h"
#include "support/soakRounds.h"
#include "widgets/entries/PKPullDownWidget.h"
#include "widgets/entries/PKTextEditWidget.h"
#include "widgets/entries/PKTextFieldWidget.h"
#include "widgets/PKStaticWidget.h"

#include <QMenu>
#include <QTextEdit>
#include <QTimer>

#include <thread>

namespace {
struct WorkoutPage : DetailsPageTest {
    void show(PKSize size = { 900, 900 })
    {
        DetailsPageTest::show(workout, PKWorkoutSettingsPanelConfig(), size);
    }
    std::string hint(std::string_view name)
    {
        return widget<PKTextFieldWidget>(name).nativeWidget()->placeholder();
    }
    // An id that exists already gets its note replaced, so a second call acts as an edit by the
    // coach. A service id other than 0 marks a note that the service has; 0 makes a local one.
    void setCoachNote(std::string_view id, std::string_view text, int serviceId = 7)
    {
        PKWorkoutNote note;
        note.setName(id);
        note.setText(text);
        note.firstName = "Bob";
        note.serviceCommentId = serviceId;
        workout->setNote(note);
    }
    // Selects the first occurrence of the part, which must be in the text. Typing afterwards
    // replaces it.
    void selectInNotes(std::string_view part)
    {
        widget<PKTextEditWidget>("notes").nativeWidget()->setSelection(
            int(text("notes").find(part)), int(part.size()));
    }
    static std::vector<std::string> noteTexts(const PKWorkoutDocument& document)
    {
        std::vector<std::string> texts;
        for (const PKWorkoutNote& note : document.notes())
            texts.push_back(note.text());
        return texts;
    }
    void writePictures(const std::string& name);
};
using Texts = std::vector<std::string>;
} // namespace

TEST_F(WorkoutPage, NoticesLeaveAloneWhatIsBeingTyped)
{
    show();
    // Announces a change about every 0.05 seconds from another thread during the whole test, on
    // top of the explicit calls. The jthread requests the stop and joins when the test ends, so it
    // does not outlive the fixture.
    const std::jthread announcer([this](const std::stop_token& stop) {
        for (; !stop.stop_requested(); PKApp::current()->sleepSeconds(0.05f))
            workout->postDocumentChanged();
    });
    const std::pair<const char*, std::function<std::string(const PKWorkoutDocument&)>> fields[] = {
        { "title", &PKWorkoutDocument::title },
        { "code", &PKWorkoutDocument::code },
        { "desc", &PKWorkoutDocument::description },
        { "notes", [](const PKWorkoutDocument& file) { return joinStrings("|", noteTexts(file)); } },
    };
    // In each round the pause stores "Morning" without its blank, but the field must keep the
    // blank: otherwise "ride" would make it "Morningride".
    for (const auto& [name, stored] : fields) {
        type(name, "Morning ");
        pause();
        EXPECT_EQ(stored(*fileOf(workout)), "Morning") << name;
        announce(workout);
        type(name, "ride");
        announce(workout);
        leave();
        EXPECT_EQ(text(name), "Morning ride") << name;
        EXPECT_EQ(stored(*fileOf(workout)), "Morning ride") << name;
    }

    // An unfinished "1:" must not be reformatted or cleared by the announcement, so that "30"
    // completes it to an hour and a half.
    type("pduration", "1:");
    pause();
    announce(workout);
    type("pduration", "30");
    leave();
    EXPECT_EQ(text("pduration"), "1:30:00");

    type("tags", "hil");
    pause();
    // A tag arrives after "hil". It has to be stored next to the one being typed, and no "hil" may
    // be left behind once that has become "hills".
    workout->addTag("synced");
    announce(workout);
    type("tags", "ls");
    press("tags", Qt::Key_Return);
    EXPECT_EQ(text("tags"), "hills\tsynced");
    EXPECT_EQ(fileOf(workout)->tags(), (PKTagSet { "hills", "synced" }));

    press("date", Qt::Key_A, Qt::ControlModifier);
    // "3/4/20" is a valid date by itself, so the label is valid at the pause. The "21" that
    // follows makes it 2021, not 2020.
    type("date", "3/4/20");
    pause();
    EXPECT_TRUE(widget<PKStaticWidget>("datelabel").isValid());
    // Only the time changes in the document. The typed date must be joined with this 11:15, not
    // with the time that was there when the edit began.
    workout->setStartDateTime({ rideStart.date, PKTime(11, 15, 0) }); // as the ride of a plan does
    announce(workout);
    type("date", "21");
    leave();
    EXPECT_EQ(fileOf(workout)->startDateTime(), PKDateTime(2021, 3, 4, 11, 15, 0));
}

TEST_F(WorkoutPage, AFieldCatchesUpWhenItsEditHasEnded)
{
    show();
    type("title", "Mine");
    pause();
    // The title was already stored at the pause, so leaving the field has nothing of hers to
    // store. It must take over the new title instead of writing "Mine" over it.
    workout->setTitle("The coach's");
    announce(workout);
    EXPECT_EQ(text("title"), "Mine");
    leave();
    EXPECT_EQ(text("title"), "The coach's");
    EXPECT_EQ(workout->title(), "The coach's");

    // What is right but for a blank keeps its caret and its undo.
    type("desc", "Windy ");
    leave();
    announce(workout);
    EXPECT_EQ(text("desc"), "Windy ");
}

TEST_F(WorkoutPage, WhatASyncBringsWhileSheTypesStays)
{
    workout->setDescription("Hills");
    show();
    press("desc", Qt::Key_End);
    type("desc", ", windy");
    // Both sides have changed the same "Hills" now. Her words have to stay in the first line and
    // the coach's paragraph has to follow it, with its line ends turned into plain ones.
    workout->setDescription("Hills\r\n\r\nWell done!");
    // Each pause may store and merge again. Two rounds show that the coach's paragraph is neither
    // doubled nor dropped by a repeated merge.
    for (const char* further : { " and", " cold" }) {
        pause();
        type("desc", further);
    }
    leave();
    EXPECT_EQ(workout->description(), "Hills, windy and cold\n\nWell done!");
    EXPECT_EQ(text("desc"), "Hills, windy and cold\n\nWell done!");

    press("desc", Qt::Key_Home, Qt::ControlModifier);
    type("desc", "Long ");
    // The merge the other way round: the end is removed in the document while she adds at the
    // beginning. Her "Long " stays and the paragraph must not come back.
    workout->setDescription("Hills, windy and cold"); // the coach took his words back
    leave();
    EXPECT_EQ(workout->description(), "Long Hills, windy and cold");
}

TEST_F(WorkoutPage, TheTitleOfANewWorkoutIsTypedOver)
{
    workout->setTitle("New Workout");
    show();
    // The default title is only a hint, so the field is empty and typing does not have to remove
    // it first.
    EXPECT_EQ(text("title") + '|' + hint("title"), "|New Workout");
    type("title", "S");
    // The field is empty again. Return must keep "New Workout" and not store an empty title.
    press("title", Qt::Key_Backspace);
    press("title", Qt::Key_Return);
    EXPECT_EQ(workout->title(), "New Workout");
    type("title", "Sweet spot");
    leave();
    EXPECT_EQ(workout->title(), "Sweet spot");
    EXPECT_EQ(text("title") + '|' + hint("title"), "Sweet spot|");
}

TEST_F(WorkoutPage, APaneThatClosesStoresWhatWasTypedLast)
{
    // Every field gets its text in a page of its own, which closes without leaving the field. The
    // rounds use the same workout, so all the values are checked together afterwards.
    for (const char* name : { "title", "desc", "notes", "tags", "ctss", "sftp" }) {
        show();
        type(name, "123");
        closePane();
    }
    const auto file = fileOf(workout);
    EXPECT_EQ(file->title() + file->description(), "123123");
    EXPECT_EQ(noteTexts(*file), Texts { "123" });
    EXPECT_EQ(file->tags(), PKTagSet { "123" });
    EXPECT_EQ(file->completedTotals().stress, 123);
    EXPECT_EQ(fileOf(athlete)->datedValue("sftp", rideStart.date, true), 123);
}

TEST_F(WorkoutPage, NotesStayAsTheirWritersLeftThem)
{
    setCoachNote("a", "Too hard");
    setCoachNote("b", "Deleted soon");
    show();
    // All notes share one text field, each below a line that names its writer, with a heading for
    // her own at the end, where the typing goes.
    EXPECT_EQ(text("notes"), "Bob:\nToo hard\n\nBob:\nDeleted soon\n\nAnn Smith wrote just now:\n");
    type("notes", "Legs ");
    // The changes are made on another thread, but join() waits for it, so they are complete before
    // the announcement. One note is changed, one removed and one added while "Legs " is
    // unfinished; her note must still come out whole, after the others.
    std::jthread([this] {
        setCoachNote("a", "Just right");
        workout->removeNote("b");
        setCoachNote("c", "Rest tomorrow");
    }).join();
    announce(workout);
    pause();
    type("notes", "were heavy");
    leave();
    EXPECT_EQ(noteTexts(*fileOf(workout)), (Texts { "Just right", "Rest tomorrow", "Legs were heavy" }));
    EXPECT_EQ(text("notes"),
        "Bob:\nJust right\n\nBob:\nRest tomorrow\n\nAnn Smith wrote just now:\nLegs were heavy");

    // Typing inside a coach's note changes that note and no other.
    selectInNotes("right");
    type("notes", "fine");
    // There is no note above the first heading. What is typed there goes to her own note as its
    // first line, and the heading is at the top again once the field is left.
    press("notes", Qt::Key_Home, Qt::ControlModifier);
    type("notes", "Fir");
    pause();
    type("notes", "st");
    leave();
    EXPECT_EQ(noteTexts(*workout), (Texts { "Just fine", "Rest tomorrow", "First\nLegs were heavy" }));
    EXPECT_TRUE(text("notes").starts_with("Bob:"));
}

TEST_F(WorkoutPage, TheFirstNoteTouchesNoOtherAndAnEmptyOneIsNone)
{
    show();
    // Blanks alone do not make a note.
    type("notes", "  ");
    leave();
    EXPECT_EQ(noteTexts(*workout), Texts {});
    type("notes", "Mine");
    // Comes after she began to type, yet it is listed before hers.
    setCoachNote("a", "Came meanwhile");
    leave();
    EXPECT_EQ(noteTexts(*workout), (Texts { "Came meanwhile", "Mine" }));
}

TEST_F(WorkoutPage, TheCaretStandsAfterOlderNotesHoweverTheirAccentsAreWritten)
{
    // Each accent is a character of its own after its e, four in all. If the caret were placed by
    // counting in another form, it would stand up to four places too early and "Mine" would end up
    // in the older note.
    setCoachNote("a", "Tre\u0301s bien re\u0301cupe\u0301re\u0301");
    show();
    type("notes", "Mine");
    leave();
    EXPECT_EQ(noteTexts(*workout).back(), "Mine");
}

TEST_F(WorkoutPage, AnEmptiedNoteWaitsForTheSyncIfTheServiceHasIt)
{
    setCoachNote("a", "synced");
    // With 0 as service id the service does not know this note, so it can be removed at once. The
    // other one has to remain with an empty text.
    setCoachNote("b", "local", 0);
    show();
    for (const char* body : { "synced", "local" }) {
        selectInNotes(body);
        press("notes", Qt::Key_Delete);
    }
    closePane();
    ASSERT_EQ(noteTexts(*workout), Texts { "" });
    EXPECT_EQ(workout->notes().front().name(), "a");
    // The emptied note is still in the workout, but a page built anew must not show it, not even
    // its heading.
    show();
    EXPECT_EQ(text("notes"), "");
}

TEST_F(WorkoutPage, DataIsNeverMarkup)
{
    // \33 is the escape character. It is missing from the description once that has been edited,
    // so "a", "Rbc" and one Backspace give "aRb".
    workout->setDescription("a\33Rbc");
    setCoachNote("a>\33R", "x\33<other>y\rz");
    show();
    press("desc", Qt::Key_End);
    press("desc", Qt::Key_Backspace);
    type("notes", "Mine");
    leave();
    EXPECT_EQ(workout->description(), "aRb");
    // Adding a note of her own leaves the coach's exactly as it was, with escape and carriage
    // return, although the field shows it without the escape.
    EXPECT_EQ(noteTexts(*workout), (Texts { "x\33<other>y\rz", "Mine" }));
    EXPECT_TRUE(text("notes").starts_with("Bob:\nx<other>y"));
}

TEST_F(WorkoutPage, ShowingAPlanDoesNotRoundIt)
{
    // Neither value fits what is shown: 4371.37 seconds appear as 1:12:51, and 42.195 km as 42.2
    // km or 26.2 mi. Reading the shown text back would give 4371 seconds or 42.2 km.
    const PKWorkoutTotals planned { .duration = 4371.37, .distance = 42.195 };
    workout->setPlannedTotals(planned);
    // Finishes the work caused by the planned totals before the page is shown, so that
    // isModified() at the end tells only what the page did.
    workout->startUpdateDocument();
    settle();
    show();
    const std::string point = PKApp::current()->decimalPoint();
    for (const auto& [system, shown] :
        { std::pair(1, "42" + point + "2 km"), { 0, "26" + point + "2 mi" } }) {
        library.home->setDefaultUnitsSystem(system);
        pane->sendNotice(Notice::unitsOrWeekChanged);
        EXPECT_EQ(text("pdistance") + ' ' + text("distanceunits"), shown);
        EXPECT_EQ(text("pduration"), "1:12:51");
        for (const char* name : { "pdistance", "pduration" }) {
            // The text ends as it began. Pausing, Return and leaving must all see that nothing was
            // changed and keep the unrounded value.
            type(name, "1"); // and thinks better of it
            press(name, Qt::Key_Backspace);
            pause();
            press(name, Qt::Key_Return);
            leave();
        }
    }
    closePane();
    EXPECT_FALSE(workout->isModified());
    EXPECT_EQ(workout->plannedTotals(), planned);
    if (point == ".")
        inPlace("de_DE.UTF-8");
}

TEST_F(WorkoutPage, TotalsAreLimitedAndWhatIsNoValueChangesNothing)
{
    // The steps build on each other, so a refused text has to show the result of the step before.
    // 6000 is cut to 5000 and -3 to 0, while "2*45", "1:60" and "1x30" are refused. A duration
    // without a colon is in minutes: 45 gives 2700 seconds. Work is stored a thousandfold: 800
    // becomes 800000. Emptying a field removes its value.
    const struct {
        const char* field;
        const char* typed;
        const char* shown;
        PKWorkoutTotals planned;
    } steps[] = {
        { "ptss", "6000", "5,000", { .stress = 5000 } },
        { "ptss", "2*45", "5,000", { .stress = 5000 } },
        { "ptss", "", "", {} },
        { "pduration", "45", "0:45:00", { .duration = 2700 } },
        { "pduration", "1:60", "0:45:00", { .duration = 2700 } },
        { "pduration", "1h30", "1:30:00", { .duration = 5400 } },
        { "pduration", "1x30", "1:30:00", { .duration = 5400 } },
        { "pduration", "1 hour 5 minutes", "1:05:00", { .duration = 3900 } },
        { "pduration", "", "", {} },
        { "pdistance", "40x25", "", {} },
        { "pdistance", "200 m", "", {} },
        { "pdistance", "-3", "0.0", { .distance = 0 } },
        { "pdistance", "21.0975", "21.1", { .distance = 21.0975 } },
        { "pdistance", "km", "21.1", { .distance = 21.0975 } },
        { "pwork", "800", "800", { .distance = 21.0975, .work = 800000 } },
    };
    show();
    for (const auto& step : steps) {
        put(step.field, step.typed);
        EXPECT_EQ(text(step.field), step.shown) << step.typed;
        EXPECT_EQ(workout->plannedTotals(), step.planned) << step.typed;
    }
}

TEST_F(WorkoutPage, TakesADistanceAsItIsMeant)
{
    // A bare number in a swim or a row is taken as metres if it is large: 100 gives 0.1 km in a
    // swim and 2000 gives 2 km in a row, but 25 and 160 remain kilometres. On the bike even 1200
    // does. A typed unit overrides both this and the unit system, so "10k" is 10 km with miles
    // set. The comma is a decimal one in "42,195" and separates thousands in "3,000 Metres".
    const struct {
        std::string_view sport;
        int unitSystem;
        const char* typed;
        double kilometres;
    } cases[] = {
        { Sport::swim, 1, "2500 m", 2.5 },
        { Sport::swim, 1, "100", 0.1 },
        { Sport::swim, 1, "25", 25 }, // a marathon swim
        { Sport::swim, 0, "1500", 1.5 },
        { Sport::row, 1, "2000", 2 },
        { Sport::row, 1, "160", 160 }, // around a lake
        { Sport::run, 1, "42,195", 42.195 }, // on the keypad of another language
        { Sport::roadBike, 1, "1200", 1200 },
        { Sport::run, 1, "1500 m", 1.5 },
        { Sport::swim, 1, "3,000 Metres", 3 },
        { Sport::swim, 0, "300 m", 0.3 },
        { Sport::swim, 1, "25 m", 0.025 },
        { Sport::swim, 1, "20 yd", 0.018 },
        { Sport::swim, 1, "100 km", 100 }, // along a river
        { Sport::run, 0, "10k", 10 },
        { Sport::run, 0, "10 kilometers", 10 },
        { Sport::run, 1, "26.2 miles", 42.165 },
        { Sport::run, 1, "0.2 miles", 0.322 },
        { Sport::run, 0, "42,195 km", 42.195 },
    };
    for (const auto& [sport, unitSystem, typed, kilometres] : cases) {
        // Units and sport are set before the page is shown, so each case is typed into a page
        // built for them.
        library.home->setDefaultUnitsSystem(unitSystem);
        workout->setSportType(sport);
        show();
        put("cdistance", typed);
        EXPECT_NEAR(workout->completedTotals().distance, kilometres, 0.001) << sport << ' ' << typed;
    }
}

// An hour for 3 km is her threshold.
TEST_F(WorkoutPage, TheTypedDistanceOfASwimCountsForItsStress)
{
    // An hour for 3 km is 60 minutes for 30 times 100 m, which gives the 2. Only the typed
    // distance brings her to the threshold, and an hour at threshold counts as a stress of 100.
    athlete->setDatedValue(2, AthleteSetting::tswimpace, rideStart.date);
    workout->setSportType(Sport::swim);
    show();
    put("cdistance", "3000");
    EXPECT_TRUE(eventually([&] { return hint("ctss") == "100"; })) << hint("ctss");
    EXPECT_EQ(hint("cdistance"), "");
}

TEST_F(WorkoutPage, WithoutSamplesTheWorkoutIsWhatTheUserSays)
{
    workout = addWorkout(Sport::strength, rideStart + 1, 0);
    show();
    // 0:40 is hours and minutes, hence the 2400 seconds. As nothing was recorded, the range of the
    // whole workout takes the typed duration, and no hint may offer a different one beside it.
    put("cduration", "0:40");
    EXPECT_EQ(workout->entireRange()->metricValue(Metric::duration), 2400);
    EXPECT_TRUE(eventually([&] {
        return std::ranges::count(pane->notices, Notice::rangesChanged, &std::pair<int, std::string>::first);
    }));
    announce(workout);
    EXPECT_EQ(hint("cduration"), "");
}

TEST_F(WorkoutPage, AThresholdHoldsFromTheWorkoutsDay)
{
    // With true as its last argument, datedValue() gives missingValue for a day without a value of
    // its own, even though an older one still holds.
    const auto onTheDay = [&](const char* key) { return athlete->datedValue(key, rideStart.date, true); };
    show();
    // The numbers belong together: 720 kJ in an hour are 200 W, and 200 of 250 W is 0.8, whose
    // square gives a stress of 64. With a threshold of 200 W the same ride reaches 100.
    EXPECT_EQ(hint("ctss") + ' ' + hint("cduration") + ' ' + hint("cwork") + ' ' + hint("sftp"),
        "64 1:00:00 720 250");
    for (const char* refused : { "25o", "650" }) {
        put("sftp", refused);
        EXPECT_EQ(text("sftp"), "");
        EXPECT_EQ(onTheDay("sftp"), missingValue);
    }
    put("sftp", "200");
    // A refused text brings back the last good value, not an empty field.
    put("sftp", "abc");
    EXPECT_EQ(text("sftp"), "200");
    EXPECT_TRUE(eventually([&] { return hint("ctss") == "100"; }));
    settle();
    // The athlete's own total has to follow as well, not just the hint on the page.
    EXPECT_NEAR(
        athlete->evaluateExpression(nullptr, nullptr, {}, "sum(tss)")->findVector("y")->valueAt(0), 100, 0.5);

    // The day before has no value of its own.
    workout->setStartDateTime(rideStart - 1);
    announce(workout);
    EXPECT_EQ(text("sftp") + hint("sftp"), "250");
    workout->setStartDateTime(rideStart);
    announce(workout);
    // Emptying the field deletes the value of that day instead of storing a zero.
    put("sftp", "");
    EXPECT_EQ(onTheDay("sftp"), missingValue);

    library.home->setDefaultUnitsSystem(0);
    // Typed in pounds with this unit system and stored in kilograms: 165 times 0.4536 is 74.84.
    put("weight", "165");
    EXPECT_NEAR(onTheDay("weight"), 74.84, 0.005);
}

TEST_F(WorkoutPage, AThresholdCountsForOtherWorkoutsDuringASync)
{
    const PKDateTime dayAfter = rideStart + 1;
    addWorkout(Sport::roadBike, dayAfter);
    show();
    // Lives until the end of the test, so the new stress of the other workout has to arrive while
    // updates are held.
    const HeldUpdates sync(*athlete);
    put("sftp", "200");
    // The workout of the next day has no threshold of its own. It takes the 200 from the day of
    // the ride, which raises its stress to 100.
    EXPECT_TRUE(eventually([&] {
        return std::fabs(athlete->findWorkoutByDateTime(dayAfter)->metricValue(Metric::tss) - 100) < 0.5;
    }));
    EXPECT_EQ(fileOf(athlete)->datedValue(AthleteSetting::sftp, rideStart.date, true), 200);
}

TEST_F(WorkoutPage, TheStartIsTypedToTheSecond)
{
    show();
    const PKDateTime start(2021, 3, 4, 7, 30, 20);
    // Differs from the typed start in the seconds alone. If the two were compared by the minute,
    // the edit would look like no change and would not be stored.
    workout->setStartDateTime({ start.date, PKTime(7, 30, 0) });
    announce(workout);
    press("date", Qt::Key_A, Qt::ControlModifier);
    type("date", "3/4/2021 7:30:20 AM");
    leave();
    EXPECT_EQ(fileOf(workout)->startDateTime(), start);
}

TEST_F(WorkoutPage, ADateBefore1980IsRefused)
{
    show();
    press("date", Qt::Key_A, Qt::ControlModifier);
    type("date", "12/31/1979");
    leave();
    EXPECT_FALSE(widget<PKStaticWidget>("datelabel").isValid());
    EXPECT_EQ(workout->startDateTime(), rideStart);
    // The refused text stays with its invalid label until an announcement puts the stored date
    // back.
    announce(workout);
    EXPECT_TRUE(widget<PKStaticWidget>("datelabel").isValid());
    EXPECT_EQ(page->dateTimeForName("date"), rideStart);
}

TEST_F(WorkoutPage, AnotherSportBringsItsOwnRowsAndSchemes)
{
    show();
    EXPECT_EQ(widget<PKPullDownWidget>("zonespulldown").itemCount(), 7);
    // Queued before the click because the menu runs its own event loop and blocks click() until it
    // is closed.
    QTimer::singleShot(0, [] {
        auto* const menu = qobject_cast<QMenu*>(QApplication::activePopupWidget());
        ASSERT_TRUE(menu);
        ASSERT_EQ(menu->actions().size(), 6);
        // The first entry opens a submenu whose first action is the present sport. The third entry
        // of the menu is Swim.
        EXPECT_TRUE(menu->actions()[0]->menu()->actions()[0]->isChecked());
        menu->setActiveAction(menu->actions()[2]);
        QTest::keyClick(menu, Qt::Key_Return);
    });
    click("sporttype");
    EXPECT_EQ(fileOf(workout)->sportType(), "Swim");
    EXPECT_TRUE(page->childNamed("tswimpace") && !page->childNamed("sftp"));
    EXPECT_EQ(text("zonespulldown"), "vantrelhr");

    // One that a sync brings waits for the end of the edit.
    type("title", "Half a wo");
    // The scheme follows at once, but rebuilding the rows would destroy the title field in use.
    // Therefore the pace row appears only after leave(), and the title is kept whole.
    workout->setSportType(Sport::walk);
    announce(workout);
    EXPECT_EQ(text("zonespulldown"), "pzipace");
    type("title", "rd");
    leave();
    EXPECT_TRUE(eventually([&] { return page->childNamed("tpace"); }));
    EXPECT_EQ(text("title"), "Half a word");
}

// They come from the power curve of her rides.
TEST_F(WorkoutPage, ARowerHasAnFtpButNoPowerLevels)
{
    workout->setSportType(Sport::row);
    show();
    // The threshold row and the choice of levels are separate: rowing has the first, but its
    // scheme goes by heart rate.
    EXPECT_TRUE(page->childNamed("sftp"));
    EXPECT_EQ(text("zonespulldown"), "vantrelhr");
}

TEST_F(WorkoutPage, HiddenLevelsAndClosedGroupsAreRemembered)
{
    show();
    widget<PKPullDownWidget>("zonespulldown").selectValue("vantrelclassic");
    EXPECT_TRUE(levelsShow("Endurance"));
    widget<PKPullDownWidget>("zonespulldown").selectValue("hidezones");
    // Measured with the levels hidden, as they are in the page shown next. That makes the
    // comparison after reopening the group an exact one.
    const float notesTop = widget("notesgroup").frame().y;
    click("descgroup");
    EXPECT_LT(widget("notesgroup").frame().y, notesTop);

    // Builds the page anew, so what was hidden and closed can only come from the stored settings.
    show();
    EXPECT_FALSE(widget("zones").isVisible());
    EXPECT_EQ(text("zones"), "");
    EXPECT_FALSE(widget("desc").isVisible());
    click("descgroup");
    EXPECT_EQ(widget("notesgroup").frame().y, notesTop);
    click("desc");
    EXPECT_TRUE(windowOf(widget("desc"))->hasFocus());
}

TEST_F(WorkoutPage, GrowsWithItsTextsAndScrolls)
{
    show({ 900, 600 });
    const auto top = [&](const char* name) { return widget(name).frame().y; };
    const auto canvas = [&] { return dynamic_cast<PKCustomScrollingWidget*>(panel)->contentSize(); };
    const float valuesTop = top("weight");
    const float notesTop = top("notes");
    const float height = widget("desc").frame().height;
    for (int line = 0; line < 40; ++line)
        press("desc", Qt::Key_Return);
    const float growth = widget("desc").frame().height - height;
    // The empty field is three lines high, so a third of it is one line. It may grow by 13 to 16
    // lines; the 41 lines typed here go beyond that and must not stretch it further.
    EXPECT_NEAR(growth, height / 3 * 13, 4);
    // The notes move down by exactly the growth, while the weight stays where it was.
    EXPECT_EQ(top("notes"), notesTop + growth);
    EXPECT_EQ(top("weight"), valuesTop);
    EXPECT_EQ(canvas().height, page->frame().height);
    EXPECT_EQ(canvas().width, panel->size().width);

    // The tags need several lines, which pushes the weight down this time. Nothing may overlap
    // afterwards.
    for (int tag = 0; tag < 30; ++tag)
        workout->addTag("a rather long tag " + std::to_string(tag));
    announce(workout);
    EXPECT_GT(top("weight"), valuesTop);
    expectNoOverlaps();
}

TEST_F(WorkoutPage, AWorkoutOnItsOwnKeepsItsNotes)
{
    std::string error;
    setCoachNote("a", "Well done");
    // The copy is made from the file on disk, so the note has to be saved first.
    ASSERT_TRUE(workout->saveDocumentNow(error));
    ASSERT_TRUE(PKApp::current()->copyFile(workout->path(), library.path("ride.zeq4"), error));
    const OpenedDocument<PKWorkoutDocument> alone(library.path("ride.zeq4"));
    ASSERT_TRUE(alone) << alone.error();
    // From here on the page works on the copy in a file of its own, not on the workout in the
    // athlete's folder.
    workout = alone.get();
    show();
    put("sftp", "200");
    // Begins above the coach's note and goes on after the field was left. Both parts must end up
    // in the same note of hers.
    press("notes", Qt::Key_Home, Qt::ControlModifier);
    type("notes", "Mine");
    leave();
    type("notes", " too");
    closePane();
    EXPECT_EQ(noteTexts(*fileOf(workout)), (Texts { "Well done", "Mine too" }));
}

TEST_F(WorkoutPage, MayCloseWhileItsThreadAndItsMenuRun)
{
    for (int round = 0; round < soakRounds(3); ++round) {
        show();
        type("notes", "x");
        // Runs inside the event loop of the menu. The pane closes first and the menu after it, so
        // raise() returns to a page that no longer exists.
        QTimer::singleShot(0, [this] {
            closePane();
            if (QWidget* const menu = QApplication::activePopupWidget())
                menu->close();
        });
        widget("sporttype").raise("clicked");
        ASSERT_FALSE(pane);
    }
}

void WorkoutPage::writePictures(const std::string& name)
{
    workout->setTitle("Sweet spot by the lake");
    workout->setDescription("3 × 15 min at 90 %, 5 min easy between them.\nKeep the cadence above 90.");
    workout->setTags({ "Endurance", "Höhentraining" });
    workout->setPlannedTotals({ 70, 37800, 42.195, 1250000 });
    setCoachNote("a", "Good pacing. Take it easy tomorrow.");
    // On this page the scheme is remembered per sport, hence the "|Bike" at the end of the key.
    library.home->viewSettings("zonesgroup")
        .setValueForKey(athlete->relativeDirectory() + "|zones|Bike", "vantrelclassic");
    for (const std::string state : { "1", "0" }) {
        // The groups of this page use the plain key "visible", without the athlete's folder. Both
        // states are written outright, so neither picture depends on what an earlier one left.
        for (const char* group : { "descgroup", "notesgroup" })
            library.home->viewSettings(group).setValueForKey("visible", state);
        writePicture(
            name + (state == "1" ? "" : "Collapsed"), workout, PKWorkoutSettingsPanelConfig(), { 800, 720 });
    }
}

TEST_F(WorkoutPage, Gallery)
{
    // The decimal comma tells that this is already the German run, which must not ask for itself
    // again.
    const bool isGerman = PKApp::current()->decimalPoint() == ",";
    writePictures(isGerman ? "workoutPageGerman" : "workoutPage");
    if (!isGerman)
        inPlace("de_DE.UTF-8");
}
