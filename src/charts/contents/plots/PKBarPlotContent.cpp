#include "charts/contents/plots/PKBarPlotContent.h"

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
    const auto& [x, y, base, link] = *samples();
    if (!yAxis() || frame().width <= 0 || y.isText)
        return;
    const AxisScale upwards = yAxis()->scale();
    const float zero = upwards.toPixel(0);
    if (x.isEmpty() && y.count() == 1 && !isMissingValue(y.values[0]))
        addBar(0, frame().width, zero, upwards.toPixel(yAt(0)));
    if (!xAxis())
        return;

    const AxisScale across = xAxis()->scale();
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
    // A bar that reaches the last row stands on the x axis; the smallest is a pixel high.
    const float bottom
        = std::round(lowest) == plot.height - 1 ? plot.height : std::max(std::round(lowest), top + 1);
    const PKRect bar(left, top, right - left, bottom - top);

    // Joins bars in one column of pixels: recordings have many.
    PKRect* const last = _bars.empty() ? nullptr : &_bars.back();
    if (last && last->x == bar.x && last->width == bar.width && top <= last->bottom() && last->y <= bottom)
        last->unionWith(bar);
    else
        _bars.push_back(bar);
}

void PKBarPlotContent::draw(PKDrawingContext& context)
{
    const auto area = areaToPaint(context, 0);
    if (!area)
        return;
    const PKPoint origin = frame().origin();
    context.setFillColor(color());
    for (const PKRect& bar : _bars) {
        if (bar.x < area->right() && bar.right() > area->x)
            context.fillRect(origin.x + bar.x, origin.y + bar.y, bar.width, bar.height);
    }
}
