#include "core/PKApp.h"

#include "core/PKThread.h"

namespace {
PKApp* currentApp = nullptr;
}

PKApp::PKApp() = default;

PKApp::~PKApp()
{
    releaseThreads();
    if (currentApp == this)
        currentApp = nullptr;
}

PKApp* PKApp::current()
{
    return currentApp;
}

void PKApp::initialize()
{
    if (!currentApp)
        currentApp = this;
}
