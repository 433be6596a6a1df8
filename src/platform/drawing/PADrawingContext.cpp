#include "platform/drawing/PADrawingContext.h"

#include "platform/drawing/PAImage.h"
#include "platform/drawing/PixelLine.h"
#include "platform/qtTexts.h"
#include "widgets/contents/textExtent.h"

#include <QPainter>
#include <QPainterPath>

#include <algorithm>
#include <cmath>

namespace {
// Multiples of the line width
constexpr double dashLength = 12;
constexpr double dotLength = 4;
constexpr double gapLength = 4;

// Keeps the file name whole and takes from the folders before it.
QString elidedPath(const QFontMetricsF& metrics, const QString& text, double width)
{
    const qsizetype separator = std::max(text.lastIndexOf('/'), text.lastIndexOf('\\'));
    if (separator <= 0)
        return metrics.elidedText(text, Qt::ElideRight, width);
    const QString end = text.mid(separator);
    const double room = width - metrics.horizontalAdvance(end);
    const QString folders = metrics.elidedText(text.left(separator), Qt::ElideRight, room);
    return folders.isEmpty() ? metrics.elidedText(QChar(0x2026) + end, Qt::ElideRight, width) : folders + end;
}

// Lets lines end after an underscore, and anywhere in a part that is wider than the line: the names of
// recordings are one long word, and would be cut in a narrow pane. Beyond Latin, Greek and Cyrillic, letters
// may hang together, and lines end by rules of their own.
QString wrappable(std::string_view text, const QFontMetricsF& metrics, double width)
{
    constexpr char16_t spaceWithoutWidth = 0x200B;
    constexpr qsizetype surelyNarrow = 8;
    const auto standsAlone = [](QChar written) {
        return !written.isSpace() && written.script() >= QChar::Script_Common
            && written.script() <= QChar::Script_Cyrillic;
    };
    QString wrapped, part;
    for (const QChar character : toQString(text) + ' ') {
        part += character;
        if (!character.isSpace() && character != '/' && character != '_')
            continue;
        const bool isTooWide
            = part.size() > surelyNarrow && metrics.horizontalAdvance(part.trimmed()) > width;
        for (qsizetype i = 0; i < part.size(); ++i) {
            wrapped += part[i];
            const bool isInName = i + 1 < part.size() && standsAlone(part[i]) && standsAlone(part[i + 1]);
            if (part[i] == '_' || (isTooWide && isInName))
                wrapped += spaceWithoutWidth;
        }
        part.clear();
    }
    wrapped.chop(1); // the blank that has ended the last part
    return wrapped;
}

class SmoothShapes {
public:
    explicit SmoothShapes(QPainter& painter)
        : _painter(painter)
    {
        _painter.setRenderHint(QPainter::Antialiasing);
    }
    ~SmoothShapes() { _painter.setRenderHint(QPainter::Antialiasing, false); }

private:
    QPainter& _painter;
};
} // namespace

QColor qtColor(const PKColor& color)
{
    const auto byte = [](float part) { return std::clamp(int(std::lround(part * 255)), 0, 255); };
    return { byte(color.red()), byte(color.green()), byte(color.blue()), byte(color.alpha()) };
}

void drawLineOfText(QPainter& painter, const QRect& place, const QString& text)
{
    painter.setLayoutDirection(textDirection);
    painter.drawText(place, Qt::AlignLeft | Qt::AlignVCenter | Qt::TextSingleLine,
        painter.fontMetrics().elidedText(text, Qt::ElideRight, place.width()));
}

