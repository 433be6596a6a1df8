#pragma once

#include "core/time/PKDateTime.h"

#include <map>
#include <optional>
#include <string>
#include <vector>

// A date or a time while it is typed, part by part in the order in which it is shown. Every key leaves a
// valid moment. Digits that are no valid part, a 13th month or an unfinished year, stay visible until they
// are mended, but do not count.
class TypedDateTime {
public:
    enum class Part { Year, Month, Day, Hour, Minute, Second, HalfOfDay };
    // The halves of the day on a 12-hour clock, in lower case and without dots
    struct HalfNames {
        std::string morning;
        std::string evening;
    };

    TypedDateTime(std::vector<Part> order, HalfNames, const PKDateTime& before);

    PKDateTime moment() const;
    bool isMoment() const; // false while it shows an unfinished year, or a 31st of February
    Part part() const { return _order[_place]; } // that the next key goes to
    bool hasOpenDigits() const { return !_digits.empty(); } // more may follow
    // The digits as they were typed, where the moment says something else; else empty.
    std::string digitsOf(Part) const;

    void choose(Part); // with the mouse or an arrow key
    void typeDigit(int);
    void typeSeparator();
    void typeLetter(std::string_view lowerCase);
    void erase(); // as Backspace does in any text, also where typing has gone on to the next part
    bool endPart(); // false when its digits are not valid
    void goRight(); // as arrow keys do
    void goLeft();
    void finish();

private:
    struct Ended {
        size_t place;
        std::string digits;
        bool hasSeparator = false; // after the digits; Backspace removes it first
    };

    std::optional<int> typedNumber() const;
    bool isOnDial() const;
    bool takeDigits();
    void goOn();

    std::vector<Part> _order;
    HalfNames _halfNames;
    std::map<Part, int> _before; // what a part goes back to when its digits are erased
    std::map<Part, int> _numbers; // what was typed, over what was there before
    uint32_t _milliseconds; // which nobody types
    size_t _place = 0;
    std::string _digits; // of the part being typed
    std::string _letters; // of the half of the day
    bool _isRefused = false; // the digits are not valid; no other is taken until one is erased
    std::vector<Ended> _ended; // the parts that Backspace goes back to
};
