/*
 * Shows the track of a workout on a map made of tiles, with buttons to zoom. A change of the data
 * goes through reload, which marks the contents as outdated; layoutContent then has makeContents
 * build them, fits the view to _box and tells the tile queue what is wanted. Lighter changes, such
 * as the cursor, the transient selection or a fetched tile, are shown without building the
 * contents again. _box holds the part of the world to be shown and outlasts a reload, so the
 * user's zoom stays.
 */
#include "panels/map/PKMapPanel.h"

#include "charts/PKChartPane.h"
#include "core/app/PKNotices.h"
#include "core/graphics/colorConstants.h"
#include "panels/map/TileQueue.h"
#include "panels/panelNotices.h"
#include "widgets/contents/PKFont.h"
#include "widgets/contents/PKTableContent.h"
#include "widgets/PKButtonWidget.h"
#include "workout/document/PKWorkoutDocument.h"

#include <algorithm>

namespace {
constexpr std::string_view groundColor = "#DAE1BD";
constexpr double zoomStep = 0.3;
constexpr double smallestExtentLimit = 0.1; // world pixels, some 15 km at the equator

constexpr struct {
    std::string_view name;
    std::string_view image;
} zoomButtons[] = {
    { "zoomin", "ZoomIn" },
    { "zoomout", "ZoomOut" },
    { "zoomfitall", "ZoomFitAll" },
    { "zoomfitselected", "ZoomFitSelected" },
};

PKContent& makeAttribution(PKContent& parent)
{
    const PKApp& app = *PKApp::current();
    auto& table = PKContent::make<PKTableContent>(parent);
    table.setSizingMode(SizingMode::FitToContent);
    table.setCellText(0, 0, "Map data © OpenStreetMap contributors. | ");
    table.setHyperlinkCell(0, 1, "Terms", app.addresses().mapTerms);
    table.setRowFont(0, app.font(90, false, false, false));
    table.setTextColor(Colors::black);
    table.setFillColor(PKColor::fromHex(groundColor, 0.6f));
    // Laid out at once, because layoutContent needs the size of the table to put it into its
    // corner.
    table.layout();
    return table;
}
} // namespace

PKMapPanel::PKMapPanel(PKCustomWidget* parent)
    : PKCustomWidget("PANativeCustomWidget", parent)
    , _document(openShownWorkout(*this))
{
    // The names must match those in actionMap, or a click finds no handler.
    for (const auto& button : zoomButtons)
        make<PKButtonWidget>(button.name).setImage(button.image);
}

PKMapPanel::~PKMapPanel()
{
    // Must happen in this body: the members that drawing uses are destroyed right after it.
    deletePeer();
}

const PKActionMap& PKMapPanel::actionMap() const
{
    static constexpr PKActionEntry entries[] = {
        { "zoomin", "clicked", actionHandler<&PKMapPanel::onZoomIn> },
        { "zoomout", "clicked", actionHandler<&PKMapPanel::onZoomOut> },
        { "zoomfitall", "clicked", actionHandler<&PKMapPanel::onZoomFitAll> },
        { "zoomfitselected", "clicked", actionHandler<&PKMapPanel::onZoomFitSelected> },
    };
    static const PKActionMap map { &PKCustomWidget::actionMap(), entries };
    return map;
}

PKChartPane& PKMapPanel::pane() const
{
    return *PKChartPane::of(*this);
}

void PKMapPanel::onUpdate(int noticeFlags, const PKObject* hint)
{
    using namespace Notice;
    // The panel's members are used without a lock, so notices on other threads are passed over.
    if (!PKApp::current()->isMainThread())
        return;
    if (noticeFlags & cursorChanged)
        updateCursorMarker();
    if (noticeFlags & (transientRangeChanged | rangesChanged))
        updateSelectionTrack();
    // The hint of this notice is the path of the tile in the cache; a null hint or one of another
    // type leaves path null.
    if (const auto* path = dynamic_cast<const PKStringObject*>(hint); path && (noticeFlags & mapTileFetched))
        showTile(path->value);
    if ((noticeFlags & (documentShown | rangeSelectionChanged | sportOrDayChanged | unitsOrWeekChanged))
        || isChangeOfDocument(noticeFlags, hint, _document.get())
        || isChangeOfDefinition(noticeFlags, hint, *this))
        reload();
    PKCustomWidget::onUpdate(noticeFlags, hint);
}

