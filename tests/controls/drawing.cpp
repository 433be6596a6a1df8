/*
 * Draws through PADrawingContext into small images and checks the pixels that come out, at whole
 * and fractional screen scales. Most tests hand a drawing function to a Canvas, which runs it at
 * once in its constructor and afterwards only answers questions about the finished image: as rows
 * of characters, as the bounds of what was drawn, or as single colours. The tests of texts compare
 * such pictures or the sizes that a context measures without a painter. Fonts come from the
 * current PKApp, so an application must exist before these tests run.
 */
#include "platform/drawing/PADrawingContext.h"
#include "platform/drawing/PAImage.h"
#include "support/TestWindowApp.h"

#include <gtest/gtest.h>
#include <QImage>
#include <QMenu>
#include <QPainter>

#include <cmath>
#include <functional>
#include <future>
#include <random>
#include <set>

namespace {
const PKColor red(1, 0, 0, 1);

// What was drawn on white, one character a pixel: '#' for something, '.' for nothing.
class Canvas {
public:
    // Width and height are in units of the drawing; the image has that many times the scale in
    // pixels, so 8 by 4 at 1.25 gives 10 by 5. The painter is local and ends with the constructor,
    // before anyone reads the image.
    Canvas(int width, int height, const std::function<void(PKDrawingContext&)>& draw, double scale = 1)
        : _image(QSize(width, height) * scale, QImage::Format_ARGB32_Premultiplied)
    {
        // Has to come before the painter is made, which takes its scaling from the image. The
        // drawing functions can then use the same coordinates at each scale.
        _image.setDevicePixelRatio(scale);
        _image.fill(Qt::white);
        QPainter painter(&_image);
        const PKRect all(0, 0, float(width), float(height));
        PADrawingContext context(painter, all, all);
        context.setStrokeColor(red);
        context.setFillColor(red);
        context.setTextColor(red);
        draw(context);
    }
    // Counts pixels of the image, not units of the drawing: at scale 2 each unit gives two
    // characters in two rows. Any colour but pure white becomes '#', even the faintest edge.
    std::string rows() const
    {
        std::string text;
        for (int y = 0; y < _image.height(); ++y) {
            for (int x = 0; x < _image.width(); ++x)
                text += at(x, y) == QColor(Qt::white) ? '.' : '#';
            text += '\n';
        }
        return text;
    }
    QColor at(int x, int y) const { return _image.pixelColor(x, y); }
    // The area that holds everything drawn in a part
    QRect drawn(const QRect& part) const
    {
        // Starts as a null rectangle, which adds nothing when united with another. If the part is
        // all white it stays null, and isEmpty() relies on that. The result is in pixels of the
        // image.
        QRect area;
        for (int y = part.top(); y <= part.bottom(); ++y) {
            for (int x = part.left(); x <= part.right(); ++x) {
                if (at(x, y) != QColor(Qt::white))
                    area |= QRect(x, y, 1, 1);
            }
        }
        return area;
    }
    QRect drawn() const { return drawn(_image.rect()); }
    bool isEmpty() const { return drawn().isEmpty(); }

private:
    QImage _image;
};
} // namespace

