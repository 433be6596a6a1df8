/*
 * Turns the name of a FIT field into the names of the channels that its values go to. Names are
 * first brought to lower case with underscores, the form in which the tables hold them. Fields of
 * the profile go through a fixed table and may fill two channels. Fields made up by an app fill
 * exactly one: a built-in channel if apps may fill it, else one for a muscle-oxygen sensor and its
 * place on the body. Whatever finds no match keeps its own name behind an "@".
 */
#include "import/fit/fitChannels.h"

#include "core/keys.h"
#include "core/text/isAmong.h"
#include "core/text/text.h"

#include <algorithm>

namespace {

// One row of the table below; a field that holds two values in one has a second channel.
struct FieldChannels {
    std::string_view field;
    std::string_view channel;
    std::string_view secondChannel = {};
};

// Rows are found by exact name, so their order is free, but each name must be in the form that
// normalized() gives. Several fields may lead to one channel, as "speed" and "enhanced_speed" do;
// the table doesn't say which of them wins.
constexpr FieldChannels fieldChannels[] = {
    { "timestamp", Channel::elapsedtime },
    { "time128", Channel::elapsedtime },
    { "power", Channel::power },
    { "heart_rate", Channel::heartrate },
    { "temperature", Channel::temperature },
    { "distance", Channel::elapseddistance },
    { "compressed_speed_distance", Channel::speed, Channel::elapseddistance },
    { "position_lat", Channel::latitude },
    { "position_long", Channel::longitude },
    { "left_pedal_smoothness", Channel::smoothnessleft },
    { "right_pedal_smoothness", Channel::smoothnessright },
    { "combined_pedal_smoothness", Channel::smoothness },
    { "left_torque_effectiveness", Channel::effectivenessleft },
    { "right_torque_effectiveness", Channel::effectivenessright },
    { "vertical_oscillation", Channel::verticaloscillation },
    { "stance_time_percent", Channel::stancetimepercent },
    { "stance_time", Channel::stancetime },
    { "left_right_balance", Channel::balance },
    { "stroke_type", Channel::stroketype },
    { "cadence256", Channel::cadence },
    { "cadence", Channel::cadence },
    { "fractional_cadence", Channel::cadence },
    { "enhanced_speed", Channel::speed },
    { "speed", Channel::speed },
    { "enhanced_altitude", Channel::elevation },
    { "altitude", Channel::elevation },
    { "front_gear", Channel::frontgear },
    { "rear_gear", Channel::reargear },
    { "rider_position", Channel::riderposition },
    { "total_hemoglobin_conc", Channel::totalhb },
    { "saturated_hemoglobin_percent", Channel::sathb },
    { "right_pco", Channel::rightpco },
    { "right_power_phase", Channel::rightppstart, Channel::rightppend },
    { "right_power_phase_peak", Channel::rightpppstart, Channel::rightpppend },
    { "left_pco", Channel::leftpco },
    { "left_power_phase", Channel::leftppstart, Channel::leftppend },
    { "left_power_phase_peak", Channel::leftpppstart, Channel::leftpppend },
};

// Channels that no app fills: its field of that name gets a channel of its own. With the name of any other
// channel it fills that one, where the device has no sensor for it.
constexpr std::string_view deviceChannels[] = { Channel::frontgear, Channel::reargear, Channel::riderposition,
    Channel::sathb, Channel::totalhb, Channel::hrv };

// Expects a normalized name. False also for a name that is in no list at all, which then gets an
// "@" from the caller.
bool mayAppFill(std::string_view channel)
{
    // The device's channels are ruled out first, so they stay barred even if one of the three
    // lists has them too.
    return !isAmong(channel, deviceChannels)
        && (isAmong(channel, Channel::recorded) || isAmong(channel, Channel::derived)
            || isAmong(channel, Channel::hidden));
}

// Where a muscle-oxygen sensor sits, as its app writes it.
struct SensorPlace {
    // Compared after normalizing, so "L. Quad" has to stand here as "l._quad", with its dot.
    std::string_view text;
    std::string_view key;
};
constexpr SensorPlace sensorPlaces[] = {
    { "l._leg", "left_leg" },
    { "l._calf", "left_calf" },
    { "l._shin", "left_shin" },
    { "l._ham", "left_hamstring" },
    { "l._quad", "left_quad" },
    { "l._glute", "left_glute" },
    { "r._leg", "right_leg" },
    { "r._calf", "right_calf" },
    { "r._shin", "right_shin" },
    { "r._ham", "right_hamstring" },
    { "r._quad", "right_quad" },
    { "r._glute", "right_glute" },
    { "torso/back", "torso_back" },
    { "l._lwr._back", "left_lower_back" },
    { "l._upr._back", "left_upper_back" },
    { "r._lwr._back", "right_lower_back" },
    { "r._upr._back", "right_upper_back" },
    { "torso/front", "torso_front" },
    { "l._abdomen", "left_abdomen" },
    { "l._chest", "left_chest" },
    { "r._abdomen", "right_abdomen" },
    { "r._chest", "right_chest" },
    { "l._arm", "left_arm" },
    { "l._shoulder", "left_shoulder" },
    { "l._bicep", "left_bicep" },
    { "l._tricep", "left_tricep" },
    { "l._ant._forearm", "left_brachioradialis" },
    { "l._pos._forearm", "left_forearm_extensors" },
    { "r._arm", "right_arm" },
    { "r._shoulder", "right_shoulder" },
    { "r._bicep", "right_bicep" },
    { "r._tricep", "right_tricep" },
    { "r._ant._forearm", "right_brachioradialis" },
    { "r._pos._forearm", "right_forearm_extensors" },
    { "neck", "neck" },
    { "throat", "throat" },
    { "location_not_set", "" },
};

// Only spaces are replaced. Dots and slashes stay, and the texts of sensorPlaces count on that.
std::string normalized(std::string_view name)
{
    std::string result = toLowerCase(name);
    std::ranges::replace(result, ' ', '_');
    return result;
}

// "current_smo2_sensor_on_l._quad" gives "@smo2_left_quad"; empty when the name is of another kind.
std::string muscleOxygenChannel(std::string_view name)
{
    constexpr std::string_view on = "_on_";
    // Finds the first "_on_"; the place is all that follows it. In
    // "current_smo2_sensor_on_l._quad" it is at 19, so the place starts at 19 + 4 = 23 with
    // "l._quad".
    const size_t place = name.find(on);
    // The underscores on both sides are part of the search, so a name that begins with
    // "smo2_sensor_" doesn't match.
    const std::string_view prefix = name.find("_thb_sensor_") != name.npos ? "thb"
        : name.find("_smo2_sensor_") != name.npos                          ? "smo2"
                                                                           : "";
    if (place == name.npos || prefix.empty())
        return {};
    // The whole rest must equal a text of the table: "l._quad_2" finds nothing, and the field then
    // gets a plain "@" channel.
    const auto found = std::ranges::find(sensorPlaces, name.substr(place + on.size()), &SensorPlace::text);
    return found == std::end(sensorPlaces) ? "" : '@' + std::string(prefix) + '_' + std::string(found->key);
}

} // namespace

// Never returns an empty list. "grade" has no row and gives "@grade"; "left_power_phase" gives the
// channels of its start and its end.
std::vector<std::string> channelNamesForFitField(std::string_view name)
{
    const std::string field = normalized(name);
    const auto found = std::ranges::find(fieldChannels, field, &FieldChannels::field);
    // The "@" keeps the field apart from a built-in channel that has the same name.
    if (found == std::end(fieldChannels))
        return { '@' + field };
    std::vector<std::string> channels { std::string(found->channel) };
    // The second channel comes after the first, so "compressed_speed_distance" gives speed, then
    // distance. Callers that share out the values depend on this order.
    if (!found->secondChannel.empty())
        channels.emplace_back(found->secondChannel);
    return channels;
}

std::string channelNameForDeveloperField(std::string_view name)
{
    std::string field = normalized(name);
    // Renamed before the test below, so that "Ground Time" is judged, and named, as stance time.
    if (field == "ground_time")
        field = Channel::stancetime;
    if (mayAppFill(field))
        return field;
    // Gets the normalized name, as its markers and places are in lower case with underscores.
    const std::string channel = muscleOxygenChannel(field);
    return channel.empty() ? '@' + field : channel;
}
