/*
 * Drives date and time fields, a progress bar and a console inside a shown window, mostly with
 * simulated keys, clicks and clipboard contents. Three outcomes are compared: the text on display,
 * the value held and the strings collected in the window's actions. The toolkit-neutral widget is
 * made by the window, and windowOf leads to the Qt widget beneath it, which receives the keys.
 * Keys need the focus, so tests give it first, and taking it away is what ends an entry and
 * decides whether the typed text becomes the value or the old value returns.
 */
#include "platform/controls/menus/PATabStrip.h"
#include "platform/controls/PANativePeer.h"
#include "support/soakRounds.h"
#include "support/TestWindowApp.h"
#include "widgets/dialogs/PKDialogPageBase.h"
#include "widgets/entries/PKDateTimeWidget.h"
#include "widgets/PKProgressWidget.h"

#include <gtest/gtest.h>
#include <QClipboard>
#include <QDateTimeEdit>
#include <QLineEdit>
#include <QMimeData>
#include <QPlainTextEdit>
#include <QProgressBar>
#include <QTest>

#include <random>

using Actions = std::vector<std::string>;

TEST(DateTime, KeepsAMomentThatNoLocalClockShows)
{
    // The rest runs only when inPlace returns true. It needs the German way of writing dates and
    // Berlin's clock, which went from 2:00 straight to 3:00 on 28 March 2021, so that 2:30 never
    // occurred there.
    if (!inPlace("de_DE.UTF-8", "Europe/Berlin"))
        return;
    ShownWindow window;
    ASSERT_TRUE(QTest::qWaitForWindowActive(windowOf(window)));
    auto& picker = window.make<PKDateTimeWidget>("start");
    picker.setMode(PKDateTimeWidget::date | PKDateTimeWidget::time);
    picker.setFrame({ 10, 10, 200, 0 });
    // The 250 milliseconds are not in the displayed text. They would be lost if the value were
    // read back from the field, so they tell whether the moment is kept as it was given.
    const PKDateTime start(2021, 3, 28, 2, 30, 15, 250);
    picker.setDateTime(start);
    EXPECT_EQ(window.actions, Actions { "start changed" });
    auto& field = *static_cast<QDateTimeEdit*>(windowOf(picker));
    EXPECT_EQ(field.text(), "28.03.2021 02:30:15");

    // Entering and leaving without a key, and then refreshing, must neither report anything nor
    // change the moment. The actions are emptied first because setting the value has already
    // reported a change.
    window.actions.clear();
    field.setFocus();
    QTest::qWait(50);
    field.clearFocus();
    picker.refresh();
    EXPECT_EQ(picker.dateTime(), start);
    EXPECT_TRUE(window.actions.empty());

    field.setFocus();
    // Key Up steps the selected section alone: 02:30:15.250 becomes 02:31:15.250, with seconds and
    // milliseconds untouched. The step reports "changed" at once, while "completed" waits until
    // the focus is gone.
    field.setSelectedSection(QDateTimeEdit::MinuteSection);
    QTest::keyClick(&field, Qt::Key_Up);
    EXPECT_EQ(window.actions, Actions { "start changed" });
    field.clearFocus();
    EXPECT_EQ(window.actions, (Actions { "start changed", "start completed" }));
    EXPECT_EQ(picker.dateTime(), PKDateTime(2021, 3, 28, 2, 31, 15, 250));

    // An empty moment has to come back as empty, and not as the date that was shown before it.
    picker.setDateTime({});
    EXPECT_EQ(picker.dateTime(), PKDateTime());
}

TEST(DateTime, ShowsItsMomentToTheEndWherePagesGiveItLittleRoom)
{
    ShownWindow window;
    // The field gets its place from this line of the page's description, not from setFrame, so the
    // width under test is the one a page hands out.
    auto& page = window.make<PKDialogPageBase>("page", "start, PKDateTimeWidget, 1, 1, 21, 1, date|time\n");
    page.create();
    page.setVisible(true);
    page.setDateTimeForName("start", PKDateTime(2021, 12, 28, 22, 58, 58));
    auto& text = *windowOf(*page.childNamed("start"))->findChild<QLineEdit*>();
    EXPECT_EQ(text.text(), "12/28/2021 10:58:58 PM");
    // With the caret at the start, the line shows its text from the first character. The position
    // under the last pixel column is then the text's length, 22 here, only if the whole text fits;
    // a clipped text would give a smaller one.
    text.home(false);
    EXPECT_EQ(text.cursorPositionAt({ text.width() - 1, text.height() / 2 }), text.text().size());
}