TEST(Drawing, LinesFillWholePixels)
{
    struct Case {
        const char* name;
        std::function<void(PKDrawingContext&)> draw;
        const char* rows;
    };
    const Case cases[] = {
        { "edges lie inside",
            [](auto& c) {
                // The rectangle takes columns 1 to 6 and rows 1 to 4, and the edges lie within it.
                // The outline in the next case gives the same picture from a size one smaller each
                // way, because strokeRect also fills the pixels at 1 + 5 and 1 + 3.
                c.strokeEdges({ 1, 1, 6, 4 }, 1, 1, 1, 1);
            },
            "........\n"
            ".######.\n"
            ".#....#.\n"
            ".#....#.\n"
            ".######.\n"
            "........\n" },
        { "an outline has both of its edges", [](auto& c) { c.strokeRect(1, 1, 5, 3); },
            "........\n"
            ".######.\n"
            ".#....#.\n"
            ".#....#.\n"
            ".######.\n"
            "........\n" },
        { "a sloping line", [](auto& c) { c.drawLine(1, 1, 6, 4); },
            "........\n"
            ".#......\n"
            "..##....\n"
            "....##..\n"
            "......#.\n"
            "........\n" },
        { "two runs with a gap",
            [](auto& c) {
                // The origin is added to each point, so { 4, 3 } lands on column 5, row 4. The
                // noPoint between the runs lifts the pen; without it a sloping line would join
                // them.
                c.origin = { 1, 1 };
                c.drawPolyline({ { 0, 0 }, { 1, 0 }, noPoint, { 4, 3 }, { 5, 3 } });
            },
            "........\n"
            ".##.....\n"
            "........\n"
            "........\n"
            ".....##.\n"
            "........\n" },
        { "the area down to a base",
            [](auto& c) {
                // Fills from the line down to the base, but not the base row: with 4, the last row
                // filled is 3. Column 3 has points at 2 and at 1, and the higher one decides where
                // it starts.
                c.drawPolyline({ { 1, 2 }, { 3, 2 }, { 3, 1 }, { 5, 1 } }, 4);
            },
            "........\n"
            "...###..\n"
            ".#####..\n"
            ".#####..\n"
            "........\n"
            "........\n" },
        { "a loop",
            [](auto& c) {
                // Here x runs back to the left, and the last point repeats the first to close the
                // outline. The inside must stay empty, as no base is given.
                c.drawPolyline({ { 1, 1 }, { 5, 1 }, { 5, 4 }, { 1, 4 }, { 1, 1 } });
            },
            "........\n"
            ".#####..\n"
            ".#...#..\n"
            ".#...#..\n"
            ".#####..\n"
            "........\n" },
        { "a wide line",
            [](auto& c) {
                // A width of 2 puts the extra pixel above and to the left: the line along row 2
                // from column 2 to 5 fills rows 1 and 2 and columns 1 to 5.
                c.setLineWidth(2);
                c.drawLine(2, 2, 5, 2);
            },
            "........\n"
            ".#####..\n"
            ".#####..\n"
            "........\n"
            "........\n"
            "........\n" },
    };
    for (const Case& test : cases)
        EXPECT_EQ(Canvas(8, 6, test.draw).rows(), test.rows) << test.name;
}

TEST(Drawing, LineStyles)
{
    // Both end points are filled, so a line from 0 to 39 covers all 40 pixels. The patterns begin
    // at the first point: dashes are 12 on and 4 off, which leaves 8 of a third dash at the end,
    // and dots are 4 on and 4 off.
    const auto line = [](LineStyle style) {
        return [style](PKDrawingContext& context) {
            context.setLineStyle(style);
            context.drawLine(0, 0, 39, 0);
        };
    };
    EXPECT_EQ(Canvas(40, 1, line(LineStyle::Solid)).rows(), "########################################\n");
    EXPECT_EQ(Canvas(40, 1, line(LineStyle::Dashed)).rows(), "############....############....########\n");
    EXPECT_EQ(Canvas(40, 1, line(LineStyle::Dotted)).rows(), "####....####....####....####....####....\n");
    EXPECT_TRUE(Canvas(40, 1, line(LineStyle::None)).isEmpty());
    // The style None has to silence outlines too, not just single lines.
    EXPECT_FALSE(Canvas(40, 10, [](PKDrawingContext& context) {
        context.setLineStyle(LineStyle::None);
        context.strokeRect(1, 1, 5, 5);
    }).isEmpty());
}

// A translucent line keeps its colour where many of its points share a pixel, and where it crosses itself.
TEST(Drawing, TranslucentLinesHaveOneColour)
{
    // The first line puts 100 points into each pixel column, jumping between rows 2 and 18. The
    // second has few points, but its two diagonals cross at (16, 11).
    std::vector<PKPoint> dense, crossing { { 2, 2 }, { 30, 20 }, { 30, 2 }, { 2, 20 } };
    for (int i = 0; i < 4000; ++i)
        dense.push_back({ float(i) / 100, float(10 + 8 * std::sin(i)) });
    for (const auto& points : { dense, crossing }) {
        for (float width : { 1.f, 2.f, 4.f }) {
            const Canvas canvas(40, 24, [&](PKDrawingContext& context) {
                context.setStrokeColor(PKColor(0, 0, 0, 0.5));
                context.setLineWidth(width);
                context.drawPolyline(points);
            });
            std::set<QRgb> colors;
            for (int y = 0; y < 24; ++y) {
                for (int x = 0; x < 40; ++x)
                    colors.insert(canvas.at(x, y).rgb());
            }
            // White and one blend. Half-transparent black on white gives a middle grey; where a
            // pixel were painted twice it would be darker still and make a third colour, as would
            // softened edges.
            EXPECT_EQ(colors.size(), 2u) << width;
        }
    }
}

