/*
 * Drives pages of widgets, and the modal, modeless and wizard dialogs that hold them, through
 * recording peers that stand in for the user. Typing into a peer starts an edit on the page, and a
 * pause, a commit, hiding or deletion turns it into a "completed" action. PersonPage writes such
 * actions to a log as they pass through sendAction, and the tests compare that log with the
 * expected order. The pause is played by firing "completetimer" by hand. Since runModal blocks,
 * what happens inside a modal dialog has to be queued before it is called.
 */
#include "widgets/TestWindow.h"

#include "support/TestApp.h"
#include "widgets/dialogs/PKDialogFrameBase.h"
#include "widgets/dialogs/PKNativeColorPage.h"
#include "widgets/entries/PKTextFieldWidget.h"
#include "widgets/PKStaticWidget.h"

#include <QTimer>

#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::IsEmpty;

namespace {
// Each row gives name, class, column, row, width, height, flags and caption. The empty seventh
// field keeps the caption in eighth place. The names "close" and "cancel" matter, as they come
// back as results of runModal.
constexpr const char* personTable = "namelabel, PKStaticTextFieldWidget, 1, 1, 10, 1, , Name\n"
                                    "name, PKTextFieldWidget, 12, 1, 20, 1\n"
                                    "born, PKDateTimeWidget, 12, 2.5, 20, 1\n"
                                    "tags, PKTokenFieldWidget, 12, 4, 20, 2\n"
                                    "close, PKButtonWidget, 12, 7, 10, 1, , Close\n"
                                    "cancel, PKButtonWidget, 23, 7, 10, 1, , Cancel\n";

// What its fields have completed goes to a log that outlives it.
class PersonPage : public PKDialogPageBase {
public:
    PersonPage(PKCustomWidget* parent, std::vector<std::string>& log)
        : PKDialogPageBase(parent, personTable)
        , _log(log)
    {
    }
    // The base class judges first and the label's own rule is added afterwards, so _valid is read
    // when both have had their say. The one forbidden text is "nobody".
    bool validate() override
    {
        PKDialogPageBase::validate();
        setLabelValid("namelabel", textForName("name") != "nobody");
        return _valid;
    }
    bool sendAction(std::string_view sender, std::string_view action, std::string_view argument) override
    {
        // After a cancel the edit still travels on to the base class but leaves no trace in the
        // log, which is how the tests tell a discarded edit from a reported one.
        if (action == "completed" && dialogFrame() && dialogFrame()->isCancelled())
            return PKDialogPageBase::sendAction(sender, action, argument);
        // The entry is written before the base class handles the action, so the log keeps the
        // order of arrival even if handling raises more. A sender without text, such as the page
        // itself, leaves a trailing space: "page initialupdate ".
        if (action == "completed" || action == "tokenchanged" || action == "initialupdate"
            || action == "visible")
            _log.push_back(std::string(sender) + ' ' + std::string(action) + ' ' + textForName(sender));
        return PKDialogPageBase::sendAction(sender, action, argument);
    }

private:
    std::vector<std::string>& _log;
};

struct Page : testing::Test {
    // Building the page raises "initialupdate", which PersonPage logs, so the log is emptied to
    // let every test start from nothing.
    Page()
    {
        page.create();
        page.setVisible(true);
        log.clear();
    }
    // Goes through the peer, so it counts as the user's edit, unlike setTextForName. The peer is
    // looked up anew on each call and therefore may be used again after the page has been rebuilt.
    void type(const char* name, const char* text)
    {
        peerOf<RecordingTextFieldPeer>(*page.childNamed(name)).type(text);
    }
    // The order of these members matters: page is made from window and log, and the window is
    // destroyed before the log that its pages may still write to.
    std::vector<std::string> log;
    TestWindow window;
    PersonPage& page = window.make<PersonPage>("page", log);
};

// Finds out at once that there is nothing to ask.
struct DonePage : PKDialogPageBase {
    using PKDialogPageBase::PKDialogPageBase;
    // The argument "done" becomes the result of the dialog. The action is answered here and does
    // not reach the base class.
    bool sendAction(std::string_view sender, std::string_view action, std::string_view argument) override
    {
        if (action == "initialupdate")
            return raise("enddialog", "done");
        return PKDialogPageBase::sendAction(sender, action, argument);
    }
};

// Call it before runModal or show: the timer fires once the dialog's own event loop is turning.
// Whatever the action captures by reference must live until then.
void whenDialogRuns(std::function<void()> action)
{
    QTimer::singleShot(0, std::move(action));
}

// Searches below the direct children too, since a dialog's buttons may sit on its page. The name
// has to exist and belong to a button, as the result is dereferenced unchecked.
void click(PKCustomWidget& container, const char* name)
{
    peerOf<RecordingButtonPeer>(*container.descendantNamed(name)).click();
}
} // namespace

