/*
 * Feeds the fuzzer's bytes to the loader of ZEQ3 athletes, with a new athlete document for each
 * input.
 */
#include "athlete/document/PKAthleteDocument.h"
#include "core/encoding/PKReader.h"
#include "import/older/olderFiles.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
    PKMemoryReader reader({ reinterpret_cast<const char*>(data), size });
    PKAthleteDocument athlete;
    std::string error;
    (void)loadZEQ3Athlete(athlete, reader, error);
    return 0;
}
