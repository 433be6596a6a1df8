/*
 * Times the loading of a power meter's six-hour log. The baseline does only what can't be avoided:
 * it stores the same bytes as the original file and copies the numbers of six channels out of the
 * records. The log is built once and shared by both.
 */
#include "harness.h"

#include "core/encoding/PKReader.h"
#include "import/formats/ByteCursor.h"
#include "import/loggerFiles.h"
#include "import/registerImport.h"
#include "workout/document/PKWorkoutDocument.h"

#include <cmath>

namespace {

// Six hours of the power meter that samples its forces 200 times a second.
const std::string& longLog()
{
    static const std::string log = [] {
        std::string bytes = factorFile({});
        // One record without the file's header serves as the template for all 21,600. The loop
        // overwrites its time and five of its six channels; the rest stays as factorFile made it.
        std::string record = factorFile({ 1 }).substr(factorHeaderSize);
        for (uint32_t second = 0; second < 6 * 3600; ++second) {
            put<uint32_t>(record, 4, second * 1000);
            // Five channels of 200 samples, two bytes each. The remainder gives them the same
            // wave, and second * 200 carries its phase on from one record to the next.
            for (size_t sample = 0; sample < 1000; ++sample)
                put<uint16_t>(record, 8 + 2 * sample,
                    uint16_t(32768 + 400 * std::sin(double(second * 200 + sample % 200) / 30)));
            // Comes after the last change to the record.
            seal(record);
            bytes += record;
        }
        return bytes;
    }();
    return log;
}

const Benchmark factorLog({
    .name = "factor-log",
    .what = "6 h of a power meter's log (4.3 million rows), beside packing the file and copying its numbers",
    .baseline =
        [] {
            const std::string bytes = longLog();
            PKWorkoutDocument document;
            document.setOriginalFile("log", bytes);
            std::vector<int32_t> channels[6];
            for (size_t channel = 0; channel < 6; ++channel) {
                // The division drops the header as long as that is shorter than a record, which
                // leaves 21,600 * 200 = 4,320,000 rows.
                channels[channel].resize(bytes.size() / factorRecordSize * 200);
                // Row 450 is sample 50 of record 2, so it lies 100 bytes into its channel's block.
                for (size_t i = 0; i < channels[channel].size(); ++i)
                    channels[channel][i] = numberFromBytes<uint16_t>(bytes.data() + factorHeaderSize
                        + i / 200 * factorRecordSize + 8 + 400 * channel + i % 200 * 2);
            }
            keep(channels);
        },
    .measured =
        [] {
            registerImport();
            PKMemoryReader reader(longLog(), "ride.log");
            PKWorkoutDocument document;
            std::string error;
            if (!document.loadDocument(reader, {}, error))
                std::abort();
        },
    .timesBaseline = 3,
});

} // namespace
