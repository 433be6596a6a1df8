#pragma once

#include <compare>
#include <memory>
#include <string>

class PKImage;

struct MapTile {
    std::string url(std::string_view server) const;
    std::string cachePath() const;
    std::unique_ptr<PKImage> load() const; // from the cache; null when it is not there or damaged

    auto operator<=>(const MapTile&) const = default;

    unsigned zoom;
    unsigned column;
    unsigned row;
};
