#include "core/units/parseEntry.h"

#include "core/app/PKApp.h"
#include "core/keys.h"
#include "core/text/characters.h"
#include "core/text/text.h"
#include "core/units/numericUnits.h"
#include "core/units/timeUnits.h"

#include <algorithm>
#include <cctype>
#include <cmath>

namespace {
// Turns digits of other scripts, which some keyboards type, into 0 to 9.
std::string withPlainDigits(std::string_view text)
{
    // Arabic, Persian, Hindi, Bengali and the wide ones of Japanese
    constexpr char32_t zeros[] = { 0x0660, 0x06F0, 0x0966, 0x09E6, 0xFF10 };
    std::string plain;
    for (size_t start = 0, end = 0; start < text.size(); start = end) {
        const char32_t character = nextCharacter(text, end);
        const auto zero = std::ranges::find_if(
            zeros, [&](char32_t zero) { return zero <= character && character < zero + 10; });
        if (zero != std::end(zeros))
            plain += char('0' + (character - *zero));
        else
            plain += text.substr(start, end - start);
    }
    return plain;
}

bool hasOnlyDigits(std::string_view text)
{
    return text.find_first_not_of("0123456789") == text.npos;
}

// Replaces the user's own marks between thousands, and the blanks and apostrophes of other languages, none of
// which has them before a fraction.
std::string replaceThousandsMarks(std::string text, std::string_view replacement)
{
    const std::string separator = PKApp::current()->thousandsSeparator();
    for (const char* mark : { separator.c_str(), " ", "\u00A0", "\u202F", "'", "\u2019" })
        replaceAll(text, mark, replacement);
    return text;
}

// With "_" between thousands and "." before the fraction, whatever the user's language writes there.
std::string withPlainMarks(std::string text)
{
    replaceAll(text, "_", "?");
    text = replaceThousandsMarks(text, "_");
    if (PKApp::current()->decimalPoint() != ".")
        replaceAll(text, ".", "?");
    replaceAll(text, PKApp::current()->decimalPoint(), ".");
    return text;
}

// Separators must stand between thousands: "72,5" has another language's decimal point, and is not 725. India
// has groups of two.
bool isGroupedDigits(std::string_view whole)
{
    if (hasOnlyDigits(whole))
        return true;
    const std::vector<std::string> groups = splitString(whole, '_');
    if (whole.ends_with('_') || whole.starts_with('0') || !std::ranges::all_of(groups, hasOnlyDigits))
        return false;
    const auto hasLength = [](size_t least) {
        return [least](const std::string& group) { return group.size() >= least && group.size() <= 3; };
    };
    return hasLength(1)(groups.front()) && std::all_of(groups.begin() + 1, groups.end(), hasLength(2))
        && hasLength(3)(groups.back());
}

bool isUnsignedNumber(std::string_view text)
{
    const size_t point = std::min(text.find('.'), text.size());
    const std::string_view whole = text.substr(0, point);
    const std::string_view fraction = text.substr(std::min(point + 1, text.size()));
    return !(whole.empty() && fraction.empty()) && isGroupedDigits(whole) && hasOnlyDigits(fraction);
}

bool areClock(const PKUnits& units)
{
    return dynamic_cast<const PKDurationUnits*>(&units) || dynamic_cast<const PKPaceUnits*>(&units);
}

bool isNumberIn(const PKUnits& units, const std::string& number)
{
    const std::string text = withPlainMarks(number);
    if (areClock(units) && text.find(':') != text.npos)
        return std::ranges::all_of(splitString(text, ':'), isUnsignedNumber);
    if (const size_t slash = text.find('/');
        slash != text.npos && dynamic_cast<const PKBalanceUnits*>(&units))
        return isUnsignedNumber(text.substr(0, slash)) && isUnsignedNumber(text.substr(slash + 1));
    return isUnsignedNumber(text.substr(text.starts_with('-') || text.starts_with('+') ? 1 : 0));
}

std::string withoutLabel(std::string_view label, const std::string& text)
{
    const size_t length = text.size() - std::min(text.size(), label.size());
    // The digit at the end of a custom label may as well belong to the number.
    const bool hasLabel = !label.empty() && !std::isdigit(uint8_t(label.back()))
        && equalsIgnoreCase(std::string_view(text).substr(length), label);
    return hasLabel ? trimmedText(text.substr(0, length)) : text;
}

std::string withoutLabel(const PKUnits& units, const std::string& text)
{
    std::string number = withoutLabel(units.label(), text);
    // People also write a pace in "min/km" as "4:35 /km".
    const size_t slash = units.label().find('/');
    if (number == text && slash != std::string::npos && dynamic_cast<const PKPaceUnits*>(&units))
        number = withoutLabel(units.label().substr(slash), number);
    return number;
}

// The length of an hour, a minute or a second, by the names that people write; 0 for any other name.
double secondsIn(std::string_view name)
{
    static const std::pair<double, std::vector<std::string_view>> parts[] = {
        { 3600, { "h", "hr", "hrs", "hour", "hours", "std", "stunde", "stunden", "heure", "heures" } },
        { 60, { "m", "min", "mins", "minute", "minutes", "minuten", "mn", "'", "’", "′", "´" } },
        { 1, { "s", "sec", "secs", "second", "seconds", "sek", "sekunden", "\"", "''", "”", "″" } },
    };
    std::string word = toLowerCase(trimmedText(name));
    word.resize(word.find_last_not_of(".,:") + 1); // "1 hour, 5 min."
    for (const auto& [seconds, names] : parts)
        if (std::ranges::find(names, word) != names.end())
            return seconds;
    return 0;
}
} // namespace

