/*
 * Holds one picture in memory: it is read from a file, from bytes or from a record, or painted
 * from a content, and scaled and round copies are made of it. A drawing keeps its SVG source
 * beside the pixels, so that pixels() can render it anew at another size; other pictures have
 * pixels alone. Loading, decoding and rendering replace the whole object, so after a failure it is
 * empty and no longer shows the previous picture. ellipseCropped() builds on scaledToFit(), and
 * that on pixels().
 */
#include "platform/drawing/PAImage.h"

#include "core/app/PKApp.h"
#include "core/encoding/fieldNumbers.h"
#include "core/encoding/PKDecoder.h"
#include "core/encoding/PKEncoder.h"
#include "platform/drawing/PADrawingContext.h"
#include "platform/qtTexts.h"
#include "widgets/contents/PKContent.h"

#include <QBuffer>
#include <QGuiApplication>
#include <QPainter>
#include <QPainterPath>
#include <QSvgRenderer>

#include <algorithm>
#include <cmath>

namespace {
QImage transparentImage(QSize size)
{
    QImage image(size, QImage::Format_ARGB32_Premultiplied);
    image.fill(Qt::transparent);
    return image;
}

// With a tint, a drawing is a mask: only how opaque it is counts.
QImage renderDrawing(QSvgRenderer& drawing, QSize size, const QColor& tint)
{
    QImage image = transparentImage(size);
    QPainter painter(&image);
    drawing.render(&painter);
    if (tint.isValid()) {
        // SourceIn multiplies the tint by the alpha already there: a half opaque pixel of whatever
        // colour ends as half opaque tint, and empty places stay empty.
        painter.setCompositionMode(QPainter::CompositionMode_SourceIn);
        painter.fillRect(image.rect(), tint);
    }
    return image;
}
} // namespace

bool PAImage::loadNamedImage(std::string_view name, const PKColor& tint)
{
    *this = PAImage();
    const PKApp& app = *PKApp::current();
    const std::string folder = app.joinPath(app.programDataFolder(), "images");
    std::string drawing, error;
    if (!app.readFile(app.joinPath(folder, app.removeExtension(name) + ".svg"), drawing, error))
        return false;
    const QByteArray bytes = QByteArray::fromStdString(drawing);
    QSvgRenderer renderer(bytes);
    if (!renderer.isValid())
        return false;
    _drawing = bytes;
    if (tint.isSet()) {
        _tint = qtColor(tint);
        // With an opaque tint the drawing's own alpha alone decides. The tint must be set before
        // the rendering below, and is kept for later sizes.
        _tint.setAlpha(255);
    }
    _pixels = renderDrawing(renderer, renderer.defaultSize(), _tint);
    return true;
}

QImage PAImage::pixels(QSize size) const
{
    if (_drawing.isEmpty() || size == _pixels.size() || size.isEmpty())
        return _pixels;
    // Just the last size is remembered, so two sizes asked for in turn are rendered each time.
    if (_rendered.size() != size) {
        QSvgRenderer renderer(_drawing);
        _rendered = renderDrawing(renderer, size, _tint);
    }
    return _rendered;
}

bool PAImage::load(std::string_view path)
{
    *this = PAImage(QImage(toQString(path)));
    return !isEmpty();
}

bool PAImage::loadBytes(std::string_view file)
{
    *this = PAImage(QImage::fromData(QByteArrayView(file.data(), qsizetype(file.size()))));
    return !isEmpty();
}

void PAImage::renderContent(PKContent& content)
{
    const PKRect frame = content.frame();
    const QSize size(roundToInt(frame.width), roundToInt(frame.height));
    *this = PAImage();
    if (size.isEmpty())
        return;
    _pixels = transparentImage(size);
    QPainter painter(&_pixels);
    const PKRect bounds(0, 0, float(size.width()), float(size.height()));
    PADrawingContext context(painter, bounds, bounds);
    // Takes back the frame's position, so that a content at (30, 20) starts at pixel (0, 0).
    context.origin = { -frame.x, -frame.y };
    content.draw(context);
}

std::unique_ptr<PKImage> PAImage::scaledToFit(PKSize size) const
{
    const QSize box(ceilToInt(size.width), ceilToInt(size.height));
    if (isEmpty() || box.width() < 0 || box.height() < 0 || box == QSize(0, 0))
        return nullptr;
    // Covers the box rather than staying inside it: a picture of 200 x 100 keeps that size for a
    // box of 100 x 100. A side of 0 leaves the size to the other side: 0 x 50 gives 100 x 50.
    const QSize scaled = _pixels.size().scaled(box, Qt::KeepAspectRatioByExpanding);
    return std::make_unique<PAImage>(
        pixels(scaled).scaled(scaled, Qt::IgnoreAspectRatio, Qt::SmoothTransformation));
}

std::unique_ptr<PKImage> PAImage::ellipseCropped(PKSize size) const
{
    const float scale = std::ceil(float(qGuiApp->devicePixelRatio())); // sharp on the finest screen
    const auto scaled = scaledToFit({ size.width * scale, size.height * scale });
    // For 40 x 40 on a screen with ratio 1.5 the scale is 2 and the image has 80 x 80 pixels. The
    // ratio is set after painting, which counts in pixels; from then on width() says 40.
    const QSize box = QSize(roundToInt(size.width), roundToInt(size.height)) * scale;
    if (!scaled || box.isEmpty())
        return nullptr;
    QImage image = transparentImage(box);
    QPainter painter(&image);
    painter.setRenderHints(QPainter::Antialiasing | QPainter::SmoothPixmapTransform);
    painter.setPen(Qt::NoPen);
    const QImage& source = static_cast<const PAImage&>(*scaled)._pixels;
    QBrush brush(source);
    brush.setTransform(
        QTransform::fromScale(double(box.width()) / source.width(), double(box.height()) / source.height()));
    painter.setBrush(brush);
    painter.drawEllipse(image.rect());
    painter.end();
    image.setDevicePixelRatio(scale);
    return std::make_unique<PAImage>(image);
}

void PAImage::encode(PKEncoder& encoder) const
{
    if (isEmpty())
        return;
    QByteArray bytes;
    QBuffer buffer(&bytes);
    buffer.open(QIODevice::WriteOnly);
    // The SVG source is not stored: a drawing comes back as an ordinary picture at its default
    // size.
    if (_pixels.save(&buffer, "PNG"))
        encoder.encodeString(Field::imageBytes, { bytes.data(), size_t(bytes.size()) });
}

bool PAImage::decode(std::string_view bytes)
{
    *this = PAImage();
    PKDecoder record(bytes);
    while (record.readNext()) {
        if (record.fieldNumber() != Field::imageBytes)
            continue;
        const std::string_view png = record.valueSpan();
        _pixels = QImage::fromData(reinterpret_cast<const uchar*>(png.data()), int(png.size()), "PNG");
    }
    // encode() writes no field for an empty picture, so a record without one counts as decoded.
    // isEmpty() tells whether a picture came.
    return true;
}
