/*
 * Tells which of two versions of a document's edits led to the other, by lists of numbers stored
 * behind the document. A save extends the list with next and puts it into the file's bytes with
 * writeHistory; fromFile reads it back without the edits. The caller has to fill those in before
 * comparing, because meetingWith looks at edits first and a version without history gets its
 * number from them.
 */
#include "core/documents/FileVersion.h"

#include "core/documents/DocumentFile.h"
#include "core/encoding/fieldNumbers.h"
#include "core/encoding/PKDecoder.h"

#include <zlib.h>

#include <algorithm>
#include <set>

namespace {

// Equal edits have the same number on every computer. Those that come back after others get a new one, or the
// version that they replace would seem to follow them.
uint32_t numberOf(std::string_view edits, const std::vector<uint32_t>& history = {})
{
    auto number = uint32_t(crc32_z(0, reinterpret_cast<const Bytef*>(edits.data()), edits.size()));
    // If the edits hash to 7 and the history holds 7 and 8, the number becomes 9.
    while (std::ranges::count(history, number) > 0)
        ++number;
    return number;
}

uint32_t ownNumber(const FileVersion& version)
{
    return version.history.empty() ? numberOf(version.edits) : version.history.back();
}

} // namespace

FileVersion FileVersion::fromFile(std::string_view bytes)
{
    FileVersion version { DocumentFile::claimedChecksumIn(bytes), {}, {}, bytes.size() };
    const std::string record = DocumentFile::addedRecord(bytes, Field::editHistory);
    PKDecoder numbers(record);
    for (uint32_t number; numbers.readVarint(number);)
        version.history.push_back(number);
    return version;
}

bool FileVersion::comesFrom(const FileVersion& other) const
{
    return std::ranges::count(history, ownNumber(other)) > 0;
}

FileVersion FileVersion::next(std::string newEdits, const FileVersion* replaced) const
{
    // Years of edits. A computer that has missed more of them would take its own version for a new one.
    constexpr size_t longestHistory = 2000;
    if (!replaced && !history.empty() && newEdits == edits)
        return { {}, std::move(newEdits), history };

    std::vector<uint32_t> numbers;
    for (const FileVersion* const version : { replaced, this })
        if (version) {
            numbers.insert(numbers.end(), version->history.begin(), version->history.end());
            numbers.push_back(ownNumber(*version));
        }
    // If the new edits equal those of either version, that version's number goes to the end again
    // and no new one is made.
    const FileVersion* const same = newEdits == edits ? this
        : replaced && newEdits == replaced->edits     ? replaced
                                                      : nullptr;
    numbers.push_back(same ? ownNumber(*same) : numberOf(newEdits, numbers));
    // Leaves out what comes again later.
    std::set<uint32_t> known;
    std::vector<uint32_t> newestFirst;
    // With the history 1, 2 here, 1, 3 in replaced and the new number 5, the list is 1, 3, 3, 1,
    // 2, 2, 5 and the result 3, 1, 2, 5. Going from the back keeps the version's own number last
    // and lets the limit drop the oldest.
    for (auto next = numbers.rbegin(); next != numbers.rend() && known.size() < longestHistory; ++next)
        if (known.insert(*next).second)
            newestFirst.push_back(*next);
    return { {}, std::move(newEdits), { newestFirst.rbegin(), newestFirst.rend() } };
}

void FileVersion::writeHistory(std::string& bytes)
{
    PKEncoder numbers(Field::editHistory, WireType::PackedArray);
    for (const uint32_t number : history)
        numbers.writeVarint(number);
    // Call this once per file: a second call would add another record, and fromFile reads only the
    // first.
    checksum = DocumentFile::addRecord(bytes, numbers);
    size = bytes.size();
}

Meeting meetingWith(const FileVersion& found, const FileVersion& known, std::string_view editsHere)
{
    if (found.edits == editsHere || found.edits == known.edits)
        return Meeting::SameEdits;
    const bool hasOurs = found.comesFrom(known);
    if (!hasOurs && known.comesFrom(found))
        return Meeting::OlderEdits;
    const bool isEditedHere = editsHere != known.edits;
    // A file without history cannot prove its descent and is taken as newer if nothing was edited
    // here.
    return !isEditedHere && (hasOurs || found.history.empty()) ? Meeting::EditedThere
                                                               : Meeting::EditedOnBothSides;
}
