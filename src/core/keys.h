/*
 * Holds the fixed vocabulary as compile-time string views, grouped in namespaces by what they
 * name, with arrays that let callers walk some of the groups. The views point at literals, so they
 * need no start-up code, never dangle and can be used while other static objects are being built.
 * Views compare by exact text, case included: "TSS" names a unit and "tss" a summary value. The
 * arrays are written by hand, so a new constant joins one only when it is added there too.
 * defaultChannelColor matches channel names by prefix, which makes the beginning of a new name
 * matter as well.
 */
#pragma once

#include <string_view>

// The short texts by which everything is named: channels in files, symbols in expressions, units in charts,
// sports in workouts, actions between widgets. They stand in users' documents, so none may ever change.

// What a device records; also the names of the vectors in a workout's data frame.
namespace Channel {
// Serves as a prefix, too: defaultChannelColor gives the power colour to every name that begins
// with this text. A made-up "power2" would look like "power", while "ecpower" only ends with it
// and falls through to grey. A new channel whose name begins with one from that table inherits the
// colour without an entry of its own.
inline constexpr std::string_view power = "power";
inline constexpr std::string_view heartrate = "heartrate";
inline constexpr std::string_view cadence = "cadence";
inline constexpr std::string_view speed = "speed";
inline constexpr std::string_view torque = "torque";
// The text has an underscore where the C++ name has a capital. "torque" is a prefix of this text
// and of "torqueleft" and "torqueright", so code that looks for plain torque must compare the
// whole text.
inline constexpr std::string_view torqueHub = "torque_hub";
inline constexpr std::string_view elevation = "elevation";
inline constexpr std::string_view elevation3 = "elevation3";
inline constexpr std::string_view temperature = "temperature";
inline constexpr std::string_view latitude = "latitude";
inline constexpr std::string_view longitude = "longitude";
inline constexpr std::string_view elapsedtime = "elapsedtime";
inline constexpr std::string_view elapseddistance = "elapseddistance";
inline constexpr std::string_view balance = "balance";
inline constexpr std::string_view effectivenessleft = "effectivenessleft";
inline constexpr std::string_view effectivenessright = "effectivenessright";
inline constexpr std::string_view smoothnessleft = "smoothnessleft";
inline constexpr std::string_view smoothnessright = "smoothnessright";
inline constexpr std::string_view smoothness = "smoothness";
inline constexpr std::string_view verticaloscillation = "verticaloscillation";
inline constexpr std::string_view stancetime = "stancetime";
// A first-match prefix search through recorded would stop at stancetime for this name, because the
// shorter text is listed earlier. Look names up in the array by equality.
inline constexpr std::string_view stancetimepercent = "stancetimepercent";
inline constexpr std::string_view runsmoothness = "runsmoothness";
inline constexpr std::string_view torqueleft = "torqueleft";
inline constexpr std::string_view torqueright = "torqueright";
inline constexpr std::string_view forceleft = "forceleft";
inline constexpr std::string_view forceright = "forceright";
inline constexpr std::string_view crankposition = "crankposition";
// The left and right names differ only in the first word, and "pp" and "ppp" by a single letter:
// leftppstart and leftpppstart are separate channels. A mix-up compiles without complaint, since
// all of them are plain string views.
inline constexpr std::string_view leftpco = "leftpco";
inline constexpr std::string_view leftppstart = "leftppstart";
inline constexpr std::string_view leftppend = "leftppend";
inline constexpr std::string_view leftpppstart = "leftpppstart";
inline constexpr std::string_view leftpppend = "leftpppend";
inline constexpr std::string_view rightpco = "rightpco";
inline constexpr std::string_view rightppstart = "rightppstart";
inline constexpr std::string_view rightppend = "rightppend";
inline constexpr std::string_view rightpppstart = "rightpppstart";
inline constexpr std::string_view rightpppend = "rightpppend";
inline constexpr std::string_view strokecount = "strokecount";
inline constexpr std::string_view stroketype = "stroketype";
inline constexpr std::string_view frontgear = "frontgear";
inline constexpr std::string_view reargear = "reargear";
inline constexpr std::string_view sathb = "sathb";
inline constexpr std::string_view totalhb = "totalhb";
inline constexpr std::string_view riderposition = "riderposition";
inline constexpr std::string_view hrv = "hrv";

// Holds the 46 names above in the order of their declaration, and none of the computed, hidden or
// pace names. The compiler takes the length from the initialisers, so an entry left out gives no
// error; a loop over the array just does not see that channel. A name has to be declared before it
// can be listed here.
inline constexpr std::string_view recorded[]
    = { power, heartrate, cadence, speed, torque, torqueHub, elevation, elevation3, temperature, latitude,
          longitude, elapsedtime, elapseddistance, balance, effectivenessleft, effectivenessright,
          smoothnessleft, smoothnessright, smoothness, verticaloscillation, stancetime, stancetimepercent,
          runsmoothness, torqueleft, torqueright, forceleft, forceright, crankposition, leftpco, leftppstart,
          leftppend, leftpppstart, leftpppend, rightpco, rightppstart, rightppend, rightpppstart, rightpppend,
          strokecount, stroketype, frontgear, reargear, sathb, totalhb, riderposition, hrv };
} // namespace Channel

