/*
 * Implements parts of the application object that need no platform: which object is current, the
 * units, the help actions, the path of an athlete's document and messages on the terminal. The
 * first object initialised becomes current, and the destructor withdraws it after asking the
 * threads to quit. Units and action map are built on first use and then shared.
 */
#include "core/app/PKApp.h"

#include "core/app/documentationPath.h"
#include "core/app/PKCoreHooks.h"
#include "core/documents/PKHomeDocumentBase.h"
#include "core/documents/PKSettingsDocumentBase.h"

#include <algorithm>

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

const PKAllUnits& PKApp::allUnits() const
{
    static const PKAllUnits units;
    return units;
}

const PKActionMap& PKApp::actionMap() const
{
    static constexpr PKActionEntry entries[] = {
        { "tagshelp", "clicked", actionHandler<&PKApp::openTagsHelp> },
        { "qmhelp", "clicked", actionHandler<&PKApp::openServiceHelp> },
        { "", "crashtimer", actionHandler<&PKApp::forgetCrashes> },
    };
    static const PKActionMap map { &PKActionTarget::actionMap(), entries };
    return map;
}

void PKApp::openTagsHelp(std::string_view)
{
    openUrl("file://" + documentationPath("Tags.html"));
}

void PKApp::openServiceHelp(std::string_view)
{
    openUrl("file://" + documentationPath("CobaltMeadows.html"));
}

// The document of the athlete whose file this is. It is named after her folder; a file in the import folder
// has her name in its own.
std::string PKApp::athleteDocumentPath(std::string_view path) const
{
    // A path outside the data store belongs to no athlete and gives an empty result, as does a
    // missing settings document.
    if (!_settingsDocument || !_settingsDocument->isInDataStore(path))
        return {};
    const auto dataStore = _settingsDocument->dataLocation();
    const auto components = pathComponents(relativePath(path, dataStore));
    if (components.empty())
        return {};
    auto athlete = components.front();
    const auto& parseName = coreHooks().parseWorkoutFileName;
    if (_homeDocument && parseName
        && comparePaths(joinPath(dataStore, athlete), _homeDocument->importFolder()) == 0) {
        std::string name;
        PKDateTime dateTime;
        // A file name that cannot be parsed leaves the import folder's own name in use.
        if (parseName(removeExtension(fileName(path)), name, dateTime))
            athlete = name;
    }
    // Runner/ride.zeq4 in the data store gives Runner/Runner.zeq4athlete there.
    return joinPath(joinPath(dataStore, athlete), formatStringLocale("%s.%s", athlete, athleteExtension));
}

std::string PKApp::formatDateTime(const PKDateTime& dateTime) const
{
    auto text = shortDateText(dateTime.date);
    // A default time counts as none and leaves the date alone.
    if (dateTime.time != PKTime())
        text += ' ' + shortTimeText(dateTime.time);
    return text;
}

void PKApp::showError(std::string_view text)
{
    std::fprintf(stderr, "%.*s\n", int(text.size()), text.data());
}

int PKApp::alert(std::string_view title, std::string_view text, std::string_view buttons)
{
    std::fprintf(stderr, "%.*s: %.*s\n", int(title.size()), title.data(), int(text.size()), text.data());
    // The number of bars is the index of the last button: Save|Discard|Cancel has two, so the
    // answer is 2, Cancel.
    return int(std::ranges::count(buttons, '|')); // the last button changes least
}
