#include "platform/controls/PANativePeer.h"
#include "support/TestWindowApp.h"

#include <gtest/gtest.h>
#include <QAbstractScrollArea>
#include <QScrollBar>
#include <QTest>
#include <QWheelEvent>

namespace {
// Wants a canvas of that size, as wide as there is room for where the width is 0.
class Pane : public PKCustomScrollingWidget {
public:
    explicit Pane(PKCustomWidget* parent)
        : PKCustomScrollingWidget(parent)
    {
        setBackgroundColor(PKColor(0, 0, 1, 1));
    }
    void layoutContent() override
    {
        ++layouts;
        setContentSize({ canvas.width > 0 ? canvas.width : bounds().width, canvas.height });
    }
    void paint(PKDrawingContext& context) override
    {
        painted = context.clip;
        context.setFillColor(PKColor(1, 0, 0, 1));
        context.fillRect(0, 0, 100, 1000);
    }
    QWidget* canvasWindow() const { return windowOf(*this); }
    QAbstractScrollArea& area() const
    {
        return dynamic_cast<QAbstractScrollArea&>(*canvasWindow()->parentWidget()->parentWidget());
    }
    QScrollBar& bar() const { return *area().verticalScrollBar(); }

    PKSize canvas;
    PKRect painted;
    int layouts = 0;
};

void turnWheel(QWidget& window, int delta)
{
    const QPointF place(10, 10);
    QWheelEvent event(place, window.mapToGlobal(place), {}, { 0, delta }, Qt::NoButton, Qt::NoModifier,
        Qt::NoScrollPhase, false);
    QSpontaneKeyEvent::setSpontaneous(&event); // others are not passed on to parents
    qApp->notify(&window, &event);
}
} // namespace

TEST(ScrollPane, ShowsBarsOnlyWhenNeededAndFollowsBothWays)
{
    ShownWindow shown({ 800, 1200 });
    auto& pane = shown.make<Pane>("pane");
    pane.canvas = { 0, 1000 };
    pane.setFrame({ 0, 0, 300, 400 });
    pane.relayout();

    const float barWidth = float(pane.bar().width());
    EXPECT_EQ(pane.frame(), PKRect(0, 0, 300, 400)); // what was set
    EXPECT_EQ(pane.size().width, 300 - barWidth);
    EXPECT_EQ(pane.contentSize(), PKSize(300 - barWidth, 1000));
    EXPECT_EQ(pane.bar().maximum(), 600);
    EXPECT_EQ(pane.bar().pageStep(), 400);
    EXPECT_EQ(pane.bar().singleStep(), 50);
    EXPECT_FALSE(pane.area().horizontalScrollBar()->isVisible());

    pane.bar().setValue(600);
    EXPECT_EQ(pane.canvasWindow()->y(), -600);
    pane.setFrame({ 0, 0, 300, 1100 }); // all of it fits, and stays in view
    EXPECT_FALSE(pane.bar().isVisible());
    EXPECT_EQ(pane.canvasWindow()->y(), 0);
    EXPECT_EQ(pane.contentSize(), PKSize(300, 1000));
    pane.setFrame({ 0, 0, 300, 400 });
    EXPECT_TRUE(pane.bar().isVisible());
    EXPECT_EQ(pane.contentSize(), PKSize(300 - barWidth, 1000));

    const auto* peer = pane.nativeWidget();
    pane.nativeWidget()->setScrollOffset({ 0, 250 });
    EXPECT_EQ(peer->scrollOffset(), PKPoint(0, 250));
    pane.nativeWidget()->setScrollOffset({ 0, 600 });
    pane.renderImage(); // larger than the pane
    EXPECT_EQ(peer->scrollOffset(), PKPoint(0, 600));
    pane.canvas = { 0, 500 };
    pane.relayout();
    EXPECT_EQ(peer->scrollOffset(), PKPoint(0, 100));
}

TEST(ScrollPane, OneNotchIsThreeLinesHoweverItComes)
{
    ShownWindow shown;
    auto& pane = shown.make<Pane>("pane");
    pane.canvas = { 0, 1000 };
    pane.setFrame({ 0, 0, 300, 200 });
    pane.relayout();
    const int notch = int(3 * PKApp::current()->font(100, false, false, false)->lineHeight());
    turnWheel(*pane.canvasWindow(), -120);
    EXPECT_EQ(pane.bar().value(), notch);
    for (int i = 0; i < 40; ++i)
        turnWheel(*pane.canvasWindow(), -3);
    EXPECT_EQ(pane.bar().value(), 2 * notch);
    turnWheel(*pane.canvasWindow(), 240);
    EXPECT_EQ(pane.bar().value(), 0);
}

TEST(ScrollPane, PaintsOnlyWhatIsInView)
{
    ShownWindow shown;
    auto& pane = shown.make<Pane>("pane");
    pane.canvas = { 0, 60000 };
    pane.setFrame({ 0, 0, 300, 200 });
    pane.relayout();
    EXPECT_EQ(colorAt(shown, { 50, 50 }), "#ff0000");
    EXPECT_EQ(colorAt(shown, { 150, 50 }), "#0000ff"); // the background
    pane.bar().setValue(30000);
    QCoreApplication::processEvents();
    EXPECT_EQ(pane.painted.y, 30000);
    EXPECT_EQ(pane.painted.height, 200);

    pane.painted = {};
    pane.nativeWidget()->invalidate({ 0, 30100, 300, 20 });
    pane.nativeWidget()->updateNow();
    EXPECT_EQ(pane.painted.height, 20);

    pane.setBusy(true); // over what is seen
    EXPECT_EQ(shown.nativeWidget()->frame().size(), PKSize(400, 300));
    EXPECT_NE(windowOf(shown)->childAt(100, 100), pane.canvasWindow());
    pane.setBusy(false);
    EXPECT_EQ(windowOf(shown)->childAt(100, 100), pane.canvasWindow());
}

TEST(ScrollPane, Looks)
{
    writeGalleryPicture("scrolling", { 300, 160 }, [](ShownWindow& window) {
        const PKColor background = PKApp::current()->paletteColor(12);
        float x = 10;
        for (bool busy : { false, true }) {
            auto& pane = window.make<PKCustomScrollingWidget>("pane");
            pane.setBackgroundColor(background);
            pane.setRootContent(std::make_unique<PKContent>());
            pane.setFrame({ x, 10, 130, 140 });
            x += 140;
            pane.setContentSize({ 200, 400 });
            for (float y = 0; y < 400; y += 20) {
                auto& row = PKContent::make<PKContent>(*pane.rootContent());
                row.setFrame({ 0, y, 200, 20 });
                row.setDefaultInsets();
                row.setTitle(formatString("%g W for an hour and more", 200 + y));
                row.setSelected(y == 40);
                row.updateColors();
            }
            pane.setBusy(busy);
        }
    });
}
