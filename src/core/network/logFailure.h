#pragma once

#include "core/app/PKApp.h"
#include "core/network/PKEasyWeb.h"

// Logs a failure, unless its reason is that a request was cancelled, as its thread should quit. The reason is
// not added to the text: where the log is to tell it, it stands among the values, too.
template <class... Values>
void logFailure(std::string_view reason, std::string_view format, const Values&... values)
{
    if (reason != cancelledMessage)
        PKApp::current()->log(format, values...);
}
