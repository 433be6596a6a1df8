/*
 * Shows the preferences and stores most of them as soon as they change. The page is filled from
 * the settings and home documents; a handler then reads its widget, compares it with the stored
 * value and, on a difference, stores it, saves the document and tells the rest of the program
 * where that matters. The data location goes another way: browsing changes only the text,
 * validate() judges it, and runPreferencesDialog() stores it after "close".
 */
#include "online/dialogs/PKHomeSettingsDialog.h"

#include "athlete/library/PKHomeDocument.h"
#include "athlete/library/PKSettingsDocument.h"
#include "core/app/PKNotices.h"
#include "core/documents/saveChanged.h"
#include "online/dialogs/dialogParent.h"
#include "online/dialogs/preferenceChoices.h"
#include "widgets/dialogs/PKDialogFrameBase.h"

namespace {
constexpr std::string_view preferencesTitle = "ZEQ4 Preferences";
// In the choices, the word before a bar is the value that the code reads and writes, and the one
// after it is the label. The handlers and the functions of preferenceChoices.cpp find the widgets
// by these names. The location is disabled for typing, so the user changes it through the "..."
// button.
constexpr std::string_view preferencesLayout
    = R"(appearancelabel, PKStaticTextFieldWidget, 3, 1, 30, 1, right|middle, Appearance
    appearance, PKSegmentedWidget, 34, 1, 21, 1, left, dark|Dark|light|Light
    unitslabel, PKStaticTextFieldWidget, 3, 2.5, 30, 1, right|middle, Units
    units, PKSegmentedWidget, 34, 2.5, 21, 1, left, metric|Metric|english|English
    weekstartlabel, PKStaticTextFieldWidget, 3, 4, 30, 1, right|middle, "Start week on"
    weekstart, PKPullDownWidget, 34, 4, 21, 1, , 0|Sunday|1|Monday|2|Tuesday|3|Wednesday|4|Thursday|5|Friday|6|Saturday
    usagelabel, PKStaticTextFieldWidget, 3, 5.5, 30, 1, right|middle, "Send anonymous usage data"
    usage, PKSegmentedWidget, 34, 5.5, 21, 1, , yes|Yes|no|No
    qmsynclabel, PKStaticTextFieldWidget, 3, 7, 30, 1, right|middle, "Sync with CobaltMeadows"
    qmsync, PKPullDownWidget, 34, 7, 21, 1, , "manualsync|Manually|startupsync|When ZEQ4 starts|hourlysync|Every Hour"
    locationlabel, PKStaticTextFieldWidget, 3, 8.5, 30, 1, right|middle, "Data store location"
    location, PKTextFieldWidget, 34, 8.5, 61, 1, disable
    browse, PKButtonWidget, 95, 8.5, 3, 1, , ...
    status, PKStaticTextFieldWidget, 34, 9.7, 64, 1
    close, PKButtonWidget, 46, 12, 10, 1, , Close)";

void updateOpenAthletes()
{
    auto& app = *PKApp::current();
    // Held for the whole loop, so that the list of open documents does not change while it is
    // walked.
    PKUniqueLock lock("updateOpenAthletes", app.documentMutex());
    for (PKDocumentBase* const document : app.openDocuments())
        if (document->documentType() == DocumentKind::athlete)
            document->startUpdateDocument();
}
} // namespace

PKHomeSettingsDialog::PKHomeSettingsDialog(PKCustomWidget* frame)
    : PKDialogPageBase(frame, preferencesLayout)
{
}

const PKActionMap& PKHomeSettingsDialog::actionMap() const
{
    static constexpr PKActionEntry entries[] = {
        { "", "initialupdate", actionHandler<&PKHomeSettingsDialog::onInitialUpdate> },
        { "appearance", "changed", actionHandler<&PKHomeSettingsDialog::onAppearanceChanged> },
        { "units", "changed", actionHandler<&PKHomeSettingsDialog::onUnitsChanged> },
        { "weekstart", "changed", actionHandler<&PKHomeSettingsDialog::onWeekStartChanged> },
        { "qmsync", "changed", actionHandler<&PKHomeSettingsDialog::onSyncChoiceChanged> },
        { "usage", "changed", actionHandler<&PKHomeSettingsDialog::onUsageChanged> },
        { "browse", "clicked", actionHandler<&PKHomeSettingsDialog::onBrowse> },
    };
    static const PKActionMap map { &PKDialogPageBase::actionMap(), entries };
    return map;
}

void PKHomeSettingsDialog::onInitialUpdate(std::string_view)
{
    const auto& app = *PKApp::current();
    const PKSettingsDocument& settings = *app.settingsDocument();
    const PKHomeDocument& home = *app.homeDocument();
    // Comes before the appearance is set, because "native" can be selected only once its segment
    // exists.
    offerNativeAppearance(*this);
    // The cast turns a negative number into a huge one, so a single comparison rejects both ends.
    // An unknown appearance leaves the widget as it is.
    if (const auto appearance = size_t(settings.appearance()); appearance < std::size(appearanceNames))
        setTextForName("appearance", appearanceNames[appearance]);
    // Any unit system other than 0 shows the second name.
    setTextForName("units", unitSystemNames[home.unitSystem() != 0]);
    setTextForName("weekstart", std::to_string(home.weekStart()));
    showUsageReporting(*this, home.usageReporting());
    setTextForName("qmsync", home.syncMode());
    childNamed("qmsync")->setEnabled(app.addresses().hasService());
    // This is the location for the next start, which differs from the open one if a move is
    // already pending.
    setTextForName("location", settings.nextDataLocation());
}