// Computed from recorded channels when an expression names them.
namespace Channel {
inline constexpr std::string_view deltatime = "deltatime";
inline constexpr std::string_view deltadistance = "deltadistance";
inline constexpr std::string_view cpv = "cpv";
inline constexpr std::string_view aepf = "aepf";
inline constexpr std::string_view mepfleft = "mepfleft";
inline constexpr std::string_view mepfright = "mepfright";
inline constexpr std::string_view gprleft = "gprleft";
inline constexpr std::string_view gprright = "gprright";
inline constexpr std::string_view gpaleft = "gpaleft";
inline constexpr std::string_view gparight = "gparight";
inline constexpr std::string_view kileft = "kileft";
inline constexpr std::string_view kiright = "kiright";
inline constexpr std::string_view ecpower = "ecpower";
inline constexpr std::string_view rgrade = "rgrade";
inline constexpr std::string_view rngp = "rngp";
inline constexpr std::string_view kleg = "kleg";
inline constexpr std::string_view fmax = "fmax";

// No name here is in recorded, so membership in one array or the other tells whether a channel is
// computed or recorded. Keep the two disjoint when adding to these 17 entries; otherwise the
// answer would depend on which array a caller searches first.
inline constexpr std::string_view derived[] = { deltatime, deltadistance, cpv, aepf, mepfleft, mepfright,
    gprleft, gprright, gpaleft, gparight, kileft, kiright, ecpower, rgrade, rngp, kleg, fmax };
} // namespace Channel

// Kept by the workout like any channel, but never listed.
namespace Channel {
// The leading underscore keeps the text from equalling a listed channel: "_elevation" is not
// "elevation". It also defeats the prefix match in defaultChannelColor, which would give this name
// the grey of other channels and not the colour of elevation.
inline constexpr std::string_view smoothedElevation = "_elevation";
inline constexpr std::string_view rollingPower4 = "_rapower4";
inline constexpr std::string_view rollingGradedPace = "_ragpace";

inline constexpr std::string_view hidden[] = { smoothedElevation, rollingPower4, rollingGradedPace };
} // namespace Channel

// Speed, shown as a pace.
namespace Channel {
// These three stand in none of the arrays, so a walk over recorded, derived and hidden does not
// meet them. defaultChannelColor has an entry for each, since "swimpace" and "rowpace" do not
// begin with "pace"; all three get the colour of speed.
inline constexpr std::string_view pace = "pace";
inline constexpr std::string_view swimpace = "swimpace";
inline constexpr std::string_view rowpace = "rowpace";
} // namespace Channel

