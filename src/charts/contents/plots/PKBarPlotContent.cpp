#include "charts/contents/plots/PKBarPlotContent.h"

#include "charts/contents/childrenOfType.h"

// Empty levels are no data: a channel that was not recorded has them, too.
bool PKBarPlotContent::hasData() const
{
    return PKPlotContent::hasData() && !(samples()->x.isText && minY() == 0 && maxY() == 0);
}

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
    constexpr double halfABar = 0.5;
    const uint32_t index = PKPlotContent::sampleShownAt(x);
    const bool isOnBar = countsPeriods() || std::fabs(samples()->x.at(index) - x) <= halfABar + traceAt(x);
    return isOnBar ? index : noIndex;
}

float PKBarPlotContent::barWidth() const
{
    constexpr float narrowestWithGap = 3;
    constexpr float gapShare = 0.05f;
    const double slots = std::max(1.0, std::ceil(xAxis()->maximum() - xAxis()->minimum()));
    const float slot = std::max(1.0f, float((frame().width - 1) / slots)); // an axis ends on the last pixel
    return slot > narrowestWithGap ? slot - std::ceil(slot * gapShare) : slot;
}

void PKBarPlotContent::layout()
{
    _bars.clear();
    _columns.clear();
    const PKPlotSamples& own = *samples();
    if (!yAxis() || frame().width <= 0 || own.y.isText)
        return;
    const float zero = yAxis()->valueToPixel(0);
    if (own.x.isEmpty() && own.y.count() == 1 && !isMissingValue(own.y.values[0]))
        addBar(0, frame().width, zero, yAxis()->valueToPixel(yAt(0)));
    if (xAxis())
        addBars(zero);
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
        const float middle = across.toPixel(x.values[i] + shift.x) + 0.5f;
        addBar(middle - half, middle + half, base.empty() ? zero : upwards.toPixel(base[i] + shift.y),
            upwards.toPixel(y.values[i] + shift.y));
    }
}

// Where a bar ends that reaches down to the pixel. One that reaches the last row stands on the x axis.
float PKBarPlotContent::bottomAt(float pixel) const
{
    const float last = frame().height - 1;
    const float row = std::round(std::max(0.0f, std::min(pixel, last)));
    return row == last ? frame().height : row;
}

// Each edge is rounded by itself, so that gaps are equal and stacked bars meet.
void PKBarPlotContent::addBar(float left, float right, float fromPixel, float toPixel)
{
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
    if (last && last->x == bar.x && last->width == bar.width && top <= last->bottom() && last->y <= bottom)
        last->unionWith(bar);
    else
        _bars.push_back(bar);
}

void PKBarPlotContent::measureColumns(float zero)
{
    _ground = bottomAt(zero);
    _columns.resize(size_t(std::ceil(frame().width)));
    for (const PKRect& bar : _bars) {
        for (auto x = size_t(bar.x); x < size_t(bar.right()); ++x)
            _columns[x] = { std::max(_columns[x].up, _ground - bar.y),
                std::max(_columns[x].down, bar.bottom() - _ground) };
    }
}

// Asks at each paint which plots are visible, as the mouse on a name hides all others without a layout.
std::vector<const PKBarPlotContent*> PKBarPlotContent::plotsOnSameGround() const
{
    std::vector<const PKBarPlotContent*> plots;
    for (const PKBarPlotContent* plot : childrenOfType<PKBarPlotContent>(*parent())) {
        // Where zero lies elsewhere, on another axis, there would be holes.
        if (plot->isVisible() && plot->_ground == _ground && plot->_columns.size() == _columns.size())
            plots.push_back(plot);
    }
    return plots;
}

// How much of the bar in a column is left to lower ones, from the ground on. The plots are in their order
// from front to back. Of bars that are equally high, each but the last keeps a strip.
float PKBarPlotContent::heightLeftOut(
    const std::vector<const PKBarPlotContent*>& plots, size_t column, float Heights::*side) const
{
    constexpr float strip = 3;
    const float own = _columns[column].*side;
    if (own == 0)
        return 0;
    float leftOut = 0, strips = 0;
    bool isBehind = false;
    for (const PKBarPlotContent* plot : plots) {
        const float height = plot->_columns[column].*side;
        if (height < own)
            leftOut = std::max(leftOut, height);
        else if (height == own && isBehind)
            leftOut = std::max(leftOut, own - strips);
        else if (height == own)
            strips += strip;
        isBehind = isBehind || plot == this;
    }
    return leftOut;
}

void PKBarPlotContent::draw(PKDrawingContext& context)
{
    const auto area = areaToPaint(context, 0);
    if (!area)
        return;
    const PKPoint plot = frame().origin();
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

    const auto plots = plotsOnSameGround();
    const auto leftOutAt = [&](size_t column) {
        return Heights { heightLeftOut(plots, column, &Heights::up),
            heightLeftOut(plots, column, &Heights::down) };
    };
    const auto end = std::min(size_t(std::ceil(area->right())), _columns.size());
    for (size_t x = size_t(std::max(area->x, 0.0f)), next = x; x < end; x = next) {
        const Heights own = _columns[x], leftOut = leftOutAt(x);
        do
            ++next;
        while (next < end && _columns[next] == own && leftOutAt(next) == leftOut);
        fill(float(x), float(next), _ground - own.up, _ground - leftOut.up);
        fill(float(x), float(next), _ground + leftOut.down, _ground + own.down);
    }
}
