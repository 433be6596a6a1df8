/*
 * Drives text entries and a slider with simulated Qt keys, mouse clicks and input method events,
 * then checks what they hold and which actions reach their window. The window logs actions as
 * strings such as "name changed Ann", and take() compares that log with a table. A table is one
 * story: later steps rely on the state that earlier ones left. The helpers type, press and enter
 * return closures, so they can stand in a table or be run on the spot with a second pair of
 * parentheses. Two tests give the window a sendAction of its own, to interfere while an entry is
 * still reporting.
 */
#include "platform/controls/PANativePeer.h"
#include "support/TestWindowApp.h"
#include "widgets/entries/PKComboWidget.h"
#include "widgets/entries/PKDateTimeWidget.h"
#include "widgets/entries/PKSliderWidget.h"
#include "widgets/entries/PKTextEditWidget.h"
#include "widgets/entries/PKTextFieldWidget.h"
#include "widgets/entries/PKTokenFieldWidget.h"

#include <gtest/gtest.h>
#include <QAbstractItemView>
#include <QClipboard>
#include <QLineEdit>
#include <QTest>

using Actions = std::vector<std::string>;

namespace {
struct Entries : testing::Test {
    // Qt delivers focus changes only within an active window, and several entries complete their
    // edit on losing the focus, so nothing may start before this wait is over.
    Entries() { EXPECT_TRUE(QTest::qWaitForWindowActive(windowOf(window))); }

    // One thing to do and the whole list of actions it must cause, in order. An empty list demands
    // silence.
    struct Step {
        std::function<void()> act;
        Actions actions;
    };
    // The log is emptied before each step, so a step answers only for what it caused itself. A
    // failure prints the index of the step, counted from 0 and including the steps that only check
    // a value.
    void take(const std::vector<Step>& steps)
    {
        for (size_t i = 0; i < steps.size(); ++i) {
            window.actions.clear();
            steps[i].act();
            EXPECT_EQ(window.actions, steps[i].actions) << i;
        }
    }
    // The closure keeps a reference to the widget and the bare pointer to the text, so both must
    // still exist when it is run.
    std::function<void()> type(const PKWidgetBase& widget, const char* text)
    {
        return [&widget, text] { QTest::keyClicks(windowOf(widget), text); };
    }
    std::function<void()> press(const PKWidgetBase& widget, Qt::Key key, Qt::KeyboardModifiers modifiers = {})
    {
        return [&widget, key, modifiers] { QTest::keyClick(windowOf(widget), key, modifiers); };
    }
    // What needs more than a key, or none that this test would know
    static void write(const PKWidgetBase& widget, const QString& text)
    {
        QTest::sendKeyEvent(QTest::Click, windowOf(widget), Qt::Key_unknown, text, {});
    }
    // Taking the focus also takes it from another entry, which is how the tables end an edit:
    // enter(name) brings "next completed" if something was typed into next.
    std::function<void()> enter(const PKWidgetBase& widget)
    {
        return [&widget] { windowOf(widget)->setFocus(); };
    }

    ShownWindow window;
};
} // namespace

TEST_F(Entries, FieldTakesWhatItsFilterAllows)
{
    const struct {
        InputFilter filter;
        const char* typed;
        const char* text;
    } cases[] = {
        { InputFilter::None, "a-1.5/?", "a-1.5/?" },
        { InputFilter::Time, "1h 30'", "1h 30'" },
        { InputFilter::NonNegative, "40x25", "40x25" },
        { InputFilter::FileName, "Ride <1>:\"a\\b/c|d?e*f`ü🚴", "Ride 1abcdefü🚴" },
    };
    for (const auto& test : cases) {
        auto& field = window.make<PKTextFieldWidget>("field");
        field.nativeWidget()->setInputFilter(test.filter);
        // Sent one code point at a time, so that the filter has to judge each by itself. Going
        // through UTF-32 keeps the emoji in one piece, which would be two units in a QString.
        for (const char32_t key : QString(test.typed).toStdU32String())
            write(field, QString::fromUcs4(&key, 1));
        EXPECT_EQ(field.text(), test.text);
    }
}

