#include "online/service/PKPostUsageThread.h"

#include "athlete/library/PKHomeDocument.h"
#include "core/app/PKApp.h"
#include "core/encoding/PKJson.h"
#include "core/network/PKEasyWeb.h"
#include "core/text/text.h"

namespace {

bool areRecordsAccepted(PKEasyWeb& web, const std::string& url, const std::string& records)
{
    std::string answer = web.postForm(url, records);
    trimText(answer);
    // An answer that is no JSON is not our server's: it may be the login page of a hotel's network.
    return web.lastStatus() == 200 && (answer.empty() || PKJson().parse(answer));
}

} // namespace

PKPostUsageThread::PKPostUsageThread()
    : PKThread("usage")
{
}

void PKPostUsageThread::run()
{
    auto& app = *PKApp::current();
    PKHomeDocument* const home = app.homeDocument();
    const std::string records = home ? home->usageInfoJson() : std::string();
    if (records.empty())
        return;
    // Without an address the records are dropped, or they would pile up for ever.
    const std::string url = app.addresses().usage;
    if (const auto web = PKEasyWeb::make(); web && !url.empty()) {
        web->abortWith(*this);
        if (!areRecordsAccepted(*web, url, records))
            return;
    }
    home->purgeUsageInfo();
}
