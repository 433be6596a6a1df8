/*
 * Checks how the native root window opens and closes documents, and how the image window asks for
 * and draws pictures. In the first test the peer gets document ids, the program's open documents
 * change with them, and the root widget notes the calls it gets in one list, so that their order
 * can be compared. The image tests need no document: one looks only at the addresses made, the
 * other at the pixels drawn.
 */
#include "platform/controls/PANativeImageWidget.h"
#include "platform/controls/PANativeRootWidget.h"
#include "support/TestDocuments.h"
#include "support/TestWindowApp.h"
#include "widgets/PKRootWidgetBase.h"

#include <gtest/gtest.h>

namespace {
class Root : public PKRootWidgetBase {
public:
    void setDocument(PKDocumentBase* document) override
    {
        seen.push_back(document ? "shows " + document->documentTitle() : "empty");
    }
    void closeCurrentDocument() override { seen.push_back("closed"); }
    bool exploreTo(std::string_view text) override
    {
        seen.push_back("explores " + std::string(text));
        return true;
    }
    void windowResized(PKSize size) override { seen.push_back(formatString("%g wide", size.width)); }
    std::vector<std::string> seen;
};
} // namespace

TEST(RootWindow, ShowsOneDocumentAndClosesItOnce)
{
    registerTestKinds();
    TestStore store;
    const std::string ride = store.addWorkout("ride", "x");
    const std::string run = store.addWorkout("run", "y");
    PKApp& app = *PKApp::current();
    {
        Root root;
        auto& peer = dynamic_cast<PANativeRootWidget&>(*root.nativeWidget());
        EXPECT_EQ(PANativeRootWidget::all(), std::vector<PANativeRootWidget*> { &peer });
        windowOf(root)->resize(640, 480);
        windowOf(root)->show();

        // Posted requests wait for the event loop and then run in the order they were posted,
        // whereas attachDocument() below has done its work when it returns.
        peer.postAttachDocument(ride);
        peer.postExplore("Ann\tWorkout");
        EXPECT_FALSE(app.findOpenDocument(ride)); // later
        QCoreApplication::processEvents();
        EXPECT_TRUE(app.findOpenDocument(ride));
        peer.attachDocument(run);
        EXPECT_FALSE(app.findOpenDocument(ride));
        EXPECT_TRUE(app.findOpenDocument(run));
        const std::vector<std::string> expected { "640 wide", "shows ride", "explores Ann\tWorkout",
            "shows run" };
        EXPECT_EQ(root.seen, expected);

        root.seen.clear();
        peer.attachDocument({});
        EXPECT_EQ(root.seen, std::vector<std::string> { "empty" });
        // Gives the root a document to close when the block ends, which the checks after the block
        // look for.
        peer.attachDocument(run);
    }
    EXPECT_FALSE(app.findOpenDocument(run));
    EXPECT_TRUE(PANativeRootWidget::all().empty());
}

TEST(ImageWindow, AsksForPicturesOnlyWhereItMay)
{
    const auto url = [](std::string_view email) {
        return PANativeImageWidget::avatarUrl(email, 64).toString().toStdString();
    };
    EXPECT_EQ(url("ann@example.com"), "");
    // An address with plain http is refused, and the result is the same as with no service at all.
    PANativeImageWidget::setAvatarService("http://pictures.example");
    EXPECT_EQ(url("ann@example.com"), "");
    PANativeImageWidget::setAvatarService("https://pictures.example");
    EXPECT_EQ(url("ann@example.com"),
        "https://pictures.example/avatar/257c57037d384ae37ea27a07e8a01665?s=64&d=identicon");
    EXPECT_EQ(url(" Ann@Example.COM "), url("ann@example.com"));
    // The service is set for the class and not for one window, so it would stay on for later
    // tests.
    PANativeImageWidget::setAvatarService({});
}

TEST(ImageWindow, ShowsItsPictureWholeOnItsBackground)
{
    class Picture : public PKWidgetBase {
    public:
        explicit Picture(PKCustomWidget* parent)
            : PKWidgetBase("PANativeImageWidget", parent)
        {
        }
    };
    ShownWindow shown;
    auto& widget = shown.make<Picture>("picture");
    EXPECT_EQ(widget.frame().size(), PKSize(20, 20));
    widget.setFrame({ 0, 0, 100, 50 });
    EXPECT_EQ(colorAt(widget, { 50, 25 }), "#000000");
    dynamic_cast<PANativeImageWidget&>(*widget.nativeWidget()).setBackgroundColor(PKColor(0, 1, 0, 1));
    QImage red(10, 10, QImage::Format_RGB32);
    red.fill(Qt::red);
    dynamic_cast<PAImageWindow&>(*windowOf(widget)).setPicture(red);
    // The 10 by 10 picture grows to 50 by 50, the height of the window, and stands in the middle
    // from 25 to 75. At 10 there is still background.
    EXPECT_EQ(colorAt(widget, { 50, 25 }), "#ff0000");
    EXPECT_EQ(colorAt(widget, { 10, 25 }), "#00ff00");
}