// The fast way through the columns leaves no hole and loses no peak.
TEST(Drawing, DenseLinesReachTheirPeaksAndHangTogether)
{
    std::vector<PKPoint> points;
    // Thirty points share each column. All lie between 45 and 55 but number 1500, which jumps to x
    // = 50, y = 5 for a single point, so a method that skips points would lose it.
    for (int i = 0; i < 3000; ++i)
        points.push_back({ float(i) / 30, float(50 + (i == 1500 ? -45 : 5 * std::sin(i / 40.0))) });
    const Canvas canvas(100, 100, [&](PKDrawingContext& context) { context.drawPolyline(points); });
    // From the lone peak in row 5 down to the lowest wave in row 55 makes 51 rows, and all 100
    // columns are in use.
    EXPECT_EQ(canvas.drawn(), QRect(0, 5, 100, 51));
    // Bounds alone would not show a hole in the spike, so each of its pixels is looked at.
    for (int y = 5; y < 45; ++y)
        EXPECT_EQ(canvas.at(50, y), QColor(Qt::red)) << y;
}

TEST(Drawing, SteepLinesHaveNoGaps)
{
    // The fixed seed gives the same points in each run. The remainder below keeps it so with any
    // standard library, while the library's own distributions may differ between implementations.
    std::mt19937 random(1);
    const auto below = [&](int end) { return float(random() % unsigned(end)); };
    for (const double scale : { 1.0, 1.25, 1.5, 2.0 }) {
        for (const float width : { 1.0f, 2.0f, 4.0f }) {
            std::vector<PKPoint> points { { 0, 50 } };
            // Each step goes 1 to 12 to the right, to a height between 5 and 94, so x always grows
            // and the loop ends. The last point may lie beyond the right edge, so that the line
            // covers the last column too.
            while (points.back().x < 500)
                points.push_back({ points.back().x + 1 + below(12), 5 + below(90) });
            const Canvas canvas(
                500, 100,
                [&](PKDrawingContext& context) {
                    context.setLineWidth(width);
                    context.drawPolyline(points);
                },
                scale);
            QRect before;
            for (int x = 0; x < int(500 * scale); ++x) {
                // Each column is widened by one pixel to the left, up and down, and must then meet
                // the one before. With rows 10 to 20 here, a neighbour that begins in row 21 still
                // touches at the corner, while one that begins in row 22 leaves a gap. An empty
                // column fails as well, because its null rectangle meets nothing.
                const QRect column = canvas.drawn({ x, 0, 1, int(100 * scale) });
                EXPECT_TRUE(x == 0 || column.adjusted(-1, -1, 0, 1).intersects(before))
                    << x << " at " << scale << " with " << width;
                before = column;
            }
        }
    }
}

TEST(Drawing, FarAwayPointsAndStrangeNumbersCostNothing)
{
    const float nan = std::nanf("");
    for (LineStyle style : { LineStyle::Solid, LineStyle::Dashed }) {
        const Canvas canvas(20, 20, [&](PKDrawingContext& context) {
            context.setLineStyle(style);
            // The line crosses the whole picture between points far outside it, so it must still
            // show although its ends are out of reach. The point with a NaN lies among the good
            // ones and must not spoil them. Dashes are tried too, as a pattern counted out over
            // 2e30 pixels would never end.
            context.drawPolyline(
                { { -1e30f, 5 }, { 1e30f, 5 }, { nan, 3 }, { 3, 1e30f }, { 3, -1e30f } }, 10);
        });
        EXPECT_FALSE(canvas.isEmpty());
    }
    const Canvas band(20, 20, [&](PKDrawingContext& context) {
        // A NaN in any coordinate makes the line and the first rectangle draw nothing. The last
        // rectangle reaches from far left to far right and has to be cut to the picture, so all
        // that remains is 20 columns in rows 5 to 7.
        context.drawLine(nan, 5, 10, nan);
        context.fillRect(nan, 0, 5, 5);
        context.fillRect(-missingFloat / 2, 5, missingFloat, 3);
    });
    EXPECT_EQ(band.drawn(), QRect(0, 5, 20, 3));
}

