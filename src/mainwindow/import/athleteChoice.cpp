/*
 * Holds the steps that the import dialogs share: checking that there is an athlete, listing the
 * athletes, opening the chosen one and remembering the choice. The unique name identifies an
 * athlete from one step to the next, while the label is for display. Callers need requireAthletes
 * first, because athleteChoices and openChosenAthlete use homeDocument() without testing it.
 */
#include "mainwindow/import/athleteChoice.h"

#include "athlete/document/PKAthleteDocument.h"
#include "athlete/library/PKHomeDocument.h"
#include "core/text/text.h"
#include "widgets/dialogs/PKDialogPageBase.h"
#include "widgets/entries/PKPullDownWidget.h"

namespace {
constexpr std::string_view importSettings = "importfiles";
constexpr std::string_view lastAthleteKey = "defaultathlete";
} // namespace

std::vector<AthleteChoice> athleteChoices()
{
    const PKApp& app = *PKApp::current();
    std::vector<AthleteChoice> choices;
    // Counts trimmed, lower-case names first, since a clash shows only after all are read. "Ann
    // Smith" in folder a1 and "ann smith" in a2 both count under "ann smith" and become "Ann Smith
    // (a1)" and "ann smith (a2)"; a lone "Bob" stays as he is.
    std::map<std::string, int> bearers;
    for (const auto& athlete : app.homeDocument()->athletes()) {
        std::string name = athlete->athleteName();
        trimText(name);
        ++bearers[app.lower(name)];
        choices.push_back({ athlete->uniqueName(), name });
    }
    for (AthleteChoice& choice : choices) {
        if (bearers[app.lower(choice.label)] > 1)
            choice.label += " (" + choice.uniqueName + ')';
    }
    return choices;
}

bool requireAthletes()
{
    PKApp& app = *PKApp::current();
    // A library that is not there counts as one without athletes.
    if (app.homeDocument() && app.homeDocument()->athleteCount())
        return true;
    app.showError("There are no athletes configured. Please create an athlete first.");
    return false;
}

void fillAthletePullDown(PKDialogPageBase& page)
{
    auto& pullDown = dynamic_cast<PKPullDownWidget&>(*page.childNamed("athlete"));
    // The unique name goes in as the value, because the pages pass what textForName("athlete")
    // gives on to openChosenAthlete.
    for (const AthleteChoice& choice : athleteChoices())
        pullDown.addItem(choice.uniqueName, choice.label);
}

OpenedDocument<PKAthleteDocument> openChosenAthlete(std::string_view uniqueName)
{
    PKApp& app = *PKApp::current();
    const std::string path = app.homeDocument()->athletePathFromUniqueName(uniqueName);
    // The athlete may have left the library while the dialog was open.
    if (path.empty()) {
        app.showError(formatString("The athlete %s is no longer in the library.", uniqueName));
        return {};
    }
    OpenedDocument<PKAthleteDocument> athlete(path);
    // A document that failed to open is still returned, so callers have to test it.
    if (!athlete)
        app.showError(formatString("Unable to open athlete %s. %s", uniqueName, athlete.error()));
    return athlete;
}

std::string lastChosenAthlete()
{
    return storedViewSetting(importSettings, lastAthleteKey);
}

void rememberChosenAthlete(std::string_view uniqueName)
{
    storeViewSetting(importSettings, lastAthleteKey, uniqueName);
}
