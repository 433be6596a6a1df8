#include "mainwindow/mainbar/tileDialogs.h"

#include "core/documents/OpenedDocument.h"
#include "mainwindow/mainbar/PKTileDialogPage.h"
#include "mainwindow/mainbar/tileSettings.h"
#include "widgets/dialogs/PKDialogFrameBase.h"

namespace {
// Its one button cancels, but there is nothing to take back: what was typed last counts as well.
class TileDialog : public PKModalDialog {
public:
    using PKModalDialog::PKModalDialog;
    void endDialog(std::string_view result) override
    {
        commitPending();
        PKModalDialog::endDialog(result);
    }
};

void runTileDialog(PKCustomWidget* parent, const PKAthleteDocument& shown, const TileSettings& tile)
{
    const OpenedDocument<PKAthleteDocument> athlete(shown.path());
    if (!athlete)
        return;
    TileDialog dialog(tile.title, parent);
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