std::string withOwnDecimalMark(std::string_view text)
{
    std::string number(text);
    const size_t mark = number.find_first_of(".,");
    if (mark != number.npos && mark == number.find_last_of(".,"))
        number.replace(mark, 1, PKApp::current()->decimalPoint());
    return number;
}

std::optional<double> parseNamedTime(std::string_view text)
{
    const auto cutBefore = [&text](size_t end) {
        const std::string_view part = text.substr(0, end);
        text.remove_prefix(part.size());
        return part;
    };
    double sum = 0;
    double unitBefore = 0;
    do {
        const std::string_view clock = cutBefore(text.find_first_not_of("0123456789.,:"));
        const std::string_view name = cutBefore(text.find_first_of("0123456789"));
        if (clock.empty())
            return std::nullopt;
        double unit = name.empty() ? unitBefore / 60 : secondsIn(name);
        for (const std::string& number : splitString(clock, ':')) { // "24:00 h" names the first number
            const double seconds = unit * PKApp::current()->parseLocalDouble(number);
            // Not so in "1h75", "1'020 s" and "1.5h30"
            const bool fitsBehind
                = seconds < unitBefore && number.size() <= 2 && std::fmod(sum, unitBefore) == 0;
            if (unit < 1 || !isUnsignedNumber(withPlainMarks(number)) || (unitBefore && !fitsBehind))
                return std::nullopt;
            sum += seconds;
            unitBefore = unit;
            unit /= 60;
        }
    } while (!text.empty());
    return sum;
}

std::optional<double> parseEntry(const PKUnits& units, std::string_view text)
{
    std::string trimmed(text);
    PKApp::current()->trimLeft(trimmed);
    PKApp::current()->trimRight(trimmed);
    if (trimmed.empty() || trimmed == missingText || trimmed == units.format(missingValue))
        return missingValue;

    std::string number = withPlainDigits(withoutLabel(units, trimmed));
    // A keypad may type another language's decimal mark. In a time it could as well stand for the colon.
    if (!areClock(units) && !isNumberIn(units, number))
        number = withOwnDecimalMark(number);
    double value = missingValue;
    if (dynamic_cast<const PKDateUnits*>(&units))
        value = units.parse(trimmed); // a day, also where weeks or months are shown
    else if (isNumberIn(units, number))
        value = units.parseDisplay(replaceThousandsMarks(number, ""));
    else if (const auto seconds = areClock(units) ? parseNamedTime(number) : std::nullopt)
        value = units.fromDisplay(dynamic_cast<const PKPaceUnits*>(&units) ? *seconds / 60 : *seconds);
    if (isMissingValue(value) || !std::isfinite(value))
        return std::nullopt;
    return value;
}
