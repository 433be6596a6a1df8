#include "core/graphics/colorConstants.h"

#include "core/keys.h"

PKColor defaultChannelColor(std::string_view channel)
{
    const std::pair<std::string_view, const PKColor&> colors[] = {
        { Channel::power, Colors::power },
        { Channel::heartrate, Colors::heartRate },
        { Channel::cadence, Colors::cadence },
        { Channel::speed, Colors::speed },
        { Channel::pace, Colors::speed },
        { Channel::rowpace, Colors::speed },
        { Channel::swimpace, Colors::speed },
        { Channel::elevation, Colors::elevation },
        { Channel::temperature, Colors::temperature },
    };
    for (const auto& [prefix, color] : colors)
        if (channel.starts_with(prefix))
            return color;
    // Others are grey: their axis takes this colour, too, and must be legible on white and black.
    return channel == "60/speed" ? Colors::speed : PKColor::fromHex("#949494");
}
