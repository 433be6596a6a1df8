/*
 * Drives the athlete settings page with keys and clicks, then compares what it shows with the
 * athlete in memory and with the copy that fileOf returns. The fixture adds helpers that condense
 * grids and groups into short strings, so one comparison covers order, values and selection. View
 * settings have to be written before the page is shown, and the answer to a question has to be
 * queued before the action that asks it. Calls of announce between key presses play the part of
 * changes that arrive in the middle of an edit.
 */
#include "core/app/PKNotices.h"
#include "core/documents/saveChanged.h"
#include "DetailsPageTest.h"
#include "panels/athletepage/serviceLinkText.h"
#include "support/editElsewhere.h"
#include "support/soakRounds.h"
#include "widgets/entries/PKPullDownWidget.h"
#include "widgets/grids/PKVirtualGridWidget.h"
#include "widgets/PKGroupBoxWidget.h"
#include "widgets/PKStaticWidget.h"

#include <QAbstractButton>
#include <QDateTimeEdit>
#include <QMessageBox>
#include <QTableView>
#include <QTimer>

namespace {
struct AthletePage : DetailsPageTest {
    void show(PKSize size = { 900, 1200 })
    {
        DetailsPageTest::show(athlete, PKAthleteSettingsPanelConfig(), size);
    }
    // Each athlete has a key of their own for an open group, the relative directory followed by
    // "|visible". It is set before show() so that the page finds the group open when it is built.
    void showOpen(const std::string& group)
    {
        library.home->viewSettings(group).setValueForKey(athlete->relativeDirectory() + "|visible", "1");
        show();
    }
    PKVirtualGridWidget& grid(std::string_view name = "sftpgrid")
    {
        return widget<PKVirtualGridWidget>(name);
    }
    // Puts a star before a selected row and a blank after every value: "300 *275 250 " means three
    // rows with the second one selected.
    std::string values()
    {
        std::string texts;
        const std::set<int> selected = grid().nativeWidget()->selectedRows();
        for (int row = 0; row < grid().shownRowCount(); ++row)
            texts += (selected.contains(row) ? "*" : "") + grid().cellValue(row, "sftp") + ' ';
        return texts;
    }
    // Clicks the cell to make it current, then double-clicks to open its editor. The result is
    // null if no editor opened, because indexWidget() has nothing to return then. Column 2 holds
    // the value and column 1 the date.
    QWidget* editValue(int row, int column = 2)
    {
        auto& view = *static_cast<QTableView*>(windowOf(grid()));
        const QPoint cell = view.visualRect(view.model()->index(row, column)).center();
        QTest::mouseClick(view.viewport(), Qt::LeftButton, {}, cell);
        QTest::mouseDClick(view.viewport(), Qt::LeftButton, {}, cell);
        return view.indexWidget(view.currentIndex());
    }
    // All grids call theirs the same.
    void clickGridButton(std::string_view gridName, std::string_view name)
    {
        // As the name alone does not tell the grids apart, a button must also forward to the
        // wanted grid. The search ends with the click, so no further child is looked at after the
        // page has reacted.
        for (const PKWidgetBase* button : std::vector(page->children())) {
            if (button->name() == name && button->forwardTarget() == &grid(gridName))
                return QTest::mouseClick(windowOf(*button), Qt::LeftButton);
        }
    }
    bool chartIsBuilt()
    {
        return eventually([&] { return !widget("sftpchart").isBusy(); });
    }
    // Lists the groups in the order of the page's children, each title followed by a bar. Children
    // of other types are skipped by the cast.
    std::string groups()
    {
        std::string titles;
        for (const PKWidgetBase* child : page->children()) {
            if (const auto* group = dynamic_cast<const PKGroupBoxWidget*>(child))
                titles += group->title(0) + '|';
        }
        return titles;
    }
    // Has to be called before the box opens. The box runs an event loop of its own, which blocks
    // the caller, so the zero timer fires inside that loop and finds the box as the active modal
    // widget. What is passed as meanwhile runs while the question is still open, before the button
    // is clicked.
    static void answer(
        const char* button, const std::function<void()>& meanwhile = [] {})
    {
        QTimer::singleShot(0, [=] {
            const QPointer box = qobject_cast<QMessageBox*>(QApplication::activeModalWidget());
            ASSERT_TRUE(box);
            meanwhile();
            // What ran meanwhile may have destroyed the box. The QPointer is null in that case and
            // the empty list leaves nothing to click.
            for (QAbstractButton* candidate : box ? box->buttons() : QList<QAbstractButton*>()) {
                if (candidate->text() == button)
                    candidate->click();
            }
        });
    }
};
} // namespace

