/*
 * Checks what widgets have in common: how actions climb the tree and outlive their sender, how
 * they arrive from other threads, and when layout, highlighting and repainting take place.
 * Container is the probe: it runs a function given by the test when an action reaches it, counts
 * its layouts and remembers the clicked content. Mostly the tests call the frame, mouse and paint
 * methods directly and look at the recorded calls of the peer. Posted actions and the spinner's
 * timer come through the event loop, so those tests have to turn it.
 */
#include "widgets/TestWindow.h"

#include "support/RecordingDrawing.h"
#include "widgets/PKBusyWidget.h"
#include "widgets/PKMailbox.h"

#include <gmock/gmock.h>
#include <thread>

using testing::ElementsAre;

namespace {
class Container : public PKCustomWidget {
public:
    explicit Container(PKCustomWidget* parent)
        : PKCustomWidget("PANativeCustomWidget", parent)
    {
    }
    // Joined to the map of the base class, so that its actions are still found. The empty sender
    // names nobody in particular: "closed" is handled when it comes from "page".
    const PKActionMap& actionMap() const override
    {
        static constexpr PKActionEntry entries[] = {
            { "go", "clicked", actionHandler<&Container::act> },
            { "", "closed", actionHandler<&Container::act> },
        };
        // Returned by reference, so the map and its entries must outlive the call.
        static const PKActionMap map { &PKCustomWidget::actionMap(), entries };
        return map;
    }
    // The function may delete this very widget, so nothing may touch a member after it.
    void act(std::string_view)
    {
        if (onAction)
            onAction();
    }
    // Asks for a layout within a layout on purpose. Were that not ignored, it would go on without
    // end.
    void layoutContent() override
    {
        ++layouts;
        relayout(); // one inside another does nothing
        PKCustomWidget::layoutContent();
    }
    void contentClicked(PKContent& content) override { clicked = &content; }

    std::function<void()> onAction;
    int layouts = 0;
    PKContent* clicked = nullptr;
};

// Sets a frame and no fill; pressing and highlighting need no more.
PKContent& colored(PKContent& parent, const PKRect& frame)
{
    auto& content = PKContent::make<PKContent>(parent);
    content.setFrame(frame);
    return content;
}
} // namespace

TEST(Widget, ActionsReachEveryAncestorAlsoWhenAHandlerDeletesTheSender)
{
    TestWindow window;
    auto& page = window.make<Container>("page");
    auto& button = page.make<Container>("go");
    page.onAction = [&] { page.deleteChildren(); };
    // The button is gone before the action reaches the window, yet its name and all 100 characters
    // must arrive intact.
    button.raise("clicked", std::string(100, 'x'));
    EXPECT_TRUE(page.children().empty());
    EXPECT_THAT(window.actions, ElementsAre("go clicked " + std::string(100, 'x')));

    // Now the handler deletes the widget that is handling the action, and the window must still
    // hear of it.
    page.onAction = [&] { window.deleteChildren(); };
    page.raise("closed");
    EXPECT_TRUE(window.children().empty());
    EXPECT_EQ(window.actions.back(), "page closed");
}

TEST(Widget, WithoutAWindowAnswersDefaultsAndIsNoChild)
{
    TestWindow window;
    // No native widget comes about for this class name. Setters then have no effect, and getters
    // answer with zero, false or null.
    struct Plain : PKWidgetBase {
        explicit Plain(PKCustomWidget* parent)
            : PKWidgetBase("PANativeNothingWidget", parent)
        {
        }
    };
    auto& plain = window.make<Plain>("plain");
    plain.setFrame({ 1, 2, 3, 4 });
    plain.setBusy(true);
    EXPECT_EQ(plain.frame(), PKRect());
    EXPECT_FALSE(plain.isVisible() || plain.isEnabled() || plain.isBusy() || plain.renderImage());
    // Though the window made it, it is not found among the children.
    EXPECT_EQ(window.childNamed("plain"), nullptr);
}

