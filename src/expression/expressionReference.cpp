/*
 * Builds the HTML help page on the expression language as one string. Fixed text comes first, then
 * a table for each group of names, then a table of the built-in functions, whose rows come from
 * the same definitions that the evaluator uses. Names and functions look up their units in one
 * table of units, created once per call. The fixed pieces open elements that later code closes, so
 * the order in which they are joined matters.
 */
#include "expression/expressionReference.h"

#include "core/channelTables.h"
#include "core/units/PKAllUnits.h"
#include "expression/builtins.h"

#include <array>

namespace {
// Works on one character at a time, so an ampersand that it has just written is not escaped again.
// Quotes stay as they are, which suits text between tags but not attribute values.
std::string escaped(std::string_view text)
{
    std::string html;
    for (char c : text) {
        if (c == '&')
            html += "&amp;";
        else if (c == '<')
            html += "&lt;";
        else if (c == '>')
            html += "&gt;";
        else
            html += c;
    }
    return html;
}

// Units as people write them after a value; a plain number has none.
std::string unitsColumn(std::string_view units, const PKAllUnits& table)
{
    // These two are descriptions for the reader and not keys of units, so they are printed as they
    // stand and must not reach the lookup below.
    if (units == argumentUnits || units == derivedUnits)
        return escaped(units);
    const std::string& label = table.unitsForKey(units).label();
    return label.empty() ? "none" : escaped(label);
}

// A name's units, in both systems where they differ.
std::string unitsOfName(std::string_view name, const PKAllUnits& table)
{
    // System 1 is metric and 0 is English.
    const auto label = [&](unsigned system) {
        return table.defaultUnitsByVariable(system).unitsForVariable(name).label();
    };
    const std::string metric = label(1), english = label(0);
    // Labels km and mi give "km or mi", while a label that both systems share appears once. The
    // result is already escaped, so callers must not escape it again.
    return metric.empty() ? "none" : escaped(metric == english ? metric : metric + " or " + english);
}

// This goes into the page unescaped, so comparison signs and ampersands in the examples have to be
// written as entities. The raw string ends at the first closing parenthesis directly followed by a
// double quote, so the text must not contain that pair. The style rule keeps the third column,
// which holds the units in the generated tables, on one line.
constexpr std::string_view head = R"(<!DOCTYPE html>
<html lang="en">
<head>
<meta charset="utf-8">
<title>ZEQ4 Expression Reference</title>
<link rel="stylesheet" href="style.css">
<style>td:nth-child(3) { white-space: nowrap }</style>
</head>
<body>
<h1>ZEQ4 Expression Reference</h1>
<p>Charts, ranges and the box above the workouts take expressions over the channels of a workout, its metrics and the
settings of an athlete: <code>power / weight</code>, <code>max(meanmax(bikepower, 300))</code>. Capital letters make no
difference in names.</p>
<h2>Writing values</h2>
<table>
<tr><td><code>250 "W"</code></td><td>a number with its units</td></tr>
<tr><td><code>1:30:00</code></td><td>hours, minutes and seconds; a pace can be compared with them:
<code>pace &lt; 0:05:30</code></td></tr>
<tr><td><code>{60, 300, 1200}</code></td><td>a list; times stand in it as seconds</td></tr>
<tr><td><code>{0:100:5}</code></td><td>the numbers from 0 to 100 in steps of 5</td></tr>
<tr><td><code>{0;10}</code></td><td>ten zeros</td></tr>
<tr><td><code>power[0:9]</code></td><td>the first ten samples; <code>power[-1]</code> is the last one</td></tr>
<tr><td><code>(cadence, power)</code></td><td>power over cadence</td></tr>
<tr><td><code>@best := 300, @best * 2</code></td><td>a name for a value, used after the comma</td></tr>
</table>
<h2>Operators</h2>
<p>From the tightest to the loosest: <code>^</code>, signs and <code>not</code>, <code>* /</code>, <code>+ -</code>,
<code>&lt; &lt;= &gt; &gt;=</code>, <code>= !=</code>, <code>in</code>, <code>and</code>, <code>or</code>,
<code>:=</code>.</p>
<table>
<tr><td><code>floor(date) = 2026-12-24</code></td><td>the workouts of a day; <code>date</code> alone also has the time of
day</td></tr>
<tr><td><code>duration / 3600 "h"</code></td><td>a number of hours; without <code>"h"</code> the result is a time again, as
if it counted seconds</td></tr>
<tr><td><code>if(power &gt; sftp, power, sftp)</code></td><td>the greater of two values; <code>max</code> looks for the
greatest in a series</td></tr>
</table>
<h2>Over other ranges</h2>
<table>
<tr><td><code>workoutrange(0, 600, avg(power))</code></td><td>an expression over a part of the workout, in seconds; lists
of starts and ends give one part after the other</td></tr>
<tr><td><code>athleterange(today - 42, today, sum(tss))</code></td><td>an expression over the athlete's workouts between
two dates</td></tr>
<tr><td><code>repeat({1:3}, r * 100)</code></td><td>an expression once for each number, which it knows as r</td></tr>
</table>
<h2>Names</h2>
<p>Times count seconds, paces minutes, and percentages parts of one: <code>rgrade &gt; 0.05</code> is a climb of more
than 5 %.</p>
<p>In front of a metric or a channel may stand a sport, which is <code>bike</code>, <code>run</code>, <code>swim</code>,
<code>row</code> or <code>other</code>: <code>biketss</code> is the TSS of rides, and other workouts have none.
But <code>swimpace</code> and <code>rowpace</code> are paces of every sport, over 100 m and over 500 m.
<code>rundistance</code> has walks, too. For a single sport, such as skiing, write
<code>if(sport = "XC Ski", distance)</code>.</p>
<p>A workout also tells its <code>date</code>, <code>title</code>, <code>sport</code>, <code>subsport</code>,
<code>description</code>, <code>notes</code>, <code>tags</code>, <code>code</code>, <code>devices</code>,
<code>channels</code>, <code>cranklength</code> and <code>filepath</code>.</p>
<p>Only a workout's chart knows <code>ctl</code>, <code>atl</code> and <code>tsb</code>, which are those of its day. An
athlete's chart has <code>tl(tss, ctlconstant)</code> in their place.</p>
)";

