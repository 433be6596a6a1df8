#pragma once

#include "core/graphics/PKRect.h"

#include <optional>
#include <vector>

class PKDataFrame;

// Spherical Mercator: at zoom z the world is a square of 2^z tiles a side, from the north-west on.
inline constexpr int mapTileSize = 256;
double mapWorldX(double longitude, int zoom);
double mapWorldY(double latitude, int zoom);
double longitudeFromWorldX(double x, int zoom);
double latitudeFromWorldY(double y, int zoom);

struct PKLatLon {
    double latitude;
    double longitude;

    // Devices without a fix write zeros, and the square world ends before the poles.
    bool isPosition() const;
};

// World pixels at zoom 0: worked out once for a track, whatever the view does afterwards.
struct WorldPoint {
    double x;
    double y;
};
WorldPoint worldPoint(PKLatLon);
std::vector<WorldPoint> worldTrack(const PKDataFrame&); // of the rows that have a position

// The part of the world that the view is fitted to. It never leaves the world.
struct MapBox {
    static std::optional<MapBox> around(const std::vector<WorldPoint>&);

    double width() const { return right - left; }
    double height() const { return bottom - top; }
    void moveBy(double x, double y);
    void growBy(double part); // of its degrees, about its middle
    void limitSides(double longest); // also widens what is too small to be shown

    double left;
    double top;
    double right;
    double bottom;
};

// Maps the world to the pixels of a panel.
struct MapView {
    static MapView fittedTo(const MapBox&, PKSize);

    double pixelsPerWorldPixel() const { return scale * (1 << zoom); }
    PKPoint project(WorldPoint) const;
    PKLatLon positionAt(PKPoint) const;

    int zoom = 0;
    double offsetX = 0; // world pixels at that zoom
    double offsetY = 0;
    double scale = 1; // makes a tile a whole number of pixels
};
