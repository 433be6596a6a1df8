/*
 * Fills the hooks through which dialogs and core code reach the main window without including it.
 * The dialog hooks point straight at functions, while the core hooks pass their call on to the
 * root widget.
 */
#include "mainwindow/registerMainWindow.h"

#include "core/app/PKCoreHooks.h"
#include "mainwindow/commands/PKAthleteRangePage.h"
#include "mainwindow/commands/PKExportPage.h"
#include "mainwindow/commands/PKWorkoutRangePage.h"
#include "mainwindow/import/registerImportDialogs.h"
#include "mainwindow/root/PKRootWidget.h"
#include "widgets/dialogs/PKDialogHooks.h"

void registerMainWindow()
{
    registerImportDialogs();
    dialogHooks().runAthleteRangeDialog = runAthleteRangeDialog;
    dialogHooks().runWorkoutRangeDialog = runWorkoutRangeDialog;
    dialogHooks().runExportDialog = runExportDialog;

    PKCoreHooks& hooks = coreHooks();
    hooks.importChartData = [](std::string_view fileName, std::string_view bytes, std::string& kind) {
        // Looked up at each call instead of being captured, as the hooks are set whether or not a
        // root widget exists. Without one the import answers false, and the other hooks do
        // nothing.
        PKRootWidget* const root = PKApp::current()->rootWidget();
        return root && root->importChartData(fileName, bytes, kind);
    };
    hooks.openChartZip = [](std::string_view path, std::string_view mainChart) {
        if (PKRootWidget* const root = PKApp::current()->rootWidget())
            root->openChartZip(path, mainChart);
    };
    hooks.openChartFile = [](std::string_view kind, std::string_view fileName) {
        if (PKRootWidget* const root = PKApp::current()->rootWidget())
            root->openChartFile(kind, fileName);
    };
    hooks.leaveFolder = [](std::string_view folder) {
        if (PKRootWidget* const root = PKApp::current()->rootWidget())
            root->leaveFolder(folder);
    };
}
