#include "widgets/entries/TypedDateTime.h"

#include "core/time/fullYear.h"

#include <algorithm>
#include <cstdlib>

namespace {
struct NumberRange {
    int first;
    int last;
    size_t digits = 2;
};

NumberRange rangeOf(TypedDateTime::Part part)
{
    using enum TypedDateTime::Part;
    switch (part) {
    case Year:
        return { 1901, 2099, 4 }; // the calendar of PKDate
    case Month:
        return { 1, 12 };
    case Day:
        return { 1, 31 };
    case Hour:
        return { 0, 23 };
    default:
        return { 0, 59 };
    }
}
} // namespace

TypedDateTime::TypedDateTime(std::vector<Part> order, HalfNames halfNames, const PKDateTime& before)
    : _order(std::move(order))
    , _halfNames(std::move(halfNames))
    , _before { { Part::Year, before.date.year() }, { Part::Month, before.date.month() },
        { Part::Day, before.date.day() }, { Part::Hour, before.time.hour() },
        { Part::Minute, before.time.minute() }, { Part::Second, before.time.second() } }
    , _numbers(_before)
    , _milliseconds(before.time.millisecond())
{
}

PKDateTime TypedDateTime::moment() const
{
    std::map<Part, int> numbers = _numbers;
    const bool mayCount = part() != Part::Year; // the first two digits of a year are no year yet
    if (const auto typed = typedNumber(); typed && mayCount)
        numbers[part()] = *typed;
    PKDateTime moment;
    // Falls back to the month's last day: the 31st may be typed before its month, and the 29th of February
    // before its year.
    uint32_t day = uint32_t(numbers[Part::Day]);
    while (!moment.date.setDate(uint32_t(numbers[Part::Year]), uint32_t(numbers[Part::Month]), day))
        --day;
    moment.time.setTime(uint32_t(numbers[Part::Hour]), uint32_t(numbers[Part::Minute]),
        uint32_t(numbers[Part::Second]), _milliseconds);
    return moment;
}

bool TypedDateTime::isMoment() const
{
    const auto typed = typedNumber();
    const int day = part() == Part::Day && typed ? *typed : _numbers.at(Part::Day);
    return (_digits.empty() || typed) && day == int(moment().date.day());
}

std::string TypedDateTime::digitsOf(Part part) const
{
    if (part == this->part() && !_digits.empty())
        return _digits;
    const int day = _numbers.at(Part::Day);
    return part == Part::Day && day > int(moment().date.day()) ? std::to_string(day) : std::string();
}

void TypedDateTime::choose(Part part)
{
    const auto chosen = std::ranges::find(_order, part);
    if (part == this->part() || chosen == _order.end())
        return;
    _place = size_t(chosen - _order.begin());
    _digits.clear();
    _isRefused = false;
    _ended.clear();
}

void TypedDateTime::typeDigit(int digit)
{
    if (part() == Part::HalfOfDay) { // which may stand before the hour
        if (_place + 1 == _order.size())
            return;
        ++_place;
    }
    if (_isRefused)
        return;
    _digits += std::to_string(digit);
    // Goes on only after the last digit, even if none fits after a 7: "7:75" is no time, and not 7:07:05.
    if (_digits.size() == rangeOf(part()).digits)
        goOn();
}

// Goes on to the next part, unless typing has done so already after the last digit.
void TypedDateTime::typeSeparator()
{
    if (!_digits.empty())
        goOn();
    if (_digits.empty() && !_ended.empty())
        _ended.back().hasSeparator = true;
}

// Chooses the half of the day. One letter is enough where the names of the halves begin differently, also
// after a time without seconds: "7:05 p".
void TypedDateTime::typeLetter(std::string_view letter)
{
    const auto begins = [&](const std::string& name) { return isOnDial() && name.starts_with(_letters); };
    const auto isOfHalf = [&] { return begins(_halfNames.morning) || begins(_halfNames.evening); };
    _letters += letter;
    if (!isOfHalf())
        _letters = letter;
    if (!isOfHalf())
        return typeSeparator(); // "7h05"
    if (!endPart())
        return;
    choose(Part::HalfOfDay);
    const bool isEvening = begins(_halfNames.evening);
    if (isEvening == begins(_halfNames.morning))
        return;
    for (auto* numbers : { &_before, &_numbers }) // the half stays when an hour is typed and erased
        (*numbers)[Part::Hour] = (*numbers)[Part::Hour] % 12 + (isEvening ? 12 : 0);
}

void TypedDateTime::erase()
{
    _isRefused = false;
    if (!_digits.empty())
        _digits.pop_back();
    else if (!_ended.empty()) {
        const Ended last = std::move(_ended.back());
        _ended.pop_back();
        _place = last.place;
        _digits = last.digits;
        if (!last.hasSeparator)
            _digits.pop_back();
    } else
        return;
    _numbers[part()] = _before[part()];
}

bool TypedDateTime::endPart()
{
    const bool isPart = takeDigits();
    if (isPart)
        _ended.clear();
    return isPart;
}

bool TypedDateTime::takeDigits()
{
    if (_digits.empty())
        return true;
    const auto number = typedNumber();
    _isRefused = !number;
    if (!number)
        return false;
    _numbers[part()] = *number;
    _digits.clear();
    return true;
}

void TypedDateTime::goRight()
{
    if (!_digits.empty())
        goOn();
    else if (_place + 1 < _order.size())
        choose(_order[_place + 1]);
}

void TypedDateTime::goLeft()
{
    if (!_digits.empty())
        endPart();
    else if (_place > 0)
        choose(_order[_place - 1]);
}

void TypedDateTime::finish()
{
    if (!endPart()) { // invalid digits bring back the old date
        _digits.clear();
        _numbers = _before;
    }
}

void TypedDateTime::goOn()
{
    const std::string digits = _digits;
    if (!takeDigits())
        return;
    _ended.push_back({ _place, digits });
    _place = std::min(_place + 1, _order.size() - 1);
}

// The number that the digits so far stand for, or nothing when the part cannot be that. On a 12-hour clock 7
// is an hour of the half that is shown, and 19 is one of the evening.
std::optional<int> TypedDateTime::typedNumber() const
{
    if (_digits.empty())
        return {};
    const NumberRange range = rangeOf(part());
    int number = std::atoi(_digits.c_str());
    if (part() == Part::Year)
        number = int(fullYear(uint32_t(number), _digits.size()));
    if (number < range.first || number > range.last)
        return {};
    return part() == Part::Hour && number <= 12 && isOnDial()
        ? number % 12 + _numbers.at(Part::Hour) / 12 * 12
        : number;
}

bool TypedDateTime::isOnDial() const
{
    return std::ranges::count(_order, Part::HalfOfDay) > 0;
}
