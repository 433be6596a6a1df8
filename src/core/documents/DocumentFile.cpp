/*
 * Frames a document as magic, root record and CRC-32, and takes that frame apart again. Writing
 * sums the bytes as they pass through ChecksumWriter and puts the result last. Reading sets
 * _rootRecord only after magic, field and any announced checksum have passed; it is a view into
 * _bytes, which must not change afterwards. Static helpers compare, extend and identify files from
 * their raw bytes.
 */
#include "core/documents/DocumentFile.h"

#include "core/app/PKApp.h"
#include "core/encoding/fieldNumbers.h"
#include "core/encoding/PKDecoder.h"
#include "core/encoding/PKWriter.h"

#include <zlib.h>

#include <algorithm>
#include <bit>

namespace {

constexpr size_t checksumSize = 4; // lowest byte first
constexpr char endOfField = '\0';

// 0x11223344 becomes the bytes 44 33 22 11, whatever the byte order of the machine.
std::string bytesOfChecksum(uLong checksum)
{
    std::string bytes;
    for (size_t i = 0; i < checksumSize; ++i)
        bytes += char(checksum >> 8 * i);
    return bytes;
}

// Needs at least checksumSize bytes. Going through uint8_t keeps a byte above 7F from being
// sign-extended over the higher ones.
uint32_t checksumFromBytes(std::string_view bytes)
{
    uint32_t checksum = 0;
    for (size_t i = 0; i < checksumSize; ++i)
        checksum |= uint32_t(uint8_t(bytes[i])) << 8 * i;
    return checksum;
}

// Adds what passes through it to a checksum.
class ChecksumWriter final : public PKWriter {
public:
    explicit ChecksumWriter(PKWriter& target)
        : _target(target)
    {
    }
    bool writeBytes(const void* bytes, uint32_t count) override
    {
        // crc32_z answers a null pointer with its initial value 0, so an empty write with one
        // would lose the sum so far.
        if (count)
            _checksum = crc32_z(_checksum, static_cast<const Bytef*>(bytes), count);
        return _target.writeBytes(bytes, count);
    }
    std::string path() const override { return _target.path(); }

    [[nodiscard]] bool finish() { return _target.writeString(bytesOfChecksum(_checksum)); }

private:
    PKWriter& _target;
    uLong _checksum = 0;
};

// The records of a file, behind its magic.
std::string_view recordsIn(std::string_view bytes)
{
    // Without the byte 1A, find gives npos, and the smaller size - 1 leads to an empty rest. For
    // empty input, size - 1 wraps to npos and adding 1 gives 0.
    return bytes.substr(std::min(bytes.find(documentMagic({})), bytes.size() - 1) + 1);
}

// Flattens a record to text that serves for comparison: field 3 with the number 7 becomes "3 7"
// and a zero byte. A listed field goes with all it contains. Doubles count by their bits, so no
// rounding hides a difference.
std::string recordWithout(const std::vector<uint32_t>& fields, std::string_view record)
{
    std::string contents;
    for (PKDecoder decoder(record); decoder.readNext();) {
        if (std::ranges::count(fields, decoder.fieldNumber()) > 0)
            continue;
        std::string value;
        if (decoder.wireType() == WireType::Record)
            value = recordWithout(fields, decoder.valueSpan());
        else if (decoder.wireType() == WireType::Double)
            value = std::to_string(std::bit_cast<uint64_t>(decoder.doubleValue()));
        else if (decoder.wireType() == WireType::Unsigned || decoder.wireType() == WireType::Signed)
            value = std::to_string(decoder.unsignedValue());
        else
            value = decoder.valueSpan();
        // A map's entry without a value counts as empty.
        const bool isEmpty = value.empty()
            || (decoder.fieldNumber() == Field::mapEntry && std::ranges::count(value, endOfField) == 1);
        // A record emptied by the exclusions compares equal to an absent one. In a map's entry, a
        // single endOfField means that only one field was kept.
        if (!isEmpty)
            contents += std::to_string(decoder.fieldNumber()) + ' ' + value + endOfField;
    }
    return contents;
}

} // namespace

std::string documentMagic(std::string_view word)
{
    return std::string(word) + '\x1A';
}

