#pragma once

#include "core/app/PKApp.h"
#include "widgets/contents/PKFont.h"

// The window is measured in the standard font, so that it grows with the desktop's text size.

inline float lineHeights(float count)
{
    return count * PKApp::current()->standardFont()->lineHeight();
}

inline float characterWidths(float count)
{
    return count * PKApp::current()->standardFont()->averageCharacterWidth();
}
