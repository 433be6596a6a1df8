/*
 * Checks how updates of a document run in the background, are asked to quit and lead to a save.
 * UpdatingDocument lets its update last until mayEnd is set or the thread is told to quit, so a
 * test can act while one is running. The counters tell how many updates began and how many saves
 * were tried. The fixture makes and saves one document before each test and waits for it to close
 * afterwards.
 */
#include "support/TestDocuments.h"
#include "support/waitUntil.h"

#include "core/documents/PKDocumentKind.h"
#include "core/documents/PKDocumentUpdates.h"

#include <gtest/gtest.h>

namespace {

class UpdatingDocument final : public TestDocument<PKDocumentBase> {
public:
    UpdatingDocument()
        : TestDocument("updating", 1)
    {
    }
    void startUpdateDocument() override { updates.start("updateTestDocument"); }
    void updateDocument(PKThread* thread) override
    {
        // Goes to 2 if two updates overlap.
        EXPECT_EQ(++running, 1);
        ++begun;
        waitUntil([&] { return mayEnd || thread->shouldQuit(); });
        --running;
    }
    bool writeDocument(PKWriter& writer) override
    {
        ++saves;
        return !isDiskFull && TestDocument::writeDocument(writer);
    }

    std::atomic<bool> mayEnd { false }, isDiskFull { false };
    static inline std::atomic<int> running, begun, saves;
    // Comes last, so it is destroyed first, while the flags its updates read are still there.
    PKDocumentUpdates updates { *this };
};

struct DocumentUpdates : testing::Test {
    DocumentUpdates()
    {
        registerDocumentKind(
            { .name = "Updating", .extension = "updating", .create = []() -> std::unique_ptr<PKDocumentBase> {
                 return std::make_unique<UpdatingDocument>();
             } });
        document = dynamic_cast<UpdatingDocument*>(PKApp::current()->newDocument("updating"));
        handle = document->addHandle({});
        document->setPath(store.path("Ann/1.updating"));
        std::string error;
        EXPECT_TRUE(document->saveDocumentNow(error)) << error;
        // The save just made was counted too, so start again from zero.
        UpdatingDocument::begun = UpdatingDocument::saves = 0;
    }
    ~DocumentUpdates() override
    {
        const std::string path = document->path();
        document->closeDocument(handle);
        EXPECT_TRUE(waitUntil([&] { return !PKApp::current()->findOpenDocument(path); }));
    }

    TestStore store;
    UpdatingDocument* document;
    std::string handle;
};

} // namespace

TEST_F(DocumentUpdates, OneRunsAndOneWaitsAndOnlyChangesAreSaved)
{
    for (int request = 0; request < 5; ++request)
        document->startUpdateDocument();
    EXPECT_TRUE(waitUntil([&] { return document->begun == 1; }));
    document->startUpdateDocument();
    document->mayEnd = true;
    EXPECT_TRUE(waitUntil([&] { return document->updates.isIdle(); }));
    // Six requests give two updates: the first runs, and the others share the one that waits.
    EXPECT_EQ(document->begun, 2);
    EXPECT_EQ(document->saves, 0);

    document->setText("edited");
    document->startUpdateDocument();
    EXPECT_TRUE(waitUntil([&] { return document->updates.isIdle() && !document->isModified(); }));
    EXPECT_EQ(document->saves, 1);
}

TEST_F(DocumentUpdates, WhatCannotBeSavedIsKeptAndTriedAgain)
{
    document->isDiskFull = document->mayEnd = true;
    document->setText("edited");
    document->startUpdateDocument();
    // No save is pending after the failure, yet the document stays modified, so finishSaves has
    // something to try again.
    EXPECT_TRUE(
        waitUntil([&] { return document->updates.isIdle() && !PKApp::current()->hasPendingSaves(); }));
    EXPECT_TRUE(document->isModified());
    document->isDiskFull = false;
    PKApp::current()->finishSaves();
    EXPECT_FALSE(document->isModified());
}

TEST_F(DocumentUpdates, AskedToQuitTheyEndAndCanBeStartedAgain)
{
    document->startUpdateDocument();
    document->startUpdateDocument();
    EXPECT_TRUE(waitUntil([&] { return document->updates.quitNoWait(); }));
    // Read rather than assumed, as the waiting update may or may not have begun before the quit.
    const int begun = document->begun;
    document->mayEnd = true;
    document->startUpdateDocument();
    EXPECT_TRUE(waitUntil([&] { return document->begun == begun + 1 && document->updates.isIdle(); }));
}

TEST_F(DocumentUpdates, TheDocumentStaysOpenUntilItsUpdateEnds)
{
    document->startUpdateDocument();
    document->closeDocument(handle);
    ASSERT_EQ(PKApp::current()->findOpenDocument(store.path("Ann/1.updating")), document);
    // The document had no handle left and stayed only for its update; the new one keeps it open
    // for the destructor to close.
    handle = document->addHandle({});
    document->mayEnd = true;
}