DocumentFile::DocumentFile(PKReader& reader, std::string_view word, uint32_t rootField)
{
    reader.readAll(_bytes);
    const std::string_view bytes = _bytes;
    const std::string magic = documentMagic(word);
    if (!bytes.starts_with(magic))
        return;
    PKDecoder file(bytes.substr(magic.size()));
    if (!file.readNext() || file.fieldNumber() != rootField || file.wireType() != WireType::Record)
        return;
    const std::string_view record = file.valueSpan();
    PKDecoder root(record);
    // Bytes after the record announce a checksum, too: damage may have hit the field that does.
    const bool hasChecksum = (root.readNext() && root.fieldNumber() == Field::hasChecksum)
        || record.data() + record.size() != bytes.data() + bytes.size();
    // The test is whether checksumOf gave a value, not what it is, so a matching checksum of 0
    // passes.
    if (!hasChecksum || checksumOf(bytes))
        _rootRecord = record;
}

PKEncoder DocumentFile::makeRoot(uint32_t rootField)
{
    PKEncoder root(rootField);
    // Has to be encoded before any other field, because the constructor looks for it in first
    // place only.
    root.encodeBool(Field::hasChecksum, true);
    return root;
}

bool DocumentFile::write(PKWriter& writer, std::string_view word, const PKEncoder& root)
{
    ChecksumWriter summing(writer);
    return summing.writeString(documentMagic(word)) && root.writeTo(summing) && summing.finish();
}

std::string DocumentFile::contentsWithout(const std::vector<uint32_t>& fields, std::string_view bytes)
{
    // Only the first record is read, so the checksum and anything from addRecord make no
    // difference.
    PKDecoder file(recordsIn(bytes));
    return file.readNext() ? recordWithout(fields, file.valueSpan()) : std::string();
}

uint32_t DocumentFile::addRecord(std::string& bytes, const PKEncoder& record)
{
    PKMemoryWriter added;
    (void)record.writeTo(added); // memory takes everything
    // The bytes must already end in a right checksum, for the sum goes on from it instead of
    // starting over. With 100 bytes and a record of 10, the record goes in at 96 and the new
    // checksum at 106.
    const size_t end = bytes.size() - checksumSize;
    const uLong checksum = crc32_z(checksumFromBytes(std::string_view(bytes).substr(end)),
        reinterpret_cast<const Bytef*>(added.bytes().data()), added.bytes().size());
    bytes.replace(end, checksumSize, added.bytes() + bytesOfChecksum(checksum));
    return uint32_t(checksum);
}

std::string DocumentFile::addedRecord(std::string_view bytes, uint32_t field)
{
    if (bytes.size() < checksumSize)
        return {};
    // The checksum is cut off so that it is not decoded as a field. The first readNext passes the
    // root record, the second reaches the added one.
    PKDecoder file(recordsIn(bytes.substr(0, bytes.size() - checksumSize)));
    const bool isThere = file.readNext() && file.readNext() && file.fieldNumber() == field;
    return isThere ? file.stringValue() : std::string();
}

std::optional<uint32_t> DocumentFile::checksumOf(std::string_view bytes)
{
    if (bytes.size() < checksumSize)
        return {};
    const size_t size = bytes.size() - checksumSize;
    const auto checksum = uint32_t(crc32_z(0, reinterpret_cast<const Bytef*>(bytes.data()), size));
    return checksum == checksumFromBytes(bytes.substr(size)) ? std::optional(checksum) : std::nullopt;
}

uint32_t DocumentFile::claimedChecksumIn(std::string_view bytes)
{
    return bytes.size() < checksumSize ? 0 : checksumFromBytes(bytes.substr(bytes.size() - checksumSize));
}

uint32_t DocumentFile::claimedChecksum(std::string_view path)
{
    std::FILE* file = PKApp::current()->openFile(path, "rb");
    if (!file)
        return 0;
    char bytes[checksumSize];
    const bool isRead = std::fseek(file, -long(checksumSize), SEEK_END) == 0
        && std::fread(bytes, 1, checksumSize, file) == checksumSize;
    std::fclose(file);
    return isRead ? claimedChecksumIn({ bytes, checksumSize }) : 0;
}
