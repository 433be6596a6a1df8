#pragma once

#include "athlete/PKWorkoutCacheItem.h"

#include <unordered_map>

// The cached workouts of an athlete at one moment, by start and then by path. Each copy keeps its items
// alive, so a loop may go on over a list that has been replaced meanwhile.
class PKWorkouts {
public:
    using Item = std::shared_ptr<const PKWorkoutCacheItem>;
    using Items = std::vector<Item>;

    PKWorkouts()
        : PKWorkouts(Items())
    {
    }
    explicit PKWorkouts(Items);
    Items::const_iterator begin() const { return _list->items.begin(); }
    Items::const_iterator end() const { return _list->items.end(); }
    size_t size() const { return _list->items.size(); }
    bool empty() const { return _list->items.empty(); }
    const Item& operator[](size_t index) const { return _list->items[index]; }
    bool operator==(const PKWorkouts&) const = default; // the very same list

    // Changes with the rides behind the model-based levels of that day, and with the fit of the model.
    uint64_t levelsStamp(const PKDate&) const;

private:
    struct List {
        Items items;
        std::vector<uint64_t> fingerprintSums; // of the items before each, and of all
    };
    std::shared_ptr<const List> _list;
};

// The list itself, which the athlete's update mutex guards.
class PKWorkoutList {
public:
    using Item = PKWorkouts::Item;
    using Items = PKWorkouts::Items;

    const PKWorkouts& items() const { return _items; }
    Item findByPath(std::string_view relativePath) const;
    // The workout of that very moment, else the nearest less than a second away.
    Item findByStart(const PKDateTime&) const;

    void assign(Items); // in any order
    void put(Item); // in place of the one with its path
    bool remove(std::string_view relativePath);

private:
    PKWorkouts _items;
    std::unordered_map<std::string, Item> _byPath;
};
