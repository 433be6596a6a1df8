/*
 * Drives the first-start wizard, the link dialog and the preferences through their real widgets
 * and checks what ends up in the documents. Wizard tests start without a library, walk the pages
 * with begin() and finish(), and shut the program down in a fixed order. The other tests use a
 * running program with the athlete Ann: they put their steps into inNextDialog, then run the
 * dialog, which must be ended from within those steps. Logins go to a test service that can be
 * told to fail or stall, and since answers arrive through the event loop, the tests wait with
 * runUntil().
 */
#include "core/app/PKCoreHooks.h"
#include "core/app/waitUntilIdle.h"
#include "core/documents/OpenedDocument.h"
#include "import/olderProductFiles.h"
#include "online/dialogs/nameMatch.h"
#include "online/dialogs/PKAboutDialog.h"
#include "online/dialogs/PKCobaltMeadowsDialog.h"
#include "online/dialogs/PKHomeSettingsDialog.h"
#include "online/dialogs/preferenceChoices.h"
#include "online/wizard/pages/PKDataStoreLocationDialog.h"
#include "online/wizard/pages/PKFreshInstallDialog.h"
#include "online/wizard/pages/PKInitialSettingsDialog.h"
#include "online/wizard/pages/PKInstallModeDialog.h"
#include "online/wizard/pages/PKSummaryAndConfirmDialog.h"
#include "online/wizard/pages/PKSyncInstallDialog.h"
#include "online/wizard/pages/PKUpgradeInstallDialog.h"
#include "online/wizard/pages/PKWelcomeDialog.h"
#include "online/wizard/PKFirstTimeDialog.h"
#include "platform/qtTexts.h"
#include "shell/RunningProgram.h"
#include "support/StandInService.h"
#include "support/TestRoot.h"
#include "widgets/PKStaticWidget.h"

#include <filesystem>
#include <fstream>
#include <gmock/gmock.h>
#include <QDateTimeEdit>
#include <QFileDialog>
#include <QLineEdit>
#include <QTest>

using testing::ElementsAre;

namespace {

// The program reaches the stand-in while this lives.
struct ServiceInReach : StandInService {
    // The base class is complete by now, so the service already has addresses to give.
    ServiceInReach() { PKApp::current()->setAddresses(addresses()); }
    // Runs before the base class goes, so the program forgets the addresses while the service
    // still exists.
    ~ServiceInReach() { PKApp::current()->setAddresses({}); }
};

// Answers what the page says of it.
std::string logIn(PKDialogPageBase& page, const char* userName, const char* password)
{
    page.setTextForName("user", userName);
    page.setTextForName("pass", password);
    page.sendAction("pass", "completed", {});
    // Relies on the action having put up the progress text before it returns. Otherwise the wait
    // would end at once with the old status.
    EXPECT_TRUE(runUntil([&] { return page.textForName("status") != ServiceLogin::progressText; }));
    return page.textForName("status");
}

// Sends real key events, unlike setTextForName(), and leaves the focus in the field, so the edit
// is still open afterwards. Selecting first makes the new text replace the old. The field must be
// a line edit.
void type(const PKDialogPageBase& page, const char* field, const char* text)
{
    auto& line = *qobject_cast<QLineEdit*>(windowOf(*page.childNamed(field)));
    line.setFocus();
    line.selectAll();
    QTest::keyClicks(&line, text);
}

void clickClose(const PKDialogPageBase& page)
{
    QTest::mouseClick(windowOf(*page.childNamed("close")), Qt::LeftButton);
}

const char* const refusal = "Please check your username and password, then try again.";
const char* const nobodyIsChosen = "The username and password are valid. Choose the athlete.";

// A first start: settings, and no library.
class Wizard : public testing::Test {
protected:
    Wizard() { beginOnNewComputer(); }
    // Runs before the members are destroyed, so the temporary folder still exists while the last
    // saves go into it.
    ~Wizard() override { endProgram(); }

    // Clears what the program remembers on this computer. A library elsewhere stays, so calling
    // this after endProgram() plays a second computer with the same library.
    void beginOnNewComputer() const
    {
        std::filesystem::remove_all(app.dataFolder());
        app.openSettingsDocument();
    }
    void endProgram() const
    {
        // The order matters. Windows and threads let go of their documents first, then the saves
        // run until no more than two documents are open. The home document follows, and the
        // settings close last. Each close is followed by finishSaves(), so nothing is left
        // unwritten.
        app.closeWindows();
        EXPECT_TRUE(runUntil([&] { return app.quitBackgroundThreads() && app.stopDocumentThreads(); }));
        app.finishSaves();
        EXPECT_TRUE(runUntil([&] { return app.openDocuments().size() <= 2 && app.stopDocumentThreads(); }));
        app.closeHomeDocument();
        app.finishSaves();
        app.closeSettingsDocument();
        app.finishSaves();
        // The lock would otherwise stay behind for the next library of this process.
        coreHooks().unlockLibrary();
    }

