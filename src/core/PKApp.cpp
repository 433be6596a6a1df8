/*
 * Implements the base of the application object: the first one initialised becomes current until
 * it is destroyed, the units and the action map are built on first use, and errors and alerts go
 * to stderr.
 */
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
    };
    static const PKActionMap map { &PKActionTarget::actionMap(), entries };
    return map;
}

void PKApp::showError(std::string_view text)
{
    // The precision stops the output at the end of the view, which need not be followed by a null
    // character.
    std::fprintf(stderr, "%.*s\n", int(text.size()), text.data());
}

int PKApp::alert(std::string_view title, std::string_view text, std::string_view)
{
    std::fprintf(stderr, "%.*s: %.*s\n", int(title.size()), title.data(), int(text.size()), text.data());
    return 0;
}
