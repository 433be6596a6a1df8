/*
 * Names progress hints and wraps text and hints into objects for notices. Posting hands over a
 * heap copy, so the caller may change its own at once; sending lends a local object that lasts
 * only for the call.
 */
#include "core/app/PKNotices.h"

#include "core/app/PKApp.h"

PKProgressHint::PKProgressHint()
{
    auto* app = PKApp::current();
    // Without an app the name is plain "status", which such hints then share.
    setName("status" + (app ? app->newUUID() : std::string()));
}

void PKApp::postStringNotification(int flags, std::string_view text)
{
    postNotification(flags, std::make_unique<PKStringObject>(text));
}

void PKApp::sendStringNotification(int flags, std::string_view text)
{
    const PKStringObject object(text);
    broadcastNotification(flags, &object);
}

void PKApp::postProgressHint(const PKProgressHint& hint)
{
    postNotification(Notice::progress, std::make_unique<PKProgressHint>(hint));
}