TEST(Drawing, Fills)
{
    // No width means no pixel at all, in contrast to the thin bar below, which reaches from 2.1 to
    // 2.3 and gets the whole of column 2.
    EXPECT_TRUE(Canvas(9, 9, [](auto& c) { c.fillRect(1, 1, 0, 5); }).isEmpty());
    // A bar thinner than a pixel still shows.
    EXPECT_EQ(Canvas(9, 9, [](auto& c) { c.fillRect(2.1f, 1, 0.2f, 5); }).drawn(), QRect(2, 1, 1, 5));

    const PKColor blue(0, 0, 1, 1);
    const Canvas across(20, 20, [&](PKDrawingContext& context) {
        // Angle 0 runs from left to right, and 90 further down runs from top to bottom.
        context.setGradient(red, blue, 0);
        context.fillRect(0, 0, 20, 20);
    });
    // Not quite 255, because the middle of the first pixel already lies half a pixel into the
    // gradient: 0.5 of 20 takes away about 6.
    EXPECT_GT(across.at(0, 10).red(), 240);
    EXPECT_GT(across.at(19, 10).blue(), 240);
    const Canvas down(20, 20, [&](PKDrawingContext& context) {
        context.setGradient(red, blue, 90);
        context.fillRect(0, 0, 20, 20);
    });
    EXPECT_GT(down.at(10, 0).red(), 240);
    EXPECT_GT(down.at(10, 19).blue(), 240);
    // These two angles give no gradient but the first colour alone, so even the far corner, which
    // would otherwise turn blue, stays red.
    for (float angle : { 360.f, -5.f }) {
        const Canvas solid(20, 20, [&](PKDrawingContext& context) {
            context.setGradient(red, blue, angle);
            context.fillRect(0, 0, 20, 20);
        });
        EXPECT_EQ(solid.at(19, 19), QColor(Qt::red)) << angle;
    }
}

TEST(Drawing, Shapes)
{
    // A marker is given by its centre and half its size: 10 - 3 = 7 is its first pixel and 12 its
    // last, 6 in all. The three shapes must fill the same bounds, so that they look equally large.
    const QRect marker(7, 7, 6, 6);
    EXPECT_EQ(Canvas(20, 20, [](auto& c) { c.fillSquare(10, 10, 3); }).drawn(), marker);
    EXPECT_EQ(Canvas(20, 20, [](auto& c) { c.fillCircle(10, 10, 3); }).drawn(), marker);
    EXPECT_EQ(Canvas(20, 20, [](auto& c) { c.fillTriangle(10, 10, 3); }).drawn(), marker);

    const Canvas round(40, 30, [](PKDrawingContext& context) {
        context.setFillColor(PKColor(0, 1, 0, 1));
        context.setLineWidth(3);
        // The radii go clockwise from the top left corner, so the top left and bottom right ones
        // are round here. The line of 3 lies wholly inside the rectangle: columns 2 to 4 and 29 to
        // 31 are red, and the filling begins at 5.
        context.drawRoundRect(2, 2, 30, 20, 8, 0, 8, 0);
    });
    EXPECT_EQ(round.drawn(), QRect(2, 2, 30, 20));
    EXPECT_EQ(round.at(2, 2), QColor(Qt::white)); // round
    EXPECT_EQ(round.at(31, 21), QColor(Qt::white));
    EXPECT_EQ(round.at(31, 2), QColor(Qt::red)); // square
    EXPECT_EQ(round.at(2, 21), QColor(Qt::red));
    for (int x : { 2, 4, 29, 31 })
        EXPECT_EQ(round.at(x, 12), QColor(Qt::red)) << x;
    EXPECT_EQ(round.at(5, 12), QColor(0, 255, 0));
}

