#pragma once

#include "core/app/PKApp.h"
#include "widgets/contents/PKFont.h"

// The window is measured in the standard font, so that it grows with the desktop's text size.

inline float lineHeights(float count)
{
    return count * PKApp::current()->font(100, false, false, false)->lineHeight();
}

inline float characterWidths(float count)
{
    return count * PKApp::current()->font(100, false, false, false)->averageCharacterWidth();
}
