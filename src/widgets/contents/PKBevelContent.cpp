#include "widgets/contents/PKBevelContent.h"

#include "core/app/PKApp.h"
#include "widgets/interfaceColors.h"

void PKBevelContent::draw(PKDrawingContext& context)
{
    const PKApp& app = *PKApp::current();
    setFillColor(app.paletteColor(InterfaceColor::bar));
    PKContent::draw(context);

    const PKRect area = frame();
    const bool vertical = _direction == BarDirection::Vertical;
    const PKPoint along = vertical ? PKPoint { 0, area.height } : PKPoint { area.width, 0 };
    const PKPoint farSide
        = vertical ? PKPoint { area.right() - 1, area.y } : PKPoint { area.x, area.bottom() - 1 };
    context.setStrokeColor(app.paletteColor(InterfaceColor::barEdge));
    for (const PKPoint start : { area.origin(), farSide }) {
        context.currentPoint = start;
        context.lineTo({ start.x + along.x, start.y + along.y });
    }
}
