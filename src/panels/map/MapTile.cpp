/*
 * Turns the numbers of a tile into its address on a server and its file in the cache, and loads
 * the picture from there.
 */
#include "panels/map/MapTile.h"

#include "core/app/PKApp.h"
#include "core/objects/PKClassRegistry.h"
#include "widgets/contents/PKImage.h"

std::string MapTile::url(std::string_view server) const
{
    return formatString("%s/%u/%u/%u.png", server, zoom, column, row);
}

std::string MapTile::cachePath() const
{
    const PKApp& app = *PKApp::current();
    // Zoom 3, column 4 and row 2 give "z3x4y2.png" in "tiles", beside the settings file.
    return app.joinPath(app.joinPath(app.parentFolder(app.settingsFilePath()), "tiles"),
        formatString("z%ux%uy%u.png", zoom, column, row));
}

std::unique_ptr<PKImage> MapTile::load() const
{
    const std::string path = cachePath();
    auto image = PKApp::current()->fileExists(path) ? createByName<PKImage>("PAImage") : nullptr;
    return image && image->load(path) ? std::move(image) : nullptr;
}