TEST_F(Page, APauseCompletesAnEdit)
{
    type("name", "An");
    type("name", "Ann");
    EXPECT_THAT(log, IsEmpty());
    PKApp::current()->fireTimer("completetimer");
    EXPECT_THAT(log, ElementsAre("name completed Ann"));
    // The edit is finished, so another pause has nothing to report.
    PKApp::current()->fireTimer("completetimer");
    EXPECT_EQ(log.size(), 1u);

    type("name", "Bob");
    // Committing reports the edit at once and also ends the wait, or the timer on the next line
    // would log Bob twice.
    page.childNamed("name")->commitPending(); // as the Enter key
    PKApp::current()->fireTimer("completetimer");
    EXPECT_THAT(log, ElementsAre("name completed Ann", "name completed Bob"));
}

TEST_F(Page, OnlyTheLastOfSeveralEditsWaits)
{
    type("name", "Ann");
    // Changing the date makes "born" the field that waits in place of "name", whose edit gets no
    // completion of its own. The entry ends in a space because the date field yields no text here.
    dynamic_cast<PKNativeDateTimeWidget&>(*page.childNamed("born")->nativeWidget())
        .setDateTime({ 1990, 2, 3, 0, 0, 0 });
    PKApp::current()->fireTimer("completetimer");
    EXPECT_THAT(log, ElementsAre("born completed "));
}

TEST_F(Page, AWorkersResultDoesNotEndAnEdit)
{
    type("name", "Ann");
    // "levels" is no widget of this page. Its action is logged as well, hence the clearing, but
    // Ann's edit must go on waiting for the timer.
    page.sendAction("levels", "completed", {});
    log.clear();
    PKApp::current()->fireTimer("completetimer");
    EXPECT_THAT(log, ElementsAre("name completed Ann"));
}

// Otherwise a value that is shown with one decimal would be stored with one.
TEST_F(Page, WhatItFillsInCompletesNothing)
{
    page.setTextForName("name", "Ann");
    page.setDateForName("born", PKDate(1990, 2, 3));
    page.setTokensForName("tags", { "fast" });
    // Both ways of finishing an edit are tried, the pause and the commit, and neither may find
    // one.
    PKApp::current()->fireTimer("completetimer");
    page.commitPending();
    EXPECT_THAT(log, IsEmpty());
    EXPECT_EQ(page.dateForName("born"), PKDate(1990, 2, 3));

    window.actions.clear();
    // The same text again must not even reach the window as a change.
    page.setTextForName("name", "Ann");
    EXPECT_THAT(window.actions, IsEmpty());
}

TEST_F(Page, ReportsWhatWasTypedBeforeItIsHiddenBuiltAnewOrDeleted)
{
    type("name", "Ann");
    page.setVisible(false);
    EXPECT_THAT(log, ElementsAre("name completed Ann"));
    page.setVisible(true);
    type("name", "Bob");
    peerOf<RecordingTokenFieldPeer>(*page.childNamed("tags")).type("fast");
    // Rebuilding replaces the widgets, so what was typed into the old ones has to be reported
    // ahead of the new "initialupdate".
    page.create();
    EXPECT_THAT(log,
        ElementsAre(
            "name completed Ann", "name completed Bob", "tags tokenchanged fast", "page initialupdate "));

    type("name", "Dan");
    window.commitPending(); // before another document is shown, or the program ends
    EXPECT_EQ(log.back(), "name completed Dan");

    log.clear();
    {
        auto& view = window.make<PKViewDialog>("view", "Details");
        view.make<PersonPage>("page", log);
        view.prepare();
        // Preparing the view builds its page and logs that, so the log is cleared once more before
        // the edit that counts.
        log.clear();
        peerOf<RecordingTextFieldPeer>(*view.descendantNamed("name")).type("Cid");
        // The completion has to be raised while the view is being deleted, when its field can
        // still be read.
        window.deleteChild(view);
    }
    EXPECT_THAT(log, ElementsAre("name completed Cid"));
}

