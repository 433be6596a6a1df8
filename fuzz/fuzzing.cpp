/*
 * Prepares a fuzzer that reads files, and runs a single import for it. libFuzzer calls the
 * initializer once, before the first input; it sets up the application and the importers and
 * writes sound files to start from. importBytes then needs that setup, and uses a new document for
 * each call.
 */
#include "fuzzing.h"

#include "core/app/PKCoreHooks.h"
#include "core/encoding/PKReader.h"
#include "import/registerImport.h"
#include "import/smallFiles.h"
#include "support/TestApp.h"
#include "workout/document/PKWorkoutDocument.h"

#include <fstream>

extern "C" int LLVMFuzzerInitialize(int* argc, char*** argv)
{
    // Static, because the inputs that come after this call still need the application.
    static TestApp app(*argc, *argv);
    registerImport();
    // Sound files to begin with: nobody guesses an element's name.
    for (const auto& [type, bytes] : smallFiles())
        std::ofstream("small/" + type, std::ios::binary) << bytes;
    std::ofstream("small/application", std::ios::binary) << OlderApplicationFile().bytes();
    std::ofstream("small/athlete", std::ios::binary) << OlderAthleteFile().bytes();
    std::ofstream("small/calendar", std::ios::binary) << "[Workouts]\n" << calendarRow("a.zeq", "523");
    return 0;
}

void importBytes(std::string_view bytes, std::string_view type)
{
    PKMemoryReader reader(bytes, "Ann_Smith_2018_04_27_10_30." + std::string(type));
    const auto& sniffers = coreHooks().workoutDateSniffers;
    PKDateTime start;
    if (const auto sniffer = sniffers.find(type); sniffer != sniffers.end())
        (void)sniffer->second(reader, start);
    // The sniffer may have read part of the bytes, but loading has to start at the first.
    reader.rewind();
    PKWorkoutDocument workout;
    std::string error;
    (void)workout.loadDocument(reader, type, error);
}
