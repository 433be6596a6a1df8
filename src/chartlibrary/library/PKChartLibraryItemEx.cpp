#include "chartlibrary/library/PKChartLibraryItemEx.h"

#include "chartlibrary/loadChartDefinition.h"
#include "charts/definitions/panelKinds.h"
#include "core/app/PKApp.h"

ChartPreview readChartPreview(const std::string& path)
{
    std::string bytes, error;
    const auto definition
        = PKApp::current()->readFile(path, bytes, error) ? loadChartDefinition(bytes, path, error) : nullptr;
    if (!definition)
        return {};

    // A few bytes of a file can claim a picture of any size, and a library keeps hundreds.
    constexpr PKSize largestThumbnail { 1024, 576 };
    auto thumbnail = previewImage(*definition);
    if (thumbnail
        && (thumbnail->width() > largestThumbnail.width || thumbnail->height() > largestThumbnail.height))
        thumbnail.reset();
    return { std::move(thumbnail), definition->description(), definition->linkedCharts().size() > 1 };
}