PADrawingContext::PADrawingContext(QPainter& painter, const PKRect& bounds, const PKRect& clip)
    : _painter(&painter)
    , _scale(painter.device()->devicePixelRatioF())
{
    this->bounds = bounds;
    this->clip = clip;
    painter.setLayoutDirection(textDirection);
    if (_scale == std::floor(_scale))
        return;
    // Begins on a whole pixel of the device: else the widget's pictures would blur, and its edges fall now to
    // one side, now to the other.
    const QPointF start = painter.deviceTransform().map(QPointF());
    painter.translate((QPointF(start.toPoint()) - start) / _scale);
    // What lies just outside the clip may have a share in its first or last pixel.
    if (clip.width > 0 && clip.height > 0)
        this->clip.inflateCentered({ 2, 2 });
}

// Rounds down: at any scale a straight line stays within its place.
int PADrawingContext::straightPen() const
{
    return std::max(1, floorToInt(std::max(1, roundToInt(_lineWidth)) * _scale));
}

void PADrawingContext::setFillColor(const PKColor& color)
{
    setGradient(color, color, -1);
}

void PADrawingContext::setGradient(const PKColor& start, const PKColor& end, float angle)
{
    _fillColor = qtColor(start);
    _gradientEndColor = qtColor(end);
    _gradientAngle = angle >= 0 && angle < 360 ? angle : -1;
}

void PADrawingContext::setStrokeColor(const PKColor& color)
{
    _strokeColor = qtColor(color);
}

void PADrawingContext::setTextColor(const PKColor& color)
{
    _textColor = qtColor(color);
    _textColor.setAlpha(255);
}

int PADrawingContext::textFlags() const
{
    static constexpr int horizontal[] = { Qt::AlignLeft, Qt::AlignRight, Qt::AlignHCenter };
    static constexpr int vertical[] = { Qt::AlignTop, Qt::AlignVCenter, Qt::AlignBottom };
    return horizontal[int(_horizontalAlignment)] | vertical[int(_verticalAlignment)]
        | (_textWrap == TextWrap::Words ? Qt::TextWordWrap : Qt::TextSingleLine);
}

PKRect PADrawingContext::measureText(PKSize maximum, std::string_view text)
{
    if (text.empty())
        return {};
    const PAFont& font = platformFont(_font).forText(text);
    const QFontMetricsF& metrics = font.typeface().metrics;
    if (_textWrap != TextWrap::Words) {
        QString line = toQString(text);
        line.replace('\n', ' ');
        return { 0, 0, float(ceilToInt(metrics.horizontalAdvance(line))), std::round(font.lineHeight()) };
    }
    const double width = maximum.width == missingFloat ? 1e6 : ceilToInt(maximum.width);
    const QRectF extent = metrics.boundingRect(QRectF(0, 0, width, 1e6),
        Qt::AlignLeft | Qt::AlignTop | Qt::TextWordWrap, wrappable(text, metrics, width));
    return { 0, 0, float(ceilToInt(extent.width())), float(ceilToInt(extent.height())) };
}

void PADrawingContext::drawText(const PKRect& rect, std::string_view text, float angle)
{
    if (!_painter || text.empty())
        return;
    const PAFont::Typeface& typeface = platformFont(_font).forText(text).typeface();
    const int left = roundToInt(origin.x + rect.x);
    const int top = roundToInt(origin.y + rect.y);
    const int right = ceilToInt(origin.x + rect.right());
    const int bottom = ceilToInt(origin.y + rect.bottom());
    QRect box(left, top, right - left, bottom - top);

    const int turn = roundToInt(angle);
    const bool turned = turn == 90 || turn == 270;
    if (turned) {
        _painter->save();
        _painter->translate(turn == 90 ? QPoint(left, bottom) : QPoint(right, top));
        _painter->rotate(-turn);
        box = { 0, 0, bottom - top, right - left };
    }
    QString shown
        = _textWrap == TextWrap::Words ? wrappable(text, typeface.metrics, box.width()) : toQString(text);
    const PKSize needed = textExtent(_font, _textWrap, { float(box.width()), missingFloat }, text);
    bool fits = needed.width <= float(box.width());
    if (!fits && (_textWrap == TextWrap::Ellipsis || _textWrap == TextWrap::PathEllipsis)) {
        shown = _textWrap == TextWrap::Ellipsis
            ? typeface.metrics.elidedText(shown, Qt::ElideRight, box.width())
            : elidedPath(typeface.metrics, shown, box.width());
        fits = true;
    }
    // Does not clip a text that fits: the dots of an "Ä" reach a little beyond its space.
    const int clipping = fits && needed.height <= float(box.height()) ? Qt::TextDontClip : 0;
    _painter->setFont(typeface.font);
    _painter->setPen(_textColor);
    _painter->drawText(box, textFlags() | clipping, shown);
    if (turned)
        _painter->restore();
}

