/*
 * Checks and reads times of day, and writes them as text. setFromText splits its input into up to
 * three pieces, at colons or, without any, into pairs of characters, then adds them up as
 * milliseconds and stores the sum only after its checks have passed. A refused input thus leaves
 * the time as it was.
 */
#include "core/time/PKTime.h"

#include "core/app/PKApp.h"
#include "core/text/numbers.h"
#include "core/text/text.h"

namespace {
// "12,5", "0130" and "013015,5" as hours, minutes and seconds, of which only the last may have a fraction.
bool splitCompact(std::string_view text, char separator, std::vector<std::string>& pieces)
{
    // Steps by two characters: "0130" gives 01 and 30, while "130" is refused for its lone last
    // digit. A separator counts only where a pair would start and with something after it.
    for (size_t at = 0; at < text.size(); at += 2) {
        if (!pieces.empty() && text[at] == separator && at + 1 < text.size()) {
            pieces.back().append(".").append(text, at + 1);
            return true;
        }
        if (pieces.size() == 3 || at + 1 == text.size())
            return false;
        pieces.emplace_back(text.substr(at, 2));
    }
    return true;
}
} // namespace

// 24:00 is refused here, though setFromText takes it.
bool PKTime::setTime(uint32_t hour, uint32_t minute, uint32_t second, uint32_t millisecond)
{
    if (hour > 23 || minute > 59 || second > 59 || millisecond > 999)
        return false;
    _milliseconds = hour * 3600000 + minute * 60000 + second * 1000 + millisecond;
    return true;
}

bool PKTime::setFromText(std::string_view text, bool* carriedDay)
{
    const bool hasPoint = text.find('.') != text.npos;
    const bool hasComma = text.find(',') != text.npos;
    const char separator = hasPoint == hasComma ? '\0' : hasPoint ? '.' : ',';

    std::vector<std::string> pieces;
    if (text.find(':') == text.npos && text.size() >= 2) {
        if (!splitCompact(text, separator, pieces))
            return false;
    } else {
        std::string plain(text);
        if (separator == ',')
            replaceAll(plain, ",", ".");
        pieces = splitString(plain, ':');
        if (pieces.size() > 3)
            pieces.resize(3);
    }
    if (pieces.empty())
        return false;

    constexpr struct {
        double milliseconds;
        int largest;
    } units[] = { { 3600000, 24 }, { 60000, 59 }, { 1000, 59 } };
    double exact = 0;
    for (size_t i = 0; i < pieces.size(); ++i) {
        // A word is no midnight, but an empty piece (":30") is 0.
        if (!pieces[i].empty() && pieces[i].find_first_of("0123456789") == std::string::npos)
            return false;
        const double value = parseDouble(pieces[i]);
        const int whole = floorToInt(value);
        if (whole < 0 || whole > units[i].largest)
            return false;
        // Only the last piece keeps its fraction: "12.5" is 12.5 * 3600000 = 45000000, or 12:30.
        exact += (i + 1 == pieces.size() ? value : whole) * units[i].milliseconds;
    }
    const int milliseconds = roundToInt(roundToDecimals(Exponent(-3), exact));
    // 24:00 gives exactly 86400000 and passes; 24:01 is past the day's end.
    if (milliseconds > int(millisecondsPerDay))
        return false;
    if (carriedDay)
        *carriedDay = milliseconds == int(millisecondsPerDay);
    setFromMilliseconds(uint64_t(milliseconds));
    return true;
}

std::string PKTime::isoString() const
{
    if (millisecond() != 0)
        return formatString("%02u:%02u:%02u.%03u", hour(), minute(), second(), millisecond());
    return formatString("%02u:%02u:%02u", hour(), minute(), second());
}

std::string PKTime::shortTimeText() const
{
    const PKApp* app = PKApp::current();
    return app ? app->shortTimeText(*this) : isoString();
}