// Summary values of a workout or of one of its ranges.
namespace Metric {
inline constexpr std::string_view elapsedduration = "elapsedduration";
inline constexpr std::string_view movingduration = "movingduration";
inline constexpr std::string_view pedalingduration = "pedalingduration";
inline constexpr std::string_view tssduration = "tssduration";
// The bare word is also the end of five other names, "plannedduration" among them, so a search for
// it inside a longer text finds those as well. Each of the six is a separate entry of Metric::all.
inline constexpr std::string_view duration = "duration";
inline constexpr std::string_view distance = "distance";
inline constexpr std::string_view work = "work";
inline constexpr std::string_view np = "np";
inline constexpr std::string_view tss = "tss";
// The identifier carries an underscore because if is a C++ keyword; the text to be compared and
// stored is plain "if".
inline constexpr std::string_view if_ = "if";
inline constexpr std::string_view vi = "vi";
inline constexpr std::string_view ef = "ef";
inline constexpr std::string_view pwhr = "pwhr";
inline constexpr std::string_view ngp = "ngp";
inline constexpr std::string_view pahr = "pahr";
inline constexpr std::string_view grade = "grade";
inline constexpr std::string_view elevationchange = "elevationchange";
inline constexpr std::string_view climbing = "climbing";
inline constexpr std::string_view descending = "descending";
inline constexpr std::string_view vam = "vam";
inline constexpr std::string_view begintime = "begintime";
inline constexpr std::string_view endtime = "endtime";
inline constexpr std::string_view begindistance = "begindistance";
inline constexpr std::string_view enddistance = "enddistance";
// The planned names put "planned" before an existing one: duration, distance, work and tss each
// have such a partner, the other summary values none. Code that builds a key by joining the two
// texts can count on these four only.
inline constexpr std::string_view plannedduration = "plannedduration";
inline constexpr std::string_view planneddistance = "planneddistance";
inline constexpr std::string_view plannedwork = "plannedwork";
inline constexpr std::string_view plannedtss = "plannedtss";

inline constexpr std::string_view all[]
    = { elapsedduration, movingduration, pedalingduration, tssduration, duration, distance, work, np, tss,
          if_, vi, ef, pwhr, ngp, pahr, grade, elevationchange, climbing, descending, vam, begintime, endtime,
          begindistance, enddistance, plannedduration, planneddistance, plannedwork, plannedtss };
} // namespace Metric

// Dated values of an athlete.
namespace AthleteSetting {
inline constexpr std::string_view weight = "weight";
inline constexpr std::string_view height = "height";
inline constexpr std::string_view sftp = "sftp";
inline constexpr std::string_view tcadence = "tcadence";
inline constexpr std::string_view thr = "thr";
inline constexpr std::string_view mhr = "mhr";
inline constexpr std::string_view tpace = "tpace";
inline constexpr std::string_view tswimpace = "tswimpace";

// The eight settings that have dated values; those in the block below, such as gender and age, are
// left out. An array entry copies the view and not its characters, so it costs no second text.
inline constexpr std::string_view dated[] = { weight, height, sftp, tcadence, thr, mhr, tpace, tswimpace };
} // namespace AthleteSetting

namespace AthleteSetting {
// In the same namespace as the dated settings but in no array, so a loop over dated skips them.
// Code that needs these seven as well has to name them one by one.
inline constexpr std::string_view age = "age";
inline constexpr std::string_view gender = "gender";
inline constexpr std::string_view ctlconstant = "ctlconstant";
inline constexpr std::string_view atlconstant = "atlconstant";
inline constexpr std::string_view rampconstant = "rampconstant";
inline constexpr std::string_view begindate = "begindate";
inline constexpr std::string_view enddate = "enddate";
} // namespace AthleteSetting

