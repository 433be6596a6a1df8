#pragma once

#include "core/documents/OpenedDocument.h"
#include "panels/map/mapContents.h"
#include "widgets/PKCustomWidget.h"

class PKChartPane;
class PKWorkoutDocument;

// The track of the pane's workout over map tiles, with the selected ranges and the pane's cursor.
class PKMapPanel : public PKCustomWidget {
public:
    explicit PKMapPanel(PKCustomWidget* parent);
    ~PKMapPanel() override;

    const PKActionMap& actionMap() const override;
    void onUpdate(int noticeFlags, const PKObject* hint) override;
    void setVisible(bool) override;
    void refresh() override;
    void layoutContent() override;
    void drawContent(PKDrawingContext&) override;
    void reload(); // a hidden map does so when it is shown

    const MapView& view() const { return _view; }
    const PKMapMosaicContent* mosaic() const { return _mosaic.get(); } // null while there is a message
    const PKMapCursorContent& cursorMarker() const { return _cursorMarker; }

    // mouse.cpp
    bool mouseMove(PKPoint) override;
    bool mouseDown(PKPoint, unsigned modifiers) override;
    bool mouseDoubleClick(PKPoint point, unsigned modifiers) override { return mouseDown(point, modifiers); }
    bool mouseDrag(PKPoint) override;
    bool mouseUp(PKPoint, unsigned modifiers) override;
    void contentMouseDown(PKPoint, unsigned modifiers, PKContent&) override;

private:
    enum class Gesture { None, Pan, MarkerPressed, MarkerDragged };

    PKChartPane& pane() const;
    std::vector<WorldPoint> trackOfRange(std::string_view key) const;
    void makeContents();
    void makeMap(std::vector<WorldPoint> wholeTrack);
    void makeMessage();
    void placeButtons();
    void updateSelectionTrack();
    void showTile(std::string_view cachePath);
    void zoomBy(double part);
    void onZoomIn(std::string_view);
    void onZoomOut(std::string_view);
    void onZoomFitAll(std::string_view);
    void onZoomFitSelected(std::string_view);

    // mouse.cpp. Those that send a notice answer whether the panel is still there.
    void updateCursorMarker();
    bool notify(int noticeFlags);
    bool setCursorFromPoint(PKPoint);
    bool clearSelection();
    bool selectUpTo(PKPoint);
    void panTo(PKPoint);

    OpenedDocument<PKWorkoutDocument> _document;
    std::shared_ptr<TileImages> _tileImages = TileImages::shared();
    bool _needsContents = true;
    bool _hasPositions = false;
    std::optional<MapBox> _box; // none: the message stands in the map's place
    double _extentLimit = 0;
    MapView _view;
    PKWeakPointer<PKContent> _attribution;
    PKWeakPointer<PKMapMosaicContent> _mosaic;
    std::unique_ptr<PKMapTrackContent> _selectionTrack;
    PKMapCursorContent _cursorMarker;

    Gesture _gesture = Gesture::None;
    PKPoint _pressPoint;
    PKPoint _panPoint;
    double _markerTime = missingValue;
    double _selectionAnchorTime = missingValue;
};
