/*
 * Runs the tests linked into this program with an app whose clock, random numbers, ids and file
 * times are the same in each run. main sets up GoogleTest, the test home, Qt and then this app,
 * which is therefore the first to be torn down.
 */
#include "support/TestApp.h"

#include <atomic>
#include <gtest/gtest.h>

namespace {

// Here time stands still and chance always draws the same: two runs that do the same write the same.
struct SameApp final : PACoreApp {
    // Has to happen here: after this destructor the overrides and the counter are gone.
    ~SameApp() override { endWork(); }
    PKDateTime now() const override { return PKDateTime(2020, 6, 1, 12, 0, 0); }
    PKDateTime utcNow() const override { return now(); }
    int rand() const override { return 4; }
    // Raised before use, so the first id ends in 1.
    std::string newUUID() const override { return formatString("%032llx", ++uuids); }
    bool fileAttributes(std::string_view path, PKFileAttributes& attributes) const override
    {
        const bool found = PACoreApp::fileAttributes(path, attributes);
        attributes.modified = now();
        return found;
    }
    std::vector<PKFileAttributes> listFolder(std::string_view folder, std::string_view extension,
        unsigned depth, ListKinds kinds, const PKThread* thread) const override
    {
        auto entries = PACoreApp::listFolder(folder, extension, depth, kinds, thread);
        for (PKFileAttributes& entry : entries)
            entry.modified = now();
        return entries;
    }

    mutable std::atomic<uint64_t> uuids { 0 };
};

} // namespace

int main(int argc, char** argv)
{
    testing::InitGoogleTest(&argc, argv);
    const TestApp::Home home;
    QCoreApplication qtApp(argc, argv);
    SameApp app;
    return RUN_ALL_TESTS();
}