    void beginWithLocation()
    {
        runFirstTimeDialog();
        // Belongs to the open dialog. After finish() or endProgram() it must be looked up again,
        // which beginWithLocation() does.
        wizard = dynamic_cast<PKFirstTimeDialog*>(app.findDialog("firsttime"));
        ASSERT_TRUE(wizard);
        // Leaves the welcome page, so callers start on the location page.
        next();
    }
    // Up to the page of that mode.
    void begin(std::string_view mode, std::string_view units = "english")
    {
        beginWithLocation();
        // This folder does not exist yet; openAnn() later expects the library there.
        page().setTextForName("location", folder / "ZEQ4");
        next();
        page().setTextForName("units", units);
        page().setTextForName("weekstart", "0");
        next();
        // The button that chooses a mode has the same name as the page it leads to, as the check
        // below relies on.
        dynamic_cast<QAbstractButton&>(*windowOf(*page().childNamed(mode))).click();
        next();
        ASSERT_EQ(page().name(), mode);
    }
    // Fills in a complete page, and so also repairs the one field that an earlier case has spoilt.
    // The weight has no unit of its own: 160 means pounds or kilograms depending on what begin()
    // has chosen.
    void describeAnn()
    {
        for (const auto& [name, text] : { std::pair { "first", "Ann" }, { "last", "Smith" },
                 { "weight", "160" }, { "mhr", "190" }, { "thr", "165" }, { "ftp", "240" } })
            page().setTextForName(name, text);
    }
    PKDialogPageBase& page() const { return *wizard->currentPage(); }
    void next() { wizard->sendAction("next", "clicked", {}); }
    void finish()
    {
        ASSERT_EQ(page().name(), "summary");
        // On the summary this starts the making of the library, which goes on after the call
        // returns.
        next();
        ASSERT_TRUE(runUntil([&] { return app.rootWidget() && !app.findDialog("firsttime"); }));
        bool isReady = false;
        // The window exists before it has settled. Waiting for the callback and for the queued
        // threads keeps later checks from reading half-made documents.
        app.whenWindowIsFree([&] { isReady = true; });
        ASSERT_TRUE(runUntil([&] { return isReady && !app.hasQueuedThreads(); }));
    }
    OpenedDocument<PKAthleteDocument> openAnn() const
    {
        // Folder and file take their names from the first and last name, so this works for an
        // athlete called Ann Smith only.
        return OpenedDocument<PKAthleteDocument>(folder / "ZEQ4/Ann_Smith/Ann_Smith.zeq4athlete");
    }

    PAApp& app = *PAApp::current();
    TestFolder folder;
    TestAnswers answers;
    // Null until beginWithLocation(); page() and next() must not be called before.
    PKFirstTimeDialog* wizard = nullptr;
};

using OnlineDialogs = RunningProgram;

} // namespace

TEST_F(Wizard, EndsInAWindowWithTheNewAthlete)
{
    begin("fresh");
    // Each case spoils one field of a valid page. The limits themselves are allowed (500 pounds,
    // 600 W), and a threshold heart rate equal to the maximum of 190 is not.
    const std::tuple<const char*, const char*, bool> cases[] = { { "weight", "", false },
        { "weight", "16o", false }, { "weight", "600", false }, { "weight", "500", true }, // pounds
        { "ftp", "600", true }, { "ftp", "601", false }, { "thr", "190", false }, { "first", " ", false } };
    for (const auto& [name, text, isAllowed] : cases) {
        describeAnn();
        page().setTextForName(name, text);
        EXPECT_EQ(wizard->updateCloseButton(), isAllowed) << name << ' ' << text;
    }
    describeAnn();
    next();
    EXPECT_FALSE(app.fileExists(folder / "ZEQ4")) << "a Cancel here would leave nothing";
    finish();

    const auto ann = openAnn();
    ASSERT_TRUE(ann);
    // Compares addresses: the window must show the very document that openAnn() returns, not a
    // second copy of it.
    EXPECT_EQ(app.rootWidget()->document(), &*ann);
    // 160 pounds / 2.2046 = 72.6; the document keeps kilograms.
    EXPECT_NEAR(ann->datedValue("weight", PKDate::today()), 72.6, 0.05);
    EXPECT_EQ(ann->datedValue("sftp", PKDate::today()), 240);
    EXPECT_EQ(ann->chartNames(DocumentKind::athlete, {})->size(), 4);
    EXPECT_EQ(app.homeDocument()->weekStart(), 0);
    EXPECT_TRUE(app.homeDocument()->serviceAccounts().empty());
}

TEST_F(Wizard, GuessesNoThresholdThatItDidNotAskFor)
{
    begin("fresh", "metric");
    describeAnn();
    page().setTextForName("weight", "60");
    page().setTextForName("type", "swimmer");
    next();
    finish();
    const auto ann = openAnn();
    ASSERT_TRUE(ann);
    // The 240 W typed before she became a swimmer is not taken over. The pace is likewise a
    // default, 7.5 minutes a mile, which is 4.66 a kilometre.
    EXPECT_EQ(ann->datedValue("sftp", PKDate::today()), 250);
    EXPECT_NEAR(ann->datedValue("tpace", PKDate::today()), 7.5 / 1.609, 0.005); // minutes a kilometre
}

TEST_F(Wizard, TakesNoPaceThatCouldBeReadInTwoWays)
{
    begin("fresh", "metric");
    describeAnn();
    page().setTextForName("type", "runner");
    // 4.50 could mean four and a half minutes or 4:50. The accepted spelling comes last, because
    // it leaves the page and finish() goes on from the summary.
    for (const auto& [pace, isAllowed] : { std::pair("4.50", false), { "4,50", false }, { "4:50", true } }) {
        type(page(), "tpace", pace);
        EXPECT_EQ(dynamic_cast<PKStaticWidget&>(*page().childNamed("tpacelabel")).isValid(), isAllowed)
            << pace;
        next();
        EXPECT_EQ(page().name(), isAllowed ? "summary" : "fresh") << pace;
    }
    finish();
    EXPECT_NEAR(openAnn()->datedValue("tpace", PKDate::today()), 4 + 50 / 60., 0.001);
}

