/*
 * Sets the text and derives its alignment from the position's name: "aboveright" aligns right and
 * bottom, so the text rests on its level, while "belowleft" keeps the defaults.
 */
#include "charts/contents/PKAnnotationContent.h"

PKAnnotationContent::PKAnnotationContent(PKContent* parent, std::string_view position, std::string_view text,
    const PKColor& color, double value, std::string_view unitsKey)
    : PKContent(parent)
    , _position(position)
    , _value(value)
    , _unitsKey(unitsKey)
{
    setTitle(text);
    setTextColor(color);
    setTextWrap(TextWrap::Ellipsis);
    if (position.ends_with("right"))
        setHorizontalAlignment(HorizontalAlignment::Right);
    if (position.starts_with("bottom") || position.starts_with("above"))
        setVerticalAlignment(VerticalAlignment::Bottom);
}
