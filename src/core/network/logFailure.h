#pragma once

#include "core/app/PKApp.h"
#include "core/network/PKEasyWeb.h"

// Logs a failure and its reason, which may be that of a request. A request that was cut off, as its thread
// should quit, is no failure.
template <class... Values>
void logFailure(std::string_view reason, std::string_view format, const Values&... values)
{
    if (reason != cutOffMessage)
        PKApp::current()->log(format, values...);
}
