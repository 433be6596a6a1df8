/*
 * Turns samples into bars of whole pixels and paints them so that lower bars stay visible among
 * higher ones of other plots. A layout makes _bars and, unless the samples have a base of their
 * own, _columns: how far the bars reach up and down from zero in each column of pixels. Once all
 * plots of a facet are laid out, makeRoomForLowerBars compares their columns and notes in each
 * what to leave out next to zero. Drawing comes last and needs those notes; plots without columns
 * paint _bars as they are.
 */
#include "charts/contents/plots/PKBarPlotContent.h"

#include "charts/contents/childrenOfType.h"

// Empty levels are no data: a channel that was not recorded has them, too.
bool PKBarPlotContent::hasData() const
{
    // Both extremes below include zero, so they are both 0 only when no value differs from it.
    return PKPlotContent::hasData() && !(samples()->x.isText && minY() == 0 && maxY() == 0);
}

// Bars start at zero, so the axis has to show it: a lowest value of 50 gives 0, one of -20 stays.
// A missing value is passed on instead of posing as 0.
double PKBarPlotContent::minY() const
{
    const double lowest = PKPlotContent::minY();
    return isMissingValue(lowest) ? lowest : std::min(lowest, 0.0);
}

double PKBarPlotContent::maxY() const
{
    return std::max(PKPlotContent::maxY(), 0.0);
}

uint32_t PKBarPlotContent::sampleShownAt(double x) const
{
    // A bar stands for one unit of the x axis and reaches half a unit to each side of its sample;
    // traceAt widens that. Beside it there is nothing to show, except where periods are counted.
    constexpr double halfABar = 0.5;
    const uint32_t index = PKPlotContent::sampleShownAt(x);
    const bool isOnBar = countsPeriods() || std::fabs(samples()->x.at(index) - x) <= halfABar + traceAt(x);
    return isOnBar ? index : noIndex;
}

float PKBarPlotContent::barWidth() const
{
    constexpr float narrowestWithGap = 3;
    constexpr float gapShare = 0.05f;
    // At least one slot, so that an axis without length does not divide by zero.
    const double slots = std::max(1.0, std::ceil(xAxis()->maximum() - xAxis()->minimum()));
    const float slot = std::max(1.0f, float((frame().width - 1) / slots)); // an axis ends on the last pixel
    // A frame of 301 with 10 units has slots of 30, less a gap of 2: the bar is 28 wide. Slots up
    // to 3 pixels get no gap, as it would take too much of them.
    return slot > narrowestWithGap ? slot - std::ceil(slot * gapShare) : slot;
}

void PKBarPlotContent::layout()
{
    // Cleared before anything else, so that an early return leaves no old bars to draw.
    _bars.clear();
    _columns.clear();
    const PKPlotSamples& own = *samples();
    if (!yAxis() || frame().width <= 0 || own.y.isText)
        return;
    const float zero = yAxis()->valueToPixel(0);
    // A lone value without any x is a bar across the whole plot.
    if (own.x.isEmpty() && own.y.count() == 1 && !isMissingValue(own.y.values[0]))
        addBar(0, frame().width, zero, yAxis()->valueToPixel(yAt(0)));
    if (xAxis())
        addBars(zero);
    // Bars with a base need not start at zero, so a height from there would not describe them.
    if (own.base.empty())
        measureColumns(zero);
}

void PKBarPlotContent::addBars(float zero)
{
    const auto& [x, y, base, link] = *samples();
    const AxisScale across = xAxis()->scale();
    const AxisScale upwards = yAxis()->scale();
    const PKPlotOffset shift { xOffset(), offset().y };
    const float half = barWidth() / 2;
    const auto [first, end] = shownIndexes();
    for (uint32_t i = first; i < end; ++i) {
        if (isMissingValue(x.values[i]) || isMissingValue(y.values[i]))
            continue;
        // Half a pixel leads to the middle of the pixel: at pixel 10, a bar 3 wide runs from 9 to
        // 12 and covers the pixels 9, 10 and 11.
        const float middle = across.toPixel(x.values[i] + shift.x) + 0.5f;
        addBar(middle - half, middle + half, base.empty() ? zero : upwards.toPixel(base[i] + shift.y),
            upwards.toPixel(y.values[i] + shift.y));
    }
}

// Where a bar ends that reaches down to the pixel. One that reaches the last row stands on the x axis.
float PKBarPlotContent::bottomAt(float pixel) const
{
    // In a plot 100 high, pixel 99 gives 100 and pixel 40.4 gives 40.
    const float last = frame().height - 1;
    const float row = std::round(std::max(0.0f, std::min(pixel, last)));
    return row == last ? frame().height : row;
}

// Each edge is rounded by itself, so that gaps are equal and stacked bars meet.
void PKBarPlotContent::addBar(float left, float right, float fromPixel, float toPixel)
{
    // The two ends may come in either order, as bars also hang down from zero. What lies outside
    // the plot is cut off, and a bar without height is dropped.
    const PKSize plot = frame().size();
    const float highest = std::max(std::min(fromPixel, toPixel), 0.0f);
    const float lowest = std::min(std::max(fromPixel, toPixel), plot.height - 1);
    left = std::max(std::round(left), 0.0f);
    right = std::min(std::round(right), plot.width);
    if (highest >= lowest || left >= right)
        return;
    const float top = std::round(highest);
    const float bottom = std::max(bottomAt(lowest), top + 1); // the smallest bar is a pixel high
    const PKRect bar(left, top, right - left, bottom - top);

    // Joins bars in one column of pixels: recordings have many.
    PKRect* const last = _bars.empty() ? nullptr : &_bars.back();
    // Only the bar before is compared. In the same columns, one from 0 to 40 and one from 10 to 50
    // become one from 0 to 50.
    if (last && last->x == bar.x && last->width == bar.width && top <= last->bottom() && last->y <= bottom)
        last->unionWith(bar);
    else
        _bars.push_back(bar);
}

