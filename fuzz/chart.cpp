#include "registerRooms.h"
#include "season/madeUpSeason.h"
#include "support/BuiltChart.h"
#include "support/TestLibrary.h"
#include "support/TestWindowApp.h"

#include <fstream>

namespace {

// A chart file is loaded, evaluated over a few days of training, and drawn.
struct Studio {
    Studio(int& argc, char** argv)
        : app(argc, argv)
    {
        registerRooms();
    }
    TestWindowApp app;
    TestLibrary library;
    PKAthleteDocument* athlete = library.addAthlete("Smith", "Ann");
};
Studio* studio;
PKDocumentBase* workout;

} // namespace

extern "C" int LLVMFuzzerInitialize(int* argc, char*** argv)
{
    // Neither ever goes: the fuzzer leaves through exit, when Qt has gone already.
    studio = std::make_unique<Studio>(*argc, *argv).release();
    std::string handle;
    workout = PKApp::current()->openDocument(makeUpSeason(*studio->athlete, 3).run, handle);
    for (const auto& [path, bytes] : defaultChartFiles())
        std::ofstream("small/" + PKApp::current()->fileName(path), std::ios::binary) << bytes;
    return 0;
}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
    showChartBytes({ reinterpret_cast<const char*>(data), size }, *studio->athlete, *workout);
    return 0;
}
