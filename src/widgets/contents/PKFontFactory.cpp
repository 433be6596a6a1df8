/*
 * Makes a font on its first request and returns the kept one afterwards, all under one lock.
 */
#include "widgets/contents/PKFontFactory.h"

#include <cmath>

const PKFont* PKFontFactory::font(float percent, bool bold, bool italic, bool monospaced)
{
    const std::lock_guard lock(_mutex);
    // Rounding makes the size a dependable key: 1.1f gives 11000.
    auto& font = _fonts[{ std::lround(double(percent) * 10000), bold, italic, monospaced }];
    if (!font)
        font = createFont(percent, bold, italic, monospaced);
    return font.get();
}
