/*
 * Turns what a person does into attempts that are repeated until one succeeds or the patience runs
 * out. The calls come in on the thread of the story; succeeds() posts each attempt to the thread
 * of the program and blocks until the answer is back. Gestures share one path: a search finds the
 * spot, reach() makes sure that it can be hit, and only then does the gesture run. Checks of text
 * and rows look at the screen in the same way but touch nothing.
 */
#include "journey/driver/Person.h"

#include "core/app/PKApp.h"
#include "core/text/formatString.h"
#include "journey/driver/hands.h"
#include "platform/controls/PANativePeer.h"
#include "platform/qtTexts.h"

#include <QAbstractButton>
#include <QAbstractItemView>
#include <QApplication>
#include <QComboBox>
#include <QMenuBar>
#include <QMessageBox>
#include <QMimeData>
#include <QUrl>

#include <algorithm>
#include <future>
#include <thread>

namespace {

constexpr std::chrono::seconds patience(60); // under a sanitizer, on a machine that does much else
constexpr std::chrono::milliseconds betweenLooks(10);

// The second call comes after the first, or inside of it when that runs an event loop of its own.
bool succeeds(const Person::Attempt& attempt)
{
    // Starts as false so that an attempt which is still inside a dialog counts as a success: the
    // second call then runs in the loop of that dialog and finds no failure. Both values are
    // shared because the attempt may end long after this function has returned.
    const auto hasFailed = std::make_shared<bool>(false);
    const auto answer = std::make_shared<std::promise<bool>>();
    std::future<bool> answered = answer->get_future();
    PKApp::current()->callLater([=] { *hasFailed = !attempt(); });
    PKApp::current()->callLater([=] { answer->set_value(!*hasFailed); });
    // Blocks, so it must not be called on the thread of the program, which has to run the two
    // calls.
    return answered.get();
}

// A false answer means that nothing has been touched yet, so trying again can't repeat a gesture.
Person::Attempt gestureAt(Person::Search search, std::function<void(const Spot&)> gesture)
{
    return [=] {
        const FoundSpot spot = search();
        if (!reach(spot))
            return false;
        gesture(*spot);
        return true;
    };
}

// Serves menus and menu bars alike. A null menu has no items, so the caller goes on waiting. The
// dots are taken off both sides: "Open" finds "Open..." and the other way round.
template <class Menu> FoundSpot spotOfItem(Menu* menu, const std::string& title)
{
    for (QAction* item : menu ? menu->actions() : QList<QAction*>()) {
        if (item->isEnabled() && item->iconText().remove("...") == toQString(title).remove("..."))
            return Spot { menu, menu->actionGeometry(item).center() };
    }
    return std::nullopt;
}

std::optional<int> indexOfChoice(const QComboBox& box, const std::string& phrase)
{
    for (int index = 0; index < box.count(); ++index) {
        if (says(box.itemText(index).toStdString(), phrase))
            return index;
    }
    return std::nullopt;
}

} // namespace

void Person::waitsUntil(const std::string& what, Attempt attempt)
{
    // The time is checked only after an attempt has failed, so there is at least one look, however
    // slow the machine.
    const auto end = std::chrono::steady_clock::now() + patience;
    while (!succeeds(attempt)) {
        if (std::chrono::steady_clock::now() > end) {
            std::string screen;
            // The screen may only be read on the thread of the program, so this goes through
            // succeeds() too. The comma makes the answer true whatever the text is.
            succeeds([&] { return screen = describeScreen(), true; });
            throw Stuck(formatString("She waited in vain until %s. The screen shows:\n%s", what, screen));
        }
        std::this_thread::sleep_for(betweenLooks);
    }
}

void Person::clicks(const std::string& what, Search search, Qt::MouseButton button)
{
    waitsUntil("she can click " + what, gestureAt(search, [=](const Spot& spot) { clickAt(spot, button); }));
}

void Person::doubleClicks(const std::string& what, Search search)
{
    waitsUntil("she can double-click " + what, gestureAt(search, doubleClickAt));
}

void Person::pointsAt(const std::string& what, Search search)
{
    waitsUntil("she can point at " + what, gestureAt(search, moveMouseTo));
}

void Person::sees(const std::string& name, const std::string& phrase)
{
    // May refer to the arguments, unlike the gestures: looking opens no dialog, so the attempt is
    // over before this function returns.
    waitsUntil(formatString("%s says \"%s\"", name, phrase), [&] {
        PKWidgetBase* const widget = shownWidget(name);
        return widget && says(textOf(*widget), phrase);
    });
}

void Person::seesNo(const std::string& name)
{
    waitsUntil(name + " is gone", [&] { return !shownWidget(name); });
}

void Person::seesRows(const std::string& list, const Texts& phrases)
{
    // The list has to be shown as well, since rowsOf() is also empty for a missing one and would
    // pass for a list without rows.
    waitsUntil(formatString("%s lists \"%s\"", list, joinStrings(" | ", phrases)),
        [&] { return shownWidget(list) && std::ranges::equal(rowsOf(list), phrases, says); });
}

void Person::clicks(const std::string& name)
{
    clicks(name, [=] { return middleOf(shownWidget(name)); });
}