// However a date is written, and whatever day, perhaps of a shorter month, it takes the place of.
TEST(DateTime, TakesADateAsItIsTyped)
{
    // In the typed texts '<' stands for Backspace and '>' for the Right key. "25<6" leaves 2 after
    // the Backspace and then makes 26; "197<<985" goes back to 1 and ends as 1985. "85>1>31"
    // passes from section to section without a separator. Years of two digits land in the century
    // the third column gives: 85 is 1985 and 21 is 2021.
    const struct {
        const char* format;
        const char* typed;
        QDate date;
    } cases[] = {
        { "M/d/yyyy", "5/17/2021", { 2021, 5, 17 } },
        { "M/d/yyyy", "05/07/2021", { 2021, 5, 7 } },
        { "M/d/yyyy", "1/2/2020", { 2020, 1, 2 } },
        { "M/d/yyyy", "2/29/2020", { 2020, 2, 29 } },
        { "dd.MM.yyyy", "31.10.2021", { 2021, 10, 31 } },
        { "d.M.yyyy", "31.1.2021", { 2021, 1, 31 } },
        { "d.M.yyyy", "3.1.2021", { 2021, 1, 3 } },
        { "d.M.yyyy", "3.1.21", { 2021, 1, 3 } },
        { "M/d/yyyy", "6/17/85", { 1985, 6, 17 } },
        { "yyyy-MM-dd", "20-02-29", { 2020, 2, 29 } },
        { "d. M. yyyy", "29. 2. 2020", { 2020, 2, 29 } },
        { "yyyy-MM-dd", "2021-10-31", { 2021, 10, 31 } },
        { "dd/MM/yyyy", "31102021", { 2021, 10, 31 } },
        { "yyyy-MM-dd", "85>1>31", { 1985, 1, 31 } },
        { "dd.MM.yyyy", "25<6.12.2021", { 2021, 12, 26 } },
        { "dd.MM.yyyy", "25.<<6.12.2021", { 2021, 12, 26 } },
        { "dd.MM.yyyy", "2.<6.4<12.2021", { 2021, 12, 26 } },
        { "yyyy-MM-dd", "197<<985-1-31", { 1985, 1, 31 } },
        { "M/d/yyyy", "17/<2/5/185/<<985", { 1985, 12, 5 } },
    };
    ShownWindow window;
    ASSERT_TRUE(QTest::qWaitForWindowActive(windowOf(window)));
    // The three are made in the order in which Tab visits them. Thus Tab from the first and
    // Backtab from the last both lead into the field under test, and Tab out of it must reach the
    // last.
    auto& before = window.make<PKDateTimeWidget>("before");
    auto& date = window.make<PKDateTimeWidget>("date");
    const auto& after = window.make<PKDateTimeWidget>("after");
    date.setFrame({ 10, 10, 200, 0 });
    auto& field = *static_cast<QDateTimeEdit*>(windowOf(date));
    // The ways into the field leave different selections and carets behind: Tab, Backtab, a click
    // near the left edge, everything selected, and only the first eight characters selected. The
    // same keys must give the same date after each of them.
    const std::function<void()> entries[] = {
        [&] { QTest::keyClick(windowOf(before), Qt::Key_Tab); },
        [&] {
            windowOf(after)->setFocus();
            QTest::keyClick(windowOf(after), Qt::Key_Backtab);
        },
        [&] {
            QTest::mouseClick(field.findChild<QLineEdit*>(), Qt::LeftButton, {}, { 8, 10 });
        },
        [&] { field.setFocus(), field.selectAll(); },
        [&] { field.setFocus(), field.findChild<QLineEdit*>()->setSelection(0, 8); },
    };
    for (const auto& test : cases) {
        field.setDisplayFormat(test.format);
        // The old dates make the way to the new one pass through days that do not exist. Typing
        // "31.10.2021" over 28 February 2019 stands at 31 February once the day is in, so the day
        // must wait for its month instead of being cut to 28.
        for (const QDate old : { QDate(2019, 11, 24), QDate(2019, 2, 28), QDate(2021, 1, 31) }) {
            for (size_t entry = 0; entry < std::size(entries); ++entry) {
                // The focus goes elsewhere first. That ends the entry of the previous round, so
                // the old date is set on a field at rest and the entry starts from outside.
                windowOf(before)->setFocus();
                field.setDate(old);
                entries[entry]();
                for (const char key : std::string(test.typed)) {
                    if (key == '>' || key == '<')
                        QTest::keyClick(&field, key == '>' ? Qt::Key_Right : Qt::Key_Backspace);
                    else
                        QTest::keyClick(&field, key);
                }
                // A single Tab has to leave the field, whichever section the typing ended in, and
                // must not merely go on to the next section.
                QTest::keyClick(&field, Qt::Key_Tab);
                EXPECT_EQ(QApplication::focusWidget(), windowOf(after));
                EXPECT_EQ(field.date(), test.date) << test.format << ": " << test.typed << " over "
                                                   << field.locale().toString(old).toStdString() << ", "
                                                   << entry << ", gave " << field.text().toStdString();
            }
        }
    }
}

