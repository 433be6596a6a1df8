/*
 * Ties each kind of panel definition to the code that makes its widget. Most kinds are registered
 * by widget type alone. The details pages and consoles go through creator functions instead, which
 * build the widget, hand it the definition and finish its setup before returning it.
 */
#include "panels/registerPanels.h"

#include "charts/definitions/panelKinds.h"
#include "panels/athletepage/PKAthleteSettingsPage.h"
#include "panels/calendar/PKCalendar5Panel.h"
#include "panels/console/PKConsolePanel.h"
#include "panels/dashboard/PKDashboardPanel.h"
#include "panels/map/PKMapPanel.h"
#include "panels/PKScrollingPanel.h"
#include "panels/sensordata/PKSensorDataPanel.h"
#include "panels/webpage/PKDocumentPanel.h"
#include "panels/workoutpage/PKWorkoutSettingsPage.h"
#include "widgets/dialogs/PKDialogFrameBase.h"

namespace {
// Builds from the outside in: a scrolling panel, a dialog frame in it, and the page in the frame.
// The frame is prepared last, once it has its page, and the caller gets the outermost widget.
template <class Page>
PKCustomWidget& makeDetailsPanel(PKCustomWidget& parent, const PKPanelConfig& definition)
{
    auto& panel = parent.make<PKScrollingPanel>("panel");
    panel.setPanelConfig(&definition);
    auto& frame = panel.make<PKViewDialog>("frame", definition.defaultName());
    frame.make<Page>("page");
    frame.prepare();
    return panel;
}

template <class Console> PKCustomWidget& makeConsole(PKCustomWidget& parent, const PKPanelConfig& definition)
{
    // Both consoles need the same steps, so the class is the template's argument.
    auto& console = parent.make<Console>("panel");
    console.setPanelConfig(&definition);
    console.greet(definition.title());
    return console;
}
} // namespace

void registerPanels()
{
    registerPanel<PKCalendar5Config, PKCalendar5Panel>();
    registerPanel<PKDashboardConfig, PKDashboardPanel>();
    registerPanel<PKDashboard5Config, PKDashboard5Panel>();
    registerPanelCreator<PKAthleteSettingsPanelConfig>(makeDetailsPanel<PKAthleteSettingsPage>);
    registerPanelCreator<PKWorkoutSettingsPanelConfig>(makeDetailsPanel<PKWorkoutSettingsPage>);
    registerPanel<PKMapPanelConfig, PKMapPanel>();
    registerPanel<PKSensorDataPanelConfig, PKSensorDataPanel>();
    registerPanel<PKDocumentPanelConfig, PKDocumentPanel>();
    registerPanelCreator<PKAthleteConsolePanelConfig>(makeConsole<PKAthleteConsolePanel>);
    registerPanelCreator<PKWorkoutConsolePanelConfig>(makeConsole<PKWorkoutConsolePanel>);
}
