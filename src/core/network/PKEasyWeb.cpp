/*
 * Sends web requests through one path: the form and JSON helpers fill a Request, send passes it to
 * exchange, and the caller gets either the body of a 200 answer, unzipped if need be, or a JSON
 * object whose "error" member says what failed. _lastStatus belongs to the latest call, so read it
 * before the next one.
 */
#include "core/network/PKEasyWeb.h"

#include "core/app/PKApp.h"
#include "core/encoding/compression.h"
#include "core/encoding/PKJson.h"
#include "core/network/urls.h"
#include "core/objects/PKClassRegistry.h"

namespace {

constexpr std::string_view jsonContent = "application/json";

std::string errorEnvelope(std::string_view reason)
{
    PKJson envelope;
    envelope.member("error").setString(reason);
    return envelope.stringify();
}

} // namespace

std::unique_ptr<PKEasyWeb> PKEasyWeb::make()
{
    return createByName<PKEasyWeb>("PAEasyWeb");
}

std::string PKEasyWeb::postForm(std::string_view url, std::string_view encodedForm)
{
    return send({ "POST", url, "application/x-www-form-urlencoded", encodedForm });
}

std::string PKEasyWeb::postJson(std::string_view url, std::string_view body)
{
    return send({ "POST", url, jsonContent, body });
}

std::string PKEasyWeb::putJson(std::string_view url, std::string_view body)
{
    return send({ "PUT", url, jsonContent, body });
}

std::string PKEasyWeb::deleteJson(std::string_view url, std::string_view body)
{
    return send({ "DELETE", url, jsonContent, body });
}

std::string PKEasyWeb::urlEncode(std::string_view text)
{
    return percentEncoded(text);
}

std::string PKEasyWeb::urlDecode(std::string_view text)
{
    return percentDecoded(text);
}

bool PKEasyWeb::shouldAbort() const
{
    return _thread && _thread->shouldQuit();
}

std::string PKEasyWeb::send(const Request& request)
{
    _lastStatus = 0;
    // Another scheme gives an empty text, not an error envelope, and leaves the status at 0.
    if (!request.url.starts_with("http:") && !request.url.starts_with("https:"))
        return {};
    Answer answer = shouldAbort() ? Answer() : exchange(request);
    _lastStatus = answer.status;
    if (answer.status == 200)
        return inflateIfGzipped(std::move(answer.body));
    // Success is 200 alone: a 204 ends here too, as "HTTP error 204", and the body of the answer
    // is dropped.
    if (answer.status != 0)
        return errorEnvelope(formatString("HTTP error %d", answer.status));
    // Asked again because the thread may be told to quit during exchange; a cancelled request is
    // not logged.
    if (shouldAbort())
        return errorEnvelope(cancelledMessage);
    PKApp::current()->log("Error %s %s: %s", request.method, request.url, answer.failure);
    return errorEnvelope(answer.failure);
}
