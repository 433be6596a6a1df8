#pragma once

#include "panels/map/MapTile.h"

#include <list>

// The tiles that were shown last, decoded, so that a pan reads no file twice.
class TileImages {
public:
    static std::shared_ptr<TileImages> shared(); // by all maps; its memory goes with the last one

    std::shared_ptr<const PKImage> find(const MapTile&); // null when the cache folder has none that loads

private:
    using Entry = std::pair<MapTile, std::shared_ptr<const PKImage>>;
    std::list<Entry> _images; // the one last asked for comes first
};
