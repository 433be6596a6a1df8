#include "mainwindow/views/PKViewWidget.h"
#include "platform/controls/PANativePeer.h"
#include "season/madeUpSeason.h"
#include "support/TestRoot.h"
#include "support/TestWindowApp.h"
#include "support/waitUntil.h"

#include <gtest/gtest.h>

namespace {
void writeWindowPicture(TestRoot& root, const std::string& name, PKSize size)
{
    writeGalleryPicture(name, [&] {
        root.close();
        root.open(size);
        EXPECT_TRUE(waitUntil([&] {
            TestRoot::settle();
            const PKCustomWidget* const panel = root->mainView() ? root->mainView()->currentPanel() : nullptr;
            return !panel || !panel->isBusy();
        }));
        return windowOf(*root)->grab();
    });
}
} // namespace

TEST(WindowPictures, OfAnEmptyLibrary)
{
    TestRoot root;
    writeWindowPicture(root, "window-empty", { 900, 500 });
}

TEST(WindowPictures, OfAnAthleteAndOfHerRide)
{
    TestRoot root(TestRoot::Charts::Default);
    const MadeUpSeason season = makeUpSeason(root.addAthlete("Ann"), 10);
    writeWindowPicture(root, "window-athlete", { 1280, 800 });
    writeWindowPicture(root, "window-athlete-small", { 640, 400 });
    root.showWorkout(season.ride);
    writeWindowPicture(root, "window-ride", { 1280, 800 });
    writeWindowPicture(root, "window-ride-small", { 640, 400 });
}