// Ends on a whole pixel, as the edges of filled rectangles do.
void PADrawingContext::drawLine(float x1, float y1, float x2, float y2)
{
    // A line drawn half its width inside an edge fills the pixels along it.
    const auto pixel = [](float coordinate) { return std::ceil(coordinate - 0.5f); };
    const PKPoint shift = origin;
    origin = {};
    const PKPoint ends[]
        = { { pixel(shift.x + x1), pixel(shift.y + y1) }, { pixel(shift.x + x2), pixel(shift.y + y2) } };
    drawLineThrough(ends, -missingFloat, straightPen());
    origin = shift;
}

void PADrawingContext::drawPolyline(const std::vector<PKPoint>& points, float base)
{
    const auto isPlace = [](const PKPoint& point) {
        return point != noPoint && std::isfinite(point.x) && std::isfinite(point.y);
    };
    const int pen = std::max(1, roundToInt(std::max(1.f, std::round(_lineWidth)) * _scale));
    for (auto end = points.begin(); end != points.end();) {
        const auto start = std::find_if(end, points.end(), isPlace);
        end = std::find_if_not(start, points.end(), isPlace);
        if (start != end)
            drawLineThrough({ start, end }, base, pen);
    }
}

QRect PADrawingContext::visiblePixels() const
{
    const PKRect& shown = clip.width > 0 && clip.height > 0 ? clip : bounds;
    return QRectF(shown.x * _scale, shown.y * _scale, shown.width * _scale, shown.height * _scale)
        .toAlignedRect();
}

void PADrawingContext::drawLineThrough(std::span<const PKPoint> points, float base, int pen)
{
    if (!_painter || _lineStyle == LineStyle::None)
        return;
    // How far from a pixel's edge the pen starts: coordinates name pixels, and the pen moves in their middle.
    const auto toStart = [this](int width) {
        const double start = (_scale - width) / 2;
        return _scale == std::floor(_scale) ? std::ceil(start - 0.5) : start;
    };
    const auto penStart = [this](double coordinate, double start) {
        constexpr double farthest = PixelLine::farthest;
        const double pixel = std::max(-farthest, std::min(farthest, coordinate * _scale)); // NaN too
        return int(pixel + start + farthest + 0.5) - PixelLine::farthest; // rounds, and is fast
    };
    std::vector<PixelLine::Point> path(points.size());
    const auto findPath = [&](double start) {
        std::ranges::transform(points, path.begin(), [&](const PKPoint& point) {
            return PixelLine::Point { penStart(double(origin.x) + point.x, start),
                penStart(double(origin.y) + point.y, start) };
        });
    };
    if (base != -missingFloat) {
        findPath(toStart(1));
        PixelLine area(visiblePixels(), 1);
        area.addArea(path, penStart(double(origin.y) + base, toStart(1)));
        fillBars(area, _strokeColor);
    }
    if (points.size() < 2)
        return;

    findPath(toStart(pen));
    PixelLine line(visiblePixels(), pen);
    // The pen itself makes each dash one width longer.
    const double dash = _lineStyle == LineStyle::Dashed ? dashLength : dotLength;
    if (_lineStyle == LineStyle::Solid)
        line.addLine(path);
    else
        line.addDashes(path, (dash - 1) * pen, (gapLength + 1) * pen);
    fillBars(line, _strokeColor);
}