TEST_F(Page, ReadsItsWidgetsByName)
{
    // Surrounding blanks and tabs are dropped on reading. An unknown name reads as empty text, and
    // text that is no date gives an unset value instead of an error.
    page.setTextForName("name", "  Ann Smith \t");
    EXPECT_EQ(page.textForName("name"), "Ann Smith");
    EXPECT_EQ(page.textForName("nobody"), "");
    page.setTextForName("name", "2018-04-27T10:30:00");
    EXPECT_EQ(page.dateTimeForName("name"), PKDateTime(2018, 4, 27, 10, 30, 0));
    page.setTextForName("name", "soon");
    EXPECT_FALSE(page.dateTimeForName("name").isSet());
}

TEST(DialogPage, HidesRowsAndGrowsItems)
{
    TestWindow window;
    auto& page = window.make<PKDialogPageBase>("page",
        "alabel, PKStaticWidget, 1, 1, 9, 1\na, PKStaticWidget, 10, 1, 9, 1\n"
        "b, PKStaticWidget, 1, 2.5, 9, 1\nc, PKStaticWidget, 1, 4, 9, 1\n");
    page.create();
    // Lists the height of the page, then the tops of a, b and c.
    const auto tops = [&] {
        std::vector<float> tops { page.frame().height };
        for (const char* name : { "a", "b", "c" })
            tops.push_back(page.childNamed(name)->frame().y);
        return tops;
    };
    // Rows 1, 2.5 and 4 at 20 each start at 20, 50 and 80. The last ends at 100, and a bottom
    // margin equal to the top one makes 120.
    EXPECT_THAT(tops(), ElementsAre(120, 20, 50, 80));
    // Hiding a closes the gap of 30 up to the next row, so b, c and the page's height all lose 30.
    // The second pass shows that a hidden row is not taken away twice. The label goes along, found
    // by the name "a" with "label" added.
    for (int times = 0; times < 2; ++times) {
        page.showRow("a", false);
        EXPECT_THAT(tops(), ElementsAre(90, 20, 20, 50));
        EXPECT_FALSE(page.childNamed("alabel")->isVisible());
    }
    page.showRow("a", true);
    // b grows from 20 to 50, which pushes c from 80 to 110 and the page from 120 to 150, while b's
    // own top stays.
    page.setItemHeight("b", 50);
    EXPECT_THAT(tops(), ElementsAre(150, 20, 50, 110));
    // A negative height counts as zero: the 50 of b vanish, so c moves from 110 to 60 and the page
    // shrinks from 150 to 100.
    page.setItemHeight("b", -5);
    EXPECT_THAT(tops(), ElementsAre(100, 20, 50, 60));
}

TEST(ModalDialog, AnswersHowItWasEnded)
{
    struct Case {
        std::function<void(PKModalDialog&)> end;
        const char* result;
        bool isReported;
    };
    // Two endings click buttons, one sends the cancel action straight to the dialog, and one
    // raises "enddialog" from the page with a result of its own. Just the "cancel" result drops
    // the pending edit.
    const Case cases[] = {
        { [](PKModalDialog& dialog) { click(dialog, "close"); }, "close", true },
        { [](PKModalDialog& dialog) { click(dialog, "cancel"); }, "cancel", false },
        { [](PKModalDialog& dialog) { dialog.sendAction("cancel", "clicked", {}); }, "cancel", false },
        { [](PKModalDialog& dialog) { dialog.pageNamed("page")->raise("enddialog", "later"); }, "later",
            true },
    };
    for (const auto& [end, result, isReported] : cases) {
        std::vector<std::string> log;
        {
            // Window and dialog live in an inner block, so the log is checked after both are gone
            // and would show a completion raised during their destruction too.
            TestWindow window;
            PKModalDialog dialog("Person", &window);
            dialog.make<PersonPage>("page", log);
            whenDialogRuns([&] {
                log.clear();
                peerOf<RecordingTextFieldPeer>(*dialog.descendantNamed("name")).type("Ann");
                end(dialog);
            });
            EXPECT_EQ(dialog.runModal(), result);
            // A single page that brings its own buttons fills the dialog exactly, unlike the
            // wizard below, which adds a strip.
            EXPECT_EQ(dialog.frame().size(), dialog.pageNamed("page")->frame().size());
        }
        if (isReported)
            EXPECT_THAT(log, ElementsAre("name completed Ann")) << result;
        else
            EXPECT_THAT(log, IsEmpty()) << result;
    }
}

