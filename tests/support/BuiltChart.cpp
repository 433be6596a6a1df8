/*
 * Turns chart definitions into finished content and images for tests. Definitions are read from
 * bytes or from the files that come with the program; a BuiltChart then runs the chart thread that
 * fits the document, takes over its results and lays them out for the wanted size. showChartBytes
 * goes the whole way from bytes to a drawing.
 */
#include "support/BuiltChart.h"

#include "charts/contents/layoutGraphContent.h"
#include "charts/thread/PKAthleteChartThread.h"
#include "charts/thread/PKWorkoutChartThread.h"
#include "core/documents/PKChartDocument.h"
#include "core/encoding/PKReader.h"
#include "core/keys.h"
#include "platform/drawing/PADrawingContext.h"
#include "platform/drawing/PAImage.h"
#include "widgets/interfaceColors.h"

#include <QPainter>

namespace {

std::string defaultChartsFolder()
{
    return PKApp::current()->programDataFolder() + "/Default Charts-Advanced/";
}

std::string bytesOfFile(const std::string& path)
{
    std::string bytes, error;
    // A chart that cannot be read ends the test by an exception, with the reason as its text.
    if (!PKApp::current()->readFile(path, bytes, error))
        throw std::runtime_error(error);
    return bytes;
}

} // namespace

BuiltChart::BuiltChart(const PKGraphConfig& chart, PKDocumentBase& document, Options options)
{
    const bool isAthlete = document.documentType() == DocumentKind::athlete;
    if (options.ranges.empty())
        options.ranges.emplace_back(isAthlete ? RangeId::last90days : RangeId::all);
    const auto build = [this](PKChartThread&& thread) {
        // run() is called directly and not through start(), so the work is done when it returns.
        // The results are moved or copied out before the temporary thread object is gone.
        thread.run();
        graph = thread.takeGraphContent();
        blankMessage = thread.blankMessage();
        report = thread.report();
    };
    if (isAthlete)
        build(PKAthleteChartThread(nullptr, chart, &document, options.ranges, options.sports));
    else
        build(PKWorkoutChartThread(nullptr, chart, &document, options.ranges, options.size));
    layoutGraphContent(*graph, chart, { {}, options.size }, &document);
}

std::vector<PKPlotContent*> BuiltChart::plots() const
{
    std::vector<PKPlotContent*> plots;
    // Only contents whose name begins with "plot|" and that belong to a range are taken.
    for (const PKFacetContent* facet : graph->facets())
        for (PKPlotContent* plot : facet->plots())
            if (plot->name().starts_with("plot|") && !plot->rangeName().empty())
                plots.push_back(plot);
    return plots;
}

QImage BuiltChart::draw() const
{
    PAImage drawn;
    drawn.renderContent(*graph);
    QImage image(int(drawn.width()), int(drawn.height()), QImage::Format_RGB32);
    // An image without width or height is null and cannot be painted on.
    if (image.isNull())
        return image;
    image.fill(qtColor(PKApp::current()->paletteColor(InterfaceColor::view)));
    QPainter(&image).drawImage(0, 0, drawn.pixels({}));
    return image;
}

std::unique_ptr<PKPanelConfig> chartFromBytes(std::string_view bytes, std::string_view path)
{
    PKMemoryReader reader(bytes, path);
    PKChartDocument document;
    std::string error;
    // The document ends with this function, so the caller gets a clone of its configuration.
    return document.loadDocument(reader, {}, error) ? document.configuration()->clone() : nullptr;
}

std::unique_ptr<PKGraphConfig> defaultChart(std::string_view name)
{
    auto definition
        = chartFromBytes(bytesOfFile(formatString("%s%s.%s", defaultChartsFolder(), name, chartExtension)));
    // Casting a reference throws if the definition is of another kind, where casting a pointer
    // would give null.
    return std::unique_ptr<PKGraphConfig>(&dynamic_cast<PKGraphConfig&>(*definition.release()));
}

std::map<std::string, std::string> defaultChartFiles()
{
    std::map<std::string, std::string> files;
    for (const auto& file :
        PKApp::current()->listFolder(defaultChartsFolder(), chartExtension, 1, ListKinds::Files))
        files.emplace(file.path, bytesOfFile(defaultChartsFolder() + file.path));
    return files;
}

bool showChartBytes(std::string_view bytes, PKDocumentBase& athlete, PKDocumentBase& workout)
{
    const auto definition = chartFromBytes(bytes);
    if (auto* chart = dynamic_cast<PKGraphConfig*>(definition.get())) {
        // Graphs of an athlete get the athlete, all others the workout.
        PKDocumentBase& document = dynamic_cast<PKAthleteGraphConfig*>(chart) ? athlete : workout;
        chart->updateFromDocument(&document);
        chart->convertUnitsSystem(0, &document);
        BuiltChart(*chart, document, { .size = { 320, 240 } }).draw();
    }
    // A definition that is no graph also counts as accepted, though nothing is drawn for it.
    return definition != nullptr;
}
