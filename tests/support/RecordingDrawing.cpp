/*
 * Turns drawing calls into lines of text that a test can compare, and measures text by counting
 * characters. Most calls go through note, which moves the position by the origin and appends the
 * line to calls. measureText uses the font and the wrapping set before it, and
 * registerRecordingDrawing puts these classes under the names by which the program creates its
 * drawing objects.
 */
#include "support/RecordingDrawing.h"

#include "core/objects/PKClassRegistry.h"
#include "core/text/formatString.h"

#include <algorithm>

RecordingDrawingContext::RecordingDrawingContext(const PKRect& area)
{
    bounds = area;
    clip = area;
}

void RecordingDrawingContext::note(
    std::string_view call, float x, float y, float a, float b, std::string_view text)
{
    // Only x and y are moved by the origin; a and b are written as given. With the origin at 10,
    // 5, fillRect(2, 3, 4, 6) becomes "fillRect 12 8 4 6".
    calls.push_back(formatString(
        "%s %g %g %g %g%s%s", call, origin.x + x, origin.y + y, a, b, text.empty() ? "" : " ", text));
}

PKRect RecordingDrawingContext::measureText(PKSize maximum, std::string_view text)
{
    // Used while no font is set, so that measuring works on a fresh context.
    const RecordingFont standard(100);
    const PKFont& font = _font ? *_font : standard;
    const float character = font.averageCharacterWidth();
    if (text.empty())
        return {};
    if (_wrap != TextWrap::Words)
        return { 0, 0, character * float(text.size()), font.lineHeight() };

    // Words move to the next line as a whole.
    const auto fits = size_t(std::max(1.0f, maximum.width / character));
    size_t widest = 0;
    size_t column = 0;
    int lines = 1;
    for (size_t start = 0; start <= text.size();) {
        const size_t end = std::min(text.find_first_of(" \n", start), text.size());
        // A word longer than the line stays whole, because column is 0 at the start of a line. "ab
        // cd" in a width of 32 at 8 per character has room for 4: "ab" and its space make column
        // 3, 3 + 2 is over 4, so "cd" moves down and the result is 16 x 32.
        if (column && column + end - start > fits) {
            ++lines;
            column = 0;
        }
        widest = std::max(widest, column + end - start);
        column += end - start + 1;
        if (end < text.size() && text[end] == '\n') {
            ++lines;
            column = 0;
        }
        start = end + 1;
    }
    return { 0, 0, character * float(widest), font.lineHeight() * float(lines) };
}

void RecordingDrawingContext::drawText(const PKRect& rect, std::string_view text, float angle)
{
    // The angle becomes part of the call's name, as in "drawText90", and a level text has none.
    note(angle == 0 ? "drawText" : formatString("drawText%g", angle), rect.x, rect.y, rect.width, rect.height,
        text);
}

void RecordingDrawingContext::drawLine(float x1, float y1, float x2, float y2)
{
    // The last two numbers are an end point here, not a size, so they need the origin too, which
    // note adds only to the first two.
    note("drawLine", x1, y1, origin.x + x2, origin.y + y2);
}

void RecordingDrawingContext::drawPolyline(const std::vector<PKPoint>& points, float)
{
    calls.push_back(formatString("drawPolyline %d", int(points.size())));
}

void RecordingDrawingContext::fillRect(float x, float y, float width, float height)
{
    note("fillRect", x, y, width, height);
}

void RecordingDrawingContext::strokeRect(float x, float y, float width, float height)
{
    note("strokeRect", x, y, width, height);
}

void RecordingDrawingContext::drawRoundRect(
    float x, float y, float width, float height, float, float, float, float)
{
    note("drawRoundRect", x, y, width, height);
}

void RecordingDrawingContext::fillCircle(float x, float y, float radius)
{
    note("fillCircle", x, y, radius, radius);
}

void RecordingDrawingContext::fillSquare(float x, float y, float s)
{
    note("fillSquare", x, y, s, s);
}

void RecordingDrawingContext::fillTriangle(float x, float y, float radius)
{
    note("fillTriangle", x, y, radius, radius);
}

void RecordingDrawingContext::drawImage(const PKImage& image, float x, float y, float width, float height)
{
    note("drawImage", x, y, width, height, image.name());
}

void registerRecordingDrawing()
{
    registerClass<RecordingDrawingContext>("PADrawingContext");
    registerClass<RecordingFontFactory>("PAFontFactory");
    registerClass<RecordingImage>("PAImage");
}