void PKBarPlotContent::measureColumns(float zero)
{
    // Rounded like the ends of the bars, so that heights are measured from the very edge they
    // stand on. With the ground at 80, a bar from 30 to 80 reaches 50 up and 0 down.
    _ground = bottomAt(zero);
    _columns.resize(size_t(std::ceil(frame().width)));
    for (const PKRect& bar : _bars) {
        for (auto x = size_t(bar.x); x < size_t(bar.right()); ++x) {
            auto& [up, down] = _columns[x];
            up.height = std::max(up.height, _ground - bar.y);
            down.height = std::max(down.height, bar.bottom() - _ground);
        }
    }
}

void PKBarPlotContent::makeRoomForLowerBars(const PKContent& facet, const PKDrawingContext& context)
{
    // Where zero lies elsewhere, on another axis, there would be holes.
    std::map<float, std::vector<PKBarPlotContent*>> plotsByGround;
    // The order of the children is the one from front to back that makeRoom expects.
    for (PKBarPlotContent* plot : childrenOfType<PKBarPlotContent>(facet)) {
        if (plot->isVisible() && !plot->_columns.empty())
            plotsByGround[plot->_ground].push_back(plot);
    }
    for (const auto& [ground, plots] : plotsByGround) {
        // The columns of the first plot serve for all in the group, which therefore must be
        // equally wide.
        const auto [first, end] = plots.front()->columnsToPaint(context);
        for (size_t x = first; x < end; ++x) {
            // Bars above and below zero never cover each other, so each side is settled by itself.
            for (Bar Column::*side : { &Column::up, &Column::down }) {
                std::vector<Bar*> bars;
                for (PKBarPlotContent* plot : plots) {
                    if (Bar& bar = plot->_columns[x].*side; bar.height > 0)
                        bars.push_back(&bar);
                }
                makeRoom(bars);
            }
        }
    }
}

// The bars of a column come in their order from front to back. Of those that are equally high, each but the
// last keeps a strip.
void PKBarPlotContent::makeRoom(std::vector<Bar*>& bars)
{
    constexpr float strip = 3;
    // Stable, because the strips below depend on equal bars keeping their order.
    std::ranges::stable_sort(bars, {}, &Bar::height);
    float lower = 0;
    for (auto first = bars.begin(); first != bars.end();) {
        const float height = (*first)->height;
        const auto end
            = std::find_if(first, bars.end(), [=](const Bar* bar) { return bar->height > height; });
        // Heights of 10, 10 and 20 leave out 7, 0 and 10: the front bar keeps its top 3 pixels,
        // the one behind it fills the rest, and the highest starts where they end. Of three bars
        // of 10, the parts left out are 7, 4 and 0.
        for (float top = height - strip; first != end; ++first, top -= strip)
            (*first)->leftOut = first + 1 == end ? lower : std::max(lower, top);
        lower = height;
    }
}

std::pair<size_t, size_t> PKBarPlotContent::columnsToPaint(const PKDrawingContext& context) const
{
    // With nothing to paint, the empty rectangle gives the range from 0 to 0.
    const PKRect area = areaToPaint(context, 0).value_or(PKRect());
    return { size_t(std::max(area.x, 0.0f)), std::min(size_t(std::ceil(area.right())), _columns.size()) };
}

void PKBarPlotContent::draw(PKDrawingContext& context)
{
    const auto area = areaToPaint(context, 0);
    if (!area)
        return;
    const PKPoint plot = frame().origin();
    // Takes pixels within the plot and skips what lies outside the area or has no extent, such as
    // the side of a column without a bar.
    const auto fill = [&](float x, float right, float top, float bottom) {
        if (std::max(x, area->x) < std::min(right, area->right())
            && std::max(top, area->y) < std::min(bottom, area->bottom()))
            context.fillRect(plot.x + x, plot.y + top, right - x, bottom - top);
    };
    context.setFillColor(color());
    if (_columns.empty()) {
        for (const PKRect& bar : _bars)
            fill(bar.x, bar.right(), bar.y, bar.bottom());
        return;
    }

    const auto [first, end] = columnsToPaint(context);
    for (size_t x = first, next = x; x < end; x = next) {
        const auto& [up, down] = _columns[x];
        // Neighbours that are equal are painted as one rectangle, so a wide bar takes a single
        // call instead of one for each pixel.
        do
            ++next;
        while (next < end && _columns[next] == _columns[x]);
        // With the ground at 80, a height of 50 and 20 left out, this paints from 30 to 60; the
        // rest down to 80 belongs to lower bars.
        fill(float(x), float(next), _ground - up.height, _ground - up.leftOut);
        fill(float(x), float(next), _ground + down.leftOut, _ground + down.height);
    }
}
