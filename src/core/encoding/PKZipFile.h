#pragma once

#include "core/encoding/compression.h"
#include "core/time/PKDateTime.h"

#include <map>

struct zip;

// One zip archive, either opened for reading or made new. What was added reaches the disk when the archive is
// closed, so only closeArchive tells whether it got there.
class PKZipFile {
public:
    struct Entry {
        std::string name;
        uint64_t place = 0; // in the archive's own order
        uint64_t size = 0; // inflated
        PKDateTime modified;
    };

    PKZipFile() = default;
    ~PKZipFile();
    PKZipFile(const PKZipFile&) = delete;
    PKZipFile& operator=(const PKZipFile&) = delete;

    // Opening and creating close the archive that was open before.
    [[nodiscard]] bool openArchive(std::string_view path);
    [[nodiscard]] bool createArchive(std::string_view path); // never over an existing file
    [[nodiscard]] bool closeArchive();

    const std::string& path() const { return _path; }
    const std::map<std::string, Entry, std::less<>>& entries() const { return _entries; }
    [[nodiscard]] bool readEntry(
        std::string_view name, std::string& bytes, uint64_t largestSize = largestInflatedSize) const;
    // The file is read when the archive is closed.
    [[nodiscard]] bool addFile(std::string_view entryName, std::string_view filePath);

private:
    void listEntry(uint64_t index);

    std::string _path;
    zip* _archive = nullptr;
    std::map<std::string, Entry, std::less<>> _entries;
};
