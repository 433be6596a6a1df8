/*
 * Reads the training stress of workouts from the text of an older calendar, keyed by workout file
 * name. Lines count from the "[Workouts]" heading on; each is split at its commas and yields at
 * most one entry.
 */
#include "core/app/PKApp.h"
#include "core/encoding/PKReader.h"
#include "core/text/text.h"
#include "import/formats/fillWorkout.h"
#include "import/older/olderFiles.h"

namespace {

// A backslash lets the next character stand for itself.
std::vector<std::string> splitCalendarRow(std::string_view row)
{
    // Starts with one field, so even an empty row has one. The row a\,b,c gives "a,b" and "c", and
    // a backslash at the very end stays as it is.
    std::vector<std::string> fields(1);
    for (size_t at = 0; at < row.size(); ++at) {
        if (row[at] == ',')
            fields.emplace_back();
        else
            fields.back() += row[at] == '\\' && at + 1 < row.size() ? row[++at] : row[at];
    }
    for (std::string& field : fields)
        trimText(field);
    return fields;
}

void addCalendarRow(std::string_view row, CalendarTss& stresses)
{
    constexpr size_t fileField = 2;
    constexpr size_t stressField = 15; // in tenths
    const auto fields = splitCalendarRow(row);
    if (fields.size() <= stressField || fields[stressField].find_first_of("0123456789") == std::string::npos)
        return;
    // A field of 853 becomes 85.3. A later row for the same file replaces the earlier value.
    if (const double tenths = outsideNumber(fields[stressField]); tenths >= 0 && !isMissingValue(tenths))
        stresses[fields[fileField]] = tenths / 10;
}

} // namespace

bool FileNameOrder::operator()(const std::string& a, const std::string& b) const
{
    return compareNoCase(a, b) < 0;
}

CalendarTss readCalendarTss(PKReader& reader)
{
    CalendarTss stresses;
    bool areWorkouts = false;
    for (std::string line; reader.readLine(line);) {
        trimText(line);
        if (areWorkouts)
            addCalendarRow(PKApp::current()->textFromLegacyBytes(line), stresses);
        // Set only after the line was handled, so the heading itself is not taken for a row.
        areWorkouts |= line == "[Workouts]";
    }
    return stresses;
}
