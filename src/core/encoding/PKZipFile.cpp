/*
 * Reads and builds zip archives through libzip and keeps a table of the entries by name next to
 * the open handle. Opening fills the table, and reading looks a name up there before it touches
 * the archive. Adding only registers a source file; zip_close reads it and writes the archive, so
 * the source must stay in place until then.
 */
#include "core/encoding/PKZipFile.h"

#include <array>
#include <memory>
#include <utility>
#include <zip.h>

PKZipFile::~PKZipFile()
{
    (void)closeArchive();
}

bool PKZipFile::openArchive(std::string_view path)
{
    (void)closeArchive();
    // libzip wants a terminated string, which a string_view does not promise.
    const std::string name(path);
    _archive = zip_open(name.c_str(), ZIP_RDONLY, nullptr);
    if (!_archive)
        return false;
    _path = path;
    const auto count = zip_get_num_entries(_archive, 0);
    for (zip_int64_t i = 0; i < count; ++i)
        listEntry(uint64_t(i));
    return true;
}

bool PKZipFile::createArchive(std::string_view path)
{
    (void)closeArchive();
    const std::string name(path);
    _archive = zip_open(name.c_str(), ZIP_CREATE | ZIP_EXCL, nullptr);
    if (_archive)
        _path = path;
    return _archive;
}

bool PKZipFile::closeArchive()
{
    _path.clear();
    _entries.clear();
    // The member is null before the archive closes, so closing again, as the destructor does,
    // finds nothing to do and succeeds.
    zip* archive = std::exchange(_archive, nullptr);
    if (!archive || zip_close(archive) == 0)
        return true;
    // A failed zip_close leaves the handle open; discarding frees it and gives up the changes.
    zip_discard(archive);
    return false;
}

void PKZipFile::listEntry(uint64_t index)
{
    zip_stat_t status;
    if (zip_stat_index(_archive, index, 0, &status) != 0 || !(status.valid & ZIP_STAT_NAME))
        return;
    // Only what libzip marks as valid may be read. An entry of unknown size is listed with 0.
    Entry entry { status.name, index, status.valid & ZIP_STAT_SIZE ? status.size : 0, {} };
    if (status.valid & ZIP_STAT_MTIME)
        entry.modified.setFromUnixTime(status.mtime);
    // Of several entries with one name, the first stays, since emplace does not replace.
    _entries.emplace(entry.name, std::move(entry));
}

bool PKZipFile::readEntry(std::string_view name, std::string& bytes, uint64_t largestSize) const
{
    bytes.clear();
    const auto entry = _entries.find(name);
    if (entry == _entries.end() || entry->second.size > largestSize)
        return false;
    const std::unique_ptr<zip_file_t, decltype(&zip_fclose)> file(
        zip_fopen(_archive, entry->first.c_str(), 0), zip_fclose);
    if (!file)
        return false;

    // Reads to the end of the data, not just to the size that the archive claims: only there is the checksum
    // tested.
    std::array<char, 65536> buffer;
    zip_int64_t count;
    // More data than claimed ends the loop early: with a claim of 10 bytes and 12 read, count is
    // still 12, not 0, and the entry is refused below. A read error gives a negative count and
    // ends the same way.
    while ((count = zip_fread(file.get(), buffer.data(), buffer.size())) > 0
        && bytes.size() + size_t(count) <= entry->second.size)
        bytes.append(buffer.data(), size_t(count));
    if (count == 0 && bytes.size() == entry->second.size)
        return true;
    bytes.clear();
    return false;
}

bool PKZipFile::addFile(std::string_view entryName, std::string_view filePath)
{
    if (!_archive)
        return false;
    const std::string name(entryName);
    const std::string path(filePath);
    zip_source_t* source = zip_source_file(_archive, path.c_str(), 0, -1);
    if (!source)
        return false;
    const auto index = zip_file_add(_archive, name.c_str(), source, ZIP_FL_OVERWRITE | ZIP_FL_ENC_UTF_8);
    if (index < 0) {
        // The archive takes over the source only when adding succeeds; until then it is ours to
        // free.
        zip_source_free(source);
        return false;
    }
    // An overwritten entry must leave the table first, or listEntry would keep its old size and
    // time.
    _entries.erase(name);
    listEntry(uint64_t(index));
    return true;
}