// Nothing of what is no date may end up in one.
TEST(DateTime, ShowsAndForgetsWhatIsNoDate)
{
    ShownWindow window;
    ASSERT_TRUE(QTest::qWaitForWindowActive(windowOf(window)));
    auto& field = *static_cast<QDateTimeEdit*>(windowOf(window.make<PKDateTimeWidget>("date")));
    // The third column is the text while the field still has the focus. What was not typed comes
    // from 24 November 2019: "47" shows as "47.11.2019". In "17/5/1985" the 17 is no month, so the
    // keys after it are not taken and the old day and year stay in sight. A year cut short, as in
    // "5/17/198", stays as it was typed.
    const struct {
        const char* format;
        const char* typed;
        const char* shown;
    } cases[] = {
        { "M/d/yyyy", "17/5/1985", "17/24/2019" },
        { "M/d/yyyy", "5/17/198", "5/17/198" },
        { "M/d/yyyy", "5/17/5", "5/17/5" },
        { "M/d/yyyy", "31/12/1985", "31/24/2019" },
        { "M/d/yyyy", "5/0/1985", "5/0/2019" },
        { "dd.MM.yyyy", "17.06.1850", "17.06.1850" },
        { "dd.MM.yyyy", "47", "47.11.2019" },
        { "yyyy-MM-dd", "985-06-17", "985-11-24" },
        { "yyyy-MM-dd HH:mm:ss", "2021-10-31 7:75", "2021-10-31 07:75:00" },
        { "M/d/yyyy h:mm:ss AP", "5/17/2021 7:75 PM", "5/17/2021 7:75:00 AM" },
        { "M/d/yyyy h:mm:ss AP", "5/17/2021 45:10", "5/17/2021 45:00:00 AM" },
    };
    for (const auto& test : cases) {
        field.setDisplayFormat(test.format);
        // The value is set anew for each case in UTC, where no change of clocks can shift it, and
        // at midnight, which supplies the zeros in texts such as "07:75:00".
        field.setDateTime({ { 2019, 11, 24 }, { 0, 0 }, Qt::UTC });
        field.setFocus(Qt::TabFocusReason);
        QTest::keyClicks(&field, test.typed);
        EXPECT_EQ(field.text(), test.shown) << test.typed;
        // Leaving drops the entry as a whole. Even parts that would be valid alone, like the 5 and
        // the 17 of "5/17/198", must not reach the value, and the text is written again from the
        // old one.
        field.clearFocus();
        EXPECT_EQ(field.dateTime(), QDateTime({ 2019, 11, 24 }, { 0, 0 }, Qt::UTC)) << test.typed;
        EXPECT_EQ(field.text(), field.locale().toString(field.dateTime(), test.format));
    }
}

TEST(DateTime, ShowsWhatIsTypedWithTheCaretAfterIt)
{
    ShownWindow window;
    ASSERT_TRUE(QTest::qWaitForWindowActive(windowOf(window)));
    auto& field = *static_cast<QDateTimeEdit*>(windowOf(window.make<PKDateTimeWidget>("date")));
    field.setDisplayFormat("d.MM.yyyy");
    // The bar marks the caret. "31.2" keeps its single digit, since another could follow; the dot
    // in "31.2." closes the month, which becomes 02, and takes the caret to the year's end. The
    // text may read 31.02.2019 meanwhile, though there is no such day. In Persian the key 5 has to
    // appear as that language's own digit.
    const std::tuple<const char*, const char*, const char*> cases[] = { { "en", "5", "5|.11.2019" },
        { "en", "31.2", "31.2|.2019" }, { "en", "31.2.", "31.02.2019|" }, { "fa", "5", "۵|.۱۱.۲۰۱۹" } };
    for (const auto& [locale, typed, shown] : cases) {
        field.setLocale(QLocale(locale));
        field.setDate({ 2019, 11, 24 });
        field.setFocus(Qt::TabFocusReason);
        QTest::keyClicks(&field, typed);
        const int caret = field.findChild<QLineEdit*>()->cursorPosition();
        EXPECT_EQ(field.text().insert(caret, '|').toStdString(), shown);
        field.clearFocus();
    }
}

