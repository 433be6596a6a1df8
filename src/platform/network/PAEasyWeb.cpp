/*
 * Hands a web request to the shared network thread and blocks the caller until the outcome
 * arrives, looking every 10 ms whether it should give up.
 */
#include "platform/network/PAEasyWeb.h"

#include "platform/app/PACoreApp.h"
#include "platform/network/PANetworkThread.h"

PKEasyWeb::Answer PAEasyWeb::exchange(const Request& request)
{
    auto& app = *PACoreApp::current();
    auto transfer = std::make_shared<PANetworkThread::Transfer>();
    transfer->method = request.method;
    transfer->url = request.url;
    transfer->body = request.body;
    transfer->contentType = request.contentType;
    transfer->authorization = authorization();
    transfer->userAgent = "ZEQ4/PC/" + app.versionString();
    transfer->longestSilence = _longestSilence;

    auto outcome = transfer->outcome.get_future();
    app.networkThread().start(transfer);
    constexpr std::chrono::milliseconds lookForQuitEvery(10);
    while (outcome.wait_for(lookForQuitEvery) != std::future_status::ready) {
        if (shouldAbort()) {
            // The network thread shares the transfer, so returning early is fine: an outcome that
            // still comes is dropped unread.
            app.networkThread().abort(transfer);
            return {};
        }
    }
    auto [status, body, failure] = outcome.get();
    return { status, std::move(body), std::move(failure) };
}
