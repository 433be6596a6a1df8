/*
 * Builds colours from components, bytes, hexadecimal text or hue, saturation and value, and stores
 * and compares them. Red, green, blue and alpha are the real state; the other three are derived.
 * The constructor with components and decode both end with updateHSV, and any new code that
 * changes a component must do so too. Only the four real components are encoded and compared.
 */
#include "core/graphics/PKColor.h"

#include "core/encoding/fieldNumbers.h"
#include "core/encoding/PKDecoder.h"
#include "core/text/numbers.h"

#include <algorithm>
#include <charconv>

PKColor::PKColor(float red, float green, float blue, float alpha)
    : _red(red)
    , _green(green)
    , _blue(blue)
    , _alpha(alpha)
{
    updateHSV();
}

PKColor PKColor::fromBytes(uint8_t red, uint8_t green, uint8_t blue)
{
    return PKColor(red / 255.f, green / 255.f, blue / 255.f, 1);
}

PKColor PKColor::fromHex(std::string_view text, float alpha)
{
    if (text.size() != 7 || text.front() != '#')
        return PKColor();
    const auto component = [&](size_t at) {
        unsigned byte = 0;
        // Without a hexadecimal digit at its start, a pair leaves the byte at 0. "E6" is 230 and
        // gives about 0.902.
        std::from_chars(text.data() + at, text.data() + at + 2, byte, 16);
        return float(byte / 255.0);
    };
    return PKColor(component(1), component(3), component(5), alpha);
}

// A NaN counts as 1.
static float limited(float component)
{
    return component <= 1 ? std::max(component, 0.f) : 1;
}

PKColor PKColor::fromHSV(float hue, float saturation, float value, float alpha)
{
    const float s = limited(saturation);
    if (s == 0)
        return PKColor(value, value, value, alpha);

    const float v = limited(value);
    // The colour circle has six sectors, and f is the way through the current one. In each sector
    // one component stays at v, one at p, and the third rises as t or falls as q. A hue of 0.5
    // with full saturation and value gives sector 3 and f = 0, so p = 0 and q = 1: (0, 1, 1),
    // cyan.
    const float sixths = 6 * limited(hue);
    const int sector = int(sixths);
    const float f = sixths - float(sector);
    const float p = v * (1 - s);
    const float q = v * (1 - s * f);
    const float t = v * (1 - s * (1 - f));
    switch (sector) {
    case 0:
        return PKColor(v, t, p, alpha);
    case 1:
        return PKColor(q, v, p, alpha);
    case 2:
        return PKColor(p, v, t, alpha);
    case 3:
        return PKColor(p, q, v, alpha);
    case 4:
        return PKColor(t, p, v, alpha);
    default: // a hue of exactly 1 ends up here and is magenta: colour ranges of charts rely on it
        return PKColor(v, p, q, alpha);
    }
}

void PKColor::updateHSV()
{
    _value = std::max({ _red, _green, _blue });
    _hue = 0;
    _saturation = 0;
    const float range = _value - std::min({ _red, _green, _blue });
    // Black and greys have no hue. Leaving here keeps hue and saturation at 0 and avoids dividing
    // by zero.
    if (_value == 0 || range == 0)
        return;

    _saturation = range / _value;
    // The largest component picks the third of the circle, starting from 0, 2 or 4 sixths, and the
    // difference of the other two moves the hue up to one sixth either way. Magenta (1, 0, 1)
    // gives -1, which wraps to 5 and becomes a hue of 5/6.
    float sixths = _red == _value ? (_green - _blue) / range
        : _green == _value        ? 2 + (_blue - _red) / range
                                  : 4 + (_red - _green) / range;
    if (sixths < 0)
        sixths += 6;
    _hue = sixths / 6;
}

bool PKColor::isSet() const
{
    // Opaque black counts as set, because its alpha is 1.
    return _red != 0 || _green != 0 || _blue != 0 || _alpha != 0;
}

bool PKColor::compareObjects(const PKObject& other) const
{
    const auto* color = castForCompare<PKColor>(other, "PKColor");
    return color && nearlyEqual(_red, color->_red) && nearlyEqual(_green, color->_green)
        && nearlyEqual(_blue, color->_blue) && nearlyEqual(_alpha, color->_alpha);
}

void PKColor::encode(PKEncoder& encoder) const
{
    encoder.encodeDouble(Field::colorRed, _red);
    encoder.encodeDouble(Field::colorGreen, _green);
    encoder.encodeDouble(Field::colorBlue, _blue);
    encoder.encodeDouble(Field::colorAlpha, _alpha);
}

bool PKColor::decode(std::string_view bytes)
{
    // Fields that are absent stay 0, alpha too, unlike in a default colour: an empty record
    // becomes the clear colour.
    _red = _green = _blue = _alpha = 0;
    PKDecoder decoder(bytes);
    while (decoder.readNext())
        switch (decoder.fieldNumber()) {
        case Field::colorRed:
            _red = float(decoder.doubleValue());
            break;
        case Field::colorGreen:
            _green = float(decoder.doubleValue());
            break;
        case Field::colorBlue:
            _blue = float(decoder.doubleValue());
            break;
        case Field::colorAlpha:
            _alpha = float(decoder.doubleValue());
            break;
        }
    // Has to wait for the end of the loop, as the fields may come in any order.
    updateHSV();
    return true;
}
