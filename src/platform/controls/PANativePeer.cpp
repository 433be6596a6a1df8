#include "platform/controls/PANativePeer.h"

#include "core/PKApp.h"
#include "widgets/PKWidgetBase.h"

#include <algorithm>
#include <cmath>

QRect pixelRect(const PKRect& rect)
{
    const int left = int(std::lround(rect.x));
    const int top = int(std::lround(rect.y));
    return { left, top, int(std::lround(rect.right())) - left, int(std::lround(rect.bottom())) - top };
}

PKRect rectOf(const QRect& rect)
{
    return { float(rect.x()), float(rect.y()), float(rect.width()), float(rect.height()) };
}

float controlHeight(HeightRule rule, float given)
{
    const float standard = PKApp::current()->standardControlHeight();
    switch (rule) {
    case HeightRule::Standard:
        return standard;
    case HeightRule::StandardForZero:
        return given == 0 ? standard : given;
    case HeightRule::AtLeastStandard:
        return std::max(given, standard);
    case HeightRule::AsGiven:
        break;
    }
    return given;
}

QWidget* windowOf(const PKNativeWidgetBase* peer)
{
    return peer ? static_cast<QWidget*>(peer->window()) : nullptr;
}

QWidget* windowOf(const PKWidgetBase& widget)
{
    return windowOf(widget.nativeWidget());
}
