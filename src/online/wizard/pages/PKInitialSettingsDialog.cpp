/*
 * Shows the first preferences in the wizard, fills them with defaults and hands the choices to the
 * library at the end. The widgets themselves hold the choices: onInitialUpdate sets them, the
 * helpers for chosen values read them back, and store writes them to the two documents. Before
 * that, a choice of appearance already loads its colour scheme through onAppearanceChanged.
 */
#include "online/wizard/pages/PKInitialSettingsDialog.h"

#include "athlete/library/PKHomeDocument.h"
#include "athlete/library/PKSettingsDocument.h"
#include "core/app/PKApp.h"
#include "online/dialogs/preferenceChoices.h"

namespace {
constexpr std::string_view initialSettingsLayout
    = R"(title, PKStaticTextFieldWidget, 3, 1, 65, 1, center, "Initial ZEQ4 Preferences"
    instructions, PKStaticWidget, 3, 2, 65, 3, left, "Please set your initial ZEQ4 preferences.  You can change these later by picking Tools/Preferences from the main menu bar."
    appearancelabel, PKStaticTextFieldWidget, 4, 6, 30, 1, right|middle, Appearance
    appearance, PKSegmentedWidget, 35, 6, 21, 1, left, dark|Dark|light|Light
    unitslabel, PKStaticTextFieldWidget, 4, 8, 30, 1, right|middle, Units
    units, PKSegmentedWidget, 35, 8, 21, 1, left, metric|Metric|english|English
    weekstartlabel, PKStaticTextFieldWidget, 4, 10, 30, 1, right|middle, "Start week on"
    weekstart, PKPullDownWidget, 35, 10, 17, 1, , 0|Sunday|1|Monday|2|Tuesday|3|Wednesday|4|Thursday|5|Friday|6|Saturday
    usagelabel, PKStaticTextFieldWidget, 4, 12, 30, 1, right|middle, "Send anonymous usage data"
    usage, PKSegmentedWidget, 35, 12, 21, 1, , yes|Yes|no|No
    chartsetlabel, PKStaticWidget, 5, 15, 60, 2, left, "ZEQ4 will create an initial chart setup based on your previous experience with analytics for endurance sports:"
    chartset, PKSegmentedWidget, 19, 17, 30, 1, left, beginner|Beginner|intermediate|Experienced|advanced|Expert)";
} // namespace

PKInitialSettingsDialog::PKInitialSettingsDialog(PKCustomWidget* frame)
    : PKWizardPage(frame, initialSettingsLayout, 3)
{
}

const PKActionMap& PKInitialSettingsDialog::actionMap() const
{
    static constexpr PKActionEntry entries[] = {
        { "appearance", "changed", actionHandler<&PKInitialSettingsDialog::onAppearanceChanged> },
    };
    // Chained to the map of PKWizardPage, so that the actions of the base page keep working. It is
    // static because the caller gets a reference to it.
    static const PKActionMap map { &PKWizardPage::actionMap(), entries };
    return map;
}

void PKInitialSettingsDialog::onInitialUpdate()
{
    // The key of the choice in the pull-down, where 0 is Sunday and 6 is Saturday, not its
    // caption.
    constexpr std::string_view monday = "1";
    // The layout itself lists only dark and light, so "native" is selected only when
    // offerNativeAppearance returns true.
    setTextForName("appearance", offerNativeAppearance(*this) ? "native" : "dark");
    setTextForName("units", Setting::metric);
    setTextForName("weekstart", monday);
    showUsageReporting(*this, true);
    setTextForName("chartset", Setting::beginner);
}

void PKInitialSettingsDialog::onAppearanceChanged(std::string_view)
{
    if (const auto appearance = chosenAppearance(*this))
        PKApp::current()->loadColorScheme(*appearance);
}

int PKInitialSettingsDialog::unitSystem() const
{
    // With no choice to read the system is 1, and store writes the same number.
    return chosenUnitSystem(*this).value_or(1);
}

void PKInitialSettingsDialog::store(PKSettingsDocument& settings, PKHomeDocument& home) const
{
    // Without a readable choice the stored appearance stays as it is, unlike the units, which have
    // a fallback.
    if (const auto appearance = chosenAppearance(*this))
        settings.setAppearance(*appearance);
    home.setDefaultUnitsSystem(unitSystem());
    home.setWeekStart(chosenWeekStart(*this));
    // She was shown "No", so nothing is sent either when there is an address one day.
    home.setUsageReporting(chosenUsageReporting(*this).value_or(false));
    // Stores the key of the choice, such as "advanced", not its caption "Expert".
    home.setChartSetLevel(textForName("chartset"));
}
