/*
 * With NDEBUG defined the body is empty, hence the maybe_unused on both parameters.
 */
#include "widgets/untakenClicks.h"

#include "core/app/PKApp.h"

void reportUntakenClick([[maybe_unused]] std::string_view sender, [[maybe_unused]] std::string_view key)
{
#ifndef NDEBUG
    PKApp::current()->log("ERROR: Nobody takes the click on \"%s\" of \"%s\"", key, sender);
#endif
}
