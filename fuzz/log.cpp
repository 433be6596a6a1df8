#include "fuzzing.h"

#include "import/loggerFiles.h"

#include <cstddef>

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
    // A wrong checksum would end every try at its first record.
    std::string bytes(reinterpret_cast<const char*>(data), size);
    for (size_t at = factorHeaderSize; at + factorRecordSize <= size; at += factorRecordSize) {
        std::string record = bytes.substr(at, factorRecordSize);
        seal(record);
        bytes.replace(at, factorRecordSize, record);
    }
    importBytes(bytes, "log");
    return 0;
}
