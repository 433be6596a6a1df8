/*
 * Holds an athlete's workouts sorted by start, with a look-up by path beside them. A change copies
 * the items, edits the copy and puts a new immutable PKWorkouts in place, so earlier copies of the
 * list stay as they were. Sorted list and look-up must hold the same items, because put() and
 * remove() take the old item from the look-up and search the list for it.
 */
#include "athlete/PKWorkoutList.h"

#include "core/app/PKApp.h"
#include "core/text/characters.h"
#include "core/units/conversions.h"
#include "metrics/PKPowerDuration.h"
#include "metrics/PKVantrelOptimizedPowerLevels.h"

#include <algorithm>

namespace {

// The path decides between equal starts, so that a binary search lands on the very item and not on
// another of the same moment.
bool isEarlier(const PKWorkoutList::Item& a, const PKWorkoutList::Item& b)
{
    return std::tie(a->fields.start, a->path) < std::tie(b->fields.start, b->path);
}

// The same for every spelling of a path that the disk's look-up takes for one: in any letter case, and with
// accents as letters of their own, as a Mac writes them.
std::string pathKey(std::string_view path)
{
    std::string buffer;
    return PKApp::current()->lower(composedText(path, buffer));
}

} // namespace

PKWorkouts::PKWorkouts(Items items)
{
    // Entry i is the sum over the first i items, so there is one more entry than items:
    // fingerprints 5, 0 and 7 give 0, 5, 5, 12. Unsigned sums may wrap, and their differences
    // still come out right.
    std::vector<uint64_t> sums { 0 };
    sums.reserve(items.size() + 1);
    for (const Item& item : items)
        sums.push_back(sums.back() + item->effortsFingerprint());
    _list = std::make_shared<const List>(List { std::move(items), std::move(sums) });
}

uint64_t PKWorkouts::levelsStamp(const PKDate& day) const
{
    const auto sumBefore = [this](double dayNumber) {
        const auto next = std::ranges::lower_bound(_list->items, dayNumber, {},
            [](const Item& item) { return double(item->fields.start.date.dayNumber()); });
        return _list->fingerprintSums[size_t(next - begin())];
    };
    // The window ends with the day itself. If it were 90 days long, day 1000 would cover days 911
    // to 1000. As a double, its start may fall below zero without wrapping.
    const double end = day.dayNumber() + 1.;
    return sumBefore(end) - sumBefore(end - PKVantrelOptimizedPowerLevels::daysOfBestEfforts)
        + PKPowerDuration::fitVersion;
}

PKWorkoutList::Item PKWorkoutList::findByPath(std::string_view relativePath) const
{
    const auto found = _byPath.find(pathKey(relativePath));
    return found == _byPath.end() ? nullptr : found->second;
}

PKWorkoutList::Item PKWorkoutList::findByStart(const PKDateTime& start) const
{
    const auto next
        = std::ranges::lower_bound(_items, start, {}, [](const Item& item) { return item->fields.start; });
    Item nearest;
    // The limit is exclusive: a start 999 ms away is found, one 1000 ms away is not. Of two
    // equally near, the one at or after the start wins, as it is considered first.
    Milliseconds distance = 1000;
    const auto consider = [&](const Item& item) {
        const Milliseconds away
            = std::abs(item->fields.start.millisecondsSinceStart() - start.millisecondsSinceStart());
        if (away < distance) {
            distance = away;
            nearest = item;
        }
    };
    if (next != _items.end())
        consider(*next);
    if (next != _items.begin())
        consider(*std::prev(next));
    return nearest;
}

void PKWorkoutList::assign(Items items)
{
    // Sorting comes first, so that of several items with one path the earliest stays.
    std::ranges::sort(items, isEarlier);
    _byPath.clear();
    _byPath.reserve(items.size());
    // Two workouts of the same path are one file.
    std::erase_if(
        items, [this](const Item& item) { return !_byPath.emplace(pathKey(item->path), item).second; });
    _items = PKWorkouts(std::move(items));
}

void PKWorkoutList::put(Item item)
{
    Items items(_items.begin(), _items.end());
    // Empty for a new path. A known item is searched by its own start, as the new one may start at
    // another time.
    Item& known = _byPath[pathKey(item->path)];
    if (known)
        items.erase(std::ranges::lower_bound(items, known, isEarlier));
    items.insert(std::ranges::lower_bound(items, item, isEarlier), item);
    known = std::move(item);
    _items = PKWorkouts(std::move(items));
}

bool PKWorkoutList::remove(std::string_view relativePath)
{
    const auto known = _byPath.find(pathKey(relativePath));
    if (known == _byPath.end())
        return false;
    Items items(_items.begin(), _items.end());
    // The search needs the known item, so its entry in the look-up goes only afterwards.
    items.erase(std::ranges::lower_bound(items, known->second, isEarlier));
    _byPath.erase(known);
    _items = PKWorkouts(std::move(items));
    return true;
}