TEST_F(AthletePage, StoresOneFieldAtATime)
{
    show();
    press("first", Qt::Key_End);
    // The blank at the end has to survive the pause and the announcement, or "Ann " and "Marie"
    // would not become "Ann Marie".
    type("first", " ");
    pause();
    // Changes another field while the first name is being edited. If storing the first name wrote
    // back all fields as they were shown, "Jones" would be lost.
    athlete->editFields([](PKAthleteFields& fields) { fields.lastName = "Jones"; });
    announce(athlete);
    type("first", "Marie");
    // An empty last name is not taken: the field returns to the stored one.
    put("last", "");
    EXPECT_EQ(text("last"), "Jones");
    EXPECT_FALSE(widget<PKStaticWidget>("doblabel").isValid());
    press("dob", Qt::Key_A, Qt::ControlModifier);
    // The month comes first here, so 31 is no month and the whole date is refused.
    type("dob", "31/12/1985");
    press("dob", Qt::Key_Tab);
    EXPECT_FALSE(athlete->fields().birthDate.isSet()) << "no date, and not the third month either";
    press("dob", Qt::Key_A, Qt::ControlModifier);
    type("dob", "6/17/19");
    // Arrives between "6/17/19" and "85". The half-typed year must stay in the field so that the
    // two parts add up to 1985.
    announce(athlete);
    type("dob", "85");
    EXPECT_TRUE(widget<PKStaticWidget>("doblabel").isValid());
    leave();
    press("dob", Qt::Key_A, Qt::ControlModifier);
    type("dob", "6/17/19");
    // This time the typing also pauses at "6/17/19". The stored birthday must stay in 1985,
    // although the text could pass for a date with a short year.
    pause();
    announce(athlete);
    EXPECT_TRUE(widget<PKStaticWidget>("doblabel").isValid());
    EXPECT_EQ(athlete->fields().birthDate, PKDate(1985, 6, 17));
    type("dob", "85");
    // Emptied so that the first notice found below is the one that the change of gender sends.
    pane->notices.clear();
    press("gender", Qt::Key_Down);
    EXPECT_EQ(pane->notices.at(0).first, Notice::sportOrDayChanged);
    // Neither Return nor a change of focus follows, so closing the pane has to store the tag.
    type("tags", "Team");
    closePane();

    const PKAthleteFields stored = fileOf(athlete)->fields();
    EXPECT_EQ(stored.firstName + '|' + stored.lastName + '|' + stored.gender, "Ann Marie|Jones|female");
    EXPECT_EQ(stored.birthDate, PKDate(1985, 6, 17));
    EXPECT_EQ(stored.tags, PKTagSet { "Team" });
}

TEST_F(AthletePage, IsBuiltAnewOnlyWhenHerOwnRowsDiffer)
{
    show();
    EXPECT_EQ(groups(), "Devices|Weight|Height|FTP|Max Heart Rate|Threshold Heart Rate|Threshold Cadence|");
    // The weak pointer shows whether the page was rebuilt: it still holds after the strength
    // workout, which brings no rows of its own. The walk adds Threshold Run Pace between FTP and
    // Max Heart Rate.
    const PKWeakPointer<PKWidgetBase> field(&widget("first"));
    addWorkout(Sport::strength, rideStart + 1, 0);
    pane->sendNotice(Notice::sportsChanged);
    EXPECT_TRUE(field);

    addWorkout("walk", rideStart + 2, 0);
    pane->sendNotice(Notice::sportsChanged);
    EXPECT_NE(groups().find("FTP|Threshold Run Pace|Max"), std::string::npos);
    EXPECT_EQ(widget<PKPullDownWidget>("zonespulldown").itemCount(), 9);
    expectNoOverlaps();
}

