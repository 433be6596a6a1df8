#pragma once

#include "core/objects/PKObject.h"

// A font of the platform, made once per request and kept for the life of the program. Metrics in pixels.
class PKFont : public PKObject {
public:
    virtual float averageCharacterWidth() const = 0; // in usual text, with a tenth to spare, rounded up
    virtual float lineHeight() const = 0;
    virtual float ascent() const = 0;
};