// A double click in ordinary text may stop at a colon. Here the "2" must replace all of 1:05:00;
// had only a part been selected, digits of the old time would stand beside it.
TEST_F(Entries, ADoubleClickTakesTheWholeTime)
{
    auto& field = window.make<PKTextFieldWidget>("field");
    field.setFrame({ 10, 10, 100, 0 });
    field.nativeWidget()->setInputFilter(InputFilter::Time);
    field.setText("1:05:00");
    QTest::mouseDClick(windowOf(field), Qt::LeftButton, {}, { 20, 8 });
    write(field, "2");
    EXPECT_EQ(field.text(), "2");
}

// Only what the user does can be completed. Ann is set by the program, so going in and out
// completes nothing. Typing "a" makes Anna, Return completes that, and leaving afterwards has
// nothing more to tell. The Backspace after coming back begins another edit, which commitPending
// completes.
TEST_F(Entries, FieldReportsEachEditOnce)
{
    auto& name = window.make<PKTextFieldWidget>("name");
    auto& next = window.make<PKSecureTextWidget>("next");
    name.setFrame({ 10, 10, 100, 200 });
    // The width is taken as asked, while the height of 200 gives way to the field's own 23.
    EXPECT_EQ(name.frame(), PKRect(10, 10, 100, 23));
    // Near the end the limit of 2 meets a text of 3 characters. It does not cut Ann, it refuses
    // the "e" that is typed, and it does not hold for the program, whose Annabel goes in with all
    // 7.
    take({
        { [&] { name.setText("Ann"); }, { "name changed Ann" } },
        { [&] { name.setText("Ann"); }, {} },
        { enter(name), {} },
        { enter(next), {} },
        { enter(name), {} },
        { type(name, "a"), { "name changed Anna" } },
        { press(name, Qt::Key_Return), { "name completed" } },
        { enter(next), {} },
        { type(next, "x"), { "next changed x" } },
        { enter(name), { "next completed" } },
        { press(name, Qt::Key_Backspace), { "name changed Ann" } },
        { [&] { window.commitPending(); }, { "name completed" } },
        { [&] { name.nativeWidget()->setLengthLimit(2); }, {} },
        { type(name, "e"), {} },
        { [&] { name.setText("Annabel"); }, { "name changed Annabel" } },
        { [&] { name.setEnabled(false); }, {} },
        { press(name, Qt::Key_Backspace), {} },
    });
}

TEST(Entry, CompletesWhatWasTidiedWhileItWasTyped)
{
    // Replaces the text from within the notice about it. A field that is given the text it already
    // has stays silent, as the test above shows; without that rule this handler would call itself
    // without end.
    struct TidyingWindow : ShownWindow {
        bool sendAction(std::string_view sender, std::string_view action, std::string_view argument) override
        {
            if (action == "changed")
                childNamed(sender)->setText("\"km\"");
            return ShownWindow::sendAction(sender, action, argument);
        }
    } window;
    ASSERT_TRUE(QTest::qWaitForWindowActive(windowOf(window)));
    auto& next = window.make<PKTextFieldWidget>("next");
    // The text at the end is not the "k" that was typed, but it is still the user's edit, so
    // leaving must tell "completed" and tell it last.
    for (PKWidgetBase* widget : std::initializer_list<PKWidgetBase*> {
             &window.make<PKTextFieldWidget>("field"), &window.make<PKTextEditWidget>("edit") }) {
        windowOf(*widget)->setFocus();
        QTest::keyClicks(windowOf(*widget), "k");
        windowOf(next)->setFocus();
        EXPECT_EQ(widget->text(), "\"km\"");
        EXPECT_EQ(window.actions.back(), widget->name() + " completed");
    }
}

