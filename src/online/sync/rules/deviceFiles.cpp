/*
 * Picks one of a workout's attached files by the ending of its name and logs what becomes of each.
 * One pass over the list finds the best rank; a second writes the log, since only then is the
 * choice known. A file without a name or an id cannot be chosen but still gets its log line.
 */
#include "online/sync/rules/deviceFiles.h"

#include "core/encoding/PKJson.h"
#include "core/text/formatString.h"
#include "core/text/text.h"

namespace {

// The order is the preference: chooseDeviceFile compares ranks with < and >, so a new kind must go
// in at its place.
enum class FileRank { None, Unknown, OlderProduct, Exported, Recording };

FileRank rankOfFile(std::string_view name)
{
    const std::string lower = toLowerCase(name);
    if (lower.ends_with(".fit") || lower.ends_with(".tcx"))
        return FileRank::Recording;
    if (lower.ends_with(".pwx")) // the service's own blend of the other files is no recording
        return lower.starts_with("auto_merged") ? FileRank::None : FileRank::Exported;
    return lower.ends_with(".zeq") ? FileRank::OlderProduct : FileRank::Unknown;
}

std::string endOfLongName(const std::string& name)
{
    constexpr size_t longest = 20, shown = 17;
    // A name of 25 characters becomes "..." and its last 17, 20 in all; the end is kept because it
    // has the extension.
    return name.size() > longest ? "..." + name.substr(name.size() - shown) : name;
}

} // namespace

DeviceFileChoice chooseDeviceFile(const PKJsonMember& fileInfos)
{
    DeviceFileChoice choice;
    const auto report
        = [&](const std::string& line) { choice.log += "[SYNC]                " + line + '\n'; };
    const auto textAt = [&](unsigned index, std::string_view name) {
        return fileInfos.at(index).lookupMember(name).stringValue();
    };
    FileRank best = FileRank::None;
    for (unsigned index = 0; index < fileInfos.size(); ++index) {
        std::string name = textAt(index, "fileName");
        const std::string id = textAt(index, "fileSystemId");
        if (name.empty() || id.empty())
            continue;
        // The rank goes by the ending, so "ride.fit.gz" has to become "ride.fit" first.
        if (name.ends_with(".gz"))
            name.erase(name.rfind('.'));
        const FileRank rank = rankOfFile(name);
        if (rank == FileRank::None)
            report("Skipping auto merged PWX file " + name);
        // Among files of equal rank the first in the list wins.
        if (rank > best) {
            best = rank;
            choice.id = id;
            choice.name = name;
        }
    }
    // A file of unknown kind may be chosen and still leave this true.
    choice.needsDetailData = fileInfos.size() > 0 && best < FileRank::OlderProduct;

    for (unsigned index = 0; index < fileInfos.size(); ++index) {
        const std::string name = textAt(index, "fileName"), id = textAt(index, "fileSystemId");
        report(id.empty()         ? "Skipping file " + name
                : id == choice.id ? formatString("Will download file id %s (%s)", id, choice.name)
                                  : formatString("Skipping file %s (%s)", id, name));
        if (choice.needsDetailData)
            report("Unable to use " + endOfLongName(name));
    }
    if (fileInfos.size() == 0)
        report("No device files attached.");
    return choice;
}
