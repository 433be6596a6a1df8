#pragma once

#include "journey/driver/eyes.h"

#include <functional>
#include <QKeyCombination>
#include <stdexcept>

// The person at the keyboard. She has a thread of her own, so her story reads straight on while the program
// sits in a dialog or a menu. She finds things by their names or by what they say, and waits until they are
// there; what never comes ends her story with Stuck, which tells what the screen showed instead.
class Person {
public:
    struct Stuck : std::runtime_error {
        using runtime_error::runtime_error;
    };
    using Texts = std::vector<std::string>;

    // Runs on the program's thread, again and again until it answers true, or has opened a dialog or a menu.
    // So what it uses after a gesture it must own.
    using Attempt = std::function<bool()>;
    void waitsUntil(const std::string& what, Attempt);
    using Search = std::function<FoundSpot()>;
    void clicks(const std::string& what, Search, Qt::MouseButton = Qt::LeftButton);
    void doubleClicks(const std::string& what, Search);
    void pointsAt(const std::string& what, Search);

    void sees(const std::string& widget, const std::string& phrase);
    void seesNo(const std::string& widget);
    void seesRows(const std::string& list, const Texts& phrases); // these and no others, in this order

    void clicks(const std::string& widget);
    void clicksText(const std::string& widget, const std::string& text); // that the widget has drawn
    void clicksRow(const std::string& list, const std::string& phrase);
    void doubleClicksRow(const std::string& list, const std::string& phrase);
    void types(const std::string& field, const std::string& text); // over what is there, and leaves it
    void types(const std::string& text); // where the focus is
    void turnsTo(const std::string& widget); // its window gets the keys
    void presses(QKeyCombination);
    void picks(const std::string& pullDown, const std::string& phrase);
    void chooses(const std::string& item); // of the menu that is open
    void choosesFromMenuBar(const std::string& menu, const std::string& item);
    void answers(const std::string& question, const std::string& button); // a part of what a box says
    void drops(const Texts& paths); // on the main window
    void quits();
};