TEST(DateTime, TakesAPastedDateAndForgetsAnErasedOne)
{
    ShownWindow window;
    ASSERT_TRUE(QTest::qWaitForWindowActive(windowOf(window)));
    auto& field = *static_cast<QDateTimeEdit*>(windowOf(window.make<PKDateTimeWidget>("date")));
    field.setDate({ 2021, 12, 31 });
    field.setFocus(Qt::TabFocusReason);
    // A digit typed and erased leaves its section without a number, so there is no date to take
    // over and the old one has to return.
    QTest::keyClicks(&field, "4");
    QTest::keyClick(&field, Qt::Key_Backspace);
    field.clearFocus();
    EXPECT_EQ(field.date(), QDate(2021, 12, 31));

    field.setFocus(Qt::TabFocusReason);
    // The order matters, as one expectation serves all three. The first two texts are the same day
    // in different notations, and "tomorrow" must leave in place what they set.
    for (const char* text : { "1985-06-17", "6/17/1985", "tomorrow" }) {
        QGuiApplication::clipboard()->setText(text);
        QTest::keyClick(&field, Qt::Key_V, Qt::ControlModifier);
        EXPECT_EQ(field.date(), QDate(1985, 6, 17)) << text;
    }

    // As a Japanese input method writes them.
    field.selectAll();
    // Committed text arrives in an event of its own and not as key presses, so it takes another
    // way into the field. Its digits are full-width characters, and the month still comes first:
    // 6/5/2021 is 5 June.
    QInputMethodEvent input({}, {});
    input.setCommitString("６/５/２０２１");
    QApplication::sendEvent(&field, &input);
    EXPECT_EQ(field.date(), QDate(2021, 6, 5));

    field.setDisplayFormat("M/d/yyyy h:mm:ss AP");
    const QDateTime start({ 2021, 10, 31 }, { 19, 5, 9 }, Qt::UTC);
    field.setDateTime(start);
    QGuiApplication::clipboard()->setText(field.text());
    // The shortcut and the context menu must paste alike. In the menu the letter P picks the paste
    // entry, which requires the menu to be open already when sendEvent returns.
    const std::function<void()> ways[] = {
        [&] { QTest::keyClick(&field, Qt::Key_V, Qt::ControlModifier); },
        [&] {
            QContextMenuEvent click(QContextMenuEvent::Mouse, {}, field.mapToGlobal(QPoint()));
            QApplication::sendEvent(&field, &click);
            QTest::keyClick(QApplication::activePopupWidget(), Qt::Key_P);
        },
    };
    for (const auto& paste : ways) {
        // The value pasted over differs in every part that is pasted. It is in February, which has
        // no 31st, and in the morning, whereas the copied moment is 31 October at 19:05:09.
        field.setDateTime({ { 2026, 2, 1 }, { 7, 30 }, Qt::UTC });
        paste();
        EXPECT_EQ(field.dateTime(), start);
    }
}

TEST(DateTime, TakesATimeWithoutItsSeconds)
{
    ShownWindow window;
    ASSERT_TRUE(QTest::qWaitForWindowActive(windowOf(window)));
    auto& field = *static_cast<QDateTimeEdit*>(windowOf(window.make<PKDateTimeWidget>("start")));
    field.setDisplayFormat("M/d/yyyy h:mm:ss AP");
    // One old hour is before noon and one after it, so that a typed "am" or "p" has to win over
    // the half of the day already shown. "12:05 a" means hour 0, and "7:05p" means 19.
    for (const int before : { 3, 15 }) {
        for (const auto& [typed, hour] :
            { std::pair("7:05 am", 7), { "12:05 AM", 0 }, { "7:05p", 19 }, { "12:05 a", 0 } }) {
            field.setDateTime({ { 2026, 12, 27 }, { before, 30, 9 }, Qt::UTC });
            field.setFocus(Qt::TabFocusReason);
            // The entry starts at the hour, so the keys do not go into the month. Only hour,
            // minute and half of the day are typed; the 9 seconds expected below are those of the
            // old value.
            field.setSelectedSection(QDateTimeEdit::HourSection);
            QTest::keyClicks(&field, typed);
            field.clearFocus();
            EXPECT_EQ(field.time(), QTime(hour, 5, 9)) << typed;
        }
    }
}

