/*
 * Translates between the widgets of a preference page and stored values, and judges folders for
 * the data store. The widgets are found by fixed names, so a page must have those that the
 * functions it calls ask for. A verdict carries both the answer and the text that showStatus() can
 * put on the page. The judges look at the parent folder first and at the content afterwards.
 */
#include "online/dialogs/preferenceChoices.h"

#include "athlete/library/PKSettingsDocument.h"
#include "core/app/PKApp.h"
#include "core/documents/sideCopies.h"
#include "widgets/dialogs/PKDialogPageBase.h"
#include "widgets/entries/PKSegmentedWidget.h"

#include <algorithm>
#include <cstdlib>
#include <span>

namespace {
std::optional<int> placeOfName(std::span<const std::string_view> names, std::string_view name)
{
    const auto found = std::ranges::find(names, name);
    return found != names.end() ? std::optional(int(found - names.begin())) : std::nullopt;
}

// Gives no value when the parent is an existing folder. The folder itself need not exist.
std::optional<LocationVerdict> faultOfParentFolder(std::string_view folder)
{
    const auto& app = *PKApp::current();
    PKFileAttributes parent;
    if (!app.fileAttributes(app.parentFolder(folder), parent))
        return LocationVerdict { false, "That directory is not found." };
    if (!parent.isFolder())
        return LocationVerdict { false, "Not a directory." };
    return {};
}
} // namespace

std::optional<int> chosenAppearance(const PKDialogPageBase& page)
{
    return placeOfName(appearanceNames, page.textForName("appearance"));
}

std::optional<int> chosenUnitSystem(const PKDialogPageBase& page)
{
    return placeOfName(unitSystemNames, page.textForName("units"));
}

int chosenWeekStart(const PKDialogPageBase& page)
{
    return std::atoi(page.textForName("weekstart").c_str());
}

void showUsageReporting(PKDialogPageBase& page, bool isAllowed)
{
    // Without an address the choice is disabled and shows "no", whatever is stored.
    // chosenUsageReporting() then gives no value.
    const bool hasAddress = !PKApp::current()->addresses().usage.empty();
    page.childNamed("usage")->setEnabled(hasAddress);
    page.setTextForName("usage", hasAddress && isAllowed ? "yes" : "no");
}

std::optional<bool> chosenUsageReporting(const PKDialogPageBase& page)
{
    return page.childNamed("usage")->isEnabled() ? std::optional(page.textForName("usage") != "no")
                                                 : std::nullopt;
}

bool offerNativeAppearance(PKDialogPageBase& page)
{
    const auto& app = *PKApp::current();
    // Call this once for a page, since each successful call adds a segment, and before "native" is
    // to be selected.
    if (!app.settingsDocument()->nativeAppearance())
        return false;
    auto& segments = dynamic_cast<PKSegmentedWidget&>(*page.childNamed("appearance"));
    segments.addSegment("native", "Native");
    segments.layoutSegments(app.standardControlHeight());
    return true;
}

std::string libraryLocationIn(const std::string& folder)
{
    const auto& app = *PKApp::current();
    // An athlete's folder stands for the library around it.
    if (!app.listFolder(folder, athleteExtension, 0, ListKinds::Files).empty())
        return app.parentFolder(folder);
    // Looks for "ZEQ4" by name: newLibraryFolder() ends in a number where Documents has one already.
    for (const std::string& library : { folder, app.joinPath(folder, "ZEQ4") }) {
        // The folder itself is tried before the "ZEQ4" inside it, so the user may pick either the
        // library or the folder around it.
        if (holdsLibrary(library))
            return library;
    }
    // Neither holds a library, so this proposes a name for a new one inside the folder.
    return app.joinPath(folder, app.fileName(app.newLibraryFolder()));
}

LocationVerdict judgeNewLibraryLocation(std::string_view folder)
{
    const auto& app = *PKApp::current();
    // The default location may lack its parent: many systems have no Documents until somebody makes it.
    const bool makesItsParent = folder == app.newLibraryFolder() && !app.fileExists(app.parentFolder(folder));
    // Only the default location is excused, and only while its parent is missing. If the parent
    // exists but is no folder, the fault stands.
    if (const auto fault = faultOfParentFolder(folder); fault && !makesItsParent)
        return *fault;
    // Has to come before the test for other content, which would turn an existing library away.
    if (holdsLibrary(folder))
        return { true, "A ZEQ4 data store is found at that location. Click Next to open it." };
    if (!app.listFolder(folder, {}, 0, ListKinds::Both).empty())
        return { false, "That directory already contains some files. Please choose a different directory." };
    return { true, "The above location is valid." };
}

LocationVerdict judgeExistingLibraryLocation(std::string_view folder)
{
    // The parent goes first, so a disk that is away is reported as not found and not as a wrong
    // data store.
    if (const auto fault = faultOfParentFolder(folder))
        return *fault;
    if (!holdsLibrary(folder))
        return { false, "The above location is not a valid ZEQ4 data store." };
    return { true, "The above location is a valid ZEQ4 data store." };
}

void showStatus(PKDialogPageBase& page, std::string_view text, bool isValid)
{
    page.setTextForName("status", text);
    page.setLabelValid("status", isValid);
}
