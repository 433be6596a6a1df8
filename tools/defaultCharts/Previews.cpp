/*
 * Turns a row of the table of default charts into a small preview. A row with a picture of its own
 * is drawn from that SVG file; for the others, a real chart is computed from a document of the
 * made-up season, laid out, painted into an image and scaled down. The constructor adds a sample
 * athlete to the home document, which must therefore be open before.
 */
#include "defaultCharts/Previews.h"

#include "athlete/library/PKHomeDocument.h"
#include "charts/contents/layoutGraphContent.h"
#include "charts/contents/PKGraphContent.h"
#include "charts/thread/PKAthleteChartThread.h"
#include "charts/thread/PKWorkoutChartThread.h"
#include "platform/drawing/PADrawingContext.h"
#include "platform/drawing/PAImage.h"
#include "platform/qtTexts.h"
#include "widgets/interfaceColors.h"

#include <QPainter>
#include <QSvgRenderer>

namespace {

constexpr PKSize previewSize { 256, 144 };
// Twice the preview's size, and like sizeForTwoRows in its proportions of 16:9, so scaling down
// leaves no empty edges.
constexpr QSize drawnSize(512, 288);
constexpr QSize sizeForTwoRows(640, 360); // with the labels below both

QImage blankImage(QSize size, int color)
{
    QImage image(size, QImage::Format_RGB32);
    image.fill(qtColor(PKApp::current()->paletteColor(color)));
    return image;
}

// Calls run() directly and waits for it, so the content is complete when it is taken. An athlete's
// chart covers the last 90 days, a workout's chart the entire workout.
std::unique_ptr<PKGraphContent> buildChart(const PKGraphConfig& chart, PKDocumentBase& document, PKSize size)
{
    const auto build = [](PKChartThread&& thread) {
        thread.run();
        return thread.takeGraphContent();
    };
    if (document.documentType() == DocumentKind::athlete)
        return build(
            PKAthleteChartThread(nullptr, chart, &document, { std::string(RangeId::last90days) }, {}));
    return build(PKWorkoutChartThread(nullptr, chart, &document, { std::string(RangeId::all) }, size));
}

// Draws one chart into the given part of the image. The row must define a graph: the cast to a
// reference throws std::bad_cast for other panels.
void drawChart(QImage& image, const QRect& place, const ChartRow& row, PKDocumentBase& document)
{
    const auto definition = makeDefinition(row, document.documentType());
    definition->updateFromDocument(&document);
    const auto& chart = dynamic_cast<const PKGraphConfig&>(*definition);
    const PKRect bounds(0, 0, float(place.width()), float(place.height()));
    const auto graph = buildChart(chart, document, bounds.size());
    layoutGraphContent(*graph, chart, bounds, &document);
    graph->setFrame(bounds); // a higher graph only shows its top
    PAImage drawn;
    drawn.renderContent(*graph);
    QPainter painter(&image);
    painter.fillRect(place, qtColor(PKApp::current()->paletteColor(InterfaceColor::view)));
    painter.drawImage(place.topLeft(), drawn.pixels(place.size()));
}

QImage drawCharts(const ChartRow& row, const ChartTable& table, PKDocumentBase& document)
{
    const bool hasRows = !row.tiles.empty() || row.seriesLayout == SeriesLayout::Facet;
    // The background has the color of rules, so the gap between tiles shows as a dividing line.
    QImage image = blankImage(hasRows ? sizeForTwoRows : drawnSize, InterfaceColor::rule);
    if (row.tiles.empty())
        drawChart(image, image.rect(), row, document);
    constexpr int shownTiles = 4, gap = 4;
    // For 640 x 360 a tile gets (640 - 4) / 2 = 318 by (360 - 4) / 2 = 178, so the second column
    // starts at 322 and the second row at 182.
    const QSize tileSize = (image.size() - QSize(gap, gap)) / 2;
    for (int i = 0; i < std::min(shownTiles, int(row.tiles.size())); ++i) {
        const QPoint corner(i % 2 * (tileSize.width() + gap), i / 2 * (tileSize.height() + gap));
        // A tile must bear the title of a row in the same table, as the found row is used without
        // a check.
        drawChart(image, { corner, tileSize }, *std::ranges::find(table.rows, row.tiles[i], &ChartRow::title),
            document);
    }
    return image;
}

OpenedDocument<PKAthleteDocument> addAthlete()
{
    std::string handle;
    PKAthleteDocument* const added = PKApp::current()->homeDocument()->addAthlete("Sample", "Sam", handle);
    // On failure, the string meant for the handle serves as the error message.
    if (!added)
        throw std::runtime_error(handle);
    // Opens the athlete by its path before giving up the first handle, so that one of the two
    // holds the document throughout.
    OpenedDocument<PKAthleteDocument> athlete(added->path());
    added->closeDocument(handle);
    return athlete;
}

} // namespace

// _athlete must stay declared before _season in the class, as members are initialized in that
// order and the season is made up for the opened athlete.
Previews::Previews(std::string pictureFolder)
    : _pictureFolder(std::move(pictureFolder))
    , _athlete(addAthlete())
    , _season(makeUpSeason(*_athlete))
{
}

std::unique_ptr<PKImage> Previews::of(const ChartRow& row, const ChartTable& table) const
{
    if (!row.picture.empty())
        return PAImage(drawPicture(row.picture)).scaledToFit(previewSize);
    const OpenedDocument<PKDocumentBase> document(documentFor(row, table));
    if (!document)
        throw std::runtime_error(document.error());
    return PAImage(drawCharts(row, table, *document)).scaledToFit(previewSize);
}

std::string Previews::documentFor(const ChartRow& row, const ChartTable& table) const
{
    if (table.documentKind == DocumentKind::athlete)
        return _athlete->path();
    // Running is asked for first, so a row with the tags of both running and swimming is drawn
    // from the run. Rows with neither get the ride.
    if (row.tags.contains(SportGroup::run))
        return _season.run;
    return row.tags.contains(SportGroup::swim) ? _season.swim : _season.ride;
}

QImage Previews::drawPicture(std::string_view name) const
{
    const std::string path = formatString("%s/%s.svg", _pictureFolder, name);
    QSvgRenderer drawing(toQString(path));
    if (!drawing.isValid())
        throw std::runtime_error("Unable to read " + path);
    QImage image = blankImage(drawnSize, InterfaceColor::view);
    QPainter painter(&image);
    drawing.render(&painter);
    // Ends the painting before the image is handed out, so no painter is still at work on it.
    painter.end();
    return image;
}