TEST(DateTime, TakesADateWithAnySeparator)
{
    // The order lists the parts of the date as they are typed, whatever separators the format
    // shows. Typed times need not match the format either: "19:05:09" goes into a twelve-hour
    // format, and PM may follow the time where the format puts it first. The last row has no date,
    // so its time begins without a blank.
    const struct {
        const char* date;
        const char* order;
        const char* time;
        const char* typedTime;
    } formats[] = {
        { "M/d/yyyy", "Mdy", "h:mm:ss AP", " 7:05:09 PM" },
        { "dd/MM/yyyy", "dMy", "HH:mm:ss", " 19:05:09" },
        { "dd.MM.yyyy", "dMy", "HH:mm:ss", " 19:05:09" },
        { "yyyy-MM-dd", "yMd", "HH:mm:ss", " 19:05:09" },
        { "yyyy. M. d.", "yMd", "AP h:mm:ss", " 19:05:09" },
        { "yyyy/M/d", "yMd", "AP h:mm:ss", " PM 7:05:09" },
        { "d/M/yyyy", "dMy", "AP h:mm:ss", " 7:05:09 PM" },
        { "", "", "AP h:mm:ss", "19:05:09" },
    };
    // Days and months of one digit are here because a second digit could still follow them. 29
    // February 2028 is typed over 28 February 2027 among others, a year in which that day does not
    // exist.
    const QDate dates[] = { { 1985, 1, 3 }, { 1985, 5, 3 }, { 1985, 6, 17 }, { 2026, 1, 31 }, { 2028, 2, 29 },
        { 1999, 12, 31 }, { 2010, 10, 10 } };
    const QDateTime old[] = { { { 2026, 4, 15 }, { 15, 30 }, Qt::UTC },
        { { 2025, 1, 31 }, { 3, 30 }, Qt::UTC }, { { 2027, 2, 28 }, { 0, 0 }, Qt::UTC } };
    // For 3 January 1985 in the order "Mdy" with "/" this gives "1/3/1985", padded "01/03/1985",
    // and with two digits for the year "1/3/85". The cut from the right is applied to all parts,
    // but cannot shorten a day or month, as these have two digits at most and digitsOfYear is
    // never below 2.
    const auto written
        = [](QDate date, const QString& order, const QString& separator, bool isPadded, int digitsOfYear) {
              QStringList parts;
              for (const QChar part : order) {
                  const int number = part == 'y' ? date.year() : part == 'M' ? date.month() : date.day();
                  parts << QString("%1").arg(number, isPadded ? 2 : 1, 10, QChar('0')).right(digitsOfYear);
              }
              return parts.join(separator);
          };

    ShownWindow window;
    ASSERT_TRUE(QTest::qWaitForWindowActive(windowOf(window)));
    auto& picker = window.make<PKDateTimeWidget>("picker");
    picker.setFrame({ 10, 10, 200, 0 });
    auto& field = *static_cast<QDateTimeEdit*>(windowOf(picker));
    // Fixes the texts for the halves of the day, so that the typed "PM" is understood whatever the
    // system's language is.
    field.setLocale(QLocale("en_US"));
    for (const auto& format : formats) {
        for (const bool hasTime : { false, true }) {
            const bool hasDate = *format.date;
            if (!hasDate && !hasTime)
                continue;
            // Trimming removes the blank that would otherwise stand before the time in the row
            // without a date.
            field.setDisplayFormat(
                hasTime ? (QString(format.date) + ' ' + format.time).trimmed() : format.date);
            for (const QDate date : dates) {
                for (const char* separator : { "/", ".", "-", " ", ", " }) {
                    for (const auto& [isPadded, digits] :
                        { std::pair(false, 4), { true, 4 }, { false, 2 } }) {
                        QString typed = written(date, format.order, separator, isPadded, digits);
                        if (hasTime)
                            typed += format.typedTime;
                        for (const QDateTime& before : old) {
                            field.setDateTime(before);
                            field.setFocus(Qt::TabFocusReason);
                            QTest::keyClicks(&field, typed);
                            field.clearFocus();
                            // What the format does not show must survive: without a time the old
                            // 15:30 stays, and without a date the old day does. The assertion
                            // stops at the first miss, since the nested loops would otherwise
                            // repeat one fault many times over.
                            ASSERT_EQ(field.dateTime(),
                                QDateTime(hasDate ? date : before.date(),
                                    hasTime ? QTime(19, 5, 9) : before.time(), Qt::UTC))
                                << field.displayFormat().toStdString() << ": " << typed.toStdString()
                                << " over " << before.toString(Qt::ISODate).toStdString() << " gave "
                                << field.text().toStdString();
                        }
                    }
                }
            }
        }
    }
}

