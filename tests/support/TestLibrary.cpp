#include "support/TestLibrary.h"

#include "support/waitUntil.h"
#include "workout/document/PKWorkoutDocument.h"

#include <gtest/gtest.h>

#include <filesystem>

TestLibrary::TestLibrary()
{
    registerSettingsDocumentKind();
    registerHomeDocumentKind();
    registerAthleteDocumentKind();
    registerWorkoutDocumentKind();

    auto& app = *PKApp::current();
    std::filesystem::remove_all(app.dataFolder());
    auto* newSettings = dynamic_cast<PKSettingsDocument*>(app.openSettingsDocument());
    newSettings->setDataLocation(_folder / "Library");
    auto* newHome = app.newDocument(homeExtension);
    const std::string handle = newHome->addHandle({});
    newHome->setPath(newSettings->homeDocumentPath());
    std::string error;
    EXPECT_TRUE(newHome->saveDocumentNow(error)) << error;
    // A library without this folder would get the default charts.
    std::filesystem::create_directory(newHome->folderPath() + "/Chart Library");
    open();
    newHome->closeDocument(handle);
}

TestLibrary::~TestLibrary()
{
    close();
}

std::string TestLibrary::path(std::string_view name) const
{
    return settings->dataLocation() + '/' + std::string(name);
}

void TestLibrary::open()
{
    auto& app = *PKApp::current();
    settings = dynamic_cast<PKSettingsDocument*>(app.openSettingsDocument());
    home = dynamic_cast<PKHomeDocument*>(app.openHomeDocument());
}

void TestLibrary::close()
{
    auto& app = *PKApp::current();
    for (const auto& [document, handle] : _opened)
        document->closeDocument(handle);
    _opened.clear();
    EXPECT_TRUE(waitUntil([&] { return app.stopDocumentThreads(); }));
    app.finishSaves();
    // A chart that was cancelled lets go of its document a moment later. The home and the settings are left,
    // and no update that those saves started may need them.
    waitUntil([&] { return app.openDocuments().size() <= 2; });
    EXPECT_TRUE(waitUntil([&] { return app.stopDocumentThreads(); }));
    app.finishSaves();
    app.closeHomeDocument();
    app.finishSaves();
    app.closeSettingsDocument();
    app.finishSaves();
    // On a busy machine such a chart may have opened it only now.
    waitUntil([&] { return app.openDocuments().empty(); });
    for (const PKDocumentBase* document : app.openDocuments())
        ADD_FAILURE() << document->path() << " is still open.";
}

void TestLibrary::restart()
{
    close();
    open();
}

PKAthleteDocument* TestLibrary::addAthlete(std::string_view lastName, std::string_view firstName)
{
    std::string handle;
    auto* athlete = home->addAthlete(lastName, firstName, handle);
    EXPECT_TRUE(athlete) << handle;
    if (athlete)
        _opened.emplace_back(athlete, handle);
    return athlete;
}