// "Next" would go on with the date that was there before.
TEST_F(Wizard, WaitsForTheEndOfAHalfTypedDate)
{
    begin("fresh");
    describeAnn();
    auto& field = *windowOf(*page().childNamed("dob"));
    field.setFocus();
    const auto mayGoOn = [&] { return wizard->childNamed("next")->isEnabled(); };
    // The year still lacks a digit. A valid date from before is kept behind the text, so the
    // button itself has to be blocked.
    QTest::keyClicks(&field, "6/17/198");
    EXPECT_FALSE(mayGoOn());
    QTest::keyClick(&field, Qt::Key_5);
    EXPECT_TRUE(mayGoOn());
    QTest::keyClick(&field, Qt::Key_Backspace);
    EXPECT_FALSE(mayGoOn());
    // Ends the edit without its last digit missing any more: the half-typed text gives way to the
    // earlier date, and the way is free again.
    page().commitPending(); // shows the date of before
    EXPECT_TRUE(mayGoOn());

    field.setFocus();
    static_cast<QDateTimeEdit&>(field).selectAll();
    // Complete, but February has no 30th day.
    QTest::keyClicks(&field, "2/30/1985");
    EXPECT_FALSE(mayGoOn());
    static_cast<QDateTimeEdit&>(field).selectAll();
    // A year of two digits must not carry the wizard on either.
    QTest::keyClicks(&field, "6/17/30");
    next();
    EXPECT_EQ(page().name(), "fresh");
}

TEST_F(Wizard, PassesOnePageByADoubleClick)
{
    beginWithLocation();
    page().setTextForName("location", folder / "ZEQ4");
    // The second press of a double click lands on the button after the page has changed. If it
    // counted, the first step would end on "mode" instead of "settings". Single clicks after it
    // have to work again.
    const std::tuple<const char*, bool, const char*> steps[] = { { "next", true, "settings" },
        { "next", false, "mode" }, { "next", false, "fresh" }, { "previous", true, "mode" },
        { "previous", false, "settings" }, { "previous", false, "location" } };
    for (const auto& [name, isDouble, expected] : steps) {
        QWidget* const button = windowOf(*wizard->childNamed(name));
        QTest::mouseClick(button, Qt::LeftButton);
        if (isDouble) {
            QTest::mouseDClick(button, Qt::LeftButton);
            QTest::mouseRelease(button, Qt::LeftButton);
        }
        EXPECT_EQ(page().name(), expected);
    }
}

TEST_F(Wizard, TakesALibraryOrAFolderThatIsNewOrEmpty)
{
    // A parent comes before its child, since create_directory() makes one level only.
    for (const char* name : { "empty", "used", "library", "restored", "restored/Ann" })
        std::filesystem::create_directory(folder / name);
    // An athlete in a subfolder is enough to recognise a library whose home file is gone. The
    // athlete's own folder is merely a folder with files in it.
    std::ofstream(folder / "restored/Ann/Ann.zeq4athlete") << "x";
    std::ofstream(folder / "used/notes.txt") << "x";
    std::ofstream(folder / "library/ZEQ4.zeq4home") << "x";
    const std::tuple<const char*, bool, const char*> cases[]
        = { { "new", true, "is valid" }, { "empty", true, "is valid" },
              { "used", false, "contains some files" }, { "library", true, "Click Next to open it" },
              { "restored", true, "Click Next to open it" }, { "restored/Ann", false, "some files" },
              { "gone/new", false, "not found" }, { "used/notes.txt/new", false, "Not a directory" } };
    for (const auto& [name, isValid, text] : cases) {
        const LocationVerdict verdict = judgeNewLibraryLocation(folder / name);
        EXPECT_EQ(verdict.isValid, isValid) << name;
        EXPECT_THAT(std::string(verdict.text), testing::HasSubstr(text)) << name;
    }
}

TEST_F(Wizard, OpensTheLibraryOfAnotherComputer)
{
    begin("fresh");
    describeAnn();
    next();
    finish();
    // The library stays on disk while the program forgets it, so the wizard meets it like one made
    // elsewhere.
    endProgram();
    beginOnNewComputer();

    const std::string library = folder / "ZEQ4";
    beginWithLocation();
    // The parent folder, the library and an athlete's folder inside it all lead to the same
    // library.
    for (const std::string& chosen : { folder.path(), library, library + "/Ann_Smith" })
        EXPECT_EQ(libraryLocationIn(chosen), library);
    page().setTextForName("location", library);
    // A lock that names another computer makes the program ask. No button is prepared for the
    // first answer, so the wizard stays where it is and the location is not stored.
    std::ofstream(library + "/.ZEQ4.lock") << "77\nzeq4\ncoach-pc\n0123\n4567\n";
    const auto clickNext = [&] { QTest::mouseClick(windowOf(*wizard->childNamed("next")), Qt::LeftButton); };
    clickNext();
    EXPECT_THAT(answers.takeAsked(), ElementsAre(testing::HasSubstr("coach-pc")));
    EXPECT_EQ(page().name(), "location");
    EXPECT_EQ(app.settingsDocument()->nextDataLocation(), "");

    answers.buttons = { "Open Anyway" };
    clickNext();
    // An existing library needs none of the later pages: the wizard ends right from the location
    // page.
    EXPECT_TRUE(app.rootWidget() && !app.findDialog("firsttime"));
    EXPECT_EQ(app.settingsDocument()->nextDataLocation(), library);
    EXPECT_THAT(app.homeDocument()->athleteNames(), ElementsAre("Ann Smith"));
}