// Load and power-duration model of an athlete.
namespace AthleteSeries {
// Several of these texts return in AthleteMetric with "metric_" in front, for instance "ctl" and
// "metric_ctl". The C++ names are equal, so a using directive for both namespaces makes plain ctl
// ambiguous. This group has no array to walk.
inline constexpr std::string_view ctl = "ctl";
inline constexpr std::string_view atl = "atl";
inline constexpr std::string_view tsb = "tsb";
inline constexpr std::string_view ramprate = "ramprate";
inline constexpr std::string_view stamina = "stamina";
inline constexpr std::string_view tl = "tl";
inline constexpr std::string_view ramp = "ramp";
inline constexpr std::string_view pdftp = "pdftp";
inline constexpr std::string_view phenotype = "phenotype";
inline constexpr std::string_view frc = "frc";
inline constexpr std::string_view tte = "tte";
inline constexpr std::string_view pmax = "pmax";
inline constexpr std::string_view fibertype = "fibertype";
inline constexpr std::string_view vo2max = "vo2max";
} // namespace AthleteSeries

// What a workout says of itself.
namespace Attribute {
inline constexpr std::string_view date = "date";
inline constexpr std::string_view cranklength = "cranklength";
inline constexpr std::string_view channels = "channels";
inline constexpr std::string_view devices = "devices";
inline constexpr std::string_view tags = "tags";
inline constexpr std::string_view notes = "notes";
// Two spellings with two constants: "desc" and "description" compare unequal, so code that accepts
// either has to test for both.
inline constexpr std::string_view desc = "desc";
inline constexpr std::string_view description = "description";
inline constexpr std::string_view sport = "sport";
inline constexpr std::string_view subsport = "subsport";
inline constexpr std::string_view code = "code";
inline constexpr std::string_view title = "title";
inline constexpr std::string_view filepath = "filepath";
inline constexpr std::string_view createdbybuild = "createdbybuild";
inline constexpr std::string_view qmworkoutid = "qmworkoutid";
} // namespace Attribute

// Values that the athlete document computes and the home document caches.
namespace AthleteMetric {
// The prefix sets the cached values apart from the series of the same name, but taking it off does
// not always lead to a series. "metric_ctl" without its first seven characters is "ctl", which
// AthleteSeries has; "metric_ftp" becomes "ftp", which it does not have, and the same goes for
// "metric_tau1" and "metric_dmax".
inline constexpr std::string_view ctl = "metric_ctl";
inline constexpr std::string_view atl = "metric_atl";
inline constexpr std::string_view tsb = "metric_tsb";
inline constexpr std::string_view ramp = "metric_ramp";
inline constexpr std::string_view frc = "metric_frc";
inline constexpr std::string_view ftp = "metric_ftp";
inline constexpr std::string_view pmax = "metric_pmax";
inline constexpr std::string_view tau1 = "metric_tau1";
inline constexpr std::string_view tau2 = "metric_tau2";
inline constexpr std::string_view dmax = "metric_dmax";
inline constexpr std::string_view stamina = "metric_stamina";
inline constexpr std::string_view tte = "metric_tte";
inline constexpr std::string_view s = "metric_s";
inline constexpr std::string_view phenotype = "metric_phenotype";
inline constexpr std::string_view meanmax5 = "metric_meanmax5";
inline constexpr std::string_view meanmax60 = "metric_meanmax60";
inline constexpr std::string_view meanmax300 = "metric_meanmax300";
inline constexpr std::string_view meanmax1200 = "metric_meanmax1200";
inline constexpr std::string_view meanmax3600 = "metric_meanmax3600";
inline constexpr std::string_view meanmax3600NP = "metric_meanmax3600NP";

inline constexpr std::string_view all[] = { ctl, atl, tsb, ramp, frc, ftp, pmax, tau1, tau2, dmax, stamina,
    tte, s, phenotype, meanmax5, meanmax60, meanmax300, meanmax1200, meanmax3600, meanmax3600NP };
} // namespace AthleteMetric

