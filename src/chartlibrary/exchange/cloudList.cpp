/*
 * Reads the server's JSON list into charts with a folder, a file name and a digest. cloudChartFrom
 * refuses an element unless all three parts hold up, and readCloudList logs each refusal and marks
 * the list as not whole. What remains is sorted by path without regard to case and freed of
 * repetitions.
 */
#include "chartlibrary/exchange/cloudList.h"

#include "core/app/chartLinks.h"
#include "core/app/PKApp.h"
#include "core/encoding/PKJson.h"
#include "core/keys.h"
#include "core/text/text.h"

#include <algorithm>
#include <optional>

namespace {

// Accepts lower case alone, so the caller converts the digest first.
bool isDigest(std::string_view text)
{
    constexpr size_t digitsOfMd5 = 32;
    return text.size() == digitsOfMd5 && text.find_first_not_of("0123456789abcdef") == std::string_view::npos;
}

std::optional<CloudChart> cloudChartFrom(const std::string& file, std::string_view digest)
{
    const size_t slash = file.find('/');
    if (slash == std::string::npos)
        return {};
    CloudChart chart { file.substr(0, slash), file.substr(slash + 1), toLowerCase(digest) };
    // A name that cleaning would alter is refused, not repaired, since the repaired one would no
    // longer match the server's.
    const bool isSound = !chart.folder.empty() && safeFileName(chart.folder) == chart.folder
        && !chart.fileName.empty() && safeChartName(chart.fileName) == chart.fileName
        && isDigest(chart.digest);
    return isSound ? std::optional(std::move(chart)) : std::nullopt;
}

} // namespace

std::string_view CloudChart::documentKind() const
{
    if (equalsIgnoreCase(folder, "Athlete"))
        return DocumentKind::athlete;
    return equalsIgnoreCase(folder, "Workout") ? DocumentKind::workout : std::string_view();
}

CloudList readCloudList(const PKJsonMember& elements)
{
    auto& app = *PKApp::current();
    CloudList list;
    // Anything but an array gives an empty list that still counts as whole, so callers must test
    // for emptiness.
    const unsigned count = elements.isArray() ? elements.size() : 0;
    for (unsigned index = 0; index < count; ++index) {
        const PKJsonMember element = elements.at(index);
        const std::string file = element.lookupMember("file").stringValue();
        if (auto chart = cloudChartFrom(file, element.lookupMember("md5").stringValue()))
            list.charts.push_back(std::move(*chart));
        else {
            app.log("[CHARTEXCHANGE] Skipped entry %u of the list of cloud charts: \"%s\"", index + 1, file);
            list.isWhole = false;
        }
    }

    const auto order
        = [&](const CloudChart& a, const CloudChart& b) { return compareNoCase(a.path(), b.path()); };
    // The stable sort keeps equal paths in the server's order, so of "Athlete/A" and "athlete/a"
    // the one listed first survives.
    std::ranges::stable_sort(list.charts, [&](const auto& a, const auto& b) { return order(a, b) < 0; });
    const auto repeated
        = std::ranges::unique(list.charts, [&](const auto& a, const auto& b) { return order(a, b) == 0; });
    list.charts.erase(repeated.begin(), repeated.end());
    return list;
}