TEST_F(Wizard, StaysAndTakesTheLocationBackWhenTheLibraryCannotBeMade)
{
    begin("fresh");
    describeAnn();
    next();
    // Put there after the location page has accepted the folder, so the failure comes only when
    // the library is made.
    std::ofstream(folder / "ZEQ4") << "a file in the way";
    next();
    std::vector<std::string> asked;
    // Each poll takes the list of questions, so the one that ends the wait is kept for the check
    // below.
    ASSERT_TRUE(runUntil([&] { return !(asked = answers.takeAsked()).empty(); }));
    EXPECT_THAT(asked[0], testing::HasSubstr("Unable to set up the data store"));
    EXPECT_EQ(app.settingsDocument()->nextDataLocation(), "");

    std::filesystem::remove(folder / "ZEQ4");
    // Still on the summary page: with the obstacle gone the same button succeeds, and nothing has
    // to be typed again.
    finish();
    EXPECT_TRUE(openAnn());
}

TEST_F(Wizard, MakesTheAthletesOfAnAccountThatMayDownload)
{
    ServiceInReach service;
    // Gives the first sync something to bring, which the last check of this test waits for.
    service.addWorkout(service.ann,
        formatString(R"({"workoutDay":"%sT00:00:00","title":"Hills"})", PKDate::today().isoString()));
    begin("sync");
    // The login itself is right here; it is the kind of account that blocks the page.
    EXPECT_EQ(logIn(page(), "basic", "basic"), "Download is allowed only from premium and coach accounts.");
    EXPECT_FALSE(wizard->updateCloseButton());
    EXPECT_EQ(logIn(page(), "coach", "coach"), "The username and password are valid.");
    page().setTextForName("pass", "coac");
    EXPECT_FALSE(wizard->updateCloseButton()) << "not before that one has answered";
    // These are the words that the service has accepted, so the page lets go without another
    // login.
    page().setTextForName("pass", "coach");
    next();
    finish();
    EXPECT_THAT(app.homeDocument()->athleteNames(), ElementsAre("Bob Jones", "Ann Smith"));
    const auto ann = openAnn();
    // The athlete exists as soon as the wizard ends, but her workouts arrive later.
    EXPECT_TRUE(runUntil([&] { return ann->countWorkouts() == 1; }));
}

TEST_F(Wizard, TriesTheSameWordsAgainAfterAnOutage)
{
    ServiceInReach service;
    begin("sync");
    service.server().order("POST", ".*/token", 1, { .status = 503 });
    EXPECT_EQ(logIn(page(), "ann", "ann"), "HTTP error 503");
    // Nothing in the fields has changed. A failed request must not be remembered as an answer to
    // these words.
    page().sendAction("pass", "completed", {});
    EXPECT_TRUE(runUntil([&] { return wizard->updateCloseButton(); }));

    service.server().order("POST", ".*/token", 1, { .status = 503 });
    EXPECT_EQ(logIn(page(), "coach", "coach"), "HTTP error 503");
    // Leaving the page and coming back is enough to try again, without any action in the fields.
    wizard->sendAction("previous", "clicked", {});
    next();
    EXPECT_TRUE(runUntil([&] { return wizard->updateCloseButton(); })) << "also who comes back to the page";
}

TEST_F(Wizard, UpgradesAnOlderFolder)
{
    const TestFolder older;
    // The folder and the athlete's file differ in case, and the upgrade has to bring them
    // together.
    std::filesystem::create_directory(older / "Smith Ann");
    for (const auto& [name, bytes] :
        { std::pair {
              "Marrowbright.dat", OlderApplicationFile { .athletes = { { "Smith", "Ann" } } }.bytes() },
            { "SMITH ANN.DAT", OlderAthleteFile().bytes() },
            { "Smith Ann/one.zeq", OlderWorkoutFile().bytes() } })
        std::ofstream(older / name, std::ios::binary) << bytes;
    begin("upgrade");
    EXPECT_FALSE(wizard->updateCloseButton());
    page().setTextForName("location", older.path());
    next();
    finish();
    const auto ann = openAnn();
    ASSERT_TRUE(ann);
    EXPECT_TRUE(runUntil([&] { return ann->countWorkouts() == 1; }));
    EXPECT_FALSE(ann->chartNames(DocumentKind::athlete, {})->empty());
    EXPECT_EQ(app.storedPassword("coach", PKThread()), "open sesame");
    EXPECT_THAT(answers.takeAsked(), ElementsAre());
}

TEST_F(OnlineDialogs, LinkingStoresTheEntryThatTheListShows)
{
    ServiceInReach service;
    start();
    // The steps are stored first because runLinkAthleteDialog() returns only when the dialog has
    // ended. The link is then read from the athlete and compared with the copy in the home
    // document.
    const auto link = [&](const std::function<void(PKDialogPageBase&)>& edit) {
        inNextDialog = [&](PKDialogPageBase& page) {
            edit(page);
            page.dialogFrame()->endDialog("close");
        };
        runLinkAthleteDialog(nullptr, ann);
        const int athleteId = ann->fields().serviceAthleteId;
        EXPECT_EQ(library.home->findAthleteByPath(ann->path())->serviceAthleteId, athleteId)
            << "a sync may begin before the disk has the link";
        return athleteId;
    };
    EXPECT_EQ(link([](PKDialogPageBase& page) {
        EXPECT_EQ(logIn(page, "coach", "coach"), nobodyIsChosen);
        page.setTextForName("athlete", "102");
    }),
        StandInService::bob);
    // A refused login leaves the link as it was.
    EXPECT_EQ(link([](PKDialogPageBase& page) { logIn(page, "coach", "wrong"); }), StandInService::bob);
    EXPECT_EQ(link([](PKDialogPageBase& page) { logIn(page, "ann", "ann"); }), 0) << "she does not see Bob";
}

