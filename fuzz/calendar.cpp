/*
 * Feeds each input of the fuzzer to readCalendarTss, straight from memory.
 */
#include "core/encoding/PKReader.h"
#include "import/older/olderFiles.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
    PKMemoryReader reader({ reinterpret_cast<const char*>(data), size });
    readCalendarTss(reader);
    return 0;
}