void PADrawingContext::fillBars(const PixelLine& line, const QColor& color)
{
    if (line.bars().empty())
        return;
    _painter->save();
    _painter->scale(1 / _scale, 1 / _scale);
    _painter->setPen(Qt::NoPen);
    if (color.alpha() < 255) {
        // Blended as one picture, the line is no darker where it crosses itself, and Qt wakes no threads for
        // each tall bar.
        QRect area;
        for (const QRect& bar : line.bars())
            area |= bar;
        area &= visiblePixels();
        if (area.isEmpty())
            return _painter->restore();
        QImage layer(area.size(), QImage::Format_ARGB32_Premultiplied);
        layer.fill(Qt::transparent);
        QPainter painter(&layer);
        painter.setCompositionMode(QPainter::CompositionMode_Source);
        painter.setPen(Qt::NoPen);
        painter.setBrush(color);
        painter.translate(-area.topLeft());
        painter.drawRects(line.bars().data(), int(line.bars().size()));
        painter.end();
        _painter->drawImage(area.topLeft(), layer);
    } else {
        _painter->setBrush(color);
        _painter->drawRects(line.bars().data(), int(line.bars().size()));
    }
    _painter->restore();
}

void PADrawingContext::fillRect(float x, float y, float width, float height)
{
    if (!_painter || !(width > 0 && height > 0))
        return;
    QRectF rect(double(origin.x) + x, double(origin.y) + y, width, height);
    // At least one pixel: thin bars of a chart still show.
    const auto reachPixel = [this](double start, double length) {
        const double first = std::round(start * _scale);
        return std::max(std::round((start + length) * _scale) - first, 1.0) / _scale;
    };
    rect = { std::round(rect.x() * _scale) / _scale, std::round(rect.y() * _scale) / _scale,
        reachPixel(rect.x(), width), reachPixel(rect.y(), height) };
    // The painter drops what does not fit into whole numbers, such as a band without an end.
    const QRect pixels = visiblePixels();
    const QRectF visible = rect & QRectF(QPointF(pixels.topLeft()) / _scale, QSizeF(pixels.size()) / _scale);
    if (_gradientAngle < 0) {
        _painter->fillRect(visible, _fillColor);
        return;
    }
    // The gradient's ends lie where lines across its direction touch the corners.
    const double angle = double(_gradientAngle) * M_PI / 180;
    const QPointF direction(std::cos(angle), std::sin(angle));
    const double reach
        = (std::fabs(direction.x()) * rect.width() + std::fabs(direction.y()) * rect.height()) / 2;
    QLinearGradient gradient(rect.center() - direction * reach, rect.center() + direction * reach);
    gradient.setColorAt(0, _fillColor);
    gradient.setColorAt(1, _gradientEndColor);
    _painter->fillRect(visible, gradient);
}

void PADrawingContext::strokeRect(float x, float y, float width, float height)
{
    if (!_painter)
        return;
    const int pen = std::max(1, roundToInt(_lineWidth));
    const QRect line(
        roundToInt(origin.x + x), roundToInt(origin.y + y), roundToInt(width), roundToInt(height));
    const QRect shape = line.adjusted(-(pen / 2), -(pen / 2), pen - pen / 2, pen - pen / 2);
    // In pixels of the device all four edges are equally wide, and none lies half outside the widget.
    const QPoint start(roundToInt(shape.x() * _scale), roundToInt(shape.y() * _scale));
    const QPoint last(
        floorToInt((shape.right() + 1) * _scale) - 1, floorToInt((shape.bottom() + 1) * _scale) - 1);
    const QRect outside(start, last);
    const int wide = straightPen();
    const QRect inside = outside.adjusted(wide, wide, -wide, -wide);
    _painter->save();
    _painter->scale(1 / _scale, 1 / _scale);
    for (const QRect& edge : QRegion(outside).subtracted(inside))
        _painter->fillRect(edge, _strokeColor);
    _painter->restore();
}

