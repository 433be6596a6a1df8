/*
 * Parses the bytes in a temporary chart document and returns a clone of its configuration, as the
 * document ends with the function.
 */
#include "chartlibrary/loadChartDefinition.h"

#include "core/app/PKApp.h"
#include "core/documents/PKChartDocument.h"
#include "core/encoding/PKReader.h"

std::unique_ptr<PKPanelConfig> loadChartDefinition(
    std::string_view bytes, std::string_view path, std::string& error)
{
    PKChartDocument chart;
    PKMemoryReader reader(bytes, path);
    return chart.loadDocument(reader, chartExtension, error) ? chart.configuration()->clone() : nullptr;
}
