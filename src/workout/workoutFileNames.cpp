/*
 * Makes the file names of workouts from athlete and start, and reads both back. The reader cuts
 * the name at its underscores and looks for the year from the end, since everything before the
 * year belongs to the athlete.
 */
#include "workout/workoutFileNames.h"

#include "core/text/formatString.h"
#include "core/time/PKDateTime.h"

#include <array>
#include <charconv>
#include <vector>

std::string workoutFileStem(std::string_view athleteName, const PKDateTime& start)
{
    return formatString("%s_%04u_%02u_%02u_%02u_%02u", athleteName, start.date.year(), start.date.month(),
        start.date.day(), start.time.hour(), start.time.minute());
}

std::string numberedFileName(std::string_view stem, unsigned number, std::string_view extension)
{
    // The first workout of a minute has no number: "x", then "x#2".
    const std::string name = number == 1 ? std::string(stem) : formatString("%s#%u", stem, number);
    return extension.empty() ? name : formatString("%s.%s", name, extension);
}

// What follows the digits does not count: "30#2.fit" is 30.
static uint32_t leadingNumber(std::string_view text)
{
    // Stays 0 when the text starts with no digit or the number overflows, so such a part never
    // passes for a year.
    uint32_t number = 0;
    std::from_chars(text.data(), text.data() + text.size(), number);
    return number;
}

bool parseWorkoutFileName(std::string_view fileName, std::string& athleteName, PKDateTime& start)
{
    constexpr uint32_t earliestYear = 1980;
    constexpr size_t fewestParts = 6; // a name and a start to the minute

    std::vector<size_t> partStarts { 0 };
    for (size_t at = 0; (at = fileName.find('_', at)) != fileName.npos;)
        partStarts.push_back(++at);
    if (partStarts.size() < fewestParts)
        return false;
    // The athlete's own name may hold underscores and years.
    size_t year = partStarts.size() - 1;
    // "Ann_1990_2018_04_27_10_30" stops at 2018, and the athlete is "Ann_1990".
    while (year > 0 && leadingNumber(fileName.substr(partStarts[year])) < earliestYear)
        --year;
    if (year == 0)
        return false;

    // Parts that the name lacks stay 0, such as the seconds.
    std::array<uint32_t, 6> numbers {}; // from year to second
    for (size_t part = 0; part < numbers.size() && year + part < partStarts.size(); ++part)
        numbers[part] = leadingNumber(fileName.substr(partStarts[year + part]));
    const auto [years, month, day, hour, minute, second] = numbers;
    // Read into a local first, so the caller's values are untouched when the date is refused.
    PKDateTime read;
    if (!read.setDateTime(years, month, day, hour, minute, second))
        return false;
    athleteName = fileName.substr(0, partStarts[year] - 1);
    start = read;
    return true;
}
