#include "athlete/library/myCharts.h"

#include "core/app/PKApp.h"
#include "core/documents/OpenedDocument.h"
#include "core/documents/PKChartDocument.h"
#include "core/documents/PKHomeDocumentBase.h"
#include "core/documents/PKPanelConfig.h"

std::string myChartsPath(std::string_view kind, std::string_view fileName)
{
    auto* home = PKApp::current()->homeBase();
    return home ? PKApp::current()->joinPath(home->chartLibraryFolder(kind), fileName) : std::string();
}

std::unique_ptr<PKPanelConfig> myChartsDefinition(std::string_view kind, std::string_view fileName)
{
    const std::string path = myChartsPath(kind, fileName);
    if (fileName.empty() || !PKApp::current()->fileExists(path))
        return nullptr;
    const OpenedDocument<PKChartDocument> chart(path);
    return chart && chart->configuration() ? chart->configuration()->clone() : nullptr;
}