TEST_F(OnlineDialogs, TheOnlyAthleteOfAnOwnAccountIsChosenForWhoHasNotChosen)
{
    ServiceInReach service;
    start();
    const auto linkAfter
        = [&](PKAthleteDocument& athlete, const std::function<void(PKDialogPageBase&)>& use) {
              inNextDialog = [&](PKDialogPageBase& page) {
                  use(page);
                  page.dialogFrame()->endDialog("close");
              };
              runLinkAthleteDialog(nullptr, &athlete);
              return athlete.fields().serviceAthleteId;
          };
    const auto logInAsAnn = [](PKDialogPageBase& page) { logIn(page, "ann", "ann"); };
    // The coach's account shows more than one athlete, so none is chosen without the user.
    EXPECT_EQ(linkAfter(*ann, [](auto& page) { logIn(page, "coach", "coach"); }), 0);
    EXPECT_EQ(linkAfter(*ann,
                  [&](auto& page) {
                      logInAsAnn(page);
                      // Here "nobody" is a choice of the user. It has to outlast the change to
                      // another account and back, so the last login does not choose Ann.
                      page.setTextForName("athlete", "0");
                      logIn(page, "coach", "coach");
                      logInAsAnn(page);
                  }),
        0);
    EXPECT_EQ(linkAfter(*ann, logInAsAnn), StandInService::ann);
    EXPECT_EQ(linkAfter(*library.addAthlete("Berg", "Joanna"), logInAsAnn), 0) << "she is linked already";
}

TEST(Names, MatchWhateverTheirCaseAccentsAndOrder)
{
    using enum NameMatch;
    // Case, accents, word order and the form of the apostrophe do not count, a missing second half
    // of a double name is forgiven, and an empty name matches. Whole words are compared: "Ann" is
    // not found in "Joanna".
    const std::tuple<const char*, const char*, NameMatch> cases[] = {
        { "Ann Smith", "ANN SMITH", Full },
        { "Zoë Dvořáková", "dvorakova zoe", Full },
        { "Søren O'Brien", "Soren O’Brien", Full },
        { "Anne-Marie Smith", "Anne Smith", Full },
        { "", "Ann Smith", Full },
        { "Tom Smith", "Tim Smith", Partial },
        { "Ann Smith", "Ann Jones", Partial },
        { "Ann Smith", "Joanna Smithson", None },
    };
    for (const auto& [a, b, match] : cases) {
        EXPECT_EQ(matchNames(a, b), match) << a << ", " << b;
        // The answer must not depend on which name comes first.
        EXPECT_EQ(matchNames(b, a), match) << b << ", " << a;
    }
}

TEST_F(OnlineDialogs, ALinkToAnotherNameIsToldAndNotMadeByItself)
{
    const char* const warning = "The names differ. A sync will join the workouts of both.";
    ServiceInReach service;
    start();
    // Another name keeps Ann from being chosen, one common word lets her be chosen with a warning,
    // and the name of a newly made athlete counts as no difference.
    const struct {
        const char *last, *first;
        const char* status; // after the login of Ann Smith
        int chosen;
    } cases[] = {
        { "Berg", "Joanna", nobodyIsChosen, 0 },
        { "Smith", "Tom", warning, StandInService::ann },
        { "Athlete #2", "New", ServiceLogin::successText, StandInService::ann },
    };
    for (const auto& [last, first, status, chosen] : cases) {
        SCOPED_TRACE(last);
        inNextDialog = [&, status = status, chosen = chosen](PKDialogPageBase& page) {
            EXPECT_EQ(logIn(page, "ann", "ann"), status);
            EXPECT_EQ(page.textForName("athlete"), std::to_string(chosen));
            // For Joanna the first "0" changes nothing, so the status stays at "Choose the
            // athlete"; "101" brings the warning; going back to "0" is then a choice and shows
            // plain success.
            for (const auto& [athlete, after] : { std::pair("0", chosen ? ServiceLogin::successText : status),
                     { "101", chosen ? status : warning }, { "0", ServiceLogin::successText } }) {
                page.setTextForName("athlete", athlete);
                EXPECT_EQ(page.textForName("status"), after);
            }
            page.dialogFrame()->endDialog("close");
        };
        runLinkAthleteDialog(nullptr, library.addAthlete(last, first));
    }
}

TEST_F(OnlineDialogs, ALinkFromTheOlderProductWaitsForALoginThatFindsHerByName)
{
    ServiceInReach service;
    PKCobaltMeadowsAccount account;
    account.userName = "coach";
    library.home->setServiceAccount(account);
    ann->editFields([](PKAthleteFields& fields) {
        fields.serviceLoginName = "coach";
        // Marks a link whose athlete is still to be found. The names below are what the login
        // searches for among the athletes it sees.
        fields.serviceAthleteId = -1;
        fields.serviceFirstName = "Ann";
        fields.serviceLastName = "Smith";
    });
    app.storePassword("coach", "wrong"); // this process may know the right one from an earlier test
    start();
    // The wrong password must leave the -1 in place, so that the right one can still resolve it in
    // the second round.
    for (const auto& [password, athleteId] : { std::pair("wrong", -1), { "coach", StandInService::ann } }) {
        inNextDialog = [password = password](PKDialogPageBase& page) {
            logIn(page, "coach", password);
            page.dialogFrame()->endDialog("close");
        };
        runLinkAthleteDialog(nullptr, ann);
        EXPECT_EQ(ann->fields().serviceAthleteId, athleteId) << password;
    }
}

