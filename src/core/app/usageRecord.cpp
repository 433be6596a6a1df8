/*
 * Builds a map of text values about the running program, starting from fixed defaults and adding
 * two entries only when their source has something to give.
 */
#include "core/app/PKApp.h"
#include "core/documents/PKHomeDocumentBase.h"

std::map<std::string, std::string> PKApp::usageRecord() const
{
    std::map<std::string, std::string> record {
        { "AppName", "ZEQ4" },
        { "AppVersion", versionString() },
        { "CleanExit", "0" },
        { "Duration", "0" },
        { "AthleteCount", "Unknown" },
    };
    // An empty answer leaves the key out.
    if (const std::string system = systemVersion(); !system.empty())
        record["OSVer"] = system;
    if (_homeDocument)
        record["AnonymousID"] = _homeDocument->anonymousId();
    return record;
}