TEST(Entry, MayBeDeletedByWhomItCalls)
{
    // Deletes the entry while that entry is still inside the call that reports an action. Whatever
    // sends an action must therefore not touch its own members once the call has returned.
    struct ClosingWindow : ShownWindow {
        bool sendAction(std::string_view sender, std::string_view action, std::string_view argument) override
        {
            // Logged before the deletion, because sender and action are only views, and their text
            // may go with the entry.
            const bool isHandled = ShownWindow::sendAction(sender, action, argument);
            if (action == last)
                delete childNamed("entry");
            return isHandled;
        }
        std::string last;
    } window;
    ASSERT_TRUE(QTest::qWaitForWindowActive(windowOf(window)));
    // The letter brings "changed", and Return or the loss of focus brings the completion. The
    // pointer to the field dangles as soon as the entry is gone, so the window is asked before
    // each further use.
    const auto typeInto = [&](PKWidgetBase& entry) {
        QWidget* const field = windowOf(entry);
        field->setFocus();
        QTest::keyClick(field, Qt::Key_A);
        if (window.childNamed("entry"))
            QTest::keyClick(field, Qt::Key_Return);
        if (window.childNamed("entry"))
            field->clearFocus();
        EXPECT_FALSE(window.childNamed("entry")) << window.last;
        // Gives queued events their turn now, so that one which still reaches for the deleted
        // entry fails here and not in a later test.
        QCoreApplication::processEvents();
    };
    for (const char* action : { "changed", "completed" }) {
        window.last = action;
        typeInto(window.make<PKTextFieldWidget>("entry"));
        typeInto(window.make<PKTextEditWidget>("entry"));
    }
    // While typing, a token field tells "changed" and then "autocomplete"; when a token is added
    // it tells "tokenchanged" where a text field would tell "completed". It can be deleted at each
    // of the three.
    for (const char* action : { "changed", "autocomplete", "tokenchanged" }) {
        window.last = action;
        typeInto(window.make<PKTokenFieldWidget>("entry"));
    }
}

TEST_F(Entries, TokensAreAddedAndDeletedWhole)
{
    auto& tags = window.make<PKTokenFieldWidget>("tags");
    auto& next = window.make<PKTextFieldWidget>("next");
    tags.setFrame({ 10, 10, 300, 0 });
    // Makes a step that only looks. The tokens come sorted and joined by tabs, whatever the order
    // in which they were given: b and A read as "A\tb".
    const auto expectTokens
        = [&](const char* tokens) { return [&, tokens] { EXPECT_EQ(tags.text(), tokens); }; };
    const Actions added { "tags changed", "tags tokenchanged" };
    // An addition tells the text first and the tokens second, a deletion the other way round. The
    // Delete after Left and Shift+Left takes b and r together and still tells this only once.
    const Actions removed { "tags tokenchanged", "tags changed" };
    // The blank before "r" is passed on for completion but is not part of the token. Backspace on
    // "w" leaves nothing typed; the key still held, sent as a repeat, must not go on into the
    // tokens. "R" with Return tells only that the text changed, because "r" is there already and
    // case makes no difference. Leaving the field turns "c" into a token just as Return does.
    take({
        { [&] {
             tags.nativeWidget()->setTokens({ "b", "A" });
         },
            { "tags changed" } },
        { [&] {
             tags.nativeWidget()->setTokens({ "b", "A" });
         },
            {} },
        { enter(tags), {} },
        { type(tags, " r"),
            { "tags changed", "tags autocomplete  ", "tags changed", "tags autocomplete  r" } },
        { press(tags, Qt::Key_Return), added },
        { expectTokens("A\tb\tr"), {} },
        { type(tags, "w"), { "tags changed", "tags autocomplete w" } },
        { press(tags, Qt::Key_Backspace), { "tags changed", "tags autocomplete" } },
        { [&] { QTest::simulateEvent(windowOf(tags), true, Qt::Key_Backspace, {}, "\b", true); },
            {} }, // held
        { type(tags, "R"), { "tags changed", "tags autocomplete R" } },
        { press(tags, Qt::Key_Return), { "tags changed" } },
        { type(tags, "c"), { "tags changed", "tags autocomplete c" } },
        { enter(next), added },
        { expectTokens("A\tb\tc\tr"), {} },
        { enter(tags), {} },
        { press(tags, Qt::Key_Backspace), removed }, // the one added last
        { expectTokens("A\tb\tr"), {} },
        { press(tags, Qt::Key_Left), {} },
        { press(tags, Qt::Key_Left, Qt::ShiftModifier), {} },
        { press(tags, Qt::Key_Delete), removed },
        { expectTokens("A"), {} },
        { [&] {
             // Takes hold of the only token, A, as a whole. The "z" typed next replaces it, so
             // that step has the two notices of a deletion followed by the two of typing.
             QTest::mouseClick(windowOf(tags), Qt::LeftButton, {}, { 8, 10 });
         },
            {} },
        { type(tags, "z"), { "tags tokenchanged", "tags changed", "tags changed", "tags autocomplete z" } },
        { [&] { window.commitPending(); }, added },
        { expectTokens("z"), {} },
        { [&] { tags.setEnabled(false); }, {} },
        { press(tags, Qt::Key_Backspace), {} },
        { expectTokens("z"), {} },
    });

    // The field tells the height it would need: 23 for one row, and more once two long tokens do
    // not fit side by side into its width of 300.
    const float oneRow = tags.contentSize().height;
    EXPECT_EQ(oneRow, 23);
    tags.nativeWidget()->setTokens({ "a long ride through the hills", "another token that needs its room" });
    EXPECT_GT(tags.contentSize().height, oneRow);
}

