#pragma once

#include "core/text/text.h"

#include <algorithm>
#include <vector>

// The first few of perhaps hundreds, for a message, and where the log has the others. The caller has to log
// them all.
inline std::string shortList(const std::vector<std::string>& entries, size_t most,
    std::string_view separator = "\n", std::string_view log = "Help > Locations > Log File")
{
    std::vector<std::string> lines(entries.begin(), entries.begin() + long(std::min(entries.size(), most)));
    if (entries.size() > most)
        lines.push_back(formatString("... and %u more. See %s.", unsigned(entries.size() - most), log));
    return joinStrings(separator, lines);
}
