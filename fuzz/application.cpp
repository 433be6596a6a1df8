/*
 * Feeds the fuzzer's bytes to the loader of application files, with a new home document for each
 * input.
 */
#include "athlete/library/PKHomeDocument.h"
#include "core/encoding/PKReader.h"
#include "import/older/olderFiles.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
    PKMemoryReader reader({ reinterpret_cast<const char*>(data), size });
    PKHomeDocument home;
    std::string error;
    (void)loadZEQApplicationFile(home, reader, error);
    return 0;
}
