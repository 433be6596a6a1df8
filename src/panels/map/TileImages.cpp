/*
 * Looks tiles up in a list ordered by last use, loading from the cache folder on a miss, and lets
 * the maps share one such list.
 */
#include "panels/map/TileImages.h"

#include "widgets/contents/PKImage.h"

#include <algorithm>

std::shared_ptr<TileImages> TileImages::shared()
{
    static std::weak_ptr<TileImages> inUse;
    auto images = inUse.lock();
    if (!images)
        inUse = images = std::make_shared<TileImages>();
    return images;
}

std::shared_ptr<const PKImage> TileImages::find(const MapTile& tile)
{
    constexpr size_t mostImages = 256;
    if (const auto known = std::ranges::find(_images, tile, &Entry::first); known != _images.end())
        _images.splice(_images.begin(), _images, known);
    else if (auto image = tile.load())
        _images.emplace_front(tile, std::move(image));
    else
        return nullptr;
    // Only a newly loaded 257th picture gets here; the one unused for longest goes.
    if (_images.size() > mostImages)
        _images.pop_back();
    return _images.front().second;
}
