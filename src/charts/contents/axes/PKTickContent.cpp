/*
 * Draws one tick of an axis, a short line and its text. The insets reserve room for the line on
 * the side that faces the axis, and labelRect() takes them off the frame again. Only the alpha of
 * the fill tells the cursor's label from a plain tick; it decides on the box, the text colour, the
 * alignment and the length of the line. The frame and the mark position are both in the
 * coordinates of the axis.
 */
#include "charts/contents/axes/PKTickContent.h"

#include "core/app/PKApp.h"
#include "core/graphics/colorConstants.h"
#include "widgets/contents/PKFont.h"
#include "widgets/interfaceColors.h"

namespace {
// Black or white, whichever has the higher contrast to the ground, as the guidelines for accessible web pages
// measure it.
const PKColor& blackOrWhiteOn(const PKColor& ground)
{
    // A plain power approximates the sRGB curve.
    const auto light = [](float part) { return std::pow(part, 2.2f); };
    const float luminance
        = 0.2126f * light(ground.red()) + 0.7152f * light(ground.green()) + 0.0722f * light(ground.blue());
    // Contrast is the lighter luminance plus 0.05 over the darker plus 0.05. Black and white tie
    // where (L + 0.05)² = 1.05 × 0.05, which is L = 0.179. A grey of 0.5 has about 0.218 and gets
    // black text.
    constexpr float equalContrast = 0.179f;
    return luminance > equalContrast ? Colors::black : Colors::white;
}
} // namespace

PKTickContent::PKTickContent(PKContent* parent, TickKind kind, std::string_view text)
    : PKContent(parent)
    , _kind(kind)
{
    setTitle(text);
    PKTickContent::setFont(font());
    PKTickContent::refresh();
}

float PKTickContent::markRoom(const PKFont& font)
{
    return std::round(font.averageCharacterWidth() * 0.75f);
}

void PKTickContent::setFont(const PKFont* font)
{
    PKContent::setFont(font);
    const float room = markRoom(*font);
    // A left axis has its line to the right of the labels, so its room is on the right; a right
    // axis is the mirror image.
    setInsets({ _kind == TickKind::RightAxis ? room : 0, _kind == TickKind::XAxis ? room : 0,
        _kind == TickKind::LeftAxis ? room : 0, 0 });
}

PKRect PKTickContent::labelRect() const
{
    const PKRect all = frame();
    const PKEdges& mark = insets();
    // With a room of 6, a text line of 16 and a label lowered by 16, the frame is 38 high and the
    // label takes its last 16 pixels.
    const float above = mark.top + _lowered;
    return { all.x + mark.left, all.y + above, all.width - mark.left - mark.right, all.height - above };
}

float PKTickContent::boxWidth() const
{
    return titleSize(unlimitedSize).width + std::round(font()->averageCharacterWidth());
}

void PKTickContent::draw(PKDrawingContext& context)
{
    if (!isVisible())
        return;
    // Comes before the tests below, so a tick without text still gets its mark.
    drawMark(context);
    const PKRect label = labelRect();
    PKRect painted({ context.origin.x + label.x, context.origin.y + label.y }, label.size());
    // The box reaches one pixel beyond the label above and below, so the test needs some slack.
    painted.inflateCentered({ 4, 4 });
    if (_title.empty() || !painted.intersectWith(context.clip))
        return;

    const bool inBox = _fillColor.alpha() > 0;
    if (inBox) {
        const float radius = font()->lineHeight() / 3;
        context.setFillColor(_fillColor);
        context.setStrokeColor(_fillColor);
        context.drawRoundRect(
            label.x, label.y - 1, label.width, label.height + 2, radius, radius, radius, radius);
    }
    context.setFont(font());
    context.setTextColor(inBox ? blackOrWhiteOn(_fillColor) : _textColor);
    context.setTextWrap(TextWrap::Ellipsis);
    context.setVerticalTextAlignment(VerticalAlignment::Middle);
    context.setHorizontalTextAlignment(inBox || _kind == TickKind::XAxis ? HorizontalAlignment::Center
            : _kind == TickKind::LeftAxis                                ? HorizontalAlignment::Right
                                                                         : HorizontalAlignment::Left);
    context.drawText(label, _title);
}

// The mark of the cursor reaches its box; the others keep a distance from their texts.
void PKTickContent::drawMark(PKDrawingContext& context) const
{
    const PKRect all = frame();
    const bool ofCursor = _fillColor.alpha() > 0;
    // For a room of 6 the line extends by 5 for the cursor, 2 on a right axis and 3 otherwise.
    const float last = markRoom(*font()) - (ofCursor ? 1 : _kind == TickKind::RightAxis ? 4 : 3);
    // The mark of a y axis is fainter than the number beside it, or it would read as a minus.
    const float strength = ofCursor || _kind == TickKind::XAxis ? 1 : gridStrength;
    context.setLineWidth(1);
    context.setStrokeColor({ _textColor.red(), _textColor.green(), _textColor.blue(), strength });
    if (_kind == TickKind::XAxis)
        context.drawLine(_markPosition, all.y, _markPosition, all.y + last);
    else if (_kind == TickKind::LeftAxis)
        context.drawLine(all.right() - 1 - last, _markPosition, all.right() - 1, _markPosition);
    else
        context.drawLine(all.x, _markPosition, all.x + last, _markPosition);
}

void PKTickContent::refresh()
{
    setTextColor(PKApp::current()->paletteColor(InterfaceColor::chartAxis));
}