TEST(Drawing, MeasuresTexts)
{
    // Made without a painter, which is enough for measuring.
    PADrawingContext context;
    const float line = context.font()->lineHeight();
    const std::string text = "several words of text";
    EXPECT_EQ(context.measureText(unlimitedSize, ""), PKRect());
    const PKRect whole = context.measureText({ 5, missingFloat }, text);
    EXPECT_EQ(whole, context.measureText(unlimitedSize, text)); // a single line knows no limit
    EXPECT_EQ(whole.height, line);
    EXPECT_GT(whole.width, 100);

    context.setTextWrap(TextWrap::Words);
    // The whole text is wider than 100, as checked above, so at 80 it needs two lines or more.
    const PKRect wrapped = context.measureText({ 80, missingFloat }, text);
    EXPECT_LE(wrapped.width, 80);
    EXPECT_GE(wrapped.height, 2 * line);
    // File names without a space must also keep to the width, so they have to break within what
    // looks like one word.
    for (const char* name : { "Ann_Smith_2021_09_08_07_30.fit", "Утренняя-пробежка.fit" })
        EXPECT_LE(context.measureText({ 80, missingFloat }, name).width, 80) << name;
    // A word of joined letters has to stay on one line, since a break would tear the letters
    // apart.
    EXPECT_EQ(context.measureText({ 40, missingFloat }, "والاستشفاءات").height, line) << "joined letters";
    // A line break in the text itself starts a new line whatever the width.
    EXPECT_EQ(context.measureText(unlimitedSize, "a\nb").height,
        context.measureText(unlimitedSize, "a").height * 2);
}

TEST(Drawing, TextsShowWholeInTheSpaceThatTheyTake)
{
    for (const float size : { 92, 100, 108, 117, 133 }) {
        for (const char* text : { "Ärger über Öl", "half" }) {
            // Draws the text into exactly the space that was measured for it, plus some to spare.
            // If the measure were a little too small, the text would be cut or wrapped without
            // spare room, and the two pictures would differ. The sizes are percentages, most of
            // which give fractions of a point.
            const auto draw = [&](float spare) {
                return Canvas(200, 60, [&](PKDrawingContext& context) {
                    context.setFont(PKApp::current()->font(size, false, false, false));
                    const PKSize needed = context.measureText(unlimitedSize, text).size();
                    context.drawText({ 20, 20, needed.width + spare, needed.height + spare }, text);
                }).rows();
            };
            EXPECT_EQ(draw(0), draw(20)) << size << ' ' << text;
        }
    }
}

TEST(Drawing, PlacesTexts)
{
    struct Case {
        HorizontalAlignment horizontal;
        VerticalAlignment vertical;
        float angle;
        QRect quarter; // of the rectangle that must hold the text
    };
    // The origin of 4 and the position of 6 put the rectangle at (10, 10), 100 by 80, so a quarter
    // is 50 by 40. Alignment turns with the text: at 90 degrees its left end is at the bottom and
    // its top faces left, so left and top mean the lower left quarter.
    const Case cases[] = {
        { HorizontalAlignment::Left, VerticalAlignment::Top, 0, { 10, 10, 50, 40 } },
        { HorizontalAlignment::Right, VerticalAlignment::Top, 0, { 60, 10, 50, 40 } },
        { HorizontalAlignment::Right, VerticalAlignment::Bottom, 0, { 60, 50, 50, 40 } },
        { HorizontalAlignment::Center, VerticalAlignment::Middle, 45, { 35, 30, 50, 40 } },
        { HorizontalAlignment::Left, VerticalAlignment::Top, 90, { 10, 50, 50, 40 } }, // reads upwards
        { HorizontalAlignment::Left, VerticalAlignment::Top, 270, { 60, 10, 50, 40 } }, // reads downwards
    };
    for (const Case& test : cases) {
        const Canvas canvas(120, 100, [&](PKDrawingContext& context) {
            context.origin = { 4, 4 };
            context.setHorizontalTextAlignment(test.horizontal);
            context.setVerticalTextAlignment(test.vertical);
            context.drawText({ 6, 6, 100, 80 }, "&ab", test.angle);
        });
        const QRect drawn = canvas.drawn();
        EXPECT_TRUE(!drawn.isEmpty() && test.quarter.contains(drawn))
            << test.angle << ' ' << drawn.x() << ' ' << drawn.y() << ' ' << drawn.width() << ' '
            << drawn.height();
        // Three letters in a row are wider than high, and only a quarter turn either way reverses
        // that.
        EXPECT_EQ(drawn.height() > drawn.width(), test.angle == 90 || test.angle == 270) << test.angle;
    }
}