// Units of measure, by the name that documents and expressions give them.
namespace UnitsKey {
inline constexpr std::string_view none = "NONE";
inline constexpr std::string_view watts = "WATTS";
inline constexpr std::string_view wattskg = "WATTSKG";
inline constexpr std::string_view wattslb = "WATTSLB";
// An ending "_E" marks the error counterpart of a unit. Four units have one: "WATTS", "WATTSKG",
// "KJ" and "JKG". "WATTSLB" has none, so the ending cannot be added blindly. As "WATTS" is also a
// prefix of five other keys, a unit has to be recognised by its whole text.
inline constexpr std::string_view wattsError = "WATTS_E";
inline constexpr std::string_view wattskgError = "WATTSKG_E";
inline constexpr std::string_view watts4 = "WATTS4";
inline constexpr std::string_view bpm = "BPM";
inline constexpr std::string_view rpm = "RPM";
// Five units are written with small letters and a slash: this one, "steps/min", "mL/min/kg",
// "L/min" and "g/dL". Turning an identifier or a key into capitals therefore does not give a valid
// unit in every case.
inline constexpr std::string_view strokesPerMinute = "strokes/min";
inline constexpr std::string_view stepsPerMinute = "steps/min";
inline constexpr std::string_view mph = "MPH";
inline constexpr std::string_view kph = "KPH";
inline constexpr std::string_view pacemi = "PACEMI";
inline constexpr std::string_view pacekm = "PACEKM";
inline constexpr std::string_view meterspersecond = "METERSPERSECOND";
inline constexpr std::string_view metersperhour = "METERSPERHOUR";
inline constexpr std::string_view pace100m = "PACE100M";
inline constexpr std::string_view pace500m = "PACE500M";
inline constexpr std::string_view lbin = "LBIN";
inline constexpr std::string_view nm = "NM";
inline constexpr std::string_view mi = "MI";
inline constexpr std::string_view km = "KM";
inline constexpr std::string_view ft = "FT";
inline constexpr std::string_view meters = "METERS";
inline constexpr std::string_view in = "IN";
inline constexpr std::string_view cm = "CM";
inline constexpr std::string_view mm = "MM";
inline constexpr std::string_view celsius = "CELSIUS";
inline constexpr std::string_view fahrenheit = "FAHRENHEIT";
inline constexpr std::string_view hhmmss = "HHMMSS";
// Ends with the text of hhmmss but is a key of its own; "HHMM" in turn is the beginning of
// "HHMMSS", and "MMSS" its end. Only a comparison of whole texts keeps the four apart.
inline constexpr std::string_view exprhhmmss = "EXPRHHMMSS";
inline constexpr std::string_view mmss = "MMSS";
inline constexpr std::string_view hhmm = "HHMM";
inline constexpr std::string_view hmslong = "HMSLONG";
inline constexpr std::string_view hmsshort = "HMSSHORT";
inline constexpr std::string_view milliseconds = "MILLISECONDS";
inline constexpr std::string_view seconds = "SECONDS";
inline constexpr std::string_view kj = "KJ";
inline constexpr std::string_view jkg = "JKG";
inline constexpr std::string_view kjError = "KJ_E";
inline constexpr std::string_view jkgError = "JKG_E";
inline constexpr std::string_view n = "N";
inline constexpr std::string_view lbsforce = "LBSFORCE";
inline constexpr std::string_view tss = "TSS";
inline constexpr std::string_view tssperday = "TSSPERDAY";
inline constexpr std::string_view tssperdayperweek = "TSSPERDAYPERWEEK";
inline constexpr std::string_view kg = "KG";
inline constexpr std::string_view lb = "LB";
inline constexpr std::string_view oxygenPerKilogram = "mL/min/kg";
inline constexpr std::string_view oxygen = "L/min";
inline constexpr std::string_view date = "DATE";
inline constexpr std::string_view days = "DAYS";
inline constexpr std::string_view week = "WEEK";
inline constexpr std::string_view month = "MONTH";
inline constexpr std::string_view year = "YEAR";
inline constexpr std::string_view years = "YEARS";
inline constexpr std::string_view balance = "BALANCE";
inline constexpr std::string_view percent = "PERCENT";
inline constexpr std::string_view degrees = "DEGREES";
inline constexpr std::string_view phenotype = "PHENOTYPE";
inline constexpr std::string_view teeth = "TEETH";
inline constexpr std::string_view gramsPerDecilitre = "g/dL";
} // namespace UnitsKey

