/*
 * Converts between degrees, world pixels and the pixels of a panel. A track is turned once into
 * world pixels at zoom 0, where the world is 256 a side, and a MapBox in the same units is moved,
 * grown and limited. MapView::fittedTo derives zoom, scale and offsets from that box; project and
 * positionAt then use them in opposite directions.
 */
#include "panels/map/projection.h"

#include "core/keys.h"
#include "core/samples/PKDataFrame.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {
constexpr double pi = std::numbers::pi;
// Here mapWorldY comes to about 0, the northern edge of the square, and at the negative value to
// the southern edge.
constexpr double highestLatitude = 85.0511;
constexpr int deepestZoom = 18;
constexpr double shortestSide = 0.002; // some 300 m at the equator
constexpr double roomAroundBox = 1.1;

double worldSize(int zoom)
{
    return std::ldexp(mapTileSize, zoom);
}

void placeSide(double& low, double& high, double middle, double length)
{
    // A box pushed over the edge keeps its length: middle 250 and length 20 would end at 260, so
    // low becomes 236 and high 256. The length is cut to the world first, as clamp needs an upper
    // bound that is not below the lower.
    length = std::min(length, worldSize(0));
    low = std::clamp(middle - length / 2, 0.0, worldSize(0) - length);
    high = low + length;
}
} // namespace

double mapWorldX(double longitude, int zoom)
{
    return (longitude + 180) / 360 * worldSize(zoom);
}

double mapWorldY(double latitude, int zoom)
{
    // The equator gives half the world size, 128 at zoom 0, and y grows towards the south.
    return (1 - std::asinh(std::tan(latitude * pi / 180)) / pi) / 2 * worldSize(zoom);
}

double longitudeFromWorldX(double x, int zoom)
{
    return x / worldSize(zoom) * 360 - 180;
}

double latitudeFromWorldY(double y, int zoom)
{
    return std::atan(std::sinh(pi - 2 * pi * y / worldSize(zoom))) * 180 / pi;
}

bool PKLatLon::isPosition() const
{
    // A NaN fails the comparisons with the limits, so it is no position either.
    return latitude != 0 && longitude != 0 && std::fabs(latitude) <= highestLatitude
        && std::fabs(longitude) <= 180;
}

WorldPoint worldPoint(PKLatLon position)
{
    return { mapWorldX(position.longitude, 0), mapWorldY(position.latitude, 0) };
}

std::vector<WorldPoint> worldTrack(const PKDataFrame& frame)
{
    const PKVector* const north = frame.findVector(Channel::latitude);
    const PKVector* const east = frame.findVector(Channel::longitude);
    if (!north || !east)
        return {};
    const std::vector<double> latitudes = north->values();
    const std::vector<double> longitudes = east->values();
    std::vector<WorldPoint> track;
    track.reserve(latitudes.size());
    // Rows without a position are left out, so an index into the track is not a row number.
    for (size_t row = 0; row < std::min(latitudes.size(), longitudes.size()); ++row) {
        if (const PKLatLon position { latitudes[row], longitudes[row] }; position.isPosition())
            track.push_back(worldPoint(position));
    }
    return track;
}

std::optional<MapBox> MapBox::around(const std::vector<WorldPoint>& points)
{
    if (points.empty())
        return std::nullopt;
    const auto [west, east] = std::ranges::minmax(points, {}, &WorldPoint::x);
    // The smallest y is the northernmost. A single point gives a box without width or height,
    // which limitSides must widen before fittedTo divides by them.
    const auto [north, south] = std::ranges::minmax(points, {}, &WorldPoint::y);
    return MapBox { west.x, north.y, east.x, south.y };
}

void MapBox::moveBy(double x, double y)
{
    placeSide(left, right, (left + right) / 2 + x, width());
    placeSide(top, bottom, (top + bottom) / 2 + y, height());
}

void MapBox::growBy(double part)
{
    placeSide(left, right, (left + right) / 2, width() * (1 + part));
    // The height grows in degrees, not in world pixels: with part 0.5, 40 to 50 degrees gains 2.5
    // at each end and becomes 37.5 to 52.5.
    const double north = latitudeFromWorldY(top, 0);
    const double south = latitudeFromWorldY(bottom, 0);
    const double step = (north - south) * part / 2;
    top = mapWorldY(std::min(north + step, highestLatitude), 0);
    bottom = mapWorldY(std::max(south - step, -highestLatitude), 0);
}

void MapBox::limitSides(double longest)
{
    // Without this a small limit would give clamp bounds in the wrong order.
    longest = std::max(longest, shortestSide);
    placeSide(left, right, (left + right) / 2, std::clamp(width(), shortestSide, longest));
    placeSide(top, bottom, (top + bottom) / 2, std::clamp(height(), shortestSide, longest));
}

MapView MapView::fittedTo(const MapBox& box, PKSize size)
{
    const double magnification = std::min(size.width / box.width(), size.height / box.height());
    MapView view;
    // The zoom is the nearest power of two and the scale makes up the rest. Magnification 6 gives
    // round(2.58) = 3, thus 8 tiles a side; 6 / 8.8 * 256 is 174.5, so a tile is 174 pixels. The
    // lower bound of 1 keeps the scale above zero for the divisions below.
    view.zoom = int(std::clamp(std::round(std::log2(magnification)), 0.0, double(deepestZoom)));
    const double tiles = 1 << view.zoom;
    view.scale
        = std::max(std::floor(magnification / (tiles * roomAroundBox) * mapTileSize), 1.0) / mapTileSize;
    // What the box leaves free is split evenly, which puts its middle in the middle of the panel.
    view.offsetX = (size.width / view.scale - tiles * box.width()) / 2 - tiles * box.left;
    view.offsetY = (size.height / view.scale - tiles * box.height()) / 2 - tiles * box.top;
    return view;
}

PKPoint MapView::project(WorldPoint point) const
{
    const double tiles = 1 << zoom;
    return { float((point.x * tiles + offsetX) * scale), float((point.y * tiles + offsetY) * scale) };
}

PKLatLon MapView::positionAt(PKPoint point) const
{
    // Undoes project step by step: first the scale, then the offset, then the projection at this
    // zoom.
    return { latitudeFromWorldY(point.y / scale - offsetY, zoom),
        longitudeFromWorldX(point.x / scale - offsetX, zoom) };
}