TEST(Widget, PostedActionsKeepTheirOrderAndEndWithTheWidget)
{
    struct Receiver : Container {
        using Container::Container;
        bool sendAction(std::string_view sender, std::string_view, std::string_view argument) override
        {
            const int number = std::stoi(std::string(argument));
            // Each thread signs with its letter, 'a' to 'd', which picks its own counter. Order is
            // asked for within a thread only, as the four may mix freely.
            int& last = lastNumbers[sender[0] - 'a'];
            inOrder = inOrder && number == last + 1;
            last = number;
            // The count is above zero here, so this also says that the action was handled.
            return ++received;
        }
        int lastNumbers[4] {};
        bool inOrder = true;
        int received = 0;
    };
    TestWindow window;
    auto receiver = std::make_unique<Receiver>(&window);

    std::vector<std::thread> workers;
    for (int i = 0; i < 4; ++i) {
        // The thread has the mailbox and not the widget, as it may go on posting after the widget
        // has ended.
        workers.emplace_back([i, mailbox = receiver->mailbox()] {
            for (int number = 1; number <= 1000; ++number)
                mailbox->post(std::string(1, char('a' + i)), "done", std::to_string(number));
        });
    }
    // Stops once 500 or more of the 4000 have come, so that the receiver can end while the threads
    // still post.
    while (receiver->received < 500)
        QCoreApplication::processEvents(QEventLoop::AllEvents, 1);
    EXPECT_TRUE(receiver->inOrder);
    receiver.reset();
    for (auto& worker : workers)
        worker.join();
    // Gives actions still waiting their chance to arrive; none may reach the deleted receiver.
    QCoreApplication::processEvents();
}

TEST(Widget, BusyOverlayStaysWhenTheChildrenAreReplaced)
{
    TestWindow window;
    auto& page = window.make<Container>("page");
    page.setFrame({ 0, 0, 200, 100 });
    page.setBusy(true);
    // Being busy is not counted: after two calls, a single false ends it.
    page.setBusy(true);
    // The overlay is not listed as a child, which is why deleteChildren() leaves it in place.
    EXPECT_TRUE(page.children().empty());
    page.deleteChildren();
    EXPECT_TRUE(page.isBusy());
    page.setBusy(false);
    EXPECT_FALSE(page.isBusy());
}

TEST(BusyWidget, ShowsAMessageOrTurnsASpinner)
{
    TestWindow window;
    PKBusyWidget busy(&window);
    busy.setFrame({ 0, 0, 200, 100 });
    RecordingDrawingContext message({ 0, 0, 400, 300 });
    busy.paint(message);
    EXPECT_THAT(message.calls, ElementsAre("fillRect 0 0 200 100", "drawText 0 0 200 100 Working on it..."));
    // The message has 16 characters and is 128 wide, so here there is hardly room to spare, and it
    // must not exceed the width.
    busy.setFrame({ 0, 0, 130, 100 });
    EXPECT_LE(busy.rootContent()->titleSize(unlimitedSize).width, 130);
    busy.setFrame({ 0, 0, 200, 100 });

    // Without the message the spinner is shown. Raising the timer's action by hand moves it on one
    // step before it is painted.
    busy.clearContent();
    busy.raise("busytimer");
    RecordingDrawingContext spinner({ 0, 0, 400, 300 });
    busy.paint(spinner);
    // One call for the background and one for each spoke.
    EXPECT_EQ(spinner.calls.size(), 1u + PKSpinContent::spokeCount);
    EXPECT_FLOAT_EQ(spinner.strokeColor.alpha(), 0.8f) << "the last spoke is one step behind";

    auto& calls = recordedCalls(busy).calls;
    calls.clear();
    // Sleeps until the widget's own timer fires, whose first effect must be to have the whole area
    // repainted.
    while (calls.empty())
        QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
    EXPECT_EQ(calls.front(), "invalidate 0 0 200 100");
}

TEST(CustomWidget, LaysItselfOutOnceItCanBeSeen)
{
    TestWindow window;
    auto& page = window.make<Container>("page");
    page.setVisible(false);
    page.setFrame({ 0, 0, 200, 100 });
    // Nobody can see the page, so the layout is put off until it is shown. The new frame and this
    // call then share one layout.
    page.relayout();
    EXPECT_EQ(page.layouts, 0);
    page.setVisible(true);
    EXPECT_EQ(page.layouts, 1);
    page.setFrame({ 50, 0, 200, 100 });
    page.setVisible(true);
    EXPECT_EQ(page.layouts, 1) << "a move needs no layout";
    page.renderImage();
    EXPECT_EQ(page.frame(), PKRect(50, 0, 200, 100)) << "as before the picture was taken";

    window.setVisible(false);
    // Its own switch is still on; that the parent is hidden shows only when the whole tree is
    // asked.
    EXPECT_TRUE(page.isVisible());
    EXPECT_FALSE(page.isVisibleInTree());
    // This wish must not get lost: it is met when the parent is shown, without another call to the
    // page.
    page.relayout();
    const int before = page.layouts;
    window.setVisible(true);
    EXPECT_EQ(page.layouts, before + 1) << "as it was told to while its parent was hidden";
}