// By real keys and clicks: nothing else leaves the password unfinished while "Close" is clicked.
TEST_F(OnlineDialogs, CloseWaitsForTheLoginThatWasTypedLast)
{
    ServiceInReach service;
    start();
    // The cases build on each other: the link made by the third is what the last two start from.
    const struct {
        const char *user, *password;
        const char* status; // of the dialog that stays open; null when it ends by itself
        int athleteId;
    } cases[] = {
        { "ann", "wrong", refusal, 0 }, { "coach", "coach", nobodyIsChosen, 0 },
        { "ann", "ann", nullptr, StandInService::ann }, { "ann", "wrong", refusal, StandInService::ann },
        { "coach", "coach", nullptr, StandInService::ann }, // who sees her, too
    };
    for (const auto& [user, password, status, athleteId] : cases) {
        inNextDialog = [&, user = user, password = password, status = status](PKDialogPageBase& page) {
            // The status is empty on opening exactly when there is no link yet.
            EXPECT_EQ(page.textForName("status").empty(), ann->fields().serviceAthleteId == 0);
            type(page, "user", user);
            type(page, "pass", password);
            // The password edit is still open at this moment, so the click has to finish it, start
            // the login and wait for the answer.
            clickClose(page);
            if (!status) { // a hasty user clicks twice
                // The dialog is already waiting to close. The extra press must not cut the login
                // short, or the link checked below would be missing.
                QTest::mouseDClick(windowOf(*page.childNamed("close")), Qt::LeftButton);
                return QTest::mouseRelease(windowOf(*page.childNamed("close")), Qt::LeftButton);
            }
            EXPECT_TRUE(runUntil([&] { return page.textForName("status") == status; }));
            // The login has been answered and the dialog stayed open. The second click closes it
            // with the link unchanged.
            clickClose(page);
        };
        runLinkAthleteDialog(nullptr, ann);
        EXPECT_EQ(ann->fields().serviceAthleteId, athleteId) << user << ' ' << password;
    }
    EXPECT_EQ(ann->fields().serviceLoginName, "coach");
}

// By real keys, as above: the edit of the password is still open when the service fails.
TEST_F(OnlineDialogs, AfterAnOutageReturnTriesAgainAndCloseCloses)
{
    ServiceInReach service;
    // With lasts set the outage goes on, so both attempts below fail in the same way.
    service.server().order("POST", ".*/token", 1, { .status = 503, .lasts = true });
    const auto tries = [&] { return service.server().count("POST", ".*/token"); };
    start();
    inNextDialog = [&](PKDialogPageBase& page) {
        const auto fails
            = [&] { return runUntil([&] { return page.textForName("status") == "HTTP error 503"; }); };
        type(page, "user", "ann");
        type(page, "pass", "ann");
        EXPECT_TRUE(fails()); // after a pause
        EXPECT_EQ(tries(), 1u);
        // The text is the same as in the failed attempt, yet Return asks the service a second
        // time.
        QTest::keyClick(windowOf(*page.childNamed("pass")), Qt::Key_Return);
        EXPECT_EQ(page.textForName("status"), ServiceLogin::progressText);
        EXPECT_TRUE(fails());
        EXPECT_EQ(tries(), 2u);
        clickClose(page);
    };
    runLinkAthleteDialog(nullptr, ann);
    // Still two: Close did not start a third attempt with words that had just failed.
    EXPECT_EQ(tries(), 2u);
}

TEST_F(OnlineDialogs, TriesANewNameWithTheLastPasswordOnlyAtClose)
{
    ServiceInReach service;
    start();
    inNextDialog = [&](PKDialogPageBase& page) {
        logIn(page, "ann", "ann");
        type(page, "user", "coach");
        // Moving on to the password must not send the new name with the old password. The status
        // is emptied, because it spoke of the earlier login.
        windowOf(*page.childNamed("pass"))->setFocus();
        EXPECT_EQ(page.textForName("status"), "");
        // Now the pair is tried, coach with Ann's password, and the refusal keeps the dialog open
        // until the next click.
        clickClose(page);
        EXPECT_TRUE(runUntil([&] { return page.textForName("status") == refusal; }));
        clickClose(page);
    };
    runLinkAthleteDialog(nullptr, ann);
}

TEST_F(OnlineDialogs, ASecondCloseWaitsForNoLogin)
{
    ServiceInReach service;
    // The request arrives but gets no answer, so the first close has to wait.
    service.server().order("POST", ".*/token", 1, { .stalls = true });
    start();
    inNextDialog = [&](PKDialogPageBase& page) {
        page.setTextForName("user", "coach");
        page.setTextForName("pass", "coach");
        page.sendAction("pass", "completed", {});
        EXPECT_TRUE(runUntil([&] { return service.server().count("POST", ".*/token") == 1; }));
        page.dialogFrame()->endDialog("close");
        // Ends the dialog with the login still unanswered. If it waited as well, this test would
        // hang here.
        page.dialogFrame()->endDialog("close");
    };
    runLinkAthleteDialog(nullptr, ann);
    // Lets the held request go, so the service can end.
    service.server().release();
    EXPECT_EQ(ann->fields().serviceAthleteId, 0);
}

