// The charts that a new library comes with. The build runs this; defaultCharts/ChartRow.h explains the words.

#include "core/keys.h"
#include "defaultCharts/writeChartSets.h"

namespace {

using namespace Ink;
using enum ChartSet;
using enum Look;

// clang-format off
std::vector<ChartRow> athleteCharts()
{
    // Dashboards find their tiles by title, so a chart that is renamed here has to be renamed in
    // the tiles below, too. In Weekly Hours the last bar takes what the others leave: its sum of
    // three tests is 0 for a gym session, which counts, and 1 for a run, which does not. Dividing
    // by 3600 turns 5400 s into 1.5 h. Curves of the last year reach from today-364 to today, 365
    // days with both ends. Pace is 60 / speed, so the limit of 12 min/km drops what is slower than
    // 5 km/h.
    return {
    { .title = "Fitness and Form", .set = Beginner, .tags = { tab },
      .description = "Fitness is the training load of the last six weeks or so, fatigue that of the last week, and form "
                     "their difference. Build fitness with form below zero, and let form rise above it before a race. "
                     "Days to come count with their planned TSS.",
      .xUnitsKey = "DATE", .series = {
        { "Fitness",  "$F",    "TSSPERDAY", blue, Thick },
        { "Fatigue",  "$A",    "",          red, Thin },
        { "Form",     "$F-$A", "",          amber, Area },
        { "Workouts", "tss",   "TSS",       grey, Dots } } },

    { .title = "Weekly Hours", .set = Beginner, .tags = {},
      .description = "Each bar is one week of training, split by sport. Look for steady steps up, and for a lighter week "
                     "after every two or three. The first bar counts only the days inside the range.",
      .xUnitsKey = "WEEK", .series = {
        { "Bike",  "(sum(bikeduration,$W)/3600)\"h\"", hoursKey, amber, StackedBars, -1 },
        { "Run",   "(sum(if(sport=\"Run\",duration),$W)/3600)\"h\"", "", green, StackedBars, -1 },
        { "Swim",  "(sum(swimduration,$W)/3600)\"h\"", "", blue, StackedBars, -1 },
        { "Other", "(sum(if(isvalid(bikeduration)+isvalid(swimduration)+(sport=\"Run\")=0,duration),$W)/3600)\"h\"",
                                                       "", grey, StackedBars, -1 } },
      .rangeMode = RangeMode::Facet },

    { .title = "Power Curve", .set = Beginner, .tags = {},
      .description = "The best power on the bike for every duration, with the model that fits it and the best of the last "
                     "year. Where the curve sags below the model, that duration has not been ridden all out for a while.",
      .xUnitsKey = "HMSSHORT", .series = {
        { "Best",      "$P",                               "WATTS",  amber },
        { "Model",     "pdcurve($P)",                      "",       red, ThinDash },
        { "365 days",  "athleterange(today-364,today,$P)", "",       grey, Thin },
        { "Model FTP", "ftp($P)",                          "",       blue, LevelOfFallingCurve },
        { "Pmax",      "pmax($P)",                         "",       grey, Note },
        { "FRC",       "frc($P)",                          "KJ",     grey, Note, -1 },
        { "TTE",       "(tte($P)/60)\"min\"",              minutesKey, grey, Note, 0 } } },

    // Ends at 12 min/km: one long walk would flatten the curve, also one that was recorded as a run.
    { .title = "Run Pace Curve", .set = Beginner, .tags = {},
      .description = "The fastest running pace for every duration; higher is faster. Where it meets the grey line, the "
                     "range holds the best of the last year. Walks do not count.",
      .xUnitsKey = "HMSSHORT", .series = {
        { "Best",     "@p:=60/meanmax(if(sport=\"Run\" and $D,runspeed)),if(metric(@p)<12,@p)", "PACEKM", green },
        { "365 days", "@p:=athleterange(today-364,today,60/meanmax(if(sport=\"Run\" and $D,runspeed))),if(metric(@p)<12,@p)",
                                                                                            "",       grey, Thin } } },

    { .title = "Swim Pace Curve", .set = Beginner, .tags = {},
      .description = "The fastest swimming pace for every duration; higher is faster. Rests at the wall count, so the "
                     "curve steps down where the longest unbroken swim ends.",
      .xUnitsKey = "HMSSHORT", .series = {
        { "Best",     "$S",                               "PACE100M", blue },
        { "365 days", "athleterange(today-364,today,$S)", "",         grey, Thin } } },

    { .title = "Time in Heart Rate Levels", .set = Beginner, .tags = {},
      .description = "The time of all selected sports in each heart rate level. In a base phase most of it belongs in the "
                     "two lowest levels.",
      .xUnitsKey = "NONE", .series = {
        { "Vantrel levels", "(bin(heartrate,\"vantrelhr\")/3600)\"h\"", hoursKey, red, Bars, -1 } },
      .rangeMode = RangeMode::Facet },

    { .title = "Weekly Load", .set = Advanced, .tags = {},
      .description = "The bars are the training stress done in each week, the points what was planned. A gap in the same "
                     "direction week after week says that the plan does not fit the athlete. The first bar counts only "
                     "the days inside the range.",
      .xUnitsKey = "WEEK", .series = {
        { "Planned", "sum(plannedtss,$W)", "TSS", amber, Points },
        { "Done",    "sum(tss,$W)",        "",    blue, Bars } },
      .rangeMode = RangeMode::Facet },

    { .title = "Ramp Rate", .set = Advanced, .tags = {},
      .description = "How much fitness has grown per week, beside fitness itself. Few athletes can keep up a ramp above "
                     "five for long; below zero they are resting or losing fitness. Days to come count with their "
                     "planned TSS.",
      .xUnitsKey = "DATE", .series = {
        { "Fitness", "$F", "TSSPERDAY", blue },
        { "Ramp",    "(($F-shift($F,rampconstant))/(rampconstant/7))\"TSS/day/week\"",
                           "TSSPERDAYPERWEEK", green, Bars, -1 } },
      .rangeMode = RangeMode::Facet },

    { .title = "Power Model History", .set = Advanced, .tags = {},
      .description = "Threshold power and the reserve above it, modelled for each day from the 90 days before. When the "
                     "model parts from the FTP that is set, it is time to test or to set it anew.",
      .xUnitsKey = "DATE", .series = {
        { "Model FTP", "ftp($P,90)", "WATTS", amber },
        { "Set FTP",   "if(isvalid(max(ftp($P,90))),sftp)", "", blue, ThinSteps }, // only beside its model
        { "FRC",       "frc($P,90)", "KJ",    violet, Line, -1 } },
      .isMagnified = true },

    { .title = "Power Profile", .set = Advanced, .tags = {},
      .description = "The best power per kilogram against three standards. Where the curve stands highest among them lies "
                     "the rider's strength, from sprints on the left to time trials on the right.",
      .xUnitsKey = "HMSSHORT", .series = {
        { "Best",        "$B",                                                  "WATTSKG", amber, Thick },
        // The standards alone would pass for data.
        { "Moderate",    "if(isvalid(max($B)),pdcurve(\"moderate\",gender))",   "", grey, Thin },
        { "Very good",   "if(isvalid(max($B)),pdcurve(\"verygood\",gender))",   "", blue, Thin },
        { "World class", "if(isvalid(max($B)),pdcurve(\"worldclass\",gender))", "", violet, Thin } } },

    { .title = "Monthly Best Power", .set = Advanced, .tags = {},
      .description = "The best power of each month over four durations. A line that falls may only mean that nobody "
                     "tried, so read it with the month's training in mind.",
      .xUnitsKey = "MONTH", .series = {
        { "5 s",    "max(meanmax(bikepower,5),$M)",    "WATTS", violet, Points },
        { "1 min",  "max(meanmax(bikepower,60),$M)",   "",      red, Points },
        { "5 min",  "max(meanmax(bikepower,300),$M)",  "",      amber, Points },
        { "20 min", "max(meanmax(bikepower,1200),$M)", "",      blue, Points } } },

    { .title = "Aerobic Efficiency", .set = Advanced, .tags = {},
      .description = "Power or speed per heartbeat, one dot for each ride and run. A rising trend means more output for "
                     "the same effort; compare a sport only with itself.",
      .xUnitsKey = "DATE", .series = {
        { "Bike",       "bikeef",                       "NONE", amber, Dots, -2 },
        { "Bike trend", "slr(bikeef)",                  "",     amber, Trend, -2 },
        { "Run",        "if(sport=\"Run\",runef)",      "",     green, Dots, -2 },
        { "Run trend",  "slr(if(sport=\"Run\",runef))", "",     green, Trend, -2 } } },

    { .title = "Interval Targets", .set = Advanced, .tags = {},
      .description = "How long and how hard an interval should be for each purpose, from the power model of the selected "
                     "range. The targets are only as good as the all-out efforts in that range.",
      .xUnitsKey = "NONE", .series = {
        { "Target",   "targetname({0:5}+0*ftp($P))", "NONE" }, // no names without a model
        { "Duration", "targetduration({0:5},$P)", "HHMMSS" },
        { "Power",    "targetpower({0:5},$P)",    "WATTS" } },
      .type = GraphType::Report, .rangeMode = RangeMode::Facet, .picture = "report" },

    { .title = "Monthly Totals", .set = Advanced, .tags = {},
      .description = "Workouts, time, load, distances and climbing, month by month. The first and the last month count "
                     "only the days inside the range.",
      .xUnitsKey = "MONTH", .series = {
        { "Workouts", "sum(isvalid(duration),$M)", "NONE", grey, Line, 0 },
        { "Time",     "sum(duration,$M)",          "HHMMSS" },
        { "Load",     "sum(tss,$M)",               "TSS" },
        { "Bike",     "sum(bikedistance,$M)",      "KM" },
        { "Run",      "sum(if(sport=\"Run\",distance),$M)", "" },
        { "Swim",     "sum(swimdistance,$M)",      "" },
        { "Climbing", "sum(climbing,$M)",          "METERS" } },
      .type = GraphType::Report, .rangeMode = RangeMode::Facet, .picture = "report" },

    { .title = "Athlete Dashboard", .set = Beginner, .tags = { tab },
      .description = "Load, hours, best efforts and intensity at a glance. Choose another range on the right and every "
                     "tile follows.",
      .className = "PKDashboardConfig",
      // The curves come last, as they stay blank for who does not ride, run or swim.
      .tiles = { "Fitness and Form", "Weekly Hours", "Time in Heart Rate Levels", "Power Curve", "Run Pace Curve",
                 "Swim Pace Curve" } },

    { .title = "Progress", .set = Advanced, .tags = { tab },
      .description = "Whether the plan was followed, and what came of it. Trends need months to show, so choose a long range.",
      .className = "PKDashboardConfig",
      .tiles = { "Weekly Load", "Ramp Rate", "Power Model History", "Power Profile", "Monthly Best Power",
                 "Aerobic Efficiency" } },

    { .title = "Athlete Details", .set = Beginner, .tags = { tab },
      .description = "The athlete's name, thresholds, training levels and devices. Keep the thresholds current: training "
                     "stress and levels follow from them.",
      .className = "PKAthleteSettingsPanelConfig", .picture = "athlete" },

    { .title = "Calendar", .set = Beginner, .tags = { tab },
      .description = "Planned and completed workouts, week by week. Open one from here, or drag it to another day.",
      .className = "PKCalendar5Config", .picture = "calendar" },

    { .title = "Athlete Console", .set = Advanced, .tags = {},
      .description = "Evaluates any expression over the athlete's workouts. Try one here before you put it into a chart.",
      .className = "PKAthleteConsolePanelConfig", .picture = "console" },
    };
}

// Here one workout, or its selected ranges, is what the expressions work on. Charts for several
// sports hold conditions that leave a value blank where it makes no sense. The Range Report
// therefore has two entries each for distance and cadence: a swim gets metres and others
// kilometres, a run gets steps and others revolutions. Its paces are conversions, too: rowing 4 km
// in 1000 s is 250 s a kilometre, halved to 2:05 per 500 m, and swimming at 3 km/h is 6 / 3 = 2
// min per 100 m. A new sport has to be thought of in each such condition.
std::vector<ChartRow> workoutCharts()
{
    // Splits weighs the heart rate by time: 50 s at 150 and 10 s at 100 give 142, where a plain
    // mean of two samples would give 125. It leaves out a last kilometre of 50 m or less, in both
    // of its columns. In Force and Cadence, power is divided by the speed of the pedal, x *
    // cranklength * pi / 30000 with the crank in millimetres: 250 W at 90 rpm on 170 mm are 250 /
    // 1.6 = 156 N. The 90 days of the best curves run from date-89 to date, so they include the
    // workout itself.
    return {
    { .title = "Range Report", .set = Beginner, .tags = { tab },
      .description = "One line for each selected range. Select the laps of an interval session to see whether the last "
                     "was as good as the first.",
      .xUnitsKey = "NONE", .series = {
        { "Time",       "duration",                                    "HHMMSS" },
        { "Distance",   "if(count(swimduration)=0,distance)",          "KM", grey, Line, -2 },
        { "Distance",   "(1000*metric(swimdistance))\"m\"",            "METERS" },
        { "Power",      "avg(power)",                                  "WATTS" },
        { "NP",         "if(duration>=0:00:30,np)",                    "" }, // over less time it says nothing
        { "Climbing",   "climbing",                                    "METERS" },
        { "Heart rate", "avg(heartrate)",                              "BPM" },
        { "Cadence",    "if(count(runduration)=0,avg(nozero(cadence)))", "RPM" },
        { "Cadence",    "(2*avg(nozero(runcadence)))\"steps/min\"",    "steps/min" },
        { "Speed",      "if(count(runduration)+count(swimduration)+count(rowduration)=0,avg(speed))", "KPH" },
        { "Pace",       "runduration/distance",                        "PACEKM" },
        { "Row pace",   "(rowduration/metric(distance)/2)\"/500m\"",   "PACE500M" },
        { "Swim pace",  "(6/metric(avg(nozero(swimspeed))))\"/100m\"", "PACE100M" } },
      .type = GraphType::Report, .rangeMode = RangeMode::Facet, .picture = "report" },

    { .title = "Splits", .set = Beginner, .tags = { tab, "Run" },
      .description = "Pace and heart rate of every kilometre or mile. Pauses do not count, so what remains is how evenly "
                     "the run was paced.",
      .xUnitsKey = "KM", .series = {
        // Many watches tell no speed at first: those seconds count, too. A lap has no row for the few metres of
        // the next kilometre in which it ends.
        { "Pace", "@k:=$K,@d:=sum(deltadistance,@k),"
                  "sum(if(isvalid(speed) or deltadistance>0 or elapsedtime<=5,deltatime,0),@k)/if(@d>0.05,@d)",
          "PACEKM" },
        // Over time, as some watches write most samples where the heart rate changes
        { "Heart rate", "@k:=$K,@t:=if(isvalid(heartrate),deltatime),"
                        "(sum(heartrate*@t,@k)/sum(@t,@k)/if(sum(deltadistance,@k)>0.05,1))\"bpm\"",
          "BPM" } },
      .type = GraphType::Report, .rangeMode = RangeMode::Facet, .picture = "report" },

    { .title = "Heart Rate Levels", .set = Beginner, .tags = {},
      .description = "The time in each heart rate level. The heart lags behind, so short efforts look easier here than "
                     "they were.",
      .xUnitsKey = "NONE", .series = {
        { "Vantrel levels", "(bin(heartrate,\"vantrelhr\")/60)\"min\"", minutesKey, red, Bars, 0 } },
      .rangeMode = RangeMode::Facet },

    { .title = "Power Levels", .set = Beginner, .tags = { "Bike" },
      .description = "The time in each power level, by the FTP of that day. Coasting counts towards the lowest.",
      .xUnitsKey = "NONE", .series = {
        { "Classic levels", "(bin(bikepower,\"vantrelclassic\")/60)\"min\"", minutesKey, amber, Bars, 0 } },
      .rangeMode = RangeMode::Facet },

    { .title = "Pace Levels", .set = Beginner, .tags = { "Run" },
      .description = "The time in each pace level, by the threshold pace of that day. Hills are not allowed for, so a "
                     "hard climb may count as easy.",
      .xUnitsKey = "NONE", .series = {
        { "Kesby levels", "(bin(runpace,\"kesbypace\")/60)\"min\"", minutesKey, green, Bars, 0 } },
      .rangeMode = RangeMode::Facet },

    { .title = "Best Power", .set = Beginner, .tags = { "Bike" },
      .description = "This ride's best power for every duration, over the best of the 90 days up to it. Where the line "
                     "touches the edge of the grey, the ride set that best.",
      .xUnitsKey = "HMSSHORT", .series = {
        { "This ride", "$P",                               "WATTS", amber },
        { "90 days",   "athleterange(date-89,date,$P)",    "",      grey, Area },
        { "FTP",       "if(isvalid(max(bikepower)),sftp)", "",      blue, LevelOfFallingCurve } } },

    // Compares runs only with runs, and walks only with walks.
    { .title = "Best Pace", .set = Beginner, .tags = { "Run" },
      .description = "This run's fastest pace for every duration, beside the best of the 90 days up to it. Higher is "
                     "faster, and where the two lines meet, the run set that best.",
      .xUnitsKey = "HMSSHORT", .series = {
        { "This run",  "60/meanmax(if($R,runspeed))",      "PACEKM", green },
        { "90 days",   "@sport:=sport,if(meanmax(speed)>0,athleterange(date-89,date,60/meanmax(if(sport=@sport and $D,runspeed))))",
                                                           "",       grey, Thin },
        { "Threshold", "if(isvalid(max(runspeed)),tpace)", "",       blue, LevelOfFallingCurve } } },

    // Leaves out distances where the sensor has no value: each would be drawn as an upright line.
    { .title = "Elevation Profile", .set = Beginner, .tags = {},
      .description = "The course by distance, with the heart rate that it cost. A pulse that stays high on the way down "
                     "is a sign of fatigue or heat.",
      .xUnitsKey = "KM", .series = {
        { "Elevation",  "(if(isvalid(_elevation),elapseddistance),_elevation)", "METERS", grey, Area },
        { "Heart rate", "(if(isvalid(heartrate),elapseddistance),heartrate)",   "BPM",    red, Thin } } },

    { .title = "Swim Lengths", .set = Beginner, .tags = { tab, "Swim" },
      .description = "The pace and the strokes of every length; gaps are rests. More strokes at the same pace show "
                     "technique giving way.",
      .xUnitsKey = "HHMMSS", .series = {
        { "Pace",    "if(metric(speed)<9,swimpace)", "PACE100M", blue, Points },
        { "Strokes", "nozero(strokecount)",          "NONE",     amber, Points, 0 } },
      .rangeMode = RangeMode::Highlight, .seriesLayout = SeriesLayout::Facet },

    { .title = "Force and Cadence", .set = Advanced, .tags = { tab, "Bike" },
      .description = "Every second of pedalling from 30 rpm on, by cadence and force on the pedal. Dots above the line "
                     "are above FTP: to the left by strength, to the right by leg speed.",
      .xUnitsKey = "RPM", .series = {
        { "At FTP", "(if(isvalid(max(power)),sftp)/(x*cranklength*pi/30000))\"N\"", "N", blue, Dash },
        { "Force",  "@f:=if(cadence>=30,aepf),(if(isvalid(@f),cadence),@f)", "", amber, Dots } } },

    { .title = "Running Form", .set = Advanced, .tags = { "Run" },
      .description = "Step rate, ground contact and bounce while running. Fewer steps and longer contact at the same "
                     "pace show where the runner tired.",
      .xUnitsKey = "HHMMSS", .series = {
        { "Steps",          "(2*if($C,cadence))\"steps/min\"", "steps/min",    green },
        { "Ground contact", "if($C,stancetime)",                "MILLISECONDS", violet },
        { "Bounce",         "if($C,verticaloscillation)",       "CM",           blue } },
      .rangeMode = RangeMode::Highlight, .seriesLayout = SeriesLayout::Facet, .smoothing = 5 },

    { .title = "Activity", .set = Beginner, .tags = { tab },
      .description = "How it went, over the height of the course. Drag across a stretch to measure it, to zoom in or to "
                     "save it as a range.",
      .className = "PKWorkoutActivityPanelConfig", .smoothing = 4 },

    { .title = "All Channels", .set = Beginner, .tags = { tab },
      .description = "Everything that was recorded, each channel in a lane of its own. One cursor runs through all of "
                     "them, to show what happened together.",
      .className = "PKWorkoutLanesPanelConfig" },

    { .title = "Overlay", .set = Advanced, .tags = {},
      .description = "Everything that was recorded, over each other. Lay the mouse on a name above the chart to see that "
                     "channel alone.",
      .className = "PKWorkoutHorizontalPanelConfig" },

    { .title = "Stacked", .set = Advanced, .tags = {},
      .description = "The workout in rows, like the lines of a page, at one pixel a second. Read it when every surge of "
                     "a race matters.",
      .className = "PKWorkoutStackedPanelConfig" },

    { .title = "Ride Summary", .set = Beginner, .tags = { tab, "Bike" },
      .description = "Best efforts, intensity and terrain of a ride. Select a lap and every tile shows only that.",
      .className = "PKDashboardConfig",
      .tiles = { "Best Power", "Power Levels", "Heart Rate Levels", "Elevation Profile" } },

    { .title = "Run Summary", .set = Beginner, .tags = { tab, "Run" },
      .description = "Best paces, intensity and terrain of a run. Select a lap and every tile shows only that.",
      .className = "PKDashboardConfig",
      .tiles = { "Best Pace", "Pace Levels", "Heart Rate Levels", "Elevation Profile" } },

    { .title = "Workout Details", .set = Beginner, .tags = { tab },
      .description = "Title, sport, notes, and what was planned beside what was done. Totals that you type in take the "
                     "place of the recorded ones.",
      .className = "PKWorkoutSettingsPanelConfig", .picture = "workout" },

    { .title = "Map", .set = Beginner, .tags = { tab, "Bike", "Run", "XC Ski", "Row", "Other" },
      .description = "Where the workout went, with the selected ranges marked. The cursor of the charts moves along the track.",
      .className = "PKMapPanelConfig", .picture = "map" },

    { .title = "Sensor Data", .set = Advanced, .tags = { tab },
      .description = "Every recorded sample as a table. Look here for the spike or the dropout behind a number that "
                     "cannot be true.",
      .className = "PKSensorDataPanelConfig", .picture = "grid" },

    { .title = "Workout Console", .set = Advanced, .tags = {},
      .description = "Evaluates any expression over this workout. Try one here before you put it into a chart.",
      .className = "PKWorkoutConsolePanelConfig", .picture = "console" },
    };
}
// clang-format on

} // namespace

// Hands the arguments on as they came and answers the result as the exit status, so a build that
// runs this sees whether it went well.
int main(int argc, char** argv)
{
    // Both tables are complete before anything is written, and live until the call returns.
    // Athlete and workout charts stay in tables of their own, each with its kind of document and
    // its folder, and the tiles of a dashboard name charts of the same table. A chart moved from
    // one list to the other would leave such a tile without its chart there, and its expressions
    // would work on another kind of document.
    return writeChartSets(argc, argv,
        { { DocumentKind::athlete, "Athlete", athleteCharts() },
            { DocumentKind::workout, "Workout", workoutCharts() } });
}