TEST_F(AthletePage, AnEditStaysWithItsDayWhileValuesComeIn)
{
    athlete->setDatedValue(260, "sftp", rideStart.date);
    showOpen("sftpgroup");
    QWidget* const editor = editValue(0);
    ASSERT_TRUE(editor);
    QTest::keyClicks(editor, "27");
    // A value for today goes above the one being edited, whose row changes from 0 to 1. The "5"
    // typed next must still complete "27" to 275 and be stored under the day of the ride, not
    // under today.
    athlete->setDatedValue(300, "sftp", PKDate::today());
    announce(athlete);
    QTest::keyClicks(editor, "5");
    page->commitPending();
    EXPECT_EQ(values(), "300 *275 250 ");
    EXPECT_EQ(fileOf(athlete)->datedValue("sftp", rideStart.date, true), 275);
    EXPECT_EQ(widget<PKGroupBoxWidget>("sftpgroup").title(2), "300\u2009W");

    // Row 1 is the 275 now. The 290 of yesterday is sorted in above it, so the abandoned edit ends
    // in row 2, with 275 unchanged and still selected.
    QWidget* const abandoned = editValue(1);
    athlete->setDatedValue(290, "sftp", PKDate::today() - 1);
    announce(athlete);
    QTest::keyClick(abandoned, Qt::Key_Escape);
    EXPECT_EQ(values(), "300 290 *275 250 ");
}

TEST_F(AthletePage, ShowsWhatWasTypedOnAnotherComputer)
{
    settle();
    showOpen("sftpgroup");
    type("first", "-Lena"); // is still being typed
    // Brings a value for today from outside while the first name is unfinished. The grid has to
    // take the 281 at once, the selection stays on the 250, and the name is stored when the field
    // is left.
    editElsewhere(
        *athlete, [](PKAthleteDocument& hers) { hers.setDatedValue(281, "sftp", PKDate::today()); });
    saveChanged(*athlete); // as each morning
    settle();
    EXPECT_EQ(values(), "281 *250 ");
    EXPECT_EQ(widget<PKGroupBoxWidget>("sftpgroup").title(2), "281\u2009W");
    leave();
    EXPECT_EQ(fileOf(athlete)->athleteName(), "Ann-Lena Smith");
}

TEST_F(AthletePage, AValueWithAnotherDateStaysSelectedAndIsWhatMinusDeletes)
{
    // Runs once with the date edit ended by Return and once with its editor still open when minus
    // is clicked. Setting both values again at the start restores what the round before deleted.
    for (const bool isEnded : { true, false }) {
        athlete->setDatedValue(260, "sftp", PKDate::today() - 5);
        athlete->setDatedValue(270, "sftp", PKDate::today() - 3);
        showOpen("sftpgroup");
        auto* const editor = qobject_cast<QDateTimeEdit*>(editValue(0, 1));
        ASSERT_TRUE(editor);
        // Moves the 270 from three to nine days ago, behind the 260 of five days ago. The
        // selection must follow it from row 0 to row 1, otherwise minus would delete the 260.
        editor->setDate(QDate::currentDate().addDays(-9));
        if (isEnded) {
            QTest::keyClick(editor, Qt::Key_Return);
            settle();
            EXPECT_EQ(values(), "260 *270 250 ");
        }
        clickGridButton("sftpgrid", "griddelete");
        EXPECT_EQ(values(), "260 *250 ");
    }
}

TEST_F(AthletePage, HistoryRefusesWhatCannotBe)
{
    const PKDate today = PKDate::today();
    const auto day = [](const PKDate& date) { return std::to_string(date.dayNumber()); };
    athlete->setDatedValue(260, "sftp", today - 5);
    athlete->setDatedValue(270, "sftp", today - 3);
    show();
    // The edits go to row 0 one after the other, so an accepted one changes what the next one
    // meets. Refused are a letter, an empty text, 601 where 600 is still taken, and the 270
    // already there. Refused as dates are tomorrow, the day shown for the base value, and the day
    // that the 260 has; today is free and is taken.
    const struct {
        const char* column;
        std::string text;
        bool isTaken;
    } edits[] = { { "sftp", "25o", false }, { "sftp", "", false }, { "sftp", "601", false },
        { "sftp", "270", false }, { "sftp", "600", true }, { "date", day(today + 1), false },
        { "date", day(rideStart.date), false }, { "date", day(today - 5), false },
        { "date", day(today), true } };
    for (const auto& [column, text, isTaken] : edits)
        EXPECT_EQ(grid().setCellValue(0, column, text), isTaken) << text;
    EXPECT_EQ(values(), "*600 260 250 ");
    EXPECT_EQ(grid().cellText(0, "date"), "Today");
    EXPECT_EQ(grid().cellText(2, "date"), rideStart.date.shortDateString());
    EXPECT_FALSE(grid().isColumnEditable(2, "date"));
}

