#pragma once

#include "panels/map/projection.h"
#include "panels/map/TileImages.h"
#include "widgets/contents/PKContent.h"

// What lies on the map. All layers cover the whole panel and have the same view.
class PKMapLayerContent : public PKContent {
public:
    using PKContent::PKContent;

    void show(const MapView&, const PKRect& frame);

protected:
    MapView _view;
};

class PKMapMosaicContent : public PKMapLayerContent {
public:
    PKMapMosaicContent(PKContent* parent, TileImages&);

    void layout() override;
    void draw(PKDrawingContext&) override;

    std::vector<MapTile> wantedTiles() const; // from the server: those without a picture
    std::optional<PKRect> loadTile(std::string_view cachePath); // its place, when it is in the view

    struct PlacedTile {
        MapTile tile;
        PKRect place;
        std::shared_ptr<const PKImage> image;
    };
    const std::vector<PlacedTile>& tiles() const { return _tiles; }

private:
    TileImages& _images;
    std::vector<PlacedTile> _tiles;
};

class PKMapTrackContent : public PKMapLayerContent {
public:
    PKMapTrackContent(PKContent* parent, std::vector<WorldPoint>, int paletteIndex);

    void layout() override;
    void draw(PKDrawingContext&) override;

private:
    std::vector<WorldPoint> _track;
    int _paletteIndex;
    std::vector<PKPoint> _points; // no two neighbours on one pixel
};

// Where the pane's cursor is on the track.
class PKMapCursorContent : public PKContent {
public:
    PKMapCursorContent();

    void place(PKPoint middle, bool isTracking);
    bool isGrabbedAt(PKPoint) const;
    PKRect displayRect() const override;
    void draw(PKDrawingContext&) override;

private:
    bool _isTracking = true;
};
