#include "core/app/documentationPath.h"

#include "core/app/PKApp.h"

// Ubuntu's browsers are snaps, which see nothing else of /usr/local/share.
std::string documentationPath(std::string_view page)
{
    const PKApp& app = *PKApp::current();
    return app.joinPath(app.joinPath(app.programDataFolder(), "../doc/zeq4"), page);
}
