/*
 * Lays out and paints the layers of the map: tile pictures, track lines and the cursor's marker.
 * For tiles and tracks, show passes on the view and the frame and calls layout, which works out
 * the pixels; draw then paints what layout kept. The mosaic names the tiles it lacks through
 * wantedTiles, and loadTile fills one in without a new layout. The marker knows no view and is
 * given its pixel by place.
 */
#include "panels/map/mapContents.h"

#include "core/app/PKApp.h"
#include "core/graphics/colorConstants.h"

#include <algorithm>
#include <cmath>

namespace {
constexpr float trackWidth = 4;
constexpr float trackEdgeWidth = 6;
constexpr float markerSize = 13;
constexpr float markerRingWidth = 2;

// The columns, or the rows, that exist and can be seen: each with the pixel where it begins.
std::vector<std::pair<unsigned, float>> tilesAlong(const MapView& view, double offset, float length)
{
    // With offset -600 and scale 1 the first tile is floor(600 / 256) = 2, and it begins at 512 -
    // 600 = -88, partly outside. A length of 500 then gives tiles at -88, 168 and 424. A positive
    // offset starts at tile 0, as the world has none before it.
    const double first = std::max(std::floor(-offset / mapTileSize), 0.0);
    double edge = std::round((first * mapTileSize + offset) * view.scale);
    std::vector<std::pair<unsigned, float>> tiles;
    for (auto number = unsigned(first); number < 1u << view.zoom && edge < length; ++number) {
        tiles.emplace_back(number, float(edge));
        // The step is rounded just as the tile size is in the mosaic's layout, so neighbours meet
        // without a gap or an overlap.
        edge += std::round(view.scale * mapTileSize);
    }
    return tiles;
}
} // namespace

void PKMapLayerContent::show(const MapView& view, const PKRect& frame)
{
    _view = view;
    setFrame(frame);
    layout();
}

PKMapMosaicContent::PKMapMosaicContent(PKContent* parent, TileImages& images)
    : PKMapLayerContent(parent)
    , _images(images)
{
}

void PKMapMosaicContent::layout()
{
    _tiles.clear();
    const auto size = float(std::round(_view.scale * mapTileSize));
    const auto columns = tilesAlong(_view, _view.offsetX, frame().width);
    for (const auto& [row, y] : tilesAlong(_view, _view.offsetY, frame().height)) {
        for (const auto& [column, x] : columns) {
            const MapTile tile { unsigned(_view.zoom), column, row };
            // A tile without a picture keeps its entry, for wantedTiles and loadTile work from it.
            _tiles.push_back({ tile, { x, y, size, size }, _images.find(tile) });
        }
    }
}

void PKMapMosaicContent::draw(PKDrawingContext& context)
{
    for (const auto& [tile, place, image] : _tiles) {
        if (image)
            context.drawImage(*image, place.x, place.y, place.width, place.height);
    }
}

std::vector<MapTile> PKMapMosaicContent::wantedTiles() const
{
    std::vector<MapTile> wanted;
    for (const PlacedTile& placed : _tiles) {
        if (!placed.image)
            wanted.push_back(placed.tile);
    }
    return wanted;
}

std::optional<PKRect> PKMapMosaicContent::loadTile(std::string_view cachePath)
{
    for (PlacedTile& placed : _tiles) {
        if (placed.tile.cachePath() == cachePath) {
            // The picture may still be null when the file does not load; the tile then stays
            // wanted, and its place is returned all the same.
            placed.image = _images.find(placed.tile);
            return placed.place;
        }
    }
    return std::nullopt;
}

PKMapTrackContent::PKMapTrackContent(PKContent* parent, std::vector<WorldPoint> track, int paletteIndex)
    : PKMapLayerContent(parent)
    , _track(std::move(track))
    , _paletteIndex(paletteIndex)
{
}

void PKMapTrackContent::layout()
{
    _points.clear();
    for (const WorldPoint& position : _track) {
        const PKPoint exact = _view.project(position);
        const PKPoint pixel { std::round(exact.x), std::round(exact.y) };
        // Many samples on one spot become one point. Only the previous point is compared, so a
        // track that returns to a pixel later keeps both.
        if (_points.empty() || pixel != _points.back())
            _points.push_back(pixel);
    }
}

// Without its dark edge a white or yellow track is lost on the ground.
void PKMapTrackContent::draw(PKDrawingContext& context)
{
    context.setLineStyle(LineStyle::Solid);
    context.setLineWidth(trackEdgeWidth);
    context.setStrokeColor(PKColor::fromHex("#333333"));
    context.drawPolyline(_points);
    // The second line covers the middle of the first and leaves (6 - 4) / 2 = 1 pixel of edge on
    // either side, so the wide one must come first.
    context.setLineWidth(trackWidth);
    context.setStrokeColor(PKApp::current()->paletteColor(_paletteIndex));
    context.drawPolyline(_points);
    context.setLineWidth(1);
}

PKMapCursorContent::PKMapCursorContent()
{
    setVisible(false);
}

void PKMapCursorContent::place(PKPoint middle, bool isTracking)
{
    _isTracking = isTracking;
    setFrame({ middle.x - markerSize / 2, middle.y - markerSize / 2, markerSize, markerSize });
    setVisible(true);
}

bool PKMapCursorContent::isGrabbedAt(PKPoint point) const
{
    // The marker is grabbed within a square that reaches 7.15 pixels from its middle, a little
    // more than the 6.5 of its frame.
    constexpr float reach = markerSize * 1.1f / 2;
    return isVisible() && std::fabs(point.x - frame().x - markerSize / 2) <= reach
        && std::fabs(point.y - frame().y - markerSize / 2) <= reach;
}

// The marker's smoothed rim touches the pixels around the frame.
PKRect PKMapCursorContent::displayRect() const
{
    return { frame().x - 2, frame().y - 2, markerSize + 4, markerSize + 4 };
}

void PKMapCursorContent::draw(PKDrawingContext& context)
{
    if (!isVisible())
        return;
    constexpr float radius = markerSize / 2;
    for (const int ring : { 0, 1, 2 }) {
        // Discs of radius 6.5, 4.5 and 2.5 are painted over each other: white, black, white while
        // tracking, and the reverse when pinned.
        context.setFillColor((ring != 1) == _isTracking ? Colors::white : Colors::black);
        context.fillCircle(frame().x + radius, frame().y + radius, radius - float(ring) * markerRingWidth);
    }
}
