/*
 * Looks up what a field of a message means: its name, and the scale and offset that turn a stored
 * number into a value. The table is constant and sorted by message and field number, so a binary
 * search can find a row by one combined key. A pair without a row gives null, which callers must
 * expect. Independently of the table, a switch tells how many bytes one element of a stored type
 * takes.
 */
#include "import/fit/codec/FitProfile.h"

#include <algorithm>

namespace {

using namespace FitMessageNumber;

// 256 steps / 360 degrees = 0.7111111, so dividing by it gives degrees: a stored 64 becomes about
// 90, a quarter turn.
constexpr double powerPhase = 0.7111111; // a turn in 256 steps

// In ascending order of message and number.
constexpr FitProfileField profile[] = {
    { fileId, 0, "type" },
    { fileId, 1, "manufacturer" },
    { fileId, 2, "product" },
    { fileId, 3, "serial_number" },
    { fileId, 4, "time_created" },
    { fileId, 8, "product_name" },

    { sport, 0, "sport" },
    { sport, 1, "sub_sport" },

    { session, 2, "start_time" },
    { session, 5, "sport" },
    { session, 6, "sub_sport" },
    { session, 7, "total_elapsed_time", 1000 },
    { session, 8, "total_timer_time", 1000 },
    { session, 9, "total_distance", 100 },
    { session, 44, "pool_length", 100 },

    { lap, 2, "start_time" },
    { lap, 7, "total_elapsed_time", 1000 },
    { lap, 8, "total_timer_time", 1000 },
    { lap, 9, "total_distance", 100 },

    { record, 0, "position_lat" },
    { record, 1, "position_long" },
    { record, 2, "altitude", 5, 500 },
    { record, 3, "heart_rate" },
    { record, 4, "cadence" },
    { record, 5, "distance", 100 },
    { record, 6, "speed", 1000 },
    { record, 7, "power" },
    { record, 8, "compressed_speed_distance" },
    { record, 9, "grade", 100 },
    { record, 10, "resistance" },
    { record, 11, "time_from_course", 1000 },
    { record, 12, "cycle_length", 100 },
    { record, 13, "temperature" },
    { record, 17, "speed_1s", 16 },
    { record, 18, "cycles" },
    { record, 19, "total_cycles" },
    { record, 28, "compressed_accumulated_power" },
    { record, 29, "accumulated_power" },
    { record, 30, "left_right_balance" },
    { record, 31, "gps_accuracy" },
    { record, 32, "vertical_speed", 1000 },
    { record, 33, "calories" },
    { record, 39, "vertical_oscillation", 10 },
    { record, 40, "stance_time_percent", 100 },
    { record, 41, "stance_time", 10 },
    { record, 42, "activity_type" },
    { record, 43, "left_torque_effectiveness", 2 },
    { record, 44, "right_torque_effectiveness", 2 },
    { record, 45, "left_pedal_smoothness", 2 },
    { record, 46, "right_pedal_smoothness", 2 },
    { record, 47, "combined_pedal_smoothness", 2 },
    { record, 48, "time128", 128 },
    { record, 49, "stroke_type" },
    { record, 50, "zone" },
    { record, 51, "ball_speed", 100 },
    { record, 52, "cadence256", 256 },
    { record, 53, "fractional_cadence", 128 },
    { record, 54, "total_hemoglobin_conc", 100 },
    { record, 55, "total_hemoglobin_conc_min", 100 },
    { record, 56, "total_hemoglobin_conc_max", 100 },
    { record, 57, "saturated_hemoglobin_percent", 10 },
    { record, 58, "saturated_hemoglobin_percent_min", 10 },
    { record, 59, "saturated_hemoglobin_percent_max", 10 },
    { record, 62, "device_index" },
    { record, 67, "left_pco" },
    { record, 68, "right_pco" },
    { record, 69, "left_power_phase", powerPhase },
    { record, 70, "left_power_phase_peak", powerPhase },
    { record, 71, "right_power_phase", powerPhase },
    { record, 72, "right_power_phase_peak", powerPhase },
    { record, 73, "enhanced_speed", 1000 },
    { record, 78, "enhanced_altitude", 5, 500 },
    { record, 81, "battery_soc", 2 },
    { record, 82, "motor_power" },
    { record, 83, "vertical_ratio", 100 },
    { record, 84, "stance_time_balance", 100 },
    { record, 85, "step_length", 10 },
    { record, fitTimestamp, "timestamp" },
    { record, fitMessageIndex, "message_index" },

    { event, 0, "event" },
    { event, 1, "event_type" },
    { event, 2, "data16" },
    { event, 3, "data" },
    { event, 9, "front_gear_num" },
    { event, 10, "front_gear" },
    { event, 11, "rear_gear_num" },
    { event, 12, "rear_gear" },

    { deviceInfo, 1, "device_type" },
    { deviceInfo, 2, "manufacturer" },
    { deviceInfo, 3, "serial_number" },
    { deviceInfo, 4, "product" },

    { activity, 5, "local_timestamp" },

    { hrv, 0, "time", 1000 },

    { length, 2, "start_time" },
    { length, 3, "total_elapsed_time", 1000 },
    { length, 5, "total_strokes" },
    { length, 6, "avg_speed", 1000 },
    { length, 7, "swim_stroke" },
    { length, 9, "avg_swimming_cadence" },
    { length, 12, "length_type" },

    { fieldDescription, 0, "developer_data_index" },
    { fieldDescription, 1, "field_definition_number" },
    { fieldDescription, 2, "fit_base_type_id" },
    { fieldDescription, 3, "field_name" },
    { fieldDescription, 6, "scale" },
    { fieldDescription, 7, "offset" },

    { developerDataId, 3, "developer_data_index" },
};

// Joins message and number into one key that sorts as the table does. The number fills the low 8
// bits, so all fields of a message come before those of the next: record 253 gives 20 * 256 + 253
// = 5373, event 0 gives 21 * 256 = 5376.
constexpr unsigned position(const FitProfileField& field)
{
    return unsigned(field.message) << 8 | field.number;
}
// The binary search needs this order, so a row in the wrong place stops the build instead of
// making lookups miss. Equal keys pass this test; the search then finds the first of them.
static_assert(std::ranges::is_sorted(profile, {}, position));

} // namespace