TEST_F(AthletePage, TheBaseValueDoesNotClaimTheDaysOfALaterOne)
{
    // The 280 holds from ten days before the ride, so the base row has to show the day before
    // that, eleven days before the ride.
    athlete->setDatedValue(280, "sftp", rideStart.date - 10);
    showOpen("sftpgroup");
    EXPECT_EQ(values(), "*280 250 ");
    EXPECT_EQ(grid().cellText(1, "date"), (rideStart.date - 11).shortDateString());
}

TEST_F(AthletePage, ValuesAreAddedAndDeletedButNotTheBase)
{
    athlete->setDatedValue(280, "sftp", PKDate::today());
    showOpen("sftpgroup");
    // Today has its value already, so plus goes back to yesterday and starts with the 250 that
    // holds there. The new row is stored at once, without any typing.
    clickGridButton("sftpgrid", "gridadd");
    EXPECT_EQ(values(), "280 *250 250 ");
    EXPECT_EQ(fileOf(athlete)->datedValue("sftp", PKDate::today() - 1, true), 250);
    clickGridButton("sftpgrid", "griddelete");
    // The first click removed the added row and left the base selected. This second one therefore
    // hits the base and must change nothing.
    clickGridButton("sftpgrid", "griddelete");
    EXPECT_EQ(values(), "280 *250 ");
    grid().selectRow(0, false);
    clickGridButton("sftpgrid", "griddelete");
    EXPECT_EQ(values(), "*250 ");
}

TEST_F(AthletePage, WhatIsTypedAfterPlusIsTheNewValue)
{
    athlete->setDatedValue(260, "sftp", PKDate::today() - 3);
    showOpen("sftpgroup");
    clickGridButton("sftpgrid", "gridadd");
    settle();
    // The keys go to whatever has the focus, so plus must have opened an editor by now. Its
    // content has to be replaced by the typing: 265, not digits added to the value the row started
    // with.
    QTest::keyClicks(QApplication::focusWidget(), "265");
    QTest::keyClick(QApplication::focusWidget(), Qt::Key_Return);
    settle();
    EXPECT_EQ(values(), "*265 260 250 ");
    EXPECT_EQ(fileOf(athlete)->datedValue("sftp", PKDate::today(), true), 265);
}

TEST_F(AthletePage, MinusDeletesAllSelectedValuesButNotTheBase)
{
    // Rows 0 to 2 are 280, 270 and 260, and row 3 is the base of 250. A selection that includes
    // the base loses its other rows only. Afterwards a row that is left becomes selected: without
    // rows 0 and 2 it is the 270, without rows 0 and 1 the 260.
    const std::pair<std::set<int>, const char*> cases[] = {
        { { 0, 1, 2 }, "*250 " },
        { { 0, 1 }, "*260 250 " },
        { { 0, 2 }, "*270 250 " },
        { { 1, 2, 3 }, "280 *250 " },
        { { 3 }, "280 270 260 *250 " },
    };
    for (const auto& [selected, left] : cases) {
        // Gives 260, 270 and 280 for four, three and two days ago. Every round writes all three,
        // as the round before deleted some of them.
        for (const unsigned tens : { 6, 7, 8 })
            athlete->setDatedValue(200 + 10 * tens, "sftp", PKDate::today() - 10 + tens);
        showOpen("sftpgroup");
        grid().nativeWidget()->selectRows(selected);
        clickGridButton("sftpgrid", "griddelete");
        settle();
        EXPECT_EQ(values(), left);
    }
}

TEST_F(AthletePage, AChartCatchesUpWhenItsPanelIsShownAgain)
{
    showOpen("sftpgroup");
    ASSERT_TRUE(chartIsBuilt());
    const QImage before = windowOf(widget("sftpchart"))->grab().toImage();
    // The change comes while the panel is hidden. Waiting for the chart before each picture keeps
    // a half-built one from passing as a difference.
    panel->setVisible(false);
    athlete->setDatedValue(300, "sftp", PKDate::today() - 5);
    announce(athlete);
    panel->setVisible(true);
    ASSERT_TRUE(chartIsBuilt());
    EXPECT_NE(windowOf(widget("sftpchart"))->grab().toImage(), before);
}