void PKMapPanel::setVisible(bool visible)
{
    _needsLayout = true; // which asks for the tiles that are still missing
    PKCustomWidget::setVisible(visible);
}

void PKMapPanel::refresh()
{
    PKCustomWidget::refresh();
    reload();
}

void PKMapPanel::reload()
{
    _needsContents = true;
    relayout();
}

std::vector<WorldPoint> PKMapPanel::trackOfRange(std::string_view key) const
{
    const auto frame = _document ? _document->findDataFrame(Channel::latitude) : nullptr;
    // Without a document, or without latitudes in it, there is no frame and so no range, and the
    // track is empty.
    const auto range = frame ? _document->findRange(key) : nullptr;
    if (!range)
        return {};
    // Start and length of the range count in elapsed time, hence the channel to cut by.
    const auto slice = frame->sliceByKeyInterpolated(range->start(), range->length(), Channel::elapsedtime);
    return slice ? worldTrack(*slice) : std::vector<WorldPoint>();
}

void PKMapPanel::makeContents()
{
    std::vector<WorldPoint> track = trackOfRange(RangeId::all);
    const auto whole = MapBox::around(track);
    // A track without width or height, as from a device that never moved, counts as having no
    // positions.
    const bool hadPositions
        = std::exchange(_hasPositions, whole && whole->width() > 0 && whole->height() > 0);
    if (!_hasPositions)
        _box.reset();
    else if (!hadPositions) {
        // Only when positions first appear is the whole track fitted. On later reloads the box
        // stays as the user zoomed it.
        _box = whole;
        // The longer side may grow to twice that of the track, but the limit is at least 0.1: a
        // track of 0.2 by 0.08 gives 0.4, one of 0.02 by 0.03 gives 0.1.
        _extentLimit = std::max(smallestExtentLimit, 2 * std::max(whole->width(), whole->height()));
    }
    setRootContent(std::make_unique<PKContent>());
    if (_box)
        makeMap(std::move(track));
    else
        makeMessage();
    // Comes last, as the selection is shown only where there is a mosaic.
    updateSelectionTrack();
}

// Adds the layers from the top down.
void PKMapPanel::makeMap(std::vector<WorldPoint> wholeTrack)
{
    PKContent& root = *rootContent();
    root.setFillColor(PKColor::fromHex(groundColor));
    _attribution = &makeAttribution(root);
    for (const std::string& key : pane().selectedRanges()) {
        // The transient range has a track of its own, _selectionTrack, which can be replaced
        // without touching these layers.
        if (key != RangeId::transient)
            PKContent::make<PKMapTrackContent>(root, trackOfRange(key), InterfaceColor::rangeTrack);
    }
    PKContent::make<PKMapTrackContent>(root, std::move(wholeTrack), InterfaceColor::workoutTrack);
    _mosaic = &PKContent::make<PKMapMosaicContent>(root, *_tileImages);
}

void PKMapPanel::makeMessage()
{
    PKContent& root = *rootContent();
    root.setFillColor(PKApp::current()->paletteColor(InterfaceColor::view));
    root.setTextColor(PKApp::current()->paletteColor(InterfaceColor::text));
    root.setTitle("There is no GPS data for this workout.");
    root.setHorizontalAlignment(HorizontalAlignment::Center);
    root.setVerticalAlignment(VerticalAlignment::Middle);
}