// The result points into the constant table: it stays valid for the whole run and is not the
// caller's to free.
const FitProfileField* findFitProfileField(uint16_t message, uint8_t number)
{
    // Has to be built exactly as position() builds its key, as the two are compared below.
    const unsigned searched = unsigned(message) << 8 | number;
    // Gives the first row whose key is not less than the searched one, which may be a neighbour:
    // record 14 (5134) has no row, so the search stops at record 17 (5137).
    const auto* found = std::ranges::lower_bound(profile, searched, {}, position);
    // The end is tested first, as there is no row to read there; any key above that of the last
    // row, 207 * 256 + 3 = 52995, leads to it. The comparison then turns a mere neighbour into
    // null.
    return found != std::end(profile) && position(*found) == searched ? found : nullptr;
}

// The size is that of one element, so a field with several numbers takes a multiple of it.
unsigned fitTypeSize(FitType type)
{
    // There is no default case, so compilers can warn when a type is added to FitType but not
    // here.
    switch (type) {
    case FitType::Enum:
    case FitType::Int8:
    case FitType::UInt8:
    // A text counts as a row of single bytes, so its length is the size of its field.
    case FitType::Text:
    case FitType::UInt8z:
    case FitType::Byte:
        return 1;
    case FitType::Int16:
    case FitType::UInt16:
    case FitType::UInt16z:
        return 2;
    case FitType::Int32:
    case FitType::UInt32:
    case FitType::Float32:
    case FitType::UInt32z:
        return 4;
    case FitType::Float64:
    case FitType::Int64:
    case FitType::UInt64:
    case FitType::UInt64z:
        return 8;
    }
    // Reached by a byte that was cast to FitType without being one of its values, which the fixed
    // underlying type allows.
    return 0;
}