TEST_F(Entries, TokensGoOnlyWhenTheUserReplacesThem)
{
    auto& tags = window.make<PKTokenFieldWidget>("tags");
    tags.setFrame({ 10, 10, 300, 0 });
    auto& line = *static_cast<QLineEdit*>(windowOf(tags));
    QGuiApplication::clipboard()->setText("new");
    // In both cases a click has taken hold of "a", and a letter typed now would replace it. End
    // lets go of it first, so "x" becomes a third token. A paste goes in beside the tokens, so a
    // and b stay and "new" joins with "x".
    const std::pair<std::function<void()>, const char*> cases[] = {
        { press(tags, Qt::Key_End), "a\tb\tx" },
        { [&] { line.paste(); }, "a\tb\tnewx" },
    };
    enter(tags)();
    for (const auto& [act, tokens] : cases) {
        // Brings a and b back and discards the token that the previous case added.
        tags.nativeWidget()->setTokens({ "a", "b" });
        QTest::mouseClick(&line, Qt::LeftButton, {}, { 8, 10 });
        act();
        type(tags, "x")();
        press(tags, Qt::Key_Return)();
        EXPECT_EQ(tags.text(), tokens);
    }
    press(tags, Qt::Key_Z, Qt::ControlModifier)();
    EXPECT_EQ(line.text(), ""); // what has become a token is not there twice
}

TEST_F(Entries, TokensBeginWithTheFirstWhereNobodyCanEditThem)
{
    PKTagSet names;
    // With two digits in each name, sorting as text is sorting by number, so token10 is first.
    // Fifty of them have no room in 200 by 60, so it matters where the field is scrolled to.
    for (int number = 10; number < 60; ++number)
        names.insert("token" + std::to_string(number));
    // Learns which token is in the upper left corner by clicking and copying it, which also works
    // in a disabled field. With isKnownBefore the field is disabled before the tokens arrive,
    // otherwise after; both orders must end at the beginning of the list.
    const auto shownFirst = [&](bool isEditable, bool isKnownBefore) {
        auto& tokens = window.make<PKTokenFieldWidget>("tokens");
        tokens.setFrame({ 10, 10, 200, 60 });
        tokens.setEnabled(isEditable || !isKnownBefore);
        tokens.nativeWidget()->setTokens(names);
        tokens.setEnabled(isEditable);
        QTest::mouseClick(windowOf(tokens), Qt::LeftButton, {}, { 8, 10 });
        press(tokens, Qt::Key_C, Qt::ControlModifier)();
        return QGuiApplication::clipboard()->text().toStdString();
    };
    EXPECT_EQ(shownFirst(false, true), "token10");
    EXPECT_EQ(shownFirst(false, false), "token10");
    EXPECT_NE(shownFirst(true, true), "token10") << "she types after the last";
}