void Person::clicksText(const std::string& widget, const std::string& text)
{
    clicks(text + " in " + widget, [=] { return spotOfText(shown<PKCustomWidget>(widget), text); });
}

void Person::clicksRow(const std::string& list, const std::string& phrase)
{
    clicks(phrase + " in " + list, [=] { return spotOfRow(list, phrase); });
}

void Person::doubleClicksRow(const std::string& list, const std::string& phrase)
{
    doubleClicks(phrase + " in " + list, [=] { return spotOfRow(list, phrase); });
}

void Person::types(const std::string& field, const std::string& text)
{
    // The old text is deleted by a key of its own, so an empty text leaves an empty field. Tab
    // moves the focus on when all is typed.
    waitsUntil("she can type into " + field,
        gestureAt([=] { return middleOf(shownWidget(field)); },
            [=](const Spot& spot) {
                clickAt(spot);
                pressKey(Qt::CTRL | Qt::Key_A);
                pressKey(Qt::Key_Backspace);
                typeText(toQString(text));
                pressKey(Qt::Key_Tab);
            }));
}

void Person::types(const std::string& text)
{
    waitsUntil("a field has the focus",
        [=] { return QApplication::focusWidget() && (typeText(toQString(text)), true); });
}

void Person::turnsTo(const std::string& name)
{
    // Takes two looks or more when another window has the focus: activate() asks for the change
    // and answers false, and a later look finds it done.
    waitsUntil("the window of " + name + " is active", [&] {
        const PKWidgetBase* const widget = shownWidget(name);
        return widget && activate(windowOf(*widget)->window());
    });
}

void Person::presses(QKeyCombination key)
{
    waitsUntil(
        "a window has the focus", [=] { return QApplication::activeWindow() && (pressKey(key), true); });
}

void Person::picks(const std::string& pullDown, const std::string& phrase)
{
    // Null until the box is shown and has the choice, so she also waits for a list that is filled
    // late.
    const auto boxWithChoice = [=]() -> QComboBox* {
        const PKWidgetBase* const widget = shownWidget(pullDown);
        auto* const box = widget ? qobject_cast<QComboBox*>(windowOf(*widget)) : nullptr;
        return box && indexOfChoice(*box, phrase) ? box : nullptr;
    };
    const auto arrow = [=]() -> FoundSpot {
        QComboBox* const box = boxWithChoice();
        if (!box)
            return std::nullopt;
        // A point near the right edge: in a box of 120 by 24 pixels it is (112, 12).
        return Spot { box, { box->width() - box->height() / 3, box->height() / 2 } };
    };
    // For a moment after it has dropped down, a list takes no click.
    waitsUntil(formatString("%s offers \"%s\"", pullDown, phrase), gestureAt(arrow, [=](const Spot& spot) {
        // Can't be empty here, as the search has found the choice in this same attempt. Home goes
        // to the first entry, so index 2 takes two steps down. Each entry must therefore take
        // exactly one step.
        const int index = *indexOfChoice(*boxWithChoice(), phrase);
        clickAt(spot);
        pressKey(Qt::Key_Home);
        for (int step = 0; step < index; ++step)
            pressKey(Qt::Key_Down);
        pressKey(Qt::Key_Return);
    }));
}

void Person::chooses(const std::string& item)
{
    clicks(item + " in a menu",
        [=] { return spotOfItem(qobject_cast<QMenu*>(QApplication::activePopupWidget()), item); });
}

void Person::choosesFromMenuBar(const std::string& menu, const std::string& item)
{
    clicks("the menu " + menu,
        [=] { return spotOfItem(mainWindow() ? mainWindow()->menuBar() : nullptr, menu); });
    // Waits by itself until the click has opened the menu, as it looks for the active popup.
    chooses(item);
}

void Person::answers(const std::string& question, const std::string& title)
{
    clicks(formatString("%s in a box that says \"%s\"", title, question), [=]() -> FoundSpot {
        const auto* box = qobject_cast<QMessageBox*>(QApplication::activeModalWidget());
        // Text and informative text are joined by a blank, so a part of either will do. The button
        // below must match in full.
        if (!box || !(box->text() + ' ' + box->informativeText()).contains(toQString(question)))
            return std::nullopt;
        for (QAbstractButton* button : box->buttons()) {
            if (button->text() == toQString(title))
                return Spot { button, button->rect().center() };
        }
        return std::nullopt;
    });
}

void Person::drops(const Texts& paths)
{
    waitsUntil("the window takes the files", [=] {
        QList<QUrl> addresses;
        for (const std::string& path : paths)
            addresses << QUrl::fromLocalFile(toQString(path));
        // The data may live on the stack because dropAt() has delivered its events when it
        // returns.
        QMimeData files;
        files.setUrls(addresses);
        const FoundSpot spot = middleOf(shownWidget("root"));
        return reach(spot) && dropAt(*spot, files);
    });
}

void Person::quits()
{
    // Keys go to whatever window has the focus, so the main one must have it before the shortcut
    // is pressed.
    turnsTo("root");
    presses(Qt::CTRL | Qt::Key_Q);
}