TEST_F(OnlineDialogs, ARangeOfThisWeekFollowsTheStartOfTheWeek)
{
    const PKDate today = PKDate::today();
    const auto week = std::make_shared<PKAthleteRangeItem>("Week", ann->newRangeId(), PKDateRange(), true);
    week->setFromText("startofweek(today)");
    week->setToText("today");
    ASSERT_TRUE(ann->addAthleteRange(week));
    start();
    PKModelessDialog dialog("", nullptr);
    auto& page = dialog.make<PKHomeSettingsDialog>("page");
    dialog.prepare();
    // Makes the weekday of that date the start of the week. Two, zero and six days ago cover the
    // middle, a week that begins today, and the farthest start possible.
    for (const unsigned daysAgo : { 2, 0, 6 }) {
        page.setTextForName("weekstart", std::to_string((today - daysAgo).weekday()));
        page.sendAction("weekstart", "changed", {});
        EXPECT_TRUE(runUntil([&] { return week->dateRange().start().date == today - daysAgo; })) << daysAgo;
    }
}

TEST_F(OnlineDialogs, ThePreferencesCloseWhileTheLibraryIsAway)
{
    start();
    PKModelessDialog dialog("", nullptr);
    auto& page = dialog.make<PKHomeSettingsDialog>("page");
    dialog.prepare();
    // No save may be under way when the folder is moved.
    waitUntilIdle();
    const std::string folder = library.home->folderPath();
    std::filesystem::rename(folder, folder + " unplugged");
    // A location that was not changed is accepted although its folder is gone; a changed one has
    // to exist.
    EXPECT_TRUE(page.validate());
    page.setTextForName("location", folder + "/elsewhere");
    EXPECT_FALSE(page.validate());
    // The fixture still has to save and close this library.
    std::filesystem::rename(folder + " unplugged", folder);
}

TEST_F(OnlineDialogs, AFolderWithoutALibraryLeavesTheLocationAsItWas)
{
    const TestFolder other;
    start();
    PKModelessDialog dialog("", nullptr);
    auto& page = dialog.make<PKHomeSettingsDialog>("page");
    dialog.prepare();
    const std::string location = page.textForName("location");
    // Set up before the click, because the chooser runs its own event loop inside sendAction() and
    // the timer fires in there.
    QTimer::singleShot(0, [&] {
        auto* const chooser = qobject_cast<QFileDialog*>(QApplication::activeModalWidget());
        ASSERT_TRUE(chooser);
        chooser->findChild<QLineEdit*>("fileNameEdit")->setText(toQString(other.path()));
        // accept() is protected in QFileDialog but public in QDialog, and as a virtual function it
        // still reaches the chooser.
        static_cast<QDialog*>(chooser)->accept();
    });
    page.sendAction("browse", "clicked", {});
    EXPECT_THAT(boxes, ElementsAre(other.path() + " is not a valid ZEQ4 data store."));
    EXPECT_EQ(page.textForName("location"), location);
}

TEST_F(OnlineDialogs, AnotherLibraryWaitsForTheNextStart)
{
    const TestFolder other;
    // The home file must be written completely before it is copied. The copy alone makes the other
    // folder a library.
    waitUntilIdle();
    std::filesystem::copy_file(library.home->path(), other / homeFileName);
    const std::string location = library.settings->dataLocation();
    start();
    inNextDialog = [&](PKDialogPageBase& page) {
        page.setTextForName("location", other.path());
        page.dialogFrame()->endDialog("close");
    };
    runPreferencesDialog(nullptr);
    EXPECT_THAT(boxes, ElementsAre(testing::HasSubstr("the next time it starts")));
    EXPECT_EQ(library.settings->dataLocation(), location);
    // Until the restart the program goes on working with the library it has open.
    EXPECT_TRUE(OpenedDocument<PKWorkoutDocument>(TestRoot::addRide(*ann, 1)));
    end();
    library.restart();
    EXPECT_EQ(library.home->folderPath(), other.path());
    // The local folder is deleted before the fixture ends, so the program has to return to its own
    // library first.
    library.settings->setDataLocation(location); // the other one goes first
    library.restart();
}

TEST_F(OnlineDialogs, UsageDataIsNoChoiceWithoutAnAddressToSendItTo)
{
    start();
    std::optional<ServiceInReach> service;
    for (const bool hasAddress : { false, true }) {
        if (hasAddress)
            service.emplace();
        // Built anew in each round, after the service is in place, so both pages start from the
        // current state.
        PKModelessDialog dialog("", nullptr);
        const PKDialogPageBase* const pages[] = { &dialog.make<PKHomeSettingsDialog>("preferences"),
            &dialog.make<PKInitialSettingsDialog>("wizard") };
        dialog.prepare();
        for (const PKDialogPageBase* page : pages) {
            EXPECT_EQ(page->textForName("usage"), hasAddress ? "yes" : "no") << page->name();
            EXPECT_EQ(page->childNamed("usage")->isEnabled(), hasAddress) << page->name();
        }
        // The "no" on the pages is for show while the choice is disabled; the stored wish stays.
        EXPECT_TRUE(library.home->usageReporting()) << "she has changed nothing";
    }
}