// Qt reads and mends the text of its field at many an occasion, and must not find one that is half typed.
TEST(DateTime, RandomKeysStayInSightUntilTheDateIsShownAgain)
{
    ShownWindow window;
    ASSERT_TRUE(QTest::qWaitForWindowActive(windowOf(window)));
    auto& picker = window.make<PKDateTimeWidget>("picker");
    picker.setFrame({ 10, 10, 300, 0 });
    auto& field = *static_cast<QDateTimeEdit*>(windowOf(picker));
    const auto& line = *field.findChild<QLineEdit*>();
    // The characters in the second string that are listed in commands stand for editing keys: 'v'
    // is Down, 'H' is Home and 'E' is End. The others, '/', '.' and 'p', are typed as they are.
    const std::string digits = "0123456789", others = "/.p\b<>^vHE";
    const std::map<char, Qt::Key> commands
        = { { '\b', Qt::Key_Backspace }, { '<', Qt::Key_Left }, { '>', Qt::Key_Right }, { '^', Qt::Key_Up },
              { 'v', Qt::Key_Down }, { 'H', Qt::Key_Home }, { 'E', Qt::Key_End } };
    const char* const formats[] = { "M/d/yyyy h:mm:ss AP", "dd.MM.yyyy HH:mm:ss", "yyyy. M. d. AP h:mm:ss" };
    // The seed is constant, so a failing round comes again with the same keys. Another call of
    // random anywhere in the loop changes all that follows it.
    std::mt19937 random(1);
    for (int round = soakRounds(300); round > 0; --round) {
        field.setDisplayFormat(formats[random() % std::size(formats)]);
        field.setDateTime({ QDate(1990, 1, 1).addDays(random() % 20000), QTime(random() % 24, 30), Qt::UTC });
        field.setFocus(Qt::TabFocusReason);
        std::string typed;
        for (int count = 0; count < 20; ++count) {
            // This must remain a reference: the check below compares its address with that of
            // others to learn whether a digit was typed, and a copy would match neither string.
            const std::string& kind = random() % 2 ? digits : others;
            const char key = kind[random() % kind.size()];
            const QString before = field.text();
            typed += key;
            if (const auto command = commands.find(key); command != commands.end())
                QTest::keyClick(&field, command->second);
            else
                QTest::keyClick(&field, key);
            // A digit has to stand right before the caret after its key. Two exceptions are
            // allowed: a selection, as when the entry has moved on to the next section, and a text
            // that did not change, as when the digit was refused. Editing keys and separators are
            // exempt from the check.
            const bool isInSight = field.text().left(line.cursorPosition()).endsWith(QLatin1Char(key));
            ASSERT_TRUE(&kind == &others || isInSight || line.hasSelectedText() || field.text() == before)
                << typed << " shows " << field.text().toStdString();
        }
        field.clearFocus();
        // However wild the keys were, leaving must bring text and value together again.
        ASSERT_EQ(field.text(), field.locale().toString(field.dateTime(), field.displayFormat())) << typed;
    }
}

TEST(Progress, ShowsWholeStepsAndStandsStillWithoutALength)
{
    ShownWindow window;
    auto& progress = *window.make<PKProgressWidget>("progress").nativeWidget();
    progress.setRange(0, 100);
    // The value is rounded to a whole step, not cut: 42.6 becomes 43.
    progress.setValue(42.6);
    EXPECT_EQ(progress.value(), 43);
    progress.setRange(0, 0);
    EXPECT_EQ(progress.value(), 0);
    // Qt draws a bar whose minimum and maximum are both 0 as a moving busy sign. The bar's own
    // range must therefore stay open even when the widget's range is empty.
    const auto& bar = *static_cast<QProgressBar*>(progress.window());
    EXPECT_LT(bar.minimum(), bar.maximum());
}

