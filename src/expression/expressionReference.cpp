#include "expression/expressionReference.h"

#include "core/units/PKAllUnits.h"
#include "expression/builtins.h"

namespace {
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

// Units as people write them behind a value; a plain number has none.
std::string unitsColumn(std::string_view units, const PKAllUnits& table)
{
    if (units == argumentUnits || units == derivedUnits)
        return escaped(units);
    const std::string& label = table.unitsForKey(units).label();
    return label.empty() ? "none" : escaped(label);
}

constexpr std::string_view head = R"(<!DOCTYPE html>
<html lang="en">
<head>
<meta charset="utf-8">
<title>ZEQ4 Expression Reference</title>
<style>
body { font: 15px/1.5 sans-serif; max-width: 62em; margin: 2em auto; padding: 0 1em; color: #222; background: #fff }
table { border-collapse: collapse; width: 100% }
th, td { text-align: left; vertical-align: top; padding: .35em .8em .35em 0; border-bottom: 1px solid #ddd }
code, td:nth-child(3) { white-space: nowrap }
code { font: 14px monospace }
</style>
</head>
<body>
<h1>ZEQ4 Expression Reference</h1>
<p>Charts, list columns and ranges are written as expressions over the channels of a workout, its metrics and the
settings of an athlete: <code>power / weight</code>, <code>max(meanmax(bikepower, 300))</code>. Capital letters make no
difference in names.</p>
<h2>Writing values</h2>
<table>
<tr><td><code>250 "W"</code></td><td>a number with its units</td></tr>
<tr><td><code>1:30:00</code></td><td>hours, minutes and seconds</td></tr>
<tr><td><code>{60, 300, 1200}</code></td><td>a list</td></tr>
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
<h2>Over other ranges</h2>
<table>
<tr><td><code>workoutrange(0, 600, avg(power))</code></td><td>an expression over a part of the workout, in seconds; lists
of starts and ends give one part after the other</td></tr>
<tr><td><code>athleterange(today - 42, today, sum(tss))</code></td><td>an expression over the athlete's workouts between
two dates</td></tr>
<tr><td><code>repeat({1:3}, r * 100)</code></td><td>an expression once for each number, which it knows as r</td></tr>
</table>
<h2>Functions</h2>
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
    for (const Builtin* row : allBuiltins()) {
        html += "<tr id=\"" + std::string(row->name) + std::to_string(row->handler.arity) + "\"><td><code>";
        html += escaped(row->example) + "</code></td><td>" + escaped(row->help) + "</td><td>";
        html += unitsColumn(row->units, units) + "</td></tr>\n";
    }
    return html + "</table>\n</body>\n</html>\n";
}
