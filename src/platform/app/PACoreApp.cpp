#include "platform/app/PACoreApp.h"

#include "core/app/PKCoreHooks.h"
#include "core/documents/PKDocumentKind.h"
#include "core/documents/PKSettingsDocumentBase.h"
#include "core/objects/PKClassRegistry.h"
#include "platform/app/openLibrary.h"
#include "platform/app/PADateTimeFormatter.h"
#include "platform/files/libraryLock.h"
#include "platform/files/replaceFile.h"
#include "platform/network/PAEasyWeb.h"
#include "platform/network/PANetworkThread.h"

#include <sys/stat.h>

#include <clocale>
#include <csignal>

PACoreApp::PACoreApp()
    : _mainThread(makeMainThread())
    , _threads(makeThreads())
    , _timers(makeTimers())
    , _documents(makeDocumentStore(*this))
    , _wakeLock(makeWakeLock())
    , _passwords(makePasswords())
    , _networkThread(std::make_shared<PANetworkThread>())
{
    // Qt has set the user's language for the whole C library. Numbers in files and expressions must not
    // follow.
    std::setlocale(LC_NUMERIC, "C");
    // A file's size limit and a closed pipe are errors of the one write that met them, not the program's end.
    std::signal(SIGXFSZ, SIG_IGN);
    std::signal(SIGPIPE, SIG_IGN);
    // What people record about their bodies is theirs alone: new files 0600, new folders 0700, unless they
    // share the folder (giveToPeopleOf). What they take out of the library is for whoever may read their
    // other files.
    static const mode_t shared = 0666 & ~umask(077); // static: a second call would answer 077
    coreHooks().exportFile = [](std::string_view path, std::string_view bytes, std::string& error) {
        const auto* settings = current()->settingsBase();
        const bool isInLibrary = settings && settings->isInDataStore(path);
        return replaceFile(path, bytes, error, isInLibrary ? onlyForOwner : shared);
    };

    registerCoreClasses();
    registerCoreDocumentKinds();
    registerPlatformClasses();
    registerLibraryLock();
    coreHooks().openLibrary = openLibrary;
    initialize();
}

PACoreApp::~PACoreApp()
{
    endWork();
    _networkThread.reset(); // it asks this object for the proxies
}

void registerPlatformClasses()
{
    registerClass<PADateTimeFormatter>("PADateTimeFormatter");
    registerClass<PAEasyWeb>("PAEasyWeb");
}