void PADrawingContext::drawRoundRect(float x, float y, float width, float height, float topLeft,
    float topRight, float bottomRight, float bottomLeft)
{
    if (!_painter)
        return;
    const int pen = std::max(1, roundToInt(_lineWidth));
    // The shape follows the middle of the line, which lies inside the rectangle.
    const double inset = pen / 2.0;
    const QRectF shape
        = QRectF(roundToInt(origin.x + x), roundToInt(origin.y + y), roundToInt(width), roundToInt(height))
              .adjusted(inset, inset, -inset, -inset);
    if (shape.width() <= 0 || shape.height() <= 0)
        return;
    QPainterPath path;
    const auto corner = [&](float radius, QPointF point, QPointF toMiddle, double startAngle) {
        const double r = std::min(
            { std::max(roundToInt(radius) - (pen - 1) / 2.0, 0.0), shape.width() / 2, shape.height() / 2 });
        if (r <= 0) {
            path.elementCount() ? path.lineTo(point) : path.moveTo(point);
            return;
        }
        const QPointF center = point + toMiddle * r;
        const QRectF circle(center.x() - r, center.y() - r, 2 * r, 2 * r);
        if (!path.elementCount())
            path.arcMoveTo(circle, startAngle);
        path.arcTo(circle, startAngle, -90);
    };
    corner(topLeft, shape.topLeft(), { 1, 1 }, 180);
    corner(topRight, shape.topRight(), { -1, 1 }, 90);
    corner(bottomRight, shape.bottomRight(), { -1, -1 }, 0);
    corner(bottomLeft, shape.bottomLeft(), { 1, -1 }, 270);
    path.closeSubpath();

    const SmoothShapes smooth(*_painter);
    _painter->setBrush(_fillColor);
    _painter->setPen(_strokeColor.alpha() ? QPen(_strokeColor, pen, Qt::SolidLine, Qt::FlatCap, Qt::MiterJoin)
                                          : Qt::NoPen);
    _painter->drawPath(path);
}

void PADrawingContext::fillCircle(float x, float y, float radius)
{
    fillSymbol(SymbolStamps::Shape::Circle, { origin.x + x, origin.y + y }, radius);
}

void PADrawingContext::fillSquare(float x, float y, float s)
{
    if (_painter)
        _painter->fillRect(QRectF(origin.x + x - s, origin.y + y - s, 2 * s, 2 * s), _fillColor);
}

void PADrawingContext::fillTriangle(float x, float y, float radius)
{
    fillSymbol(SymbolStamps::Shape::Triangle, { origin.x + x, origin.y + y }, radius);
}

void PADrawingContext::fillSymbol(SymbolStamps::Shape shape, QPointF center, double radius)
{
    if (_painter)
        _stamps.fill(*_painter, _scale, shape, center, radius, _fillColor);
}

void PADrawingContext::drawImage(const PKImage& image, float x, float y, float width, float height)
{
    const auto* source = dynamic_cast<const PAImage*>(&image);
    if (!_painter || !source || source->isEmpty())
        return;
    const QRect target(
        roundToInt(origin.x + x), roundToInt(origin.y + y), roundToInt(width), roundToInt(height));
    if (target.isEmpty())
        return;
    _painter->setRenderHint(QPainter::SmoothPixmapTransform);
    QRect pixels(target.topLeft() * _scale, target.size() * _scale);
    // A pictogram has one size wherever it stands. Other pictures end where the next one begins: the ground
    // would show between the tiles of a map.
    if (!source->isDrawing())
        pixels.setBottomRight((target.bottomRight() + QPoint(1, 1)) * _scale - QPoint(1, 1));
    _painter->drawImage(QRectF(QPointF(pixels.topLeft()) / _scale, QSizeF(pixels.size()) / _scale),
        source->pixels(pixels.size()));
}
