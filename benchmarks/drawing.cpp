/*
 * Measures basic drawing: a long line at three widths, the size of a text that is already known,
 * and a narrow strip of a very high canvas. The points, the image and the window are made at first
 * use and kept in statics, so later rounds time the drawing and not the setup. The line goes into
 * an image in memory, the strip into a shown window.
 */
#include "harness.h"

#include "platform/controls/PANativePeer.h"
#include "platform/drawing/PADrawingContext.h"
#include "support/TestWindowApp.h"
#include "widgets/contents/textExtent.h"

#include <QImage>
#include <QPainter>

#include <cmath>

namespace {

// The power of a ride of six hours, as wide as a chart is
const std::vector<PKPoint>& ride()
{
    static const std::vector<PKPoint> points = [] {
        std::vector<PKPoint> made;
        for (int second = 0; second < 21600; ++second) {
            // The part of this number after the point jumps about between 0 and 1 but is the same
            // in every run, so it serves as noise without a generator.
            const double noise = std::sin(second * 12.9898) * 43758.5453;
            // Lies between 120 and 400: 200, plus or minus 80, plus up to 120 of noise.
            const double power = 200 + 80 * std::sin(second / 900.0) + 120 * (noise - std::floor(noise));
            // 18 seconds share a pixel, so the last point is at 21,599 / 18, just under 1,200. The
            // height runs from 50 to 330 and stays inside the image of 500.
            made.push_back({ float(second) / 18, float(450 - power) });
        }
        return made;
    }();
    return points;
}

void drawRide(float width)
{
    // Kept between calls, so making the image isn't timed again.
    static QImage image(1200, 500, QImage::Format_ARGB32_Premultiplied);
    QPainter painter(&image);
    const PKRect all(0, 0, 1200, 500);
    PADrawingContext context(painter, all, all);
    PKDrawingContext& drawing = context;
    drawing.setLineWidth(width);
    drawing.drawPolyline(ride());
}

const Benchmark thin({
    .name = "draw-line-1",
    .what = "a line through 21,600 points on 1,200 pixels",
    .measured = [] { drawRide(1); },
    .milliseconds = 2,
});
const Benchmark wide({
    .name = "draw-line-2",
    .what = "the same, two pixels wide",
    .measured = [] { drawRide(2); },
    .milliseconds = 2,
});
const Benchmark widest({
    .name = "draw-line-4",
    .what = "the same, four pixels wide",
    .measured = [] { drawRide(4); },
    .milliseconds = 2,
});

const Benchmark measuring({
    .name = "measure-text",
    .what = "1,000 texts that were measured before",
    .measured =
        [] {
            // Font and text are the same for all 1,000 calls, so they ask for one and the same
            // extent.
            const PKFont* const font = PKApp::current()->font(100, false, false, false);
            for (int i = 0; i < 1000; ++i)
                keep(textExtent(font, TextWrap::SingleLine, unlimitedSize, "3:20 at 285 watts"));
        },
    .milliseconds = 1,
});

// 3,000 rows of text on a canvas 60,000 pixels high
class LongPane : public PKCustomScrollingWidget {
public:
    explicit LongPane(PKCustomWidget* parent)
        : PKCustomScrollingWidget(parent)
    {
        setRootContent(std::make_unique<PKContent>());
        for (int row = 0; row < 3000; ++row) {
            auto& line = PKContent::make<PKContent>(*rootContent());
            // Rows are 20 high without gaps: row 2,999 starts at 59,980 and ends at 60,000.
            line.setFrame({ 0, float(row) * 20, 800, 20 });
            line.setTitle("A ride over the hills, row " + std::to_string(row));
        }
    }
    // The height has to match the rows made in the constructor, 3,000 * 20 = 60,000.
    void layoutContent() override
    {
        setContentSize({ 800, 60000 });
        rootContent()->setFrame({ 0, 0, 800, 60000 });
    }
};

const Benchmark strip({
    .name = "paint-strip",
    .what = "a strip of 40 pixels of a canvas 60,000 pixels high",
    .measured =
        [] {
            static ShownWindow& window = makeLasting<ShownWindow>(PKSize { 820, 600 });
            static LongPane& pane = []() -> LongPane& {
                auto& made = window.make<LongPane>("pane");
                made.setFrame({ 0, 0, 820, 600 });
                made.relayout();
                // Scrolls to the middle of the canvas, so the rows in view have many others above
                // and below them.
                made.nativeWidget()->setScrollOffset({ 0, 30000 });
                // Works off the events from showing and scrolling, so their paints don't add to
                // that of the strip.
                QCoreApplication::processEvents();
                return made;
            }();
            // The pane shows 30,000 to 30,600, so the strip is in view. From 30,200 to 30,240 it
            // covers exactly rows 1,510 and 1,511.
            pane.nativeWidget()->invalidate({ 0, 30200, 800, 40 });
            pane.nativeWidget()->updateNow();
        },
    .milliseconds = 1,
});

} // namespace
