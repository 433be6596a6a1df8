/*
 * Checks that the pictures named in the sources can be loaded, and that images tint, scale, crop,
 * encode and render as expected. The names come from a search through the source files plus a list
 * kept by hand, and the same set then fills a gallery sheet. The other tests build small images in
 * memory and compare single pixels and sizes.
 */
#include "core/encoding/PKEncoder.h"
#include "platform/drawing/PAImage.h"
#include "support/TestWindowApp.h"
#include "widgets/contents/PKImageContent.h"

#include <gtest/gtest.h>
#include <QDirIterator>
#include <QRegularExpression>

#include <set>

namespace {
QImage picture(int width, int height, const QColor& color)
{
    QImage image(width, height, QImage::Format_ARGB32);
    image.fill(color);
    return image;
}

// The cast is unchecked, so the image must really be a PAImage.
QImage pixelsOf(const PKImage& image)
{
    return static_cast<const PAImage&>(image).pixels({});
}

// What the sources ask for by name, and the buttons of grids, whose pictures have their names.
std::set<std::string> imagesNamedInTheCode()
{
    // These don't appear in the sources in a form that the search below is sure to find, so a new
    // one of this kind has to be added by hand.
    std::set<std::string> names { "gridadd", "griddelete", "gridmenu", "gridup", "griddown", "ChartPicker",
        "PullDown", "Sideways", "zeq4default", "HorzGrabber", "VertGrabber", "question", "attention",
        "BackButton", "SettingsButton", "SplitLeft", "SplitBottom", "SplitRight", "cancel", "branding",
        "zeq4", "icon_256x256", "ZoomIn", "ZoomOut", "ZoomFitAll", "ZoomFitSelected" };
    // Takes the first string in a call of one of the four functions, even on a later line, as long
    // as no semicolon comes before it. It also takes any one-word string ending in Neg or Pos. A
    // name with a dot, such as "PullDown.png", doesn't match. The x delimiter is needed because
    // the pattern itself contains a parenthesis followed by a quote.
    const QRegularExpression request(
        R"x((?:(?:loadNamedImage|setImage|setCellImage|addImageSegment)\([^;"]*"|"(?=\w+(?:Neg|Pos)"))(\w+)")x");
    QDirIterator files(ZEQ_SOURCES, { "*.cpp", "*.h" }, QDir::Files, QDirIterator::Subdirectories);
    while (files.hasNext()) {
        QFile file(files.next());
        EXPECT_TRUE(file.open(QFile::ReadOnly));
        auto matches = request.globalMatch(QString::fromUtf8(file.readAll()));
        while (matches.hasNext())
            names.insert(matches.next().captured(1).toStdString());
    }
    return names;
}
} // namespace

TEST(Images, EveryOneThatTheCodeNamesIsThere)
{
    const std::set<std::string> names = imagesNamedInTheCode();
    for (const std::string& name : names) {
        PAImage image;
        EXPECT_TRUE(image.loadNamedImage(name, PKColor(1, 0, 0, 1))) << name;
        EXPECT_GT(image.width(), 0) << name;
    }
    PAImage image;
    EXPECT_TRUE(image.loadNamedImage("PullDown.png", PKColor(0, 0, 0, 0)));
    // The image still holds PullDown here, so the width of 0 shows that a failed load also drops
    // the old picture.
    EXPECT_FALSE(image.loadNamedImage("none", PKColor()));
    EXPECT_EQ(image.width(), 0);

    // Each at its own size and at twice that, in lines
    const PKSize sheet { 1600, 2000 };
    writeGalleryPicture("images", sheet, [&](ShownWindow& window) {
        const std::set<std::string> colored { "branding", "zeq4", "icon_256x256", "zeq4default" };
        // Sorted by height, so that neighbours in a line are about equally tall; a multimap, since
        // many share a height.
        std::multimap<float, std::unique_ptr<PKImage>> byHeight;
        for (const std::string& name : names) {
            auto image = std::make_unique<PAImage>();
            image->loadNamedImage(
                name, colored.contains(name) ? PKColor(0, 0, 0, 0) : PKApp::current()->paletteColor(0));
            // Reading the height in the same call is fine: std::move is just a cast, and the
            // pointer is taken over inside emplace, after the arguments are evaluated.
            byHeight.emplace(image->height(), std::move(image));
        }
        constexpr float gap = 8;
        PKRect place(0, gap, 0, 0);
        for (const auto& [height, image] : byHeight) {
            // Both copies must fit in one line: widths of w and 2w with their gaps need 3w + 2
            // gaps, and the third gap stays free at the edge. For w = 20 that is 84. The next line
            // starts below the last double-size copy, which is the tallest so far because heights
            // only grow.
            if (place.right() + 3 * (image->width() + gap) > sheet.width)
                place = { 0, place.bottom() + gap, 0, 0 };
            for (const float scale : { 1.f, 2.f }) {
                place = { place.right() + gap, place.y, image->width() * scale, height * scale };
                auto& content = PKContent::make<PKImageContent>(*window.rootContent());
                content.setImage(image->clone());
                content.setFrame(place);
            }
        }
    });
}