namespace RangeId {
inline constexpr std::string_view all = "all";
inline constexpr std::string_view last90days = "last90days";
// The same text as RangeTag::transient, so the two compare equal although one is an id and the
// other a tag. A change to one has to be weighed against the other. The ids "all" and "last90days"
// have no tab in front.
inline constexpr std::string_view transient = "\ttransient";
} // namespace RangeId

inline constexpr std::string_view entireWorkoutName = "Entire Workout";

// The program's own tags begin with a tab, so that no user's tag equals one.
namespace RangeTag {
// The second t belongs to the word: \t is one tab character and "transient" follows, 10 characters
// in all. A tag "transient" typed by a user has 9 and is not equal.
inline constexpr std::string_view transient = "\ttransient";
inline constexpr std::string_view user = "\tuser";
inline constexpr std::string_view best = "\tbest";
inline constexpr std::string_view device = "\tdevice";
inline constexpr std::string_view intervals = "\tintervals";
inline constexpr std::string_view climbs = "\tclimbs";
inline constexpr std::string_view segments = "\tsegments";
} // namespace RangeTag

namespace DocumentKind {
inline constexpr std::string_view invalid = "invaliddocument";
inline constexpr std::string_view home = "homedocument";
inline constexpr std::string_view athlete = "athletedocument";
inline constexpr std::string_view workout = "workoutdocument";
} // namespace DocumentKind

// The first word of a channel as in "bikepower".
namespace SportGroup {
// Capitalised, while the first word of "bikepower" is not, so an exact starts_with with this text
// fails on that channel. Both have to be brought to one case before they are matched.
inline constexpr std::string_view bike = "Bike";
inline constexpr std::string_view run = "Run";
inline constexpr std::string_view swim = "Swim";
inline constexpr std::string_view xCSki = "XC Ski";
inline constexpr std::string_view row = "Row";
inline constexpr std::string_view other = "Other";

inline constexpr std::string_view all[] = { bike, run, swim, xCSki, row, other };
} // namespace SportGroup

// The sport stored with a workout.
namespace Sport {
// Sport and SportGroup share some texts, such as "Run" and "XC Ski", but not all: "Road Bike" and
// "Mountain Bike" are no groups, and "Bike" is no sport. A text alone thus does not tell which of
// the two lists it came from.
inline constexpr std::string_view roadBike = "Road Bike";
inline constexpr std::string_view mountainBike = "Mountain Bike";
inline constexpr std::string_view run = "Run";
inline constexpr std::string_view walk = "Walk";
inline constexpr std::string_view swim = "Swim";
inline constexpr std::string_view xCSki = "XC Ski";
inline constexpr std::string_view row = "Row";
inline constexpr std::string_view dayOff = "Day Off";
inline constexpr std::string_view strength = "Strength";
inline constexpr std::string_view other = "Other";

// The ten entries include "Walk", "Day Off" and "Strength", for which SportGroup has no word of
// the same text. A lookup from sport to group needs an answer for them, too.
inline constexpr std::string_view all[]
    = { roadBike, mountainBike, run, walk, swim, xCSki, row, dayOff, strength, other };
} // namespace Sport

