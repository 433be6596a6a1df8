#pragma once

#include "charts/contents/PKCursorContent.h"
#include "charts/widget/PKGraphSelection.h"
#include "charts/widget/PKZoomHistory.h"
#include "core/objects/PKThread.h"
#include "widgets/PKCustomWidget.h"

#include <optional>

class PKChartPane;
class PKChartThread;
class PKFacetContent;
class PKGraphConfig;
class PKGraphContent;
class PKPlotContent;
class PKReportWidget;
class PKSelectableGraphContent;
class PKXAxisGraphContent;
class PKYAxisGraphContent;
struct ChartItem;
struct PKMenuItem;

// Shows the chart or report that its panel configuration defines, over the document of the pane around it. A
// notice has it built anew on a thread; a hidden widget waits with that until it is shown. Its two kinds say
// what differs between an athlete and a workout.
class PKGraphWidget : public PKCustomScrollingWidget {
public:
    explicit PKGraphWidget(PKCustomWidget* parent);
    ~PKGraphWidget() override;
    const PKActionMap& actionMap() const override;
    void markAsTile() { _isTile = true; } // its actions never reach a view

    // Building (building.cpp)
    void onUpdate(int noticeFlags, const PKObject* hint) override;
    void startChartThread(); // in place of one that runs; the widget is busy until it is done
    void clearContent() override;
    PKGraphContent* graphContent() const; // null while there is a report or a message
    std::string blankMessage() const; // empty while there is something to see
    PKReportWidget& reportWidget() const { return _reportWidget; }

    // Showing (PKGraphWidget.cpp)
    void layoutContent() override;
    void drawContent(PKDrawingContext&) override;
    void refresh() override;
    void zoomIn(const PKRangeItemBase&) override; // these three count in the range mode "highlight"
    void zoomOut() override;
    void zoomReset() override;
    void copyImage() override; // of a report: its text
    void copySelection() override;
    std::unique_ptr<PKImage> renderImage() override;
    // The axis with its present limits. Null without one, and where the ranges have an x axis each.
    PKXAxisGraphContent* xAxisForUnits(std::string_view unitsKey) const;
    PKYAxisGraphContent* yAxisForUnits(std::string_view unitsKey) const;

    // The mouse (mouse.cpp)
    bool mouseMove(PKPoint) override;
    bool mouseEnter(PKPoint) override;
    bool mouseExit() override;
    bool mouseDown(PKPoint, unsigned modifiers) override;
    // Begins a drag, too: one that follows a click within a moment.
    bool mouseDoubleClick(PKPoint point, unsigned modifiers) override { return mouseDown(point, modifiers); }
    bool mouseDrag(PKPoint) override;
    bool mouseUp(PKPoint, unsigned modifiers) override;
    bool rightMouseDown(PKPoint, unsigned modifiers) override;
    bool rightMouseUp(PKPoint, unsigned modifiers) override;
    // The item on which a button last went down, for the handlers of series' and axes' menus: see ChartItem.
    const std::string& pressedItemName() const { return _pressedItemName; }

    // The cursor (cursor.cpp). Its lines are named after their facet, with "X" or "Y".
    PKCursorContent& cursorContentNamed(const std::string& name);

    const PKGraphSelections& selections() const { return _selections; }

protected:
    using ChartThread = std::unique_ptr<PKChartThread, PKQuitAndDelete>;

    // The sample nearest to the pointer. Its x is that of the axis, with the plot's offset.
    struct SamplePlace {
        PKWeakPointer<PKFacetContent> facet;
        float pixelX = 0;
        double x = missingValue;
        double previousX = missingValue;
    };

    virtual std::unique_ptr<PKChartThread> makeChartThread(const PKGraphConfig&) = 0;
    virtual std::string_view selectionUnitsKey() const = 0; // of the x axes on which a drag selects
    virtual double selectionStart(const SamplePlace& earlier) const { return earlier.x; }
    // Also works out the range's metrics.
    [[nodiscard]] virtual bool setTransientRange(double start, double length) = 0;

    PKChartPane& pane() const { return *_pane; } // without one nothing is ever built
    PKDocumentBase* document() const;

    void layoutPasses() override;
    void layoutForImage() override;

private:
    const PKGraphConfig* chart() const;
    std::vector<PKFacetContent*> facets() const;
    bool isReport() const;

    // building.cpp
    bool isForAnother(int noticeFlags, const PKObject* hint) const;
    bool needsBuild() const;
    float widthForStacking() const;
    void onChartThreadCompleted(std::string_view buildId);
    void showChart(std::unique_ptr<PKGraphContent>);
    void showMessage(std::string_view, float fontPercent, int color);
    void showNoData();

    // PKGraphWidget.cpp
    void layoutChart();

    // ranges.cpp
    void updateSelections();
    void beginSelection();
    bool hasDragSelection() const;
    void transientSelectionChanged();
    bool clearTransientRange(); // whether there was one
    std::shared_ptr<PKRangeItemBase> pressedRange() const;
    void onRangeCommand(std::string_view key);
    void onSaveRange();
    void onEditRange();
    void zoomToPressedRange();
    void selectAll();
    bool copyRangeSamples(std::string_view channel); // whether there were any
    void clearRangeSamples(std::string_view channel);

    // mouse.cpp
    bool takesMouse() const;
    PKFacetContent* facetAt(PKPoint) const;
    PKSelectableGraphContent* itemAt(PKPoint) const;
    void hoverOver(PKSelectableGraphContent*);
    void isolatePlots(const ChartItem&);
    void endIsolation();
    void pan(PKPoint);
    void finishClick();

    // menus.cpp
    void showItemPopup(const PKSelectableGraphContent&, PKPoint);
    void showContextMenu(PKPoint);
    void showMenu(std::string_view name, std::vector<PKMenuItem>, PKPoint);

    // cursor.cpp
    void setCursorFromPoint(PKPoint);
    void updateCursor();
    void placeCursorLine(const std::string& name, const std::optional<PKRect>& frame);

    PKChartPane* const _pane;
    PKReportWidget& _reportWidget;

    ChartThread _chartThread;
    bool _isTile = false;
    bool _rebuildPending = false;
    float _stackedWidth = 0; // for which the rows were last built
    bool _isRenderingImage = false;
    PKSize _overflow; // the chart's width and height, each where it is larger than the window
    PKZoomHistory _zoomHistory;
    PKGraphSelections _selections;

    std::map<std::string, PKCursorContent> _cursorContents;
    SamplePlace _cursor;
    SamplePlace _anchor; // where the selecting drag began

    std::optional<PKPoint> _lastMousePoint;
    PKWeakPointer<PKFacetContent> _hoveredFacet;
    PKWeakPointer<PKSelectableGraphContent> _hoveredSelectable;
    // While the plots of one item are shown alone: all plots, and whether they were visible.
    std::vector<std::pair<PKWeakPointer<PKPlotContent>, bool>> _plotsBeforeIsolation;

    std::string _pressedItemName; // a text, because the chart may be built anew while a menu is open
    PKPoint _mouseDownPoint;
    PKWeakPointer<PKXAxisGraphContent> _pannedAxis;
    AxisRange _dragAxisRange; // when the button went down
};
