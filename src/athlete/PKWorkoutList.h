#pragma once

#include "athlete/PKWorkoutCacheItem.h"

#include <unordered_map>

// The cached workouts of an athlete, by start and then by path. What it hands out never changes; whoever
// changes the list holds the athlete's update mutex.
class PKWorkoutList {
public:
    using Item = std::shared_ptr<const PKWorkoutCacheItem>;
    using Items = std::vector<Item>;

    const std::shared_ptr<const Items>& items() const { return _items; }
    Item findByPath(std::string_view relativePath) const;
    // The one of that very moment, else the nearest one less than a second away.
    Item findByStart(const PKDateTime&) const;

    void assign(Items); // in any order
    void put(Item); // in place of the one with its path
    bool remove(std::string_view relativePath);

private:
    std::shared_ptr<const Items> _items = std::make_shared<const Items>();
    std::unordered_map<std::string, Item> _byPath;
};
