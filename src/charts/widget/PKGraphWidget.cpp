/*
 * Lays out the chart, report or message for the present window, draws the cursor's lines and
 * handles zooming and images. A layout starts the thread if a build is due, sizes what is there
 * meanwhile, and notes the overflow with which the next layout begins. Zooming only changes the
 * history and asks for a new layout, which reads the limits from there. Marks and cursor lines
 * depend on those limits, so each layout of the chart brings them up to date.
 */
#include "charts/widget/PKGraphWidget.h"

#include "charts/contents/PKGraphContent.h"
#include "charts/PKChartPane.h"
#include "charts/thread/PKChartThread.h"
#include "charts/widget/PKReportWidget.h"
#include "core/app/PKNotices.h"
#include "core/keys.h"
#include "widgets/interfaceColors.h"

#include <algorithm>

PKGraphWidget::PKGraphWidget(PKCustomWidget* parent)
    : PKCustomScrollingWidget(parent)
    , _pane(PKChartPane::of(*this))
    , _reportWidget(make<PKReportWidget>("report"))
{
    _reportWidget.setVisible(false);
    showNoData();
    // During construction this call reaches the version of this class, even if a derived widget
    // has its own.
    refresh();
}

PKGraphWidget::~PKGraphWidget()
{
    // The members still exist here; they are destroyed only after this body.
    deletePeer();
}

const PKActionMap& PKGraphWidget::actionMap() const
{
    static constexpr PKActionEntry entries[] = {
        { "chartthread", Action::completed, actionHandler<&PKGraphWidget::onChartThreadCompleted> },
        { "rangepopup_graph", Action::clicked, actionHandler<&PKGraphWidget::onRangeCommand> },
    };
    static const PKActionMap map { &PKCustomScrollingWidget::actionMap(), entries };
    return map;
}

// Asked for each time: the pane may close its document before it deletes its charts.
PKDocumentBase* PKGraphWidget::document() const
{
    return _pane ? _pane->document() : nullptr;
}

const PKGraphConfig* PKGraphWidget::chart() const
{
    // Null without a configuration and for a panel of another kind, so callers have to test it.
    return dynamic_cast<const PKGraphConfig*>(panelConfig());
}

bool PKGraphWidget::isReport() const
{
    return chart() && chart()->type == GraphType::Report;
}

PKGraphContent* PKGraphWidget::graphContent() const
{
    return dynamic_cast<PKGraphContent*>(rootContent());
}

std::vector<PKFacetContent*> PKGraphWidget::facets() const
{
    return graphContent() ? graphContent()->facets() : std::vector<PKFacetContent*>();
}

PKXAxisGraphContent* PKGraphWidget::xAxisForUnits(std::string_view unitsKey) const
{
    if (!graphContent())
        return nullptr;
    const auto& axes = graphContent()->xAxisMasters();
    const auto hasUnits = [&](const auto& entry) { return entry.first.first == unitsKey; };
    // Exactly one axis must match: with several in the same units there would be no telling which
    // one is meant.
    return std::ranges::count_if(axes, hasUnits) == 1 ? std::ranges::find_if(axes, hasUnits)->second
                                                      : nullptr;
}

PKYAxisGraphContent* PKGraphWidget::yAxisForUnits(std::string_view unitsKey) const
{
    return graphContent() ? graphContent()->masterYAxis(unitsKey) : nullptr;
}

// Begins with the scroll bars that the chart needed last, not with those that the old canvas brings when the
// window shrinks: mostly the chart is then laid out only once.
void PKGraphWidget::layoutPasses()
{
    setContentSize(_overflow);
    // Read after the content size is set, because scroll bars that come or go change the bounds.
    _lastBounds = bounds();
    layoutUntilSettled();
}

void PKGraphWidget::layoutContent()
{
    if (needsBuild())
        startChartThread();
    const PKRect window = bounds();
    if (_reportWidget.isVisible())
        _reportWidget.setFrame(window);

    PKSize needed;
    if (!graphContent()) {
        PKCustomWidget::layoutContent();
    } else if (_chartThread && chart() && chart()->isStacked) {
        needed.height = graphContent()->frame().height; // these rows are about to be replaced
    } else {
        layoutChart();
        needed = graphContent()->frame().size();
    }
    // Width and height count separately: a chart of 800 by 900 in a window of 1000 by 600 has an
    // overflow of 0 by 900 and a content size of 1000 by 900.
    _overflow = { needed.width > window.width ? needed.width : 0,
        needed.height > window.height ? needed.height : 0 };
    setContentSize({ std::max(needed.width, window.width), std::max(needed.height, window.height) });
    // The pane is not told of a layout that serves only an image.
    if (_pane && !isReport() && !_isRenderingImage)
        _pane->sendNotice(Notice::chartLaidOut);
}

void PKGraphWidget::layoutChart()
{
    if (!chart())
        return;
    hoverOver(nullptr); // shows all plots, or hidden ones would lose their axes
    // Takes the old tints and names out of the facets while those are still as they were marked.
    _selections.clear();
    layoutGraphContent(*graphContent(), *chart(), bounds(), document(), _zoomHistory.current());
    // Has to follow the layout, since a range's area is worked out from the axes' new limits and
    // pixels.
    updateSelections();
    updateCursor();
}

void PKGraphWidget::drawContent(PKDrawingContext& context)
{
    PKCustomScrollingWidget::drawContent(context);
    // Drawn after the base class, so that the lines lie over the chart.
    for (auto& [name, line] : _cursorContents)
        line.draw(context);
}

void PKGraphWidget::refresh()
{
    setBackgroundColor(PKApp::current()->paletteColor(InterfaceColor::view));
    PKCustomScrollingWidget::refresh();
    // The lines are kept apart from the root content, so its refresh below does not reach them.
    for (auto& [name, line] : _cursorContents)
        line.refresh();
    if (rootContent())
        rootContent()->refresh();
}

void PKGraphWidget::zoomIn(const PKRangeItemBase& range)
{
    // A range without length would leave the axis no extent to show.
    if (isMissingValue(range.start()) || isMissingValue(range.length()) || range.length() <= 0)
        return;
    // The history takes both ends, not a length: a start of 600 and a length of 300 become 600 to
    // 900.
    _zoomHistory.zoomIn(range.unitsKey(), { range.start(), range.start() + range.length() });
    relayout();
}

void PKGraphWidget::zoomOut()
{
    // With no step to take back, the chart is not laid out again.
    if (_zoomHistory.zoomOut())
        relayout();
}

void PKGraphWidget::zoomReset()
{
    _zoomHistory.reset();
    relayout();
}

void PKGraphWidget::copyImage()
{
    if (isReport())
        copySelection();
    else
        PKCustomScrollingWidget::copyImage();
}

void PKGraphWidget::copySelection()
{
    _reportWidget.copySelection();
}

std::unique_ptr<PKImage> PKGraphWidget::renderImage()
{
    if (!chart())
        return nullptr;
    if (_reportWidget.isVisible())
        return _reportWidget.renderImage();
    // Stays set throughout the base class's call, so that layoutContent sends no notice if it runs
    // in there.
    _isRenderingImage = true;
    auto image = PKCustomScrollingWidget::renderImage();
    _isRenderingImage = false;
    return image;
}

void PKGraphWidget::layoutForImage()
{
    relayout(true); // also behind another tab
}
