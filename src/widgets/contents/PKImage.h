#pragma once

#include "core/graphics/PKColor.h"
#include "core/graphics/PKRect.h"

class PKContent;

// A picture, made as "PAImage": the program's own pictograms by name, previews in chart files, snapshots.
// In a document it is one field with its PNG bytes. An empty image has no size and draws nothing.
class PKImage : public PKObject {
public:
    virtual float width() const = 0; // pixels
    virtual float height() const = 0;
    virtual std::unique_ptr<PKImage> clone() const = 0;
    // Every pixel takes the tint and keeps its own alpha. Colors::clear leaves the picture as it is; a colour
    // that nobody has set is black.
    virtual bool loadNamedImage(std::string_view name, const PKColor& tint) = 0;
    virtual bool load(std::string_view path) = 0;
    virtual bool loadBytes(std::string_view file) = 0; // what such a path leads to
    virtual void renderContent(PKContent&) = 0;
    // At least as large as the box in both directions; null without a picture.
    virtual std::unique_ptr<PKImage> scaledToFit(PKSize) const = 0;
    virtual std::unique_ptr<PKImage> ellipseCropped(PKSize) const = 0;
};

// Whether it can be shown, be it in part. Ask this before a fetched file takes the place of an older one.
bool isPicture(std::string_view file);