TEST(ModalDialog, EndsWhenItsParentGoesOrAPageHasNothingToAsk)
{
    std::vector<std::string> log;
    auto window = std::make_unique<TestWindow>();
    PKModalDialog dialog("Person", window.get());
    dialog.make<PersonPage>("page", log);
    // The parent is destroyed while the dialog's loop is running. The dialog must leave that loop
    // as cancelled and forget its parent, since it outlives it here.
    whenDialogRuns([&] { window.reset(); });
    EXPECT_EQ(dialog.runModal(), "cancel");
    EXPECT_EQ(dialog.parent(), nullptr);

    PKModalDialog quick("Quick", nullptr);
    quick.make<DonePage>("page");
    // No step is queued, because the page ends the dialog on its "initialupdate". If that were
    // lost, runModal would wait for good.
    EXPECT_EQ(quick.runModal(), "done");
}

TEST(ModalDialog, AnEditThatEndsItIsCompletedOnce)
{
    struct SearchPage : PKDialogPageBase {
        explicit SearchPage(PKCustomWidget* parent)
            : PKDialogPageBase(parent, "name, PKTextFieldWidget, 1, 1, 20, 1\n")
        {
        }
        // Ties "completed" from "name" to find and chains to the base class's map, so other
        // actions are still looked up there.
        const PKActionMap& actionMap() const override
        {
            static constexpr PKActionEntry entries[]
                = { { "name", "completed", actionHandler<&SearchPage::find> } };
            static const PKActionMap map { &PKDialogPageBase::actionMap(), entries };
            return map;
        }
        // Ends the dialog from within the completion. Ending also finishes pending edits, so the
        // edit must no longer be waiting by then, or this would run a second time.
        void find(std::string_view)
        {
            ++searches;
            raise("enddialog", textForName("name"));
        }
        int searches = 0;
    };
    PKModalDialog dialog("Search", nullptr);
    const auto& page = dialog.make<SearchPage>("page");
    whenDialogRuns([&] {
        auto& name = peerOf<RecordingTextFieldPeer>(*page.childNamed("name"));
        name.type("Ann");
        name.commitPending(); // as the Enter key
    });
    EXPECT_EQ(dialog.runModal(), "Ann");
    EXPECT_EQ(page.searches, 1);
}

TEST(ModalDialog, ClosesOnlyWhenItsPageIsValid)
{
    std::vector<std::string> log;
    PKModalDialog dialog("Person", nullptr);
    dialog.make<PersonPage>("page", log);
    // Builds the pages without entering the event loop, so the widgets can be examined directly.
    dialog.prepare();
    const auto* close = dialog.descendantNamed("close");
    auto& name = peerOf<RecordingTextFieldPeer>(*dialog.descendantNamed("name"));
    EXPECT_TRUE(close->isEnabled());
    // Validation follows the typing itself: no timer is fired and nothing is committed before the
    // button changes.
    name.type("nobody");
    EXPECT_FALSE(close->isEnabled());
    EXPECT_FALSE(dynamic_cast<PKStaticWidget&>(*dialog.descendantNamed("namelabel")).isValid());
    name.type("Ann");
    EXPECT_TRUE(close->isEnabled());
}