namespace {
class ConsoleWidget : public PKWidgetBase {
public:
    explicit ConsoleWidget(PKCustomWidget* parent)
        : PKWidgetBase("PANativeConsoleWidget", parent)
    {
        setFrame({ 0, 0, 300, 200 });
    }
    // The cast is to a reference, so a native widget of another type throws std::bad_cast here
    // instead of yielding a null pointer.
    PKNativeConsoleWidget& peer() { return dynamic_cast<PKNativeConsoleWidget&>(*nativeWidget()); }
};

// Gives each test a console that holds "Sum of tss\n# ". These are 13 characters, so position 13
// is where a command begins. The members are initialized in the order of their declaration, and
// each of the three needs the one before it.
struct Console : testing::Test {
    Console()
    {
        console.appendText("Sum of tss\n");
        console.showPrompt();
    }
    std::string text() { return view.toPlainText().toStdString(); }
    void select(int start, int end)
    {
        // textCursor returns a copy, which has no effect until it is set again. With equal ends
        // this places the caret without selecting anything.
        QTextCursor cursor = view.textCursor();
        cursor.setPosition(start);
        cursor.setPosition(end, QTextCursor::KeepAnchor);
        view.setTextCursor(cursor);
    }

    ShownWindow window;
    PKNativeConsoleWidget& console = window.make<ConsoleWidget>("console").peer();
    QPlainTextEdit& view = *static_cast<QPlainTextEdit*>(console.window());
};
} // namespace

TEST_F(Console, HandsOverWhatWasTypedAfterThePrompt)
{
    QTest::keyClicks(&view, "sum(tss)");
    QTest::keyClick(&view, Qt::Key_Return);
    EXPECT_EQ(window.actions, Actions { "console command sum(tss)" });
    // The output has no line end of its own, so showPrompt has to begin a new line; after text
    // that ends in one it adds none. An emptied console gets one too, hence the "\n# " below.
    console.appendText("285");
    console.showPrompt();
    EXPECT_EQ(text(), "Sum of tss\n# sum(tss)\n285\n# ");
    console.clear();
    console.showPrompt();
    EXPECT_EQ(text(), "\n# ");
    // An empty command is still handed over, without a trailing blank after the word "command".
    QTest::keyClick(&view, Qt::Key_Return);
    EXPECT_EQ(window.actions.back(), "console command");
}

TEST_F(Console, IsCopiedAsItsText)
{
    // Although an image is asked for, a console has to put its characters on the clipboard.
    window.childNamed("console")->copyImage();
    EXPECT_EQ(QGuiApplication::clipboard()->text(), "Sum of tss\n# ");
}

TEST_F(Console, OffersPlainTextAloneWithPlainNumbersSaveInACommand)
{
    // The text goes on behind the prompt, so its first line counts as a command and keeps "1,234"
    // as written. In the output "2,345" fills its column and loses the comma, while "1,234 rows"
    // is more than a number and keeps it. The end 99 below is cut to the length of the text.
    console.appendText("1,234\n2,345\t1,234 rows\n");
    const struct {
        int start, end;
        const char* text;
    } cases[] = {
        { 11, 99, "# 1,234\n2345\t1,234 rows\n" },
        { 13, 18, "1,234" },
        { 19, 24, "2345" },
    };
    for (const auto& test : cases) {
        select(test.start, std::min(test.end, int(text().size())));
        view.copy();
        const QMimeData& offered = *QGuiApplication::clipboard()->mimeData();
        // The list must have this one entry, so that a program pasting the text finds no formatted
        // variant to prefer.
        EXPECT_EQ(offered.formats(), QStringList("text/plain"));
        EXPECT_EQ(offered.text(), test.text);
    }
}

TEST_F(Console, LetsTabLeave)
{
    QWidget& other = *windowOf(window.make<ConsoleWidget>("other"));
    view.setFocus();
    QTest::keyClick(&view, Qt::Key_Tab);
    EXPECT_EQ(view.window()->focusWidget(), &other);
    // The Tab key must not have left a tab character in the command either.
    EXPECT_EQ(text(), "Sum of tss\n# ");
}

