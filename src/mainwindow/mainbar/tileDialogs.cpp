/*
 * Opens the settings dialog of one of four tiles. The public functions differ only in the settings
 * they pass to runTileDialog, which returns when the dialog is closed.
 */
#include "mainwindow/mainbar/tileDialogs.h"

#include "core/documents/OpenedDocument.h"
#include "mainwindow/mainbar/PKTileDialogPage.h"
#include "mainwindow/mainbar/tileSettings.h"
#include "mainwindow/PKCommittingDialog.h"

namespace {
void runTileDialog(PKCustomWidget* parent, const PKAthleteDocument& shown, const TileSettings& tile)
{
    // Declared before the dialog and so destroyed after it, because the page keeps a reference to
    // the athlete. If the document does not open, no dialog appears.
    const OpenedDocument<PKAthleteDocument> athlete(shown.path());
    if (!athlete)
        return;
    PKCommittingDialog dialog(tile.title, parent);
    dialog.make<PKTileDialogPage>(tile.pageName, tile, *athlete);
    dialog.runModal();
}
} // namespace

void runCtlPreferencesDialog(PKCustomWidget* parent, PKAthleteDocument& athlete)
{
    runTileDialog(parent, athlete, ctlSettings);
}

void runAtlPreferencesDialog(PKCustomWidget* parent, PKAthleteDocument& athlete)
{
    runTileDialog(parent, athlete, atlSettings);
}

void runTsbPreferencesDialog(PKCustomWidget* parent, PKAthleteDocument& athlete)
{
    runTileDialog(parent, athlete, tsbSettings);
}

void runRampPreferencesDialog(PKCustomWidget* parent, PKAthleteDocument& athlete)
{
    runTileDialog(parent, athlete, rampSettings);
}