TEST_F(AthletePage, DeletesADeviceWithoutASerialNumber)
{
    athlete->editFields([](PKAthleteFields& fields) {
        fields.devices = { { "M", "X", "1" }, { "M", "Y", "" } };
    });
    showOpen("devicesgroup");
    grid("devices").selectRow(1, false);
    // Inserts a device before the selected one, which moves from row 1 to row 2. W and Y both lack
    // a serial number, so the selection has to tell them apart by their other fields.
    athlete->editFields([](PKAthleteFields& fields) {
        fields.devices = { { "M", "W", "" }, { "M", "X", "1" }, { "M", "Y", "" } };
    });
    announce(athlete);
    // Cancel comes first and must leave all three devices; Delete then has to find the same one
    // still selected and leave two.
    for (const auto& [button, count] : { std::pair("Cancel", "3"), { "Delete", "2" } }) {
        answer(button);
        clickGridButton("devices", "griddelete");
        announce(athlete);
        EXPECT_EQ(widget<PKGroupBoxWidget>("devicesgroup").title(2), count);
    }
    EXPECT_EQ(grid("devices").cellText(grid("devices").selectedRow(), "device"), "M X (1)");
    EXPECT_EQ(fileOf(athlete)->fields().devices.size(), 2u);
}

TEST_F(AthletePage, LevelsFollowHerThresholdAndMayBeHidden)
{
    // Chooses a pace scheme that does not suit her sports. The page falls back to one that does.
    library.home->viewSettings("zonesgroup")
        .setValueForKey(athlete->relativeDirectory() + "|zones", "pzipace");
    show();
    EXPECT_EQ(text("zonespulldown"), "vantreloptimized"); // she does not run
    auto& schemes = widget<PKPullDownWidget>("zonespulldown");
    schemes.selectValue("vantrelclassic");
    EXPECT_TRUE(grid().setCellValue(0, "sftp", "400"));
    EXPECT_TRUE(levelsShow("304")); // 76 %

    // Hiding the levels lets the devices move up to where the zones begin. Choosing a scheme again
    // must bring them back to exactly this position.
    const float devicesTop = widget("devicesgroup").frame().y;
    schemes.selectValue("hidezones");
    EXPECT_LT(widget("devicesgroup").frame().y, widget("zones").frame().y + 10);
    schemes.selectValue("vantrelclassic");
    EXPECT_EQ(widget("devicesgroup").frame().y, devicesTop);
}

TEST_F(AthletePage, ThePhotoIsReadAgainOnlyWhenItIsAnother)
{
    const QString path = QString::fromStdString(athlete->folderPath() + "/photo.png");
    const auto writePhoto = [&](int size, Qt::GlobalColor color) {
        QImage photo(size, size, QImage::Format_RGB32);
        photo.fill(color);
        photo.save(path);
    };
    const auto middle = [&] { return colorAt(widget("photo"), { widget("photo").size().width / 2, 35 }); };
    // Returns the decoded image itself, so equal pointers mean that the file was not decoded
    // again. Equal colours could not show that.
    const auto picture = [&] {
        return dynamic_cast<PKImageContent*>(widget<PKStaticWidget>("photo").rootContent()->children().at(0))
            ->image();
    };
    athlete->editFields([](PKAthleteFields& fields) { fields.photoFileName = "photo.png"; });
    writePhoto(200, Qt::red);
    show();
    const PKImage* const decoded = picture();
    announce(athlete);
    EXPECT_EQ(picture(), decoded);
    EXPECT_EQ(middle(), "#ff0000");
    // The file name in the athlete's fields stays the same; the page has to notice that the file
    // behind it is another one.
    writePhoto(600, Qt::blue);
    announce(athlete);
    EXPECT_EQ(middle(), "#0000ff");
    // Ten bytes are no readable picture. The blue must go and the page's own colour appear in its
    // place.
    QFile::resize(path, 10);
    announce(athlete);
    EXPECT_EQ(middle(), "#dfe4ea");
}

