/*
 * Steers the wizard of the first start: it makes the eight pages and chooses the way through them.
 * Next leads from the mode page to the one page that belongs to the chosen mode and from there to
 * the summary, and Previous takes the same way back. When the dialog ends with "close", the
 * installation runs first, and only its success lets the dialog go.
 */
#include "online/wizard/PKFirstTimeDialog.h"

#include "core/app/PKApp.h"
#include "core/documents/sideCopies.h"
#include "online/wizard/pages/PKDataStoreLocationDialog.h"
#include "online/wizard/pages/PKFreshInstallDialog.h"
#include "online/wizard/pages/PKInitialSettingsDialog.h"
#include "online/wizard/pages/PKInstallModeDialog.h"
#include "online/wizard/pages/PKSummaryAndConfirmDialog.h"
#include "online/wizard/pages/PKSyncInstallDialog.h"
#include "online/wizard/pages/PKUpgradeInstallDialog.h"
#include "online/wizard/pages/PKWelcomeDialog.h"

namespace {
constexpr std::string_view wizardTitle = "Initial ZEQ4 Setup";
} // namespace

// The pages of the three modes are named by their InstallMode value, which is how pageOfMode()
// finds the right one. The summary is given _mode and _sync, so these two must stay declared ahead
// of it in the header.
PKFirstTimeDialog::PKFirstTimeDialog()
    : PKModelessDialog(wizardTitle, nullptr)
    , _welcome(make<PKWelcomeDialog>("welcome"))
    , _location(make<PKDataStoreLocationDialog>("location"))
    , _settings(make<PKInitialSettingsDialog>("settings"))
    , _mode(make<PKInstallModeDialog>("mode"))
    , _fresh(make<PKFreshInstallDialog>(InstallMode::fresh))
    , _upgrade(make<PKUpgradeInstallDialog>(InstallMode::upgrade))
    , _sync(make<PKSyncInstallDialog>(InstallMode::sync))
    , _summary(make<PKSummaryAndConfirmDialog>("summary", _mode, _sync))
{
    setName("firsttime");
    setShownPageCount(_summary.pageNumber()); // of the three modes' pages only one is shown
}

const PKActionMap& PKFirstTimeDialog::actionMap() const
{
    static constexpr PKActionEntry entries[] = {
        { "previous", "clicked", actionHandler<&PKFirstTimeDialog::onPrevious> },
        { "next", "clicked", actionHandler<&PKFirstTimeDialog::onNext> },
    };
    static const PKActionMap map { &PKModelessDialog::actionMap(), entries };
    return map;
}

PKDialogPageBase* PKFirstTimeDialog::pageOfMode() const
{
    return pageNamed(_mode.mode());
}

void PKFirstTimeDialog::onNext(std::string_view)
{
    commitPending(); // a birth year typed as "30" is judged only then
    if (!updateCloseButton()) // a folder may have changed since it was judged
        return;
    // A library that is already at the location ends the wizard here, since the remaining pages
    // describe a new one.
    if (currentPage() == &_location && holdsLibrary(_location.location()))
        return openLibrary();
    // Passed on at each Next, so that a unit system changed after going back still reaches the
    // fresh page before it is shown.
    _fresh.setUnitSystem(_settings.unitSystem());
    if (currentPage() == &_mode)
        showPage(pageOfMode());
    else if (currentPage() == pageOfMode())
        showPage(&_summary);
    else
        showNextPage();
}

void PKFirstTimeDialog::onPrevious(std::string_view)
{
    // The order of the pages will not do here: with the mode "fresh", the page ahead of the
    // summary is that of the sync.
    if (currentPage() == &_summary)
        showPage(pageOfMode());
    else if (currentPage() == pageOfMode())
        showPage(&_mode);
    else
        showPreviousPage();
}

void PKFirstTimeDialog::endDialog(std::string_view result)
{
    if (result == "close") {
        if (std::string error; !install(error)) {
            PKApp::current()->alert(wizardTitle,
                formatString("Unable to set up the data store in %s. %s", _location.location(), error), {});
            // Returning before the base class is called keeps the dialog open with all that was
            // entered.
            return;
        }
        beginWork(); // first, or the program would end with its only window
    }
    PKModelessDialog::endDialog(result);
}

void runFirstTimeDialog()
{
    PKModelessDialog::open(std::make_unique<PKFirstTimeDialog>());
}
