#include "fuzzing.h"

#include <cstddef>
#include <cstdint>

// The readers that take the bytes as they are. The build makes one target a file type of this.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
    importBytes({ reinterpret_cast<const char*>(data), size }, ZEQ_FILE_TYPE);
    return 0;
}