TEST_F(Entries, TokensAreCompletedFromAList)
{
    auto& tags = window.make<PKTokenFieldWidget>("tags");
    tags.setFrame({ 10, 10, 300, 0 });
    tags.nativeWidget()->setCompletions({ "Race", "Ramp test", "Rest" });
    enter(tags)();
    type(tags, "ra")();
    QWidget* const list = QApplication::activePopupWidget();
    ASSERT_TRUE(list);
    // "ra" finds Race and Ramp test whatever their case, but not Rest. The first Down goes to Race
    // and the second to Ramp test.
    EXPECT_EQ(static_cast<QAbstractItemView*>(list)->model()->rowCount(), 2);
    QTest::keyClick(list, Qt::Key_Down);
    QTest::keyClick(list, Qt::Key_Down);
    QTest::keyClick(list, Qt::Key_Return);
    QCoreApplication::processEvents();
    EXPECT_EQ(tags.text(), "Ramp test");
    EXPECT_FALSE(QApplication::activePopupWidget());

    // Escape closes the list, and not the dialog with what was typed.
    window.nativeWidget()->setCancelButton(&window);
    type(tags, "r")();
    // Drops the "changed" and "autocomplete" of the typing, so that anything found below can only
    // come from Escape.
    window.actions.clear();
    QTest::keyClick(QApplication::activePopupWidget(), Qt::Key_Escape);
    EXPECT_FALSE(QApplication::activePopupWidget());
    EXPECT_TRUE(window.actions.empty());
}

TEST_F(Entries, OfOneLineTakePastedTextsWithoutTheirLineBreaks)
{
    // A tab and a line break must both turn into blanks. In the token field a tab that stayed
    // would be taken for the border between two tokens, since text() joins them with tabs.
    QGuiApplication::clipboard()->setText("Long\tride\nhome");
    for (PKWidgetBase* entry :
        std::initializer_list<PKWidgetBase*> { &window.make<PKTextFieldWidget>("field"),
            &window.make<PKComboWidget>("combo"), &window.make<PKTokenFieldWidget>("tags") }) {
        enter (*entry)();
        press(*entry, Qt::Key_V, Qt::ControlModifier)();
        // Turns what was pasted into a token, which is what text() of the token field gives.
        window.commitPending();
        EXPECT_EQ(entry->text(), "Long ride home") << entry->name();
    }
}

TEST_F(Entries, KeepEveryCharacterThatIsWritten)
{
    // The first sign lies beyond 16 bits and takes two units of a QString. The last is a woman and
    // a rocket held together by a zero-width joiner, which a filter for invisible characters could
    // easily drop.
    const char* const written = "𠮷田 👩\u200D🚀";
    for (PKWidgetBase* entry :
        std::initializer_list<PKWidgetBase*> { &window.make<PKTextFieldWidget>("field"),
            &window.make<PKComboWidget>("combo"), &window.make<PKTokenFieldWidget>("tags") }) {
        enter (*entry)();
        write(*entry, written);
        type(*entry, "!")();
        window.commitPending();
        EXPECT_EQ(entry->text(), std::string(written) + '!') << entry->name();
    }

    // A limit leaves out what it would cut in two.
    auto& field = window.make<PKTextFieldWidget>("short");
    field.nativeWidget()->setLengthLimit(4);
    // The limit counts units of UTF-16, of which the cyclist takes two. "Go 🚴" has 3 + 2 = 5, so
    // the cyclist is left out whole and "Go " remains; "Go🚴" has 2 + 2 = 4 and fits.
    for (const auto& [text, taken] : { std::pair("Go 🚴", "Go "), { "Go🚴", "Go🚴" } }) {
        field.setText("");
        write(field, text);
        EXPECT_EQ(field.text(), taken);
    }
}

