/*
 * Merges the names of several series into one list of places along an axis, then spreads the
 * values of each series over that list. Both steps number repeated names in the same way, which is
 * how a value finds its place again. Add all series before asking for samples or texts: each
 * further one can shift the places.
 */
#include "charts/thread/SharedNames.h"

#include "core/text/text.h"
#include "core/units/parseEntry.h"

#include <algorithm>
#include <ranges>
#include <set>

namespace {

// Where the bin "150 - 200" begins; nothing for other names.
std::optional<double> beginOfBin(std::string_view name, const PKUnits& units)
{
    // Without " - " the whole name is tried as a number.
    return parseEntry(units, name.substr(0, name.find(" - ")));
}

bool comesBefore(std::string_view a, std::string_view b, const PKUnits& units)
{
    const auto beginA = beginOfBin(a, units), beginB = beginOfBin(b, units);
    // Puts "90 - 100" before "150 - 200", which the alphabet would not. If either name has no
    // number, both are compared as text.
    return beginA && beginB ? *beginA < *beginB : compareNoCase(a, b) < 0;
}

// Moves each element to its place. An empty vector stays so.
PKVector spread(const PKVector& vector, const std::vector<size_t>& places, size_t count)
{
    const auto move = [&](const auto& elements, auto missing) {
        std::vector moved(count, missing);
        // A column shorter than the names leaves the remaining places missing.
        for (size_t i = 0; i < std::min(elements.size(), places.size()); ++i)
            moved[places[i]] = elements[i];
        return PKVector(std::move(moved));
    };
    if (vector.isEmpty())
        return vector;
    return vector.isText() ? move(vector.texts(), std::string()) : move(vector.values(), missingValue);
}

} // namespace

bool SharedNames::Name::operator<(const Name& other) const
{
    // Ignores case, so "Run" and "run" share a place, shown in the spelling that was added first.
    const int order = compareNoCase(text, other.text);
    return order ? order < 0 : repetition < other.repetition;
}

std::vector<SharedNames::Name> SharedNames::numbered(const PKVector& names)
{
    std::vector<Name> numbered;
    // Counts under repetition 0 whatever the repetition, going backwards: "Ride, Ride, Run" gets
    // 1, 0, 0.
    std::map<Name, unsigned> counts;
    for (const std::string& text : names.texts() | std::views::reverse)
        numbered.push_back({ text, counts[{ text, 0 }]++ });
    std::ranges::reverse(numbered);
    return numbered;
}

void SharedNames::add(const PKVector& names, const PKUnits& units)
{
    const std::vector<Name> added = numbered(names);
    const std::set<Name> inAdded(added.begin(), added.end());
    std::vector<Name> merged;
    size_t next = 0; // of the names so far
    for (const Name& name : added) {
        const auto known = _places.find(name);
        // For a known name, takes the old names up to and including it, or none if it has been
        // passed already. A new name stops at the first old one that the added series has too:
        // "Bike, Swim" and "Run, Swim" become "Bike, Run, Swim".
        const auto isBefore = [&](const Name& other) {
            return known != _places.end()
                ? next <= known->second
                : !inAdded.contains(other) && comesBefore(other.text, name.text, units);
        };
        while (next < _names.size() && isBefore(_names[next]))
            merged.push_back(_names[next++]);
        if (known == _places.end())
            merged.push_back(name);
    }
    merged.insert(merged.end(), _names.begin() + ptrdiff_t(next), _names.end());
    _names = std::move(merged);
    // Insertions shift the names behind them, so all places are written anew, and only now, as the
    // loop above needs the old ones.
    for (size_t place = 0; place < _names.size(); ++place)
        _places[_names[place]] = place;
}

std::vector<std::string> SharedNames::texts() const
{
    std::vector<std::string> texts;
    for (const Name& name : _names)
        texts.push_back(name.text);
    return texts;
}

PKPlotSamples::Shared SharedNames::samples(
    const PKVector& names, const PKVector& y, const PKVector& link) const
{
    std::vector<size_t> places;
    // Throws std::out_of_range for a name that was never added.
    for (const Name& name : numbered(names))
        places.push_back(_places.at(name));
    return PKPlotSamples::make(
        PKVector(texts()), spread(y, places, _names.size()), spread(link, places, _names.size()));
}
