#include "fuzzing.h"

#include "import/fit/codec/FitDecoder.h"
#include "import/fit/codec/FitEncoder.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
    std::string bytes(reinterpret_cast<const char*>(data), size);
    // A wrong checksum would end nearly every try before the samples are converted. Without a size in the
    // header there is none.
    if (hasFitHeader(bytes))
        std::fill_n(bytes.begin() + 4, 4, '\0');
    else
        bytes = fitFileOfRecords(bytes);
    importBytes(bytes, "fit");
    return 0;
}
