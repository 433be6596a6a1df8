/*
 * Turns wheel movement into whole pixels for a scroll bar, and carries the fraction over to the
 * next call.
 */
#include "platform/controls/PALineScroller.h"

#include "core/app/PKApp.h"
#include "widgets/contents/PKFont.h"

#include <QScrollBar>

bool PALineScroller::scroll(QScrollBar& bar, int turned)
{
    constexpr double linesInNotch = 3;
    if (bar.value() == (turned > 0 ? bar.minimum() : bar.maximum()))
        return false;
    _rest += turned * linesInNotch * double(PKApp::current()->standardFont()->lineHeight()) / notch;
    // With lines of 20 pixels, 15 units make 7.5: the bar moves by 7, and 0.5 waits.
    const int pixels = int(_rest);
    _rest -= pixels;
    bar.setValue(bar.value() - pixels);
    return true;
}