TEST(CustomWidget, AResizedTreeIsLaidOutOncePerLevel)
{
    // Gives each child its full size, so a new frame at the top passes down through all levels.
    struct Filler : Container {
        using Container::Container;
        void layoutContent() override
        {
            ++layouts;
            for (PKWidgetBase* child : children())
                child->setFrame(bounds());
        }
    };
    TestWindow window;
    auto& outer = window.make<Filler>("outer");
    // With three levels, a surplus layout on each would multiply on the way down and show in the
    // innermost count.
    auto& inner = outer.make<Filler>("middle").make<Filler>("inner");
    outer.setFrame({ 0, 0, 100, 100 });
    inner.layouts = 0;
    outer.setFrame({ 0, 0, 200, 100 });
    EXPECT_EQ(inner.layouts, 1);
    EXPECT_EQ(inner.size(), PKSize(200, 100));
}

TEST(CustomWidget, ClicksGoToThePressedContentUnlessItHasGone)
{
    TestWindow window;
    auto& page = window.make<Container>("page");
    page.setRootContent(std::make_unique<PKContent>());
    PKContent& left = colored(*page.rootContent(), { 0, 0, 50, 50 });
    PKContent& right = colored(*page.rootContent(), { 100, 0, 50, 50 });
    page.setFrame({ 0, 0, 200, 100 });

    page.mouseDown({ 10, 10 }, 0);
    // Released over the right content, but the click belongs to the left one, where it was
    // pressed.
    page.mouseUp({ 120, 10 }, 0);
    EXPECT_EQ(page.clicked, &left);

    auto& calls = recordedCalls(page).calls;
    page.mouseMove({ 10, 10 });
    EXPECT_TRUE(left.isHighlighted());
    calls.clear();
    page.mouseMove({ 11, 10 });
    // Moving within the same content changes nothing, so nothing is repainted.
    EXPECT_TRUE(calls.empty());
    page.mouseMove({ 120, 10 });
    EXPECT_FALSE(left.isHighlighted());
    EXPECT_TRUE(right.isHighlighted());
    // Crossing over repaints the two contents concerned and not the whole page.
    EXPECT_THAT(calls, ElementsAre("invalidate 0 0 50 50", "invalidate 100 0 50 50"));

    page.setBusy(true);
    EXPECT_FALSE(right.isHighlighted()) << "the pointer is on the overlay now";
    page.setBusy(false);

    page.clicked = nullptr;
    page.mouseDown({ 120, 10 }, 0);
    // Deleted while it is pressed. Both the exit and the release after it must find it forgotten
    // and not use the old pointer.
    delete &right;
    page.mouseExit();
    page.mouseUp({ 120, 10 }, 0);
    EXPECT_EQ(page.clicked, nullptr);
}

TEST(ScrollingWidget, LaysOutAgainWhenBarsTakeTheirPart)
{
    struct Canvas : PKCustomScrollingWidget {
        using PKCustomScrollingWidget::PKCustomScrollingWidget;
        void layoutContent() override
        {
            ++layouts;
            // The content is as wide as the visible part, so its width depends on whether there is
            // a scroll bar.
            setContentSize({ _lastBounds.width, height + (grows ? 50 * float(layouts) : 0) });
        }
        float height = 100;
        bool grows = false;
        int layouts = 0;
    };
    TestWindow window;
    auto& canvas = window.make<Canvas>("canvas");
    canvas.setFrame({ 0, 0, 200, 150 });
    EXPECT_EQ(canvas.layouts, 1);

    canvas.height = 1000;
    canvas.relayout();
    // One layout finds that 1000 does not fit into 150. The bar then takes 10 of the width, and a
    // second one is needed for the 190 left.
    EXPECT_EQ(canvas.layouts, 3);
    EXPECT_EQ(canvas.size(), PKSize(190, 150)) << "the visible part";
    EXPECT_EQ(canvas.contentSize(), PKSize(190, 1000));
    // The whole content is to be repainted, including what is scrolled out of sight.
    EXPECT_EQ(recordedCalls(canvas).calls.back(), "invalidate 0 0 190 1000");

    // It fits again, so the bar goes and both widths return to 200.
    canvas.height = 100;
    canvas.relayout();
    EXPECT_EQ(canvas.size(), PKSize(200, 150));
    EXPECT_EQ(canvas.contentSize(), PKSize(200, 100)) << "shrinks with its pane";
}
