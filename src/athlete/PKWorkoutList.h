#pragma once

#include "athlete/PKWorkoutCacheItem.h"

#include <unordered_map>

// The cached workouts of an athlete at one moment, by start and then by path. Whoever has it keeps it, so a
// loop may walk one that nobody else has any more.
class PKWorkouts {
public:
    using Item = std::shared_ptr<const PKWorkoutCacheItem>;
    using Items = std::vector<Item>;

    PKWorkouts()
        : PKWorkouts(Items())
    {
    }
    explicit PKWorkouts(Items items)
        : _items(std::make_shared<const Items>(std::move(items)))
    {
    }
    Items::const_iterator begin() const { return _items->begin(); }
    Items::const_iterator end() const { return _items->end(); }
    size_t size() const { return _items->size(); }
    bool empty() const { return _items->empty(); }
    const Item& operator[](size_t index) const { return (*_items)[index]; }
    bool operator==(const PKWorkouts&) const = default; // the very same list

private:
    std::shared_ptr<const Items> _items;
};

// The list itself, which the athlete's update mutex guards.
class PKWorkoutList {
public:
    using Item = PKWorkouts::Item;
    using Items = PKWorkouts::Items;

    const PKWorkouts& items() const { return _items; }
    Item findByPath(std::string_view relativePath) const;
    // The one of that very moment, else the nearest one less than a second away.
    Item findByStart(const PKDateTime&) const;

    void assign(Items); // in any order
    void put(Item); // in place of the one with its path
    bool remove(std::string_view relativePath);

private:
    PKWorkouts _items;
    std::unordered_map<std::string, Item> _byPath;
};
