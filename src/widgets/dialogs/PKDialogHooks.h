#pragma once

#include <functional>
#include <string>
#include <string_view>

class PKAthleteDocument;
class PKAthleteRangeItem;
class PKChartDocument;
class PKWidgetBase;
class PKWorkoutRangeItem;

// Dialogs that a higher room owns and a lower one opens. Each room fills in its own at start-up; a command
// whose hook is empty is disabled. A returned text is the action that ended the dialog.
struct PKDialogHooks {
    // The main window's
    std::function<std::string(PKWidgetBase* parent, PKAthleteRangeItem*)> runAthleteRangeDialog;
    std::function<std::string(PKWidgetBase* parent, PKWorkoutRangeItem*)> runWorkoutRangeDialog;
    // The types read "key|caption|key|caption". False when the user cancels.
    std::function<bool(PKWidgetBase* parent, std::string_view title, std::string_view fileName,
        std::string_view types, std::string& chosenPath, std::string& chosenType)>
        runExportDialog;

    // The chart library's. The tag names the row to select first; empty for the first row.
    std::function<void(
        PKWidgetBase* owner, PKWidgetBase* chartWidget, PKChartDocument*, std::string_view tag)>
        showChartConfigDialog;
    std::function<std::string(
        PKWidgetBase* parent, std::string_view kind, std::string_view source, std::string& chosenPath)>
        runChartLibraryDialog;

    // The online room's
    std::function<void()> runFirstTimeDialog; // returns at once; the wizard lives on
    std::function<std::string(PKWidgetBase* parent)> runPreferencesDialog;
    std::function<std::string(PKWidgetBase* parent)> runAboutDialog;
    std::function<std::string(PKWidgetBase* parent, PKAthleteDocument*)> runLinkAthleteDialog;
};
PKDialogHooks& dialogHooks();
