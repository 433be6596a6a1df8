/*
 * Turns the place of a window into a short text and back, and stores that text with a maximised
 * flag as two encoded fields. The numbers are read out of the text only in placeOn(), so decode()
 * accepts a damaged text and the check comes when the place is needed.
 */
#include "platform/window/PAWindowState.h"

#include "core/encoding/fieldNumbers.h"
#include "core/encoding/PKDecoder.h"
#include "core/encoding/PKEncoder.h"
#include "core/text/formatString.h"
#include "core/text/text.h"
#include "platform/controls/roomOnScreen.h"

#include <algorithm>

PAWindowState::PAWindowState(const QRect& place, bool isMaximized)
    : placement(formatStringLocale("%d,%d,%d,%d", place.x(), place.y(), place.width(), place.height()))
    , maximized(isMaximized)
{
}

std::optional<QRect> PAWindowState::placeOn(const QRect& screens) const
{
    const auto pieces = splitString(placement, ',');
    if (pieces.size() != 4 || screens.isEmpty())
        return {};
    const auto number = [&](size_t index, int lowest, int highest) {
        return int(std::clamp<long>(std::strtol(pieces[index].c_str(), nullptr, 10), lowest, highest));
    };
    // The size is limited first, since the highest left and top depend on it. With screens of 1920
    // by 1080 at 0,0, the text "1800,100,800,600" keeps its width of 800, and its left becomes
    // 1920 - 800 = 1120.
    const int width = number(2, 0, screens.width());
    const int height = number(3, 0, screens.height());
    const QRect place(number(0, screens.x(), screens.x() + screens.width() - width),
        number(1, screens.y(), screens.y() + screens.height() - height), width, height);
    if (place.top() > screens.top())
        return place;
    // A window from a higher screen would have its title bar beyond the edge of this one.
    const QRect room = roomOnScreen(screens);
    return QRect(place.left(), room.top(), width, std::min(height, room.height()));
}

void PAWindowState::encode(PKEncoder& encoder) const
{
    encoder.encodeString(Field::windowPlacement, placement);
    encoder.encodeInt(Field::windowMaximized, maximized);
}

bool PAWindowState::decode(std::string_view bytes)
{
    // A field that the bytes lack must leave its default, not the value from before.
    placement.clear();
    maximized = false;
    for (PKDecoder field(bytes); field.readNext();) {
        if (field.fieldNumber() == Field::windowPlacement)
            placement = field.stringValue();
        else if (field.fieldNumber() == Field::windowMaximized)
            maximized = field.intValue() != 0;
    }
    return true;
}
