#pragma once

#include "widgets/contents/PKImage.h"

#include <QByteArray>
#include <QImage>

// The program's own pictograms are drawings, so they are sharp at every size and on every screen.
class PAImage : public PKImage {
public:
    PAImage() = default;
    explicit PAImage(QImage image)
        : _pixels(std::move(image))
    {
    }

    float width() const override { return float(_pixels.deviceIndependentSize().width()); }
    float height() const override { return float(_pixels.deviceIndependentSize().height()); }
    std::unique_ptr<PKImage> clone() const override { return std::make_unique<PAImage>(*this); }
    bool loadNamedImage(std::string_view name, const PKColor& tint) override;
    bool load(std::string_view path) override;
    bool loadBytes(std::string_view file) override;
    void renderContent(PKContent&) override;
    std::unique_ptr<PKImage> scaledToFit(PKSize) const override;
    std::unique_ptr<PKImage> ellipseCropped(PKSize) const override;
    void encode(PKEncoder&) const override;
    bool decode(std::string_view bytes) override;

    bool isEmpty() const { return _pixels.isNull(); }
    bool isDrawing() const { return !_drawing.isEmpty(); }
    // For drawing at that size: a drawing is rendered anew, other pictures come as they are.
    QImage pixels(QSize) const;

private:
    QImage _pixels; // a drawing at the size that it names itself
    QByteArray _drawing;
    QColor _tint;
    mutable QImage _rendered; // the drawing as it was last asked for
};
