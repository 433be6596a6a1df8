/*
 * Waits for one GET request and splits the outcome by status: with 200 the body moves to the
 * caller, otherwise error gets a reason.
 */
#include "core/network/downloadFile.h"

#include "core/encoding/PKJson.h"
#include "core/network/PKEasyWeb.h"

bool downloadFile(std::string_view address, const PKThread& thread, std::string& bytes, std::string& error)
{
    const auto web = PKEasyWeb::make();
    web->abortWith(thread);
    std::string answer = web->get(address);
    if (web->lastStatus() == 200) {
        bytes = std::move(answer);
        return true;
    }
    PKJson failure;
    // An answer that does not parse as JSON gets the general text.
    error = failure.parse(answer) ? failure.lookupMember("error").stringValue() : noResponseMessage;
    return false;
}
