#include "fuzzing.h"

#include "import/loggerFiles.h"

#include <cstddef>

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
    // A wrong checksum would end every try at its first record.
    constexpr size_t headerSize = 32, recordSize = 2209;
    std::string bytes(reinterpret_cast<const char*>(data), size);
    for (size_t at = headerSize; at + recordSize <= size; at += recordSize) {
        std::string record = bytes.substr(at, recordSize);
        seal(record);
        bytes.replace(at, recordSize, record);
    }
    importBytes(bytes, "log");
    return 0;
}
