/*
 * Plays the chart server for tests of the chart exchange. While it lives, the program's chart
 * address points to it; its end puts default addresses back. A test publishes files, which sets
 * both the list and the answers for each file, and then calls exchange() to run one exchange to
 * its end.
 */
#include "support/ChartServer.h"

#include "chartlibrary/exchange/PKChartExchangeThread.h"
#include "core/app/PKApp.h"
#include "core/documents/PKChartDocument.h"
#include "core/encoding/digest.h"
#include "core/encoding/PKJson.h"
#include "core/encoding/PKWriter.h"
#include "core/keys.h"

std::string athleteChartBytes(const PKPanelConfig& definition)
{
    PKChartDocument chart;
    chart.setDocumentType(DocumentKind::athlete);
    chart.setConfiguration(definition.clone());
    PKMemoryWriter writer;
    // Empty if the document could not be written.
    return chart.writeDocument(writer) ? std::string(writer.bytes()) : std::string();
}

ChartServer::ChartServer()
{
    becomeChartServer();
}

void ChartServer::becomeChartServer() const
{
    // Addresses other than chartServer keep the defaults of a new PKAddresses.
    PKAddresses addresses;
    addresses.chartServer = url();
    PKApp::current()->setAddresses(addresses);
}

ChartServer::~ChartServer()
{
    PKApp::current()->setAddresses({});
}

std::string ChartServer::element(const std::string& path, std::string_view bytes)
{
    PKJson json;
    json.member("file").setString(path);
    json.member("md5").setString(hexDigest(PKApp::current()->digest(bytes)));
    return json.stringify();
}

void ChartServer::setList(std::string json)
{
    serve(R"(/zeq4charts\.php)", std::move(json));
}

void ChartServer::publish(const Files& files)
{
    std::vector<std::string> elements;
    for (const auto& [path, bytes] : files)
        elements.push_back(element(path, bytes));
    setList('[' + joinStrings(",", elements) + ']');
    // The handler keeps its own copy of the files, since requests come after the caller's map may
    // be gone.
    route("GET", "/zeq4charts/(.*)", [files](const Request& request) {
        const auto file = files.find(request.captures[0]);
        return file == files.end() ? Answer { .status = 404 } : Answer { .body = file->second };
    });
}

void ChartServer::exchange()
{
    PKChartExchangeThread thread;
    thread.start();
    thread.wait();
    // Waiting for the thread is not enough: saves may still be pending when it ends.
    PKApp::current()->finishSaves();
}