// A Hebrew title begins at its right end, also where a Latin word follows.
TEST(Drawing, TextsRunAsTheirFirstLettersDo)
{
    // The direction comes from the first letter. Text that starts in Hebrew runs from the right,
    // which puts the Latin letter at the left end; text that starts in Latin runs from the left
    // and puts it there too. Both strings therefore look the same. With one fixed direction for
    // all, one of them would come out the other way round. The place must not depend on the
    // direction either.
    const auto draw = [](const char* text) {
        return Canvas(100, 40, [text](PKDrawingContext& context) {
            context.drawText({ 4, 4, 90, 30 }, text);
        }).rows();
    };
    EXPECT_EQ(draw("בוקר W"), draw("W בוקר"));

    const auto drawLine = [](const char* text) {
        QImage image(100, 40, QImage::Format_RGB32);
        image.fill(Qt::white);
        QPainter painter(&image);
        drawLineOfText(painter, image.rect(), text);
        return image;
    };
    EXPECT_EQ(drawLine("בוקר W"), drawLine("W בוקר"));

    // The same rule for the items of a menu. Grabbing paints the menu without showing it.
    const auto drawMenu = [](const char* text) {
        QMenu menu;
        menu.addAction(text);
        return menu.grab().toImage();
    };
    EXPECT_EQ(drawMenu("בוקר W"), drawMenu("W בוקר"));
}

TEST(Drawing, CutsTextsToTheirWidth)
{
    // The path is too long for 60 pixels in each of these modes. It may not run over the
    // rectangle, but must still use more than 40 of its width, so cutting it down to almost
    // nothing fails as well.
    for (TextWrap wrap : { TextWrap::SingleLine, TextWrap::Ellipsis, TextWrap::PathEllipsis }) {
        const Canvas canvas(100, 20, [&](PKDrawingContext& context) {
            context.setTextWrap(wrap);
            context.drawText({ 10, 2, 60, 16 }, "/home/ann/workouts/ride.fit");
        });
        const QRect drawn = canvas.drawn();
        EXPECT_TRUE(QRect(10, 2, 60, 16).contains(drawn)) << int(wrap);
        EXPECT_GT(drawn.width(), 40) << int(wrap);
    }
}

TEST(Drawing, IsSharpOnFineScreens)
{
    const auto draw = [](PKDrawingContext& context) {
        // Only the first and last edge have a width, which are the left and the bottom one. The
        // short line in the top row must not touch the left edge. At scale 2 each pixel simply
        // becomes a block of two by two.
        context.strokeEdges({ 0, 0, 5, 3 }, 1, 0, 0, 1);
        context.drawPolyline({ { 2, 0 }, { 4, 0 } });
    };
    EXPECT_EQ(Canvas(5, 3, draw).rows(), "#.###\n#....\n#####\n");
    EXPECT_EQ(Canvas(5, 3, draw, 2).rows(),
        "##..######\n##..######\n##........\n##........\n##########\n##########\n");

    // Where one pixel of ours is one and a half of the screen's, all edges are one wide.
    const auto edges = [](PKDrawingContext& context) { context.strokeEdges({ 0, 0, 6, 4 }, 1, 1, 1, 1); };
    // Reaches as far as the edges above, since an outline fills one pixel more than its size. Both
    // must give the same 9 by 6 pixels at 1.5.
    const auto outline = [](PKDrawingContext& context) { context.strokeRect(0, 0, 5, 3); };
    for (const auto& frame : { std::function<void(PKDrawingContext&)>(edges), { outline } })
        EXPECT_EQ(Canvas(6, 4, frame, 1.5).rows(),
            "#########\n#.......#\n#.......#\n#.......#\n#.......#\n#########\n");
}

// Or the cursor of a chart leaves a trace where it has been.
TEST(Drawing, AStraightLineStaysInItsPlaceAtAnyScale)
{
    for (const double scale : { 1.25, 1.5, 1.75, 2.5 }) {
        for (int x = 0; x < 8; ++x) {
            const auto line = [x](PKDrawingContext& context) { context.drawLine(float(x), 0, float(x), 3); };
            const QRect drawn = Canvas(8, 4, line, scale).drawn();
            // The width is rounded down: 1 at 1.25 to 1.75, and 2 at 2.5. The line must also stay
            // within the pixels that belong to its unit. For x = 3 at 1.5 these run from 4.5,
            // rounded to 5, up to but not including 6, so it can only be column 5. Repainting that
            // one unit then clears the whole line.
            EXPECT_EQ(drawn.width(), int(scale));
            EXPECT_GE(drawn.left(), std::lround(x * scale)) << x << " at " << scale;
            EXPECT_LT(drawn.right(), std::lround((x + 1) * scale)) << x << " at " << scale;
        }
    }
}