TEST_F(Console, TakesTheKeyboardFromTheTabsAlone)
{
    // Both widgets are on the stack though they have a parent. They are destroyed before the
    // fixture's window and take themselves off its list of children, so nothing is deleted twice.
    PATabStrip tabs(view.parentWidget());
    QLineEdit filter(view.parentWidget());
    for (QWidget* before : std::initializer_list<QWidget*> { &tabs, &filter }) {
        // The console is hidden first, because it is being shown again that may move the focus. It
        // may take it from the tabs, but not from a line in which someone could be typing.
        view.hide();
        before->show();
        before->setFocus();
        view.show();
        EXPECT_EQ(view.window()->focusWidget(), before == &tabs ? &view : before);
    }
}

TEST_F(Console, ChangesNothingBeforeThePromptsEnd)
{
    const std::string output = "Sum of tss\n# ";
    QTest::keyClicks(&view, "a b");
    const int end = int(output.size()) + 3;
    QApplication::clipboard()->setText("1\n2");
    // The output with its prompt ends at end - 3. Typing with the caret at 3 goes to the command's
    // end: "a bc". A selection that reaches from the output into the command is not deleted, and
    // pasting over it appends, with the line break turned into a blank: "a b1 2". Backspace with
    // only output selected takes the last character of the command. Home stops behind the prompt,
    // and undo takes nothing back.
    const struct {
        int start, end;
        std::function<void()> act;
        const char* command;
    } cases[] = {
        { 3, 3, [&] { QTest::keyClicks(&view, "c"); }, "a bc" },
        { 3, 6, [&] { QTest::keyClick(&view, Qt::Key_Delete); }, "a b" },
        { 3, end, [&] { QTest::keyClick(&view, Qt::Key_Delete); }, "a b" },
        { 3, end, [&] { view.cut(); }, "a b" },
        { 3, end, [&] { QTest::keyClick(&view, Qt::Key_V, Qt::ControlModifier); }, "a b1 2" },
        { 0, 5, [&] { QTest::keyClick(&view, Qt::Key_Backspace); }, "a " },
        { end - 3, end - 3, [&] { QTest::keyClick(&view, Qt::Key_Backspace); }, "a b" },
        { end - 3, end, [&] { QTest::keyClick(&view, Qt::Key_Backspace); }, "" },
        { end - 3, end - 3, [&] { QTest::keyClick(&view, Qt::Key_Backspace, Qt::ControlModifier); }, "a b" },
        { end, end, [&] { QTest::keyClick(&view, Qt::Key_Backspace, Qt::ControlModifier); }, "a " },
        { end, end, [&] { QTest::keyClick(&view, Qt::Key_Z, Qt::ControlModifier); }, "a b" },
        { end, end,
            [&] {
                QTest::keyClick(&view, Qt::Key_Home);
                QTest::keyClicks(&view, "c");
            },
            "ca b" },
        { end, end,
            [&] {
                QTest::keyClick(&view, Qt::Key_Home, Qt::ShiftModifier);
                QTest::keyClicks(&view, "c");
            },
            "c" },
    };
    for (size_t i = 0; i < std::size(cases); ++i) {
        // Each case starts from the same text. The selection has to come after the typing, since
        // the keys move the caret.
        console.clear();
        console.appendText("Sum of tss\n");
        console.showPrompt();
        QTest::keyClicks(&view, "a b");
        select(cases[i].start, cases[i].end);
        cases[i].act();
        EXPECT_EQ(text(), output + cases[i].command) << i;
    }
}

TEST(Gallery, Consoles)
{
    writeGalleryPicture("console", { 420, 150 }, [](ShownWindow& window) {
        auto& widget = window.make<ConsoleWidget>("console");
        widget.setFrame({ 10, 10, 400, 130 });
        PKNativeConsoleWidget& console = widget.peer();
        console.setBackgroundColor(PKApp::current()->paletteColor(12));
        console.setTextColor(PKApp::current()->paletteColor(0));
        console.appendText("Sum of tss\n");
        console.showPrompt();
        // The first line continues the prompt's line and so looks like a typed command, with its
        // answer below.
        console.appendText("tss\nx\ty\n01.05.2019\t285.3\n02.05.2019\t97.1\n(2 rows)\n");
        console.showPrompt();
    });
}
