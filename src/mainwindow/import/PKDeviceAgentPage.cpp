/*
 * Takes paths joined by bars, settles which athlete they belong to and queues a thread that copies
 * them for that athlete. run puts the question only when the library does not offer exactly one
 * choice; the page then fills its pull-down on "initialupdate", and only the dialog result "close"
 * counts as consent. A cancelled dialog, an empty choice and an athlete that does not open all end
 * in "cancel", with nothing queued.
 */
#include "mainwindow/import/PKDeviceAgentPage.h"

#include "athlete/document/PKAthleteDocument.h"
#include "core/text/text.h"
#include "import/intake/PKCopyFilesThread.h"
#include "mainwindow/import/athleteChoice.h"
#include "mainwindow/root/PKRootWidget.h"
#include "widgets/dialogs/PKDialogFrameBase.h"

namespace {
constexpr std::string_view deviceAgentLayout
    = R"(title, PKStaticTextFieldWidget, 5, 1, 60, 1, center, "Import Files"
instructions, PKStaticWidget, 5, 2.5, 60, 2, left, "ZEQ4 received some files from Dudaze Razud. Please choose the athlete for these files and then click Import to continue."
athlete, PKPullDownWidget, 20, 5, 30, 1, , ""
cancel, PKButtonWidget, 22.5, 7, 10, 1.5, , "Cancel"
close, PKButtonWidget, 37.5, 7, 10, 1.5, , "Import"
)";

std::string askWhoseDownloads()
{
    PKRootWidget* const root = PKApp::current()->rootWidget();
    if (!root)
        return {};
    PKModalDialog dialog("Import from Dudaze Razud", root);
    const auto& page = dialog.make<PKDeviceAgentPage>("page");
    // The page was made inside the dialog, so its text has to be read before the dialog goes out
    // of scope.
    return dialog.runModal() == "close" ? page.textForName("athlete") : std::string();
}
} // namespace

PKDeviceAgentPage::PKDeviceAgentPage(PKCustomWidget* parent)
    : PKDialogPageBase(parent, deviceAgentLayout)
{
}

const PKActionMap& PKDeviceAgentPage::actionMap() const
{
    static constexpr PKActionEntry entries[] = {
        { "", "initialupdate", actionHandler<&PKDeviceAgentPage::fillPage> },
    };
    static const PKActionMap map { &PKDialogPageBase::actionMap(), entries };
    return map;
}

void PKDeviceAgentPage::fillPage(std::string_view)
{
    fillAthletePullDown(*this);
}

std::string PKDeviceAgentPage::run(std::string_view text)
{
    if (!requireAthletes())
        return "cancel";
    const auto choices = athleteChoices();
    const bool asks = choices.size() != 1;
    // front() is reached only with exactly one choice; none or several go to the dialog.
    const std::string athlete = asks ? askWhoseDownloads() : choices.front().uniqueName;
    // The opened document is dropped at once. Opening it tests that the athlete still exists and
    // loads, and openChosenAthlete has already told the user if not.
    if (athlete.empty() || !openChosenAthlete(athlete))
        return "cancel";

    PKApp& app = *PKApp::current();
    const auto paths = splitString(text, '|');
    app.log("Dudaze Razud: Will attempt to copy %u files to the Import folder for %s", unsigned(paths.size()),
        athlete);
    // The set drops repeated paths, while the log line above counts them: "a|b|a" is logged as 3
    // files and queued as two.
    app.queueThread(std::make_unique<PKCopyFilesThread>(athlete, std::set(paths.begin(), paths.end())));
    return asks ? "close" : "";
}
