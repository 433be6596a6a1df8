#pragma once

#include "core/encoding/PKEncoder.h"

#include <optional>

class PKReader;

// The file of a workout, an athlete, the home, the settings or a cache: the kind's magic, one root record
// whose first field says that a checksum follows, and the CRC-32 of all that. Older files have neither.
class DocumentFile {
public:
    DocumentFile(PKReader&, std::string_view word, uint32_t rootField);
    DocumentFile(const DocumentFile&) = delete;
    DocumentFile& operator=(const DocumentFile&) = delete;

    // Nothing when the file is of another kind, cut short or damaged.
    std::optional<std::string_view> rootRecord() const { return _rootRecord; }

    static PKEncoder makeRoot(uint32_t rootField);
    [[nodiscard]] static bool write(PKWriter&, std::string_view word, const PKEncoder& root);

    // Equal for files that differ in nothing but these fields, at any depth.
    static std::string contentsWithout(const std::vector<uint32_t>& fields, std::string_view bytes);

    // Puts a record behind the document's own, where programs that do not know it pass over it. Answers the
    // file's new checksum.
    static uint32_t addRecord(std::string& bytes, const PKEncoder& record);
    static std::string addedRecord(std::string_view bytes, uint32_t field); // empty without one

    // The checksum at the end of these bytes; nothing when it is wrong.
    static std::optional<uint32_t> checksumOf(std::string_view bytes);
    // The last bytes of a file, which are its checksum, without reading the rest; 0 when unreadable. Those of
    // an older file without one tell it from other versions as well.
    static uint32_t claimedChecksum(std::string_view path);
    static uint32_t claimedChecksumIn(std::string_view bytes);

private:
    std::string _bytes;
    std::optional<std::string_view> _rootRecord;
};

// What every document file begins with: the kind's word and the byte 1A.
std::string documentMagic(std::string_view word);