// What widgets, threads and timers send.
namespace Action {
inline constexpr std::string_view clicked = "clicked";
inline constexpr std::string_view secondaryclicked = "secondaryclicked";
inline constexpr std::string_view doubleclicked = "doubleclicked";
inline constexpr std::string_view longclick = "longclick";
inline constexpr std::string_view changed = "changed";
inline constexpr std::string_view tokenchanged = "tokenchanged";
inline constexpr std::string_view caretmoved = "caretmoved";
inline constexpr std::string_view autocomplete = "autocomplete";
inline constexpr std::string_view completed = "completed";
inline constexpr std::string_view show = "show";
inline constexpr std::string_view hide = "hide";
inline constexpr std::string_view completetimer = "completetimer";
inline constexpr std::string_view updatecharts = "updatecharts";
} // namespace Action

namespace WidgetName {
inline constexpr std::string_view filterwidget = "filterwidget";
inline constexpr std::string_view sportfilterwidget = "sportfilterwidget";
inline constexpr std::string_view topview = "topview";
inline constexpr std::string_view bottomview = "bottomview";
inline constexpr std::string_view gridadd = "gridadd";
inline constexpr std::string_view griddelete = "griddelete";
inline constexpr std::string_view gridmenu = "gridmenu";
inline constexpr std::string_view gridup = "gridup";
inline constexpr std::string_view griddown = "griddown";
} // namespace WidgetName

// The words for choices and styles, in files and between widgets.
namespace Setting {
// Words for unrelated choices share this namespace, so its scope does not tell which of them are
// alternatives, and the compiler accepts "chart" where a corner such as "topleft" is expected. An
// identifier can be declared once only; a second choice that needs the same word has to reuse the
// constant.
inline constexpr std::string_view male = "male";
inline constexpr std::string_view female = "female";
inline constexpr std::string_view english = "english";
inline constexpr std::string_view metric = "metric";
inline constexpr std::string_view cyclist = "cyclist";
inline constexpr std::string_view runner = "runner";
inline constexpr std::string_view triathlete = "triathlete";
inline constexpr std::string_view beginner = "beginner";
inline constexpr std::string_view intermediate = "intermediate";
inline constexpr std::string_view advanced = "advanced";
inline constexpr std::string_view chart = "chart";
inline constexpr std::string_view report = "report";
inline constexpr std::string_view vertical = "vertical";
inline constexpr std::string_view horizontal = "horizontal";
inline constexpr std::string_view compliancegood = "compliancegood";
inline constexpr std::string_view compliancewarn = "compliancewarn";
inline constexpr std::string_view compliancealert = "compliancealert";
inline constexpr std::string_view compliancenone = "compliancenone";
inline constexpr std::string_view topleft = "topleft";
inline constexpr std::string_view topright = "topright";
inline constexpr std::string_view bottomleft = "bottomleft";
inline constexpr std::string_view bottomright = "bottomright";
inline constexpr std::string_view aboveleft = "aboveleft";
inline constexpr std::string_view aboveright = "aboveright";
inline constexpr std::string_view belowleft = "belowleft";
inline constexpr std::string_view belowright = "belowright";
// Underscore as in Metric::if_: default is a keyword, and the text is "default".
inline constexpr std::string_view default_ = "default";
inline constexpr std::string_view h1 = "h1";
inline constexpr std::string_view h2 = "h2";
inline constexpr std::string_view h3 = "h3";
inline constexpr std::string_view h4 = "h4";
inline constexpr std::string_view h5 = "h5";
inline constexpr std::string_view h6 = "h6";
inline constexpr std::string_view dragmove = "dragmove";
inline constexpr std::string_view dragcopy = "dragcopy";
// The clipboard is shared with other programs, so the format has a long dotted name and not a
// plain word such as "workout", which another program might use as well.
inline constexpr std::string_view workoutClipboardFormat = "com.orvindale.zeq4.workout";
} // namespace Setting

// The text of every missing value; it reads back as missing.
inline constexpr std::string_view missingText = "--";
// Prefix of channels that a file brings beyond the standard ones.
inline constexpr char foreignChannelPrefix = '@';