TEST(ModelessDialog, DeletesItselfOnce)
{
    TestWindow window;
    auto made = std::make_unique<PKModelessDialog>("Person", &window);
    std::vector<std::string> log;
    made->make<PersonPage>("page", log);
    // The dialog owns itself once opened, so the test watches it through a weak pointer that turns
    // empty on deletion.
    const PKWeakPointer<PKModelessDialog> dialog(made.get());
    PKModelessDialog::open(std::move(made));
    EXPECT_EQ(recordedCalls(*dialog.get()).count("activate"), 1);
    click(*dialog.get(), "close");
    // The first click merely schedules the deletion, because the button is still handling it. The
    // second finds the dialog alive and must not schedule another.
    click(*dialog.get(), "close");
    EXPECT_TRUE(dialog) << "the click is not over yet";
    QCoreApplication::processEvents();
    EXPECT_FALSE(dialog);
    EXPECT_THAT(window.children(), IsEmpty());
    EXPECT_THAT(window.actions, IsEmpty()) << "actions end at the dialog";

    auto quick = std::make_unique<PKModelessDialog>("Quick", &window);
    quick->make<DonePage>("page");
    // This dialog ends while it is being opened, and is gone on return without any events being
    // processed.
    PKModelessDialog::open(std::move(quick));
    EXPECT_THAT(window.children(), IsEmpty());
}

TEST(Wizard, StepsThroughItsPages)
{
    PKModalDialog wizard("Welcome", nullptr);
    for (const char* name : { "one", "two", "three" })
        wizard.make<PKDialogPageBase>(name, "text, PKStaticWidget, 5, 1, 60, 3\n");
    // Joins the page's name, the counter and the captions of the visible buttons, so a hidden
    // "Previous" simply does not appear.
    const auto state = [&] {
        std::string state = wizard.currentPage()->name() + ", " + wizard.childNamed("pagecounter")->text();
        for (const char* name : { "previous", "next", "cancel" }) {
            if (wizard.childNamed(name)->isVisible())
                state += ", " + wizard.childNamed(name)->text();
        }
        return state;
    };
    std::vector<std::string> states;
    whenDialogRuns([&] {
        // Each state is noted before its click. The fifth click falls on the last page, where
        // "next" reads "Finished" and ends the dialog with "close".
        for (const char* step : { "next", "next", "previous", "next", "next" }) {
            states.push_back(state());
            click(wizard, step);
        }
    });
    EXPECT_EQ(wizard.runModal(), "close");
    EXPECT_THAT(states,
        ElementsAre("one, 1 of 3, Next, Cancel", "two, 2 of 3, Previous, Next, Cancel",
            "three, 3 of 3, Previous, Finished, Cancel", "two, 2 of 3, Previous, Next, Cancel",
            "three, 3 of 3, Previous, Finished, Cancel"));
    // The pages are 560 x 100; below them is room for three lines.
    EXPECT_EQ(wizard.frame().size(), PKSize(560, 148));
    // The button keeps 16 free on its right (96 - 80), and 12 above and below: 100 + 12 + 24 + 12
    // = 148.
    EXPECT_EQ(wizard.childNamed("cancel")->frame(), PKRect(560 - 96, 112, 80, 24));

    // Only the total shown changes: three pages exist, yet the counter reads "1 of 6".
    wizard.setShownPageCount(6);
    wizard.showPage(wizard.pageNamed("one"));
    EXPECT_EQ(wizard.childNamed("pagecounter")->text(), "1 of 6");
}

TEST(NativeColors, CanBeClosedWithoutAny)
{
    // Runs inside the loop of show below, by which time the timer it fires has been started. The
    // timer's action reaches Closer, which clicks "cancel" and so lets show return.
    whenDialogRuns([] { PKApp::current()->fireTimer("closecolors"); });
    struct Closer : TestWindow {
        bool sendAction(std::string_view sender, std::string_view action, std::string_view argument) override
        {
            if (action == "closecolors")
                click(*this, "cancel");
            return TestWindow::sendAction(sender, action, argument);
        }
    } window;
    PKApp::current()->startTimer("closecolors", window, 60, false);
    PKNativeColorPage::show(&window);
    EXPECT_THAT(window.children(), IsEmpty());
}
