/*
 * Registers document kinds backed by test classes and builds a store on disk with settings, a home
 * and one athlete, for tests that need open documents. TestStore opens the three in that order,
 * since each needs the one before, and closes them in reverse. Workouts are only written as files,
 * not opened.
 */
#include "support/TestDocuments.h"

#include "core/documents/PKDocumentKind.h"
#include "core/keys.h"

#include <filesystem>
#include <gtest/gtest.h>

namespace {

template <class Document> std::unique_ptr<PKDocumentBase> make()
{
    return std::make_unique<Document>();
}

void makeFile(std::string_view extension, std::string_view path)
{
    auto& app = *PKApp::current();
    // An existing file is kept, so a store can be set up over one that is already there.
    if (app.fileExists(path))
        return;
    auto* document = app.newDocument(extension);
    // The handle is held during the save and given back by closeDocument.
    const std::string handle = document->addHandle({});
    document->setPath(path);
    std::string error;
    EXPECT_TRUE(document->saveDocumentNow(error)) << error;
    document->closeDocument(handle);
}

} // namespace

// With the rules of the real ones.
void registerTestKinds()
{
    using Backups = PKDocumentKind::Backups;
    registerDocumentKind({ .name = "Settings",
        .extension = settingsExtension,
        .create = make<TestSettings>,
        .onlyInDataStore = false,
        .backups = Backups::Always,
        .isTaken = [] { return PKApp::current()->settingsBase() != nullptr; },
        .isListed = true });
    registerDocumentKind({ .name = "Home",
        .extension = homeExtension,
        .create = make<TestHome>,
        .backups = Backups::InDataStore,
        .isTaken = [] { return PKApp::current()->homeBase() != nullptr; },
        .isListed = true });
    // The parent is the app's current home document, whatever the athlete's path.
    registerDocumentKind({ .name = "Athlete",
        .extension = athleteExtension,
        .create = make<TestAthlete>,
        .backups = Backups::InDataStore,
        .findParent = [](std::string_view) -> PKDocumentBase* { return PKApp::current()->homeBase(); },
        .isListed = true,
        .parentFollowsSaves = true });
    registerDocumentKind({ .name = "Workout",
        .extension = workoutExtension,
        .create = make<TestWorkout>,
        .findParent = findOwningAthlete,
        .isListed = true,
        .parentFollowsSaves = true });
}

TestSettings::TestSettings()
    : TestDocument(settingsExtension, Field::settingsRoot)
{
    const char* folder = std::getenv("ZEQ_TEST_STORE");
    // Without the variable the store lies in the app's data folder, where the destructor of
    // TestStore removes it.
    _dataLocation = folder ? folder : PKApp::current()->dataFolder() + "/Store";
}

bool TestSettings::isInDataStore(std::string_view path) const
{
    return PKApp::current()->isPathInFolder(path, dataLocation());
}

std::string TestHome::documentType() const
{
    return std::string(DocumentKind::home);
}

std::string TestHome::importFolder()
{
    return folderPath() + "/Import";
}

std::string TestHome::chartLibraryFolder(std::string_view documentKind)
{
    const std::string library = folderPath() + "/Chart Library";
    // A kind other than athlete or workout gets the library's top folder.
    return documentKind == DocumentKind::athlete ? library + "/Athlete"
        : documentKind == DocumentKind::workout  ? library + "/Workout"
                                                 : library;
}

std::string TestAthlete::documentType() const
{
    return std::string(DocumentKind::athlete);
}

std::string TestWorkout::documentType() const
{
    return std::string(DocumentKind::workout);
}

TestStore::TestStore()
{
    // Kinds come first, because documents are created by extension. Settings come next, because
    // path() asks them for the data location. Home is open before the athlete, whose kind names it
    // as parent.
    registerTestKinds();
    auto& app = *PKApp::current();
    settings = dynamic_cast<TestSettings*>(app.openSettingsDocument());
    makeFile(homeExtension, path(homeFileName));
    home = dynamic_cast<TestHome*>(app.openHomeDocument());
    makeFile(athleteExtension, path("Ann/Ann.zeq4athlete"));
    athleteDocument = app.openDocument(path("Ann/Ann.zeq4athlete"), _athleteHandle);
    athlete = dynamic_cast<TestAthlete*>(athleteDocument);
}

TestStore::~TestStore()
{
    auto& app = *PKApp::current();
    // Copied now, because the settings document is closed before the folder is needed.
    const std::string folder = settings->dataLocation();
    athleteDocument->closeDocument(_athleteHandle);
    // Saves are finished after each closing, before the next document goes, and a last time before
    // the folder is removed.
    app.finishSaves();
    app.closeHomeDocument();
    app.finishSaves();
    app.closeSettingsDocument();
    app.finishSaves();
    // A store that ZEQ_TEST_STORE has put outside the data folder is left in place.
    if (app.isPathInFolder(folder, app.dataFolder()))
        std::filesystem::remove_all(folder);
}

std::string TestStore::path(std::string_view name) const
{
    return settings->dataLocation() + '/' + std::string(name);
}

std::string TestStore::addWorkout(std::string_view name, std::string_view text) const
{
    // This document serves only to produce the bytes; the app doesn't open it. The name needs its
    // extension. A failure is reported to the test, but the path is returned all the same.
    TestWorkout workout;
    workout.setText(text);
    PKMemoryWriter writer;
    EXPECT_TRUE(workout.writeDocument(writer));
    const std::string path = this->path("Ann/" + std::string(name));
    std::string error;
    EXPECT_TRUE(PKApp::current()->writeFile(path, writer.bytes(), error)) << error;
    return path;
}