TEST_F(OnlineDialogs, OtherUnitsAreSavedWhileThePreferencesStayOpen)
{
    start();
    inNextDialog = [&](PKDialogPageBase& page) {
        // Takes whichever system is not in use, so there is a change to save in any case.
        page.setTextForName("units", library.home->unitSystem() ? "english" : "metric");
        // Waits before the dialog is ended, which proves that the save does not depend on closing
        // it.
        EXPECT_TRUE(waitUntil([&] { return !library.home->isModified(); }));
        page.dialogFrame()->endDialog("close");
    };
    runPreferencesDialog(nullptr);
}

TEST_F(OnlineDialogs, ANewAppearanceShowsAtOnce)
{
    start();
    inNextDialog = [&](PKDialogPageBase& page) {
        page.setTextForName("appearance", "light");
        EXPECT_EQ(colorAt(*page.dialogFrame(), { 2, 2 }), "#ebebeb");
        page.dialogFrame()->endDialog("close");
    };
    runPreferencesDialog(nullptr);
    EXPECT_EQ(colorAt(root(), { 2, 2 }), "#cbcbcb"); // the main bar
    // The colours belong to the whole program, so they are put back for the tests that follow.
    app.loadColorScheme(0);
}

// A password that is cut behind its dots is refused for ever.
TEST_F(OnlineDialogs, LoginsAndNamesAreTakenWhole)
{
    PKModelessDialog dialog("", nullptr);
    const auto& fresh = dialog.make<PKFreshInstallDialog>("fresh");
    const auto& sync = dialog.make<PKSyncInstallDialog>("sync");
    const auto& summary
        = dialog.make<PKSummaryAndConfirmDialog>("summary", dialog.make<PKInstallModeDialog>("mode"), sync);
    const auto& link = dialog.make<PKCobaltMeadowsDialog>("link", *ann);
    dialog.prepare();
    constexpr size_t longestName = 100; // as on "Athlete Details"
    const std::tuple<const PKDialogPageBase&, const char*, size_t> cases[]
        = { { fresh, "first", longestName }, { fresh, "last", longestName }, { sync, "user", 1000 },
              { sync, "pass", 1000 }, { summary, "user", 1000 }, { summary, "pass", 1000 },
              { link, "user", 1000 }, { link, "pass", 1000 } };
    for (const auto& [page, field, length] : cases) {
        // insert() obeys the length limit of the field as typing does, so a limit that is too
        // small shows up as a shorter text.
        qobject_cast<QLineEdit*>(windowOf(*page.childNamed(field)))->insert(QString(length, 'x'));
        EXPECT_EQ(page.textForName(field).size(), length) << page.name() << ' ' << field;
    }
}

TEST_F(OnlineDialogs, PagesFitTheirTexts)
{
    checkPageLayouts([&](ShownWindow& window) {
        window.make<PKWelcomeDialog>("welcome");
        window.make<PKDataStoreLocationDialog>("location");
        window.make<PKInitialSettingsDialog>("settings");
        // Kept by reference, because the summary page is built from the mode page and the sync
        // page.
        const auto& mode = window.make<PKInstallModeDialog>("mode");
        window.make<PKFreshInstallDialog>("fresh");
        window.make<PKUpgradeInstallDialog>("upgrade");
        window.make<PKSummaryAndConfirmDialog>("summary", mode, window.make<PKSyncInstallDialog>("sync"));
        window.make<PKCobaltMeadowsDialog>("link", *ann);
        window.make<PKHomeSettingsDialog>("preferences");
        window.make<PKAboutDialog>("about");
    });
}

TEST_F(OnlineDialogs, Gallery)
{
    // Arranges the dialog after prepare(), when its widgets exist, and lets pending layout and
    // paint events run before the picture is taken.
    const auto picture = [](PKDialogFrameBase& dialog, const std::function<void()>& arrange) {
        dialog.prepare();
        dialog.nativeWidget()->activate();
        arrange();
        QCoreApplication::processEvents();
        return windowOf(dialog)->grab();
    };
    const auto wizardPage = [&](const std::string& file, const char* name) {
        writeGalleryPicture("wizard-" + file, [&] {
            // The settings page can switch the colours of the program. Choosing the scheme that is
            // already shown keeps the picture in the colours it was asked for.
            const bool isLight = QApplication::palette().window().color().lightness() > 127;
            PKFirstTimeDialog wizard;
            return picture(wizard, [&] {
                wizard.pageNamed("settings")->setTextForName("appearance", isLight ? "light" : "dark");
                wizard.showPage(wizard.pageNamed(name));
            });
        });
    };
    for (const char* name :
        { "welcome", "location", "settings", "mode", "fresh", "upgrade", "sync", "summary" })
        wizardPage(name, name);
    writeGalleryPicture("preferences", [&] {
        PKModelessDialog dialog("", nullptr);
        dialog.make<PKHomeSettingsDialog>("page");
        return picture(dialog, [] {});
    });
    writeGalleryPicture("about", [&] {
        PKModelessDialog dialog("", nullptr);
        dialog.make<PKAboutDialog>("about");
        return picture(dialog, [] {});
    });

    // Created only now, so the pictures above are taken without a service in reach.
    const ServiceInReach service;
    wizardPage("summary-login", "summary");
    // One password is accepted and one refused, which shows the dialog in both states.
    for (const char* password : { "coach", "wrong" })
        writeGalleryPicture(std::string("link-") + password, [&] {
            PKModelessDialog dialog("", nullptr);
            auto& page = dialog.make<PKCobaltMeadowsDialog>("link", *ann);
            return picture(dialog, [&] { logIn(page, "coach", password); });
        });
}
