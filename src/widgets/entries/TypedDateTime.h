#pragma once

#include "core/time/PKDateTime.h"

#include <map>
#include <optional>
#include <string>
#include <vector>

// A date or a time while it is typed, part by part in the order in which it is shown. Every key leaves a
// valid moment. What can be no part of one, a 13th month or half a year, stays to be read until it is mended,
// and counts for nothing.
class TypedDateTime {
public:
    enum class Part { Year, Month, Day, Hour, Minute, Second, HalfOfDay };
    // What a clock with two halves calls them, in lower case and without dots
    struct HalfNames {
        std::string morning;
        std::string evening;
    };

    TypedDateTime(std::vector<Part> order, HalfNames, const PKDateTime& before);

    PKDateTime moment() const;
    bool isMoment() const; // false while it shows half a year, or a 31st of February
    Part part() const { return _order[_place]; } // that the next key goes to
    bool hasOpenDigits() const { return !_digits.empty(); } // to which others may come
    // What the part shows as it was typed, where the moment says something else; else empty.
    std::string digitsOf(Part) const;

    void choose(Part); // with the mouse or an arrow key
    void typeDigit(int);
    void typeSeparator();
    void typeLetter(std::string_view lowerCase);
    void erase(); // as Backspace does in any text, also where typing has gone on to the next part
    bool endPart(); // false when its digits are no such part
    void goRight(); // as arrow keys do
    void goLeft();
    void finish();

private:
    struct Ended {
        size_t place;
        std::string digits;
        bool hasSeparator = false; // behind the digits, which Backspace takes away first
    };

    std::optional<int> typedNumber() const;
    bool isOnDial() const;
    bool takeDigits();
    void goOn();

    std::vector<Part> _order;
    HalfNames _halfNames;
    std::map<Part, int> _before; // what a part is again when its digits are erased
    std::map<Part, int> _numbers; // what was typed, over what was there before
    uint32_t _milliseconds; // which nobody types
    size_t _place = 0;
    std::string _digits; // of the part in hand
    std::string _letters; // of the half of the day
    bool _isRefused = false; // the part in hand, which takes no other digit until one is erased
    std::vector<Ended> _ended; // the parts that Backspace goes back to
};