TEST(Images, TakeATintAndKeepTheirAlpha)
{
    PAImage plain, tinted;
    ASSERT_TRUE(plain.loadNamedImage("gridadd", PKColor(0, 0, 0, 0)));
    ASSERT_TRUE(tinted.loadNamedImage("gridadd", PKColor(1, 0, 0, 1)));
    EXPECT_EQ(pixelsOf(plain).pixelColor(10, 10), QColor(0, 0, 0));
    EXPECT_EQ(pixelsOf(tinted).pixelColor(10, 10), QColor(255, 0, 0));
    EXPECT_EQ(pixelsOf(tinted).pixelColor(1, 1).alpha(), 0);
    // Alpha8 drops the colours, so this compares the two shapes alone.
    EXPECT_EQ(pixelsOf(tinted).convertToFormat(QImage::Format_Alpha8),
        pixelsOf(plain).convertToFormat(QImage::Format_Alpha8));
}

TEST(Images, CoverTheBoxTheyAreScaledTo)
{
    struct Case {
        QSize image;
        PKSize box;
        QSize scaled;
    };
    // The larger of the two factors wins, so the box is covered and one side may stick out:
    // 200x100 for 50x50 gives 0.25 and 0.5, hence 100x50. Broken sizes go up: 10x10 for 19.5x3
    // gives 19.5, hence 20x20.
    const Case cases[] = {
        { { 200, 100 }, { 50, 50 }, { 100, 50 } },
        { { 100, 200 }, { 50, 50 }, { 50, 100 } },
        { { 1024, 576 }, { 256, 144 }, { 256, 144 } },
        { { 10, 10 }, { 19.5, 3 }, { 20, 20 } },
    };
    for (const Case& test : cases) {
        const PAImage image(picture(test.image.width(), test.image.height(), Qt::red));
        const auto scaled = image.scaledToFit(test.box);
        ASSERT_TRUE(scaled);
        EXPECT_EQ(pixelsOf(*scaled).size(), test.scaled) << test.image.width();
    }
    // An empty box and an empty image both give null instead of an empty picture.
    EXPECT_FALSE(PAImage(picture(10, 10, Qt::red)).scaledToFit({ 0, 0 }));
    EXPECT_FALSE(PAImage().scaledToFit({ 10, 10 }));

    const auto round = PAImage(picture(100, 50, Qt::red)).ellipseCropped({ 40, 40 });
    ASSERT_TRUE(round);
    EXPECT_EQ(pixelsOf(*round).size(), QSize(40, 40));
    EXPECT_EQ(pixelsOf(*round).pixelColor(20, 20), QColor(Qt::red));
    // Lies in the box but outside the circle: about 23 from the centre, with a radius of 20.
    EXPECT_EQ(pixelsOf(*round).pixelColor(3, 3).alpha(), 0);
}

TEST(Images, ComeBackFromADocument)
{
    QImage colors = picture(30, 20, Qt::transparent);
    colors.setPixelColor(3, 4, QColor(10, 20, 30, 128));
    PKEncoder record(1);
    PAImage(colors).encode(record);
    // Starts with another picture, to show that decoding replaces it.
    PAImage copy(picture(5, 5, Qt::red));
    EXPECT_TRUE(copy.decode(record.payload()));
    EXPECT_EQ(pixelsOf(copy).size(), colors.size());
    EXPECT_EQ(pixelsOf(copy).pixelColor(3, 4), QColor(10, 20, 30, 128));
    EXPECT_TRUE(copy.decode({})); // a document without a picture
    EXPECT_TRUE(copy.isEmpty());
}

// The content sits at 100, 200 in its parent, yet its own corner has to land on pixel 0, 0. Were
// the offset kept, the fill would miss the 20x10 image.
TEST(Images, ShowAContentFromItsCorner)
{
    PKContent content;
    content.setFrame({ 100, 200, 20, 10 });
    content.setFillColor(PKColor(0, 1, 0, 1));
    PAImage image;
    image.renderContent(content);
    EXPECT_EQ(pixelsOf(image).size(), QSize(20, 10));
    EXPECT_EQ(pixelsOf(image).pixelColor(0, 0), QColor(0, 255, 0));
    EXPECT_EQ(pixelsOf(image).pixelColor(19, 9), QColor(0, 255, 0));
}