void PKMapPanel::layoutContent()
{
    const PKRect area = bounds();
    // Returns before _needsContents is cleared, so the contents are built at the first layout that
    // has an area.
    if (area.width <= 0 || area.height <= 0)
        return;
    if (std::exchange(_needsContents, false))
        makeContents();
    rootContent()->setFrame(area);
    if (_box) {
        // Zooming out is limited here, before the view is fitted, and not in zoomBy.
        _box->limitSides(_extentLimit);
        _view = MapView::fittedTo(*_box, area.size());
        for (PKContent* child : rootContent()->children()) {
            if (auto* layer = dynamic_cast<PKMapLayerContent*>(child))
                layer->show(_view, area);
        }
        // This track is no child of the root, so the loop above does not reach it.
        if (_selectionTrack)
            _selectionTrack->show(_view, area);
        const PKSize size = _attribution->frame().size();
        // In the lower right corner: in an area of 800 by 600, a table of 300 by 20 starts at 500,
        // 580.
        _attribution->setFrame({ { area.width - size.width, area.height - size.height }, size });
    }
    // Follows the loop above, as the mosaic has to know the view before it can tell its tiles.
    // Without a mosaic the empty list leaves nothing wanted.
    TileQueue::ofProgram().setWanted(*this, _mosaic ? _mosaic->wantedTiles() : std::vector<MapTile>());
    updateCursorMarker();
    placeButtons();
}

void PKMapPanel::placeButtons()
{
    const float line = PKApp::current()->standardFont()->lineHeight();
    float top = line;
    for (const auto& button : zoomButtons) {
        // Only the value passed on is rounded, so that errors do not add up. A line of 16 gives
        // tops of 16, 51 and 86 from 16, 51.2 and 86.4.
        if (PKWidgetBase* const widget = childNamed(button.name))
            widget->setSize({ line, std::round(top), 2 * line, 2 * line });
        top += 2.2f * line;
    }
}

void PKMapPanel::drawContent(PKDrawingContext& context)
{
    // The base class draws first, so that the selection and the cursor lie on top of the map.
    PKCustomWidget::drawContent(context);
    if (_selectionTrack)
        _selectionTrack->draw(context);
    _cursorMarker.draw(context);
}

void PKMapPanel::updateSelectionTrack()
{
    _selectionTrack.reset();
    if (auto track = trackOfRange(RangeId::transient); _mosaic && !track.empty()) {
        // Made without a parent: the panel owns it and draws it in drawContent.
        _selectionTrack
            = std::make_unique<PKMapTrackContent>(nullptr, std::move(track), InterfaceColor::selectionTrack);
        _selectionTrack->show(_view, bounds());
    }
    // Also needed without a new track, to wipe out the old one.
    repaint();
}

void PKMapPanel::showTile(std::string_view cachePath)
{
    // Without a place there is nothing to redraw; otherwise only the area of that tile is.
    if (const auto place = _mosaic ? _mosaic->loadTile(cachePath) : std::nullopt)
        nativeWidget()->invalidate(*place);
}

void PKMapPanel::zoomBy(double part)
{
    if (!_box)
        return;
    _box->growBy(part);
    // The contents stay valid, so a new layout is enough and reload is not needed.
    relayout();
}

void PKMapPanel::onZoomIn(std::string_view)
{
    // A negative part shrinks the box, and the smaller piece of the world then fills the panel.
    zoomBy(-zoomStep);
}

void PKMapPanel::onZoomOut(std::string_view)
{
    zoomBy(zoomStep);
}

void PKMapPanel::onZoomFitAll(std::string_view)
{
    // Sets the box itself, since makeContents would keep the present one.
    _box = MapBox::around(trackOfRange(RangeId::all));
    reload();
}

void PKMapPanel::onZoomFitSelected(std::string_view)
{
    // Gathers the points of all selected ranges first, so that one box surrounds them together.
    std::vector<WorldPoint> selected;
    for (const std::string& key : pane().selectedRanges())
        std::ranges::copy(trackOfRange(key), std::back_inserter(selected));
    _box = MapBox::around(selected);
    reload();
}