// One table of names on the page. The members are views that own nothing, so the arrays behind
// them must outlive the group; here they are constants with static lifetime.
struct NameGroup {
    std::string_view title;
    std::string_view whereKnown;
    // A group with fewer than three lists leaves the rest as empty spans, which add no rows.
    std::array<std::span<const std::string_view>, 3> names;
};

// Age has to stay first: the text of the settings group tells readers that from age on there is a
// single value, and this list follows the dated settings.
constexpr std::string_view undatedSettings[]
    = { AthleteSetting::age, AthleteSetting::gender, AthleteSetting::ctlconstant, AthleteSetting::atlconstant,
          AthleteSetting::rampconstant, AthleteSetting::begindate, AthleteSetting::enddate };
constexpr std::string_view paces[] = { Channel::pace, Channel::swimpace, Channel::rowpace };

// The order here, of the groups and of the lists inside them, is the order on the page.
constexpr NameGroup nameGroups[] = {
    { "Metrics",
        "In a workout's chart those of the range that it shows, in an athlete's one for each workout.",
        { Metric::all } },
    { "Settings",
        "In a workout's chart those of its day, in an athlete's one for each day of a change; from "
        "<code>age</code> on there is a single one.",
        { AthleteSetting::dated, undatedSettings } },
    { "Channels",
        "In a workout's chart a value for each sample. An athlete's knows them inside functions, as in "
        "<code>avg(power)</code>.",
        { Channel::recorded, Channel::derived, paces } },
};

// The title and the explanation go in unescaped because the explanation contains markup. Display
// names are escaped here, whereas the units arrive escaped.
std::string namesTable(const NameGroup& group, const PKAllUnits& units)
{
    std::string html = "<h3>" + std::string(group.title) + "</h3>\n<p>" + std::string(group.whereKnown)
        + "</p>\n<table>\n<tr><th>Name</th><th>Title</th><th>Units</th></tr>\n";
    for (const auto names : group.names)
        for (const std::string_view name : names)
            html += "<tr><td><code>" + std::string(name) + "</code></td><td>"
                + escaped(channelDisplayName(name)) + "</td><td>" + unitsOfName(name, units) + "</td></tr>\n";
    return html + "</table>\n";
}

// Opens the table that the caller fills and closes. Its three headings must match the order of the
// cells written there: example, help, units.
constexpr std::string_view functionsHead = R"(<h2>Functions</h2>
<p>Units "as given" are those of the first value in the parentheses; "derived" ones follow from all of them, as watts
divided by kilograms give watts per kilogram.</p>
<table>
<tr><th>Example</th><th>Gives</th><th>Units</th></tr>
)";
} // namespace

std::string expressionReferenceHtml()
{
    const PKAllUnits units;
    std::string html(head);
    for (const NameGroup& group : nameGroups)
        html += namesTable(group, units);
    html += functionsHead;
    for (const Builtin* row : allBuiltins()) {
        // The id joins name and number of arguments, as in english1. A name may have several rows
        // that differ in this number, and the name alone would then give the same id twice.
        html += "<tr id=\"" + std::string(row->name) + std::to_string(row->handler.arity) + "\"><td><code>";
        html += escaped(row->example) + "</code></td><td>" + escaped(row->help) + "</td><td>";
        html += unitsColumn(row->units, units) + "</td></tr>\n";
    }
    // Closes the function table and the elements that the head opened.
    return html + "</table>\n</body>\n</html>\n";
}
