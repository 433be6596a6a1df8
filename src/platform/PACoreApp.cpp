#include "platform/PACoreApp.h"

#include "core/PKClassRegistry.h"

#include <QObject>

PACoreApp::PACoreApp()
    : _mainThread(std::make_shared<QObject>())
    , _threads(makeThreads())
    , _timers(makeTimers())
{
    registerCoreClasses();
    registerPlatformClasses();
    initialize();
}

PACoreApp::~PACoreApp()
{
    releaseThreads();
    joinThreads();
    _documents.reset(); // documents still speak to the application as they go
}

void registerPlatformClasses() { }