TEST_F(Entries, WhatIsOnlyReadTakesNoComposedCharacters)
{
    for (PKWidgetBase* entry : std::initializer_list<PKWidgetBase*> {
             &window.make<PKTextFieldWidget>("field"), &window.make<PKTokenFieldWidget>("tokens") }) {
        for (const bool isEnabled : { true, false }) {
            entry->setEnabled(isEnabled);
            // An input method delivers its text without key events, so refusing keys is not
            // enough. The enabled round comes first and writes one é; the disabled round must add
            // none, or the text would be "éé".
            QInputMethodEvent accent;
            accent.setCommitString("é");
            QCoreApplication::sendEvent(windowOf(*entry), &accent);
            EXPECT_EQ(static_cast<QLineEdit*>(windowOf(*entry))->text(), "é") << entry->name();
        }
    }
}

TEST_F(Entries, AFieldThatIsOnlyReadShowsTheBeginningOfATextAndTheFileOfAPath)
{
    auto& field = window.make<PKTextFieldWidget>("field");
    // The position of the cursor decides which part of a long text is in sight: at the end the
    // file name of a path, at 0 the beginning of any other text.
    const auto& line = static_cast<const QLineEdit&>(*windowOf(field));
    field.setEnabled(false);
    field.setText("/home/ann/Documents/ZEQ4/Ann Smith.csv");
    EXPECT_EQ(line.cursorPosition(), line.text().size());
    field.setText("Ann Smith (via Bob, Upload & Download)");
    EXPECT_EQ(line.cursorPosition(), 0);

    // Disabling a field that is disabled already must not set its text or cursor anew, as that
    // would drop the selection.
    press(field, Qt::Key_A, Qt::ControlModifier)();
    field.setEnabled(false);
    EXPECT_TRUE(line.hasSelectedText()) << "to copy it, while a page is refreshed";
}

TEST_F(Entries, TabLeadsPastWhatIsOnlyRead)
{
    const auto& first = window.make<PKTextFieldWidget>("first");
    window.make<PKTextFieldWidget>("field").setEnabled(false);
    window.make<PKTokenFieldWidget>("tokens").setEnabled(false);
    window.make<PKTextEditWidget>("text").makeReadOnly();
    const auto& last = window.make<PKTextFieldWidget>("last");
    windowOf(first)->setFocus();
    QTest::keyClick(windowOf(first), Qt::Key_Tab);
    EXPECT_EQ(QApplication::focusWidget(), windowOf(last));
}

TEST_F(Entries, TabEndsAnEditAlsoWhereItLeadsToNoOther)
{
    const std::vector<PKEntryWidget*> entries { &window.make<PKTextFieldWidget>("field"),
        &window.make<PKComboWidget>("combo"), &window.make<PKTokenFieldWidget>("tags"),
        &window.make<PKTextEditWidget>("notes"), &window.make<PKDateTimeWidget>("date") };
    // With one entry visible at a time, Tab finds no other widget and the focus stays. The edit
    // therefore has to end by the key itself and not by the loss of focus.
    for (PKEntryWidget* entry : entries)
        entry->setVisible(false);
    for (PKEntryWidget* entry : entries) {
        entry->setVisible(true);
        for (const Qt::Key key : { Qt::Key_Tab, Qt::Key_Backtab }) {
            windowOf(*entry)->setFocus();
            type(*entry, "7")();
            press(*entry, key)();
            EXPECT_FALSE(entry->hasPendingEdit()) << entry->name();
            // A tab must not be written into the text either, which a text of several lines would
            // otherwise accept. The token field joins tokens with tabs, but both rounds type "7",
            // and the second is a duplicate, so one token remains.
            EXPECT_EQ(entry->text().find('\t'), std::string::npos) << entry->name();
        }
        entry->setVisible(false);
    }
}

