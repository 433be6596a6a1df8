/*
 * Checks that what was typed is stored before a document gives way to another and before the
 * program ends. The root widget writes the calls it gets into one list, which shows their order,
 * while the peer is told which document to attach. The second test uses a dialog beside the root
 * and the actions recorded there.
 */
#include "platform/controls/PANativeRootWidget.h"
#include "support/TestDocuments.h"
#include "support/TestWindowApp.h"
#include "widgets/entries/PKTextFieldWidget.h"
#include "widgets/PKRootWidgetBase.h"

#include <gtest/gtest.h>
#include <QTest>
#include <QTimer>

namespace {
class Root : public PKRootWidgetBase {
public:
    void setDocument(PKDocumentBase* document) override
    {
        seen.push_back(document ? "shows " + document->documentTitle() : "empty");
    }
    void closeCurrentDocument() override { seen.push_back("closed"); }
    // Notes something only while ride is open, which proves that the storing comes before the old
    // document is closed. A call with only run open leaves no trace in the list.
    void commitPending() override
    {
        for (const auto* document : PKApp::current()->openDocuments())
            if (document->documentTitle() == "ride")
                seen.push_back("stores what was typed");
    }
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
        // The root has to die before the last two checks, which look for what its end closes and
        // removes.
        Root root;
        auto& peer = dynamic_cast<PANativeRootWidget&>(*root.nativeWidget());
        EXPECT_EQ(PANativeRootWidget::all(), std::vector<PANativeRootWidget*> { &peer });
        windowOf(root)->resize(640, 480);
        windowOf(root)->show();

        peer.postAttachDocument(ride);
        peer.postExplore("Ann\tWorkout");
        EXPECT_FALSE(app.findOpenDocument(ride)); // later
        QCoreApplication::processEvents();
        EXPECT_TRUE(app.findOpenDocument(ride));
        peer.attachDocument(run);
        EXPECT_FALSE(app.findOpenDocument(ride));
        EXPECT_TRUE(app.findOpenDocument(run));
        const std::vector<std::string> expected { "640 wide", "shows ride", "explores Ann\tWorkout",
            "stores what was typed", "shows run" };
        EXPECT_EQ(root.seen, expected);

        root.seen.clear();
        peer.attachDocument({});
        EXPECT_EQ(root.seen, std::vector<std::string> { "empty" });
        peer.attachDocument(run);
    }
    EXPECT_FALSE(app.findOpenDocument(run));
    EXPECT_TRUE(PANativeRootWidget::all().empty());
}

TEST(RootWindow, HasEverythingStoredBeforeTheProgramEnds)
{
    Root root;
    ShownWindow dialog;
    ASSERT_TRUE(QTest::qWaitForWindowActive(windowOf(dialog)));
    QTest::keyClicks(windowOf(dialog.make<PKTextFieldWidget>("name")), "Ann");
    dialog.actions.clear();
    // Queued so that it runs inside exec(). A quit before the loop has started would have no
    // effect, and exec() would go on waiting.
    QTimer::singleShot(0, qApp, [&] { root.nativeWidget()->quitApplication(); });
    QApplication::exec();
    EXPECT_EQ(dialog.actions, std::vector<std::string> { "name completed" });
}