TEST(ServiceLink, Text)
{
    // An id of 0 means no link, whatever the names and the account say, and -1 gives the text for
    // imported data. A missing first name leaves no blank before the last one, and without any
    // name only the bracket remains. User types 4 and 6 read the same.
    const struct {
        int id;
        const char* first;
        const char* last;
        int userType;
        const char* text;
    } cases[] = {
        { 0, "Ann", "Smith", 1, "Do not sync" },
        { 5, "Ann", "Smith", 4, "Ann Smith (via bob, Upload & Download)" },
        { 5, "", "Smith", 2, "Smith (via bob, Download Only)" },
        { 5, "", "", 0, "(via bob, Upload Only)" },
        { -1, "", "", 6, "Imported from ZEQ3 (via bob, Upload & Download)" },
    };
    for (const auto& [id, first, last, userType, text] : cases) {
        PKAthleteFields fields;
        fields.serviceAthleteId = id;
        fields.serviceFirstName = first;
        fields.serviceLastName = last;
        PKCobaltMeadowsAccount account;
        account.userName = "bob";
        account.userType = userType;
        EXPECT_EQ(serviceLinkText(fields, account), text);
    }
}

TEST_F(AthletePage, InTheWrongPaneAPageDoesNothing)
{
    // Each page gets a document of the other kind. Typing and announcing must change neither: the
    // workout's title stays empty, so only the athlete's name is left in the joined text.
    DetailsPageTest::show(workout, PKAthleteSettingsPanelConfig());
    put("first", "Eve");
    announce(workout);
    DetailsPageTest::show(athlete, PKWorkoutSettingsPanelConfig());
    put("title", "Ride");
    announce(athlete);
    EXPECT_EQ(athlete->athleteName() + workout->title(), "Ann Smith");
}

TEST_F(AthletePage, MayCloseWhileItsThreadsAndItsQuestionRun)
{
    for (int round = 0; round < soakRounds(3); ++round) {
        athlete->editFields([](PKAthleteFields& fields) { fields.devices = { { "M", "X", "1" } }; });
        // The chart is not waited for, so its work may still be going on when the page is
        // destroyed.
        showOpen("sftpgroup");
        QTest::keyClicks(editValue(0), QString::number(300 + round));
        // Destroys the page while its question is open. The value typed in the grid and the
        // confirmed deletion must reach the athlete all the same. The number differs from round to
        // round, so a value left by an earlier round cannot pass.
        answer("Delete", [this] { pane->deleteChildren(); });
        page->sendAction("devices", "griddelete", "M\tX\t1");
        EXPECT_EQ(athlete->datedValue("sftp", PKDate::today()), 300 + round);
        EXPECT_TRUE(athlete->fields().devices.empty());
    }
}

TEST_F(AthletePage, Gallery)
{
    // A decimal comma marks the German run. Only a run without it asks for the German one at the
    // end, so the request is not repeated.
    const bool isGerman = PKApp::current()->decimalPoint() == ",";
    const std::string name = isGerman ? "athletePageGerman" : "athletePage";
    addWorkout(Sport::run, rideStart - 40, 0);
    addWorkout(Sport::swim, rideStart - 60, 0);
    athlete->editFields([](PKAthleteFields& fields) {
        fields.gender = "female";
        fields.birthDate = { 1988, 12, 28 };
        fields.tags = { "Triathlon", "Team" };
        fields.devices = { { "Northwind", "Trail 5", "3911204567" } };
    });
    for (const auto& [daysAgo, watts] : { std::pair(55u, 258), { 30u, 266 }, { 4u, 272 } })
        athlete->setDatedValue(watts, "sftp", PKDate::today() - daysAgo);
    const std::string folder = athlete->relativeDirectory();
    library.home->viewSettings("zonesgroup").setValueForKey(folder + "|zones", "vantrelclassic");
    // Taken before the groups are marked visible below; the other order would show them open here
    // too.
    writePicture(name + "Collapsed", athlete, PKAthleteSettingsPanelConfig(), { 720, 640 });
    for (const char* group : { "devicesgroup", "sftpgroup", "tpacegroup" })
        library.home->viewSettings(group).setValueForKey(folder + "|visible", "1");
    writePicture(name, athlete, PKAthleteSettingsPanelConfig(), { 720, 1160 },
        [this] { EXPECT_TRUE(chartIsBuilt()); });
    if (!isGerman)
        inPlace("de_DE.UTF-8");
}