TEST_F(Entries, KnowWhileTheUserEditsThem)
{
    auto& elsewhere = window.make<PKTextFieldWidget>("elsewhere");
    for (PKEntryWidget* entry :
        std::initializer_list<PKEntryWidget*> { &window.make<PKTextFieldWidget>("field"),
            &window.make<PKComboWidget>("combo"), &window.make<PKTokenFieldWidget>("tags"),
            &window.make<PKTextEditWidget>("notes"), &window.make<PKDateTimeWidget>("date") }) {
        entry->setText("filled in");
        // The flag says whether the edit is over afterwards. In the notes Return only begins
        // another line, so the edit goes on.
        const std::pair<std::function<void()>, bool> endings[]
            = { { enter(elsewhere), true }, { [&] { window.commitPending(); }, true },
                  { press(*entry, Qt::Key_Return), entry->name() != "notes" } };
        for (const auto& [end, hasEnded] : endings) {
            // Starts from outside, so that the entry gains the focus anew. Gaining it by Tab,
            // which selects the text of a line edit, must not yet count as an edit.
            enter(elsewhere)();
            windowOf(*entry)->setFocus(Qt::TabFocusReason);
            EXPECT_FALSE(entry->hasPendingEdit()) << entry->name();
            type(*entry, "12")();
            EXPECT_TRUE(entry->hasPendingEdit()) << entry->name();
            end();
            EXPECT_EQ(entry->hasPendingEdit(), !hasEnded) << entry->name();
        }
    }
}

TEST_F(Entries, SliderReportsTheUserOnly)
{
    auto& slider = window.make<PKSliderWidget>("slider");
    slider.setFrame({ 10, 10, 100, 0 });
    const auto expectValue
        = [&](double value) { return [&, value] { EXPECT_EQ(slider.nativeWidget()->value(), value); }; };
    // The slider works in whole numbers and rounds halves up: the range 0.5 to 9.5 becomes 1 to
    // 10, and 2.5 becomes 3. Only the two key presses are told, not what the program sets.
    take({
        { [&] { slider.setRange(0.5, 9.5); }, {} },
        { expectValue(1), {} },
        { [&] { slider.nativeWidget()->setValue(2.5); }, {} },
        { expectValue(3), {} },
        { press(slider, Qt::Key_Right), { "slider changed" } },
        { press(slider, Qt::Key_End), { "slider changed" } },
        { expectValue(10), {} },
    });
}

TEST(Gallery, Entries)
{
    writeGalleryPicture("entries", { 430, 360 }, [](ShownWindow& window) {
        for (const bool isEnabled : { true, false }) {
            // Enabled widgets go into the left column at x = 10, the same ones disabled into the
            // right column at 220.
            PKRect place { isEnabled ? 10.f : 220.f, 10, 200, 0 };
            // Places a widget at the current spot and moves the spot down by its height and a gap
            // of 5, so the order of the calls is the order in the picture.
            const auto add = [&](PKWidgetBase& widget, float height = 23) {
                widget.setFrame(PKRect(place.origin(), { place.width, height }));
                widget.setEnabled(isEnabled);
                place.y += height + 5;
            };
            auto& name = window.make<PKTextFieldWidget>("");
            name.setText("Größe und Gewicht");
            add(name);
            auto& search = window.make<PKTextFieldWidget>("");
            search.nativeWidget()->setPlaceholder("Search");
            add(search);
            auto& password = window.make<PKSecureTextWidget>("");
            password.setText("secret");
            add(password);
            auto& tags = window.make<PKTokenFieldWidget>("");
            tags.nativeWidget()->setTokens({ "Race", "Intervalle", "long ride", "Höhentraining" });
            add(tags, 44);
            // Shows one token selected, also in the disabled column.
            QTest::mouseClick(windowOf(tags), Qt::LeftButton, {}, { 8, 10 });
            auto& slider = window.make<PKSliderWidget>("");
            slider.nativeWidget()->setValue(40);
            add(slider);
            auto& notes = window.make<PKTextEditWidget>("");
            // Octal escapes suit these marks: \33 ends before a letter, whereas a hexadecimal
            // escape would swallow the A of "\33A" further down as another digit.
            notes.setText("\33RAnn wrote:\n\33NHeadwind, and \33Hmany\33N hills on the way back home.\n"
                          "\33RBob wrote:\n\33NTake it easy.\n\33RMe wrote just now:\n");
            add(notes, 112);
            auto& report = window.make<PKTextEditWidget>("");
            report.nativeWidget()->setColumnAlignment(1, 1);
            report.setText("\33H\tRange\tPower\n\33A\tWhole ride\t210\n\33N\tSprint\t1,024\n");
            add(report, 68);
        }
    });
}