void PKHomeSettingsDialog::onAppearanceChanged(std::string_view)
{
    auto& app = *PKApp::current();
    PKSettingsDocument& settings = *app.settingsDocument();
    // An unknown name gives no value and is ignored. The comparison keeps a report of the value
    // already stored from loading the colors and saving again.
    if (const auto appearance = chosenAppearance(*this); appearance && appearance != settings.appearance()) {
        settings.setAppearance(*appearance);
        app.loadColorScheme(*appearance);
        saveChanged(settings);
    }
}

void PKHomeSettingsDialog::onUnitsChanged(std::string_view)
{
    auto& app = *PKApp::current();
    if (const auto system = chosenUnitSystem(*this); system && system != app.homeDocument()->unitSystem()) {
        app.homeDocument()->setDefaultUnitsSystem(*system);
        saveChanged(*app.homeDocument());
        app.broadcastNotification(Notice::unitsOrWeekChanged, nullptr);
    }
}

void PKHomeSettingsDialog::onWeekStartChanged(std::string_view)
{
    auto& app = *PKApp::current();
    PKHomeDocument& home = *app.homeDocument();
    if (const int day = chosenWeekStart(*this); day != home.weekStart()) {
        // Stored before the athletes are updated and the notice goes out, so that both find the
        // new day.
        home.setWeekStart(day);
        saveChanged(home);
        updateOpenAthletes(); // their ranges may begin with a week
        app.broadcastNotification(Notice::unitsOrWeekChanged, nullptr);
    }
}

void PKHomeSettingsDialog::onSyncChoiceChanged(std::string_view)
{
    PKHomeDocument& home = *PKApp::current()->homeDocument();
    if (const std::string mode = textForName("qmsync"); mode != home.syncMode()) {
        home.setSyncMode(mode);
        saveChanged(home);
    }
}

void PKHomeSettingsDialog::onUsageChanged(std::string_view)
{
    PKHomeDocument& home = *PKApp::current()->homeDocument();
    // No value means that the widget is disabled. Its "no" is then only for show and must not
    // replace the stored answer.
    if (const auto isAllowed = chosenUsageReporting(*this); isAllowed && isAllowed != home.usageReporting()) {
        home.setUsageReporting(*isAllowed);
        saveChanged(home);
    }
}

void PKHomeSettingsDialog::onBrowse(std::string_view)
{
    auto& app = *PKApp::current();
    // The page may be gone by the time the folder dialog returns, so `alive` is tested before
    // anything of the page is touched again.
    const auto alive = life().watch();
    const std::string folder
        = app.folderDialog("ZEQ4 Data Storage Directory", app.parentFolder(textForName("location")));
    if (!alive || folder.empty())
        return;
    // Refuses a wrong location: the dialog would not close on it, and nobody may remember the right one.
    if (judgeExistingLibraryLocation(folder).isValid)
        setTextForName("location", folder);
    else
        app.alert(preferencesTitle, formatString("%s is not a valid ZEQ4 data store.", folder), {});
}

bool PKHomeSettingsDialog::validate()
{
    PKDialogPageBase::validate();
    const std::string location = textForName("location");
    const LocationVerdict verdict = judgeExistingLibraryLocation(location);
    // Shown even if the exception below lets the location pass: with its disk away, the status
    // names the fault, yet the dialog can close. That exception uses `|=`, so it can only grant
    // validity, and it has to come last.
    showStatus(*this, verdict.text, verdict.isValid);
    // An unchanged location is always valid: nobody must be kept in the dialog while its disk is away.
    _valid |= location == PKApp::current()->settingsDocument()->nextDataLocation();
    return _valid;
}

std::string runPreferencesDialog(PKWidgetBase* parent)
{
    auto& app = *PKApp::current();
    PKCustomWidget* const owner = dialogParent(parent);
    if (!owner)
        return {};
    PKModalDialog dialog(preferencesTitle, owner);
    const auto& page = dialog.make<PKHomeSettingsDialog>("page");
    const std::string result = dialog.runModal();
    saveChanged(*app.homeDocument());

    PKSettingsDocument& settings = *app.settingsDocument();
    const std::string location = page.textForName("location");
    // Judged once more, as the folder may have changed since validate(). Any result but "close"
    // leaves the location alone, although the other preferences are already stored.
    const bool isMoved = result == "close" && location != settings.nextDataLocation()
        && judgeExistingLibraryLocation(location).isValid;
    if (isMoved)
        settings.setNextDataLocation(location);
    saveChanged(settings);
    // Compares with the open data store, not with the pending one. Example: A is open, B is
    // pending, and A is picked again. The pending location becomes A, but there is nothing to
    // announce.
    if (isMoved && !app.isSameExistingPath(location, settings.dataLocation()))
        app.alert(preferencesTitle,
            formatString("ZEQ4 will open the data store in %s the next time it starts.", location), {});
    return result;
}