// Like the tiles of a map.
TEST(Drawing, PicturesSideBySideLeaveNoGapAtAnyScale)
{
    QImage blue(8, 8, QImage::Format_RGB32);
    blue.fill(Qt::blue);
    const PAImage tile(blue);
    for (const double scale : { 1., 1.25, 1.5, 1.75, 2. })
        for (const float size : { 5, 6, 7 }) {
            // Most sizes put the seams between pixels: at 1.25, tiles of 5 meet at 6.25, 12.5 and
            // 18.75. If both neighbours rounded away from such a seam, a white column would
            // remain.
            const Canvas canvas(
                4 * int(size), int(size),
                [&](PKDrawingContext& context) {
                    for (int place = 0; place < 4; ++place)
                        context.drawImage(tile, float(place) * size, 0, size, size);
                },
                scale);
            EXPECT_EQ(canvas.rows().find('.'), std::string::npos) << size << " at " << scale;
        }
}

TEST(Drawing, APictogramHasOneSizeAtAnyScale)
{
    PAImage pictogram;
    ASSERT_TRUE(pictogram.loadNamedImage("PullDown", PKColor(1, 0, 0, 1)));
    for (const double scale : { 1.25, 1.5, 1.75 }) {
        std::set<std::pair<int, int>> sizes;
        // Eight places give different fractions of a pixel. At 1.25 the 13 units are 16.25 pixels;
        // rounding both ends by themselves would give 16 at x = 0 but 17 at x = 1, and the
        // pictogram would seem to change as it moves. So the size has to be settled apart from the
        // place.
        for (int x = 0; x < 8; ++x) {
            const QRect drawn = Canvas(
                24, 16, [&](PKDrawingContext& context) { context.drawImage(pictogram, float(x), 1, 13, 13); },
                scale)
                                    .drawn();
            sizes.emplace(drawn.width(), drawn.height());
        }
        EXPECT_EQ(sizes.size(), 1u) << scale;
    }
}

TEST(Fonts, MeasureOnEveryThread)
{
    // Goes through 100 fonts, each with a context of its own; what the threads share is the
    // application that hands out the fonts.
    const auto measure = [] {
        float width = 0;
        for (int size = 50; size < 150; ++size) {
            PADrawingContext context;
            context.setFont(PKApp::current()->font(float(size), size % 2, false, false));
            width += context.measureText(unlimitedSize, "285 watts for 3:20 h").width;
        }
        return width;
    };
    std::vector<std::future<float>> widths;
    // The launch policy forces real threads. Without it the work could wait until get() and then
    // run here, one after another, which would test nothing.
    for (int i = 0; i < 4; ++i)
        widths.push_back(std::async(std::launch::async, measure));
    // Runs while the others are still at work, so this thread takes part in the contest for fonts.
    // The sums can be compared exactly, because each thread adds the same numbers in the same
    // order.
    const float here = measure();
    for (auto& width : widths)
        EXPECT_EQ(width.get(), here);
}

TEST(Fonts, ScaleWithTheInterfaceFont)
{
    const PKApp& app = *PKApp::current();
    const PKFont* const plain = app.font(100, false, false, false);
    // Equal requests give the same object, so fonts can be compared by their address. Half a
    // percent is already a different font.
    EXPECT_EQ(plain, app.font(100, false, false, false));
    EXPECT_NE(plain, app.font(100.5, false, false, false));
    EXPECT_NE(plain, app.font(100, true, false, false));
    // Sizes are percentages of the interface font: 100 stands for 9 points here, and 200 for 18.
    EXPECT_DOUBLE_EQ(qtFont(plain).pointSizeF(), 9);
    EXPECT_DOUBLE_EQ(qtFont(app.font(200, false, false, false)).pointSizeF(), 18);
    const QFontMetricsF monospaced(qtFont(app.font(100, false, false, true)));
    EXPECT_EQ(monospaced.horizontalAdvance("iiii"), monospaced.horizontalAdvance("WWWW"));
    EXPECT_GT(plain->lineHeight(), plain->ascent());

    // A heading is an ordinary font from the same store, so asking for its size and weight
    // directly finds the same object. For h2 that is 108.33333 percent of 9, or 9.75 points.
    EXPECT_EQ(app.headingFont("h2"), app.font(108.33333f, true, false, false));
    EXPECT_EQ(app.headingFont("default"), plain);
    EXPECT_EQ(app.standardControlHeight(), 23);
}
