/*
 * Turns two constant tables of ready-made expressions into nested menus. menuOfPresets reads a
 * table from top to bottom, opens submenus along each row's path and ends in an item whose key
 * carries the expression to insert. The order of the rows is therefore the order of the menu. The
 * two public functions differ in their table and in the flags for the coloring item that stands
 * first.
 */
#include "chartlibrary/config/series/expressionPresets.h"

#include "core/text/text.h"

#include <span>

namespace {

// Views into string literals, which live as long as the program, so the tables own nothing.
struct Preset {
    std::string_view submenus; // with bars between
    std::string_view title;
    std::string_view expression;
};

// Expressions that contain quotes are raw strings. In the intensity presets, sums of 100 and 3600
// give sqrt(100 / 3600 * 36) = 1.
constexpr Preset athletePresets[] = {
    { "Normalized Power", "Mean maximal curve", "meanmax(_rapower4)^0.25" },
    { "Normalized Power", "Mean maximal 60 minutes", "meanmax(_rapower4,3600)^0.25" },
    { "Normalized Power", "Weekly best mean maximal 60 minutes",
        R"(max(meanmax(_rapower4,3600)^0.25,"week"))" },
    { "Normalized Power", "Monthly best mean maximal 60 minutes",
        R"(max(meanmax(_rapower4,3600)^0.25,"month"))" },
    { "Normalized Power", "Overall best mean maximal 60 minutes", "max(meanmax(_rapower4,3600)^0.25)" },
    { "Mean Maximal Power", "Mean maximal 1 hour power", "meanmax(power, 3600)" },
    { "Mean Maximal Power", "Mean maximal 40km power", R"(meanmax((elapseddistance,power),40"km"))" },
    { "Intensity Factor", "Weekly average intensity", R"(sqrt(sum(tss,"week")/sum(tssduration,"week")*36))" },
    { "Intensity Factor", "Monthly average intensity",
        R"(sqrt(sum(tss,"month")/sum(tssduration,"month")*36))" },
};

// Rows placed directly in "Data Channels" follow those of its submenus; one between two "Cycling"
// rows would split that submenu in two. Crank torque divides power by angular speed: 200 at a
// cadence of 90 gives 200 / (90 * 2 * pi / 60), about 21.2. The pace presets turn a speed around,
// so 12 becomes 60 / 12 = 5.
constexpr Preset workoutPresets[] = {
    { "Data Channels|Cycling", "Bike Power", "bikepower" },
    { "Data Channels|Cycling", "Bike Cadence", "bikecadence" },
    { "Data Channels|Cycling", "Crank Torque", "(bikepower/(bikecadence*2*pi/60))" },
    { "Data Channels|Cycling|Pedaling", "Power Balance (Left)", "(1-balance)" },
    { "Data Channels|Cycling|Pedaling", "Power Balance (Right)", "balance" },
    { "Data Channels|Cycling|Pedaling", "Torque Effectiveness (Left)", "effectivenessleft" },
    { "Data Channels|Cycling|Pedaling", "Torque Effectiveness (Right)", "effectivenessright" },
    { "Data Channels|Cycling|Pedaling", "Pedaling Smoothness (Left)", "smoothnessleft" },
    { "Data Channels|Cycling|Pedaling", "Pedaling Smoothness (Right)", "smoothnessright" },
    { "Data Channels|Cycling|Pedaling", "Left Torque", "torqueleft" },
    { "Data Channels|Cycling|Pedaling", "Right Torque", "torqueright" },
    { "Data Channels|Running", "Run Power", "runpower" },
    { "Data Channels|Running", "Run Pace", "(60/runspeed)" },
    { "Data Channels|Running", "Run Cadence", "runcadence" },
    { "Data Channels|Running", "Run Steps", "(runcadence*2)" },
    { "Data Channels|Running", "Run Smoothness", "runsmoothness" },
    { "Data Channels|Running", "Stance Time", "stancetime" },
    { "Data Channels|Running", "Stance Time Percent", "stancetimepercent" },
    { "Data Channels|Running", "Vertical Oscillation", "verticaloscillation" },
    { "Data Channels|Swimming", "Stroke Count", "strokecount" },
    { "Data Channels|Swimming", "Stroke Type", "stroketype" },
    { "Data Channels", "Elapsed Time", "elapsedtime" },
    { "Data Channels", "Elapsed Distance", "elapseddistance" },
    { "Data Channels", "Heart Rate", "heartrate" },
    { "Data Channels", "Speed", "speed" },
    { "Data Channels", "Elevation", "elevation" },
    { "Data Channels", "Temperature", "temperature" },
    { "Data Channels", "Latitude", "latitude" },
    { "Data Channels", "Longitude", "longitude" },
    { "Normalized Power", "Mean maximal curve", "meanmax(_rapower4)^0.25" },
    { "Normalized Power", "Mean maximal 60 minutes", "meanmax(_rapower4,3600)^0.25" },
    { "Average Power", "Mean maximal 1 hour power", "meanmax(power, 3600)" },
    { "Average Power", "Mean maximal 40km power", R"(meanmax((elapseddistance,power),40"km"))" },
    { "Pace", "Pace", "60/speed" },
    { "Pace", "Average pace", "duration/distance" },
    { "Pace", "Maximum pace", "60/max(speed)" },
};

// The presets of one submenu must stand together.
std::vector<PKMenuItem> menuOfPresets(std::span<const Preset> presets, int coloringFlags)
{
    PKMenuItem menu;
    menu.addSubItem(syntaxColoringKey, "Syntax Coloring", coloringFlags);
    menu.addSeparator();
    for (const Preset& preset : presets) {
        PKMenuItem* parent = &menu;
        for (const std::string& title : splitString(preset.submenus, '|')) {
            // Looks only at the last item added, which is enough while equal paths are neighbors.
            // After a row of "Data Channels|Cycling", the path "Data Channels|Cycling|Pedaling"
            // adds just the third level, and "Data Channels|Running" later reuses the first level
            // and adds the second.
            if (parent->subItems.empty() || parent->subItems.back().title != title)
                parent->addSubItem({}, title);
            // Points into a vector that may move its items when it grows. Each row starts again
            // from the root, so no such pointer outlives the row.
            parent = &parent->subItems.back();
        }
        // The key alone is enough to insert the preset: "Power Balance (Right)" gets
        // "expr|balance".
        parent->addSubItem(std::string(presetKeyPrefix).append(preset.expression), preset.title);
    }
    // A member of a local variable is not moved by a plain return, so without the move the whole
    // tree would be copied.
    return std::move(menu.subItems);
}

} // namespace

// The caller's coloring state shows as the check mark of the first item.
std::vector<PKMenuItem> athleteExpressionMenu(bool isColoring)
{
    return menuOfPresets(athletePresets, isColoring ? PKMenuItem::checked : 0);
}

std::vector<PKMenuItem> workoutExpressionMenu()
{
    return menuOfPresets(workoutPresets, 0);
}
