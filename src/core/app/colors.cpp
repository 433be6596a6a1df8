/*
 * Keeps the palette that paletteColor reads by index. loadColorScheme first builds a whole new
 * palette, from a file on the desktop or else from one of the two built-in schemes, and only then
 * moves it into _colors under _colorsMutex. A reader on another thread therefore gets a colour of
 * the old palette or of the new one, and never waits for the file to be read.
 */
#include "core/app/PKApp.h"
#include "core/text/text.h"

#include <algorithm>

namespace {

constexpr size_t colorCount = 36;
constexpr std::string_view unsetColor = "#800000";

constexpr std::string_view schemes[2][colorCount] = {
    { "#CCCCCC", "#FFFFFF", "#707173", "#FFFFFF", "#CCCCCC", "#FFFFFF", "#FF968E", "#FFFFFF", "#AAAAAA",
        "#FFFFFF", "#BFBFC1", "#464646", "#000000", "#1F1F1F", "#000000", "#505153", "#262626", "#141414",
        "#000000", "#464646", "#6d6e70", "#616264", "#343436", "#47484B", "#343438", "#808080", "#808080",
        "#808080", "#FFFFFF", "#FFFFFF", "#EC4338", "#F5C714", "#72BB52", "#FFFFFF", "#7D183B", "#FEFC00" },
    { "#444444", "#000000", "#909193", "#000000", "#444444", "#000000", "#EC4338", "#000000", "#777777",
        "#000000", "#BFBFC1", "#464646", "#FFFFFF", "#E9E9E9", "#DDDDDD", "#EBEBEB", "#CBCBCB", "#E9E9E9",
        "#FFFFFF", "#CBCBCB", "#909192", "#9B9C9E", "#C9C9CB", "#B5B6B8", "#B2B3B5", "#808080", "#808080",
        "#808080", "#000000", "#000000", "#EC4338", "#FFF02A", "#72BB52", "#000000", "#7D183B", "#FEFC00" },
};

// Goes by the position in a scheme, so entries must not be moved in the table without changing the
// two numbers here.
float opacity(size_t index)
{
    return index == 28 ? 0.5f : index == 29 ? 0.2f : 1;
}

// "#72BB52 and what it is for"
bool startsWithColor(std::string_view line)
{
    return line.size() >= 7 && line[0] == '#'
        && line.substr(1, 6).find_first_not_of("0123456789abcdefABCDEF") == std::string_view::npos;
}

void applyOverrides(std::string_view file, std::vector<PKColor>& colors)
{
    auto lines = splitString(file, '\n');
    // Line n sets colour n, counted from 0. A line that does not start with a colour still takes
    // up its place, and lines past the last colour are ignored.
    for (size_t i = 0; i < std::min(lines.size(), colors.size()); ++i) {
        trimText(lines[i]);
        if (startsWithColor(lines[i]))
            colors[i] = PKColor::fromHex(std::string_view(lines[i]).substr(0, 7));
    }
}

} // namespace

void PKApp::loadColorScheme(int scheme)
{
    // What nothing sets below stays #800000: the gaps in an override file, which are not filled
    // from the scheme, and the whole palette if the scheme is neither 0 nor 1.
    std::vector<PKColor> colors(colorCount, PKColor::fromHex(unsetColor));
    std::string overrides, error;
    if (readFile(joinPath(desktopFolder(), "zeq4colors.txt"), overrides, error)) {
        applyOverrides(overrides, colors);
    } else if (scheme == 0 || scheme == 1) {
        for (size_t i = 0; i < colorCount; ++i)
            colors[i] = PKColor::fromHex(schemes[scheme][i], opacity(i));
    }
    std::lock_guard lock(_colorsMutex);
    _colors = std::move(colors);
}

PKColor PKApp::paletteColor(int index) const
{
    std::lock_guard lock(_colorsMutex);
    return index >= 0 && size_t(index) < _colors.size() ? _colors[index] : PKColor();
}
