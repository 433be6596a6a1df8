/*
 * Asks for which athlete the dropped files are meant, then queues their copying. The page keeps
 * one full, sorted list of choices; a "changed" from the box makes narrowList rebuild the visible
 * list from it, so deleting letters brings names back. The text in the box is the only record of
 * the choice, and choiceLabelled turns it into an athlete for narrowList, validate and
 * chosenAthlete alike. run leaves the question out when there is one athlete, and opens the
 * athlete before it queues anything.
 */
#include "mainwindow/import/PKDroppedFilesDialog.h"

#include "athlete/document/PKAthleteDocument.h"
#include "athlete/library/PKHomeDocument.h"
#include "import/intake/PKCopyFilesThread.h"
#include "mainwindow/root/PKRootWidget.h"
#include "widgets/dialogs/PKDialogFrameBase.h"
#include "widgets/entries/PKComboWidget.h"

#include <algorithm>

namespace {
constexpr std::string_view droppedFilesLayout = R"(instructions, PKStaticWidget, 5, 1, 60, 3, left, ""
athlete, PKComboWidget, 20, 4.5, 30, 1, , ""
cancel, PKButtonWidget, 22.5, 6.5, 10, 1.5, , "Cancel"
close, PKButtonWidget, 37.5, 6.5, 10, 1.5, , "Import"
)";

std::string askWhoseFiles(const std::vector<std::string>& paths)
{
    PKRootWidget* const root = PKApp::current()->rootWidget();
    // Without a root widget there is nothing to show the dialog on; run turns the empty answer
    // into "cancel".
    if (!root)
        return {};
    PKModalDialog dialog(paths.size() > 1 ? "Import Files" : "Import File", root);
    const auto& page = dialog.make<PKDroppedFilesPage>("page", paths);
    return dialog.runModal() == "close" ? page.chosenAthlete() : std::string();
}
} // namespace

PKDroppedFilesPage::PKDroppedFilesPage(PKCustomWidget* parent, std::vector<std::string> paths)
    : PKDialogPageBase(parent, droppedFilesLayout)
    , _paths(std::move(paths))
    , _choices(athleteChoices())
{
    // athleteChoices gives the library's order. Sorting here by label, whatever the case, makes a
    // long list easier to scan.
    std::ranges::sort(_choices, [](const AthleteChoice& a, const AthleteChoice& b) {
        return PKApp::current()->compareNoCase(a.label, b.label) < 0;
    });
}

const PKActionMap& PKDroppedFilesPage::actionMap() const
{
    static constexpr PKActionEntry entries[] = {
        { "", "initialupdate", actionHandler<&PKDroppedFilesPage::fillPage> },
        { "athlete", "changed", actionHandler<&PKDroppedFilesPage::narrowList> },
    };
    static const PKActionMap map { &PKDialogPageBase::actionMap(), entries };
    return map;
}

void PKDroppedFilesPage::fillPage(std::string_view)
{
    const PKApp& app = *PKApp::current();
    setTextForName("instructions",
        formatString(
            "To import %s, please choose an athlete and then click Import. You can filter the pull-down "
            "box by typing a partial name.",
            _paths.size() == 1 ? app.fileName(_paths.front())
                               : formatString("%u files", unsigned(_paths.size()))));
    if (const PKAthleteDocument* shown
        = app.rootWidget() ? app.rootWidget()->currentAthleteDocument() : nullptr) {
        // The last part of the shown athlete's folder path serves as the unique name. Without a
        // match the box stays empty and the user has to choose.
        const auto choice
            = std::ranges::find(_choices, app.fileName(shown->folderPath()), &AthleteChoice::uniqueName);
        if (choice != _choices.end())
            setTextForName("athlete", choice->label);
    }
    // Fills the list whether or not an athlete was preset; with an empty box it offers every
    // choice.
    narrowList({});
}

const AthleteChoice* PKDroppedFilesPage::choiceLabelled(std::string_view text) const
{
    // The whole label must match, apart from case: "ann" does not stand for "Ann Smith".
    // athleteChoices adds the unique name to names that several athletes bear, so the first match
    // is enough.
    const auto found = std::ranges::find_if(_choices, [&](const AthleteChoice& choice) {
        return PKApp::current()->compareNoCase(choice.label, text) == 0;
    });
    // The pointer leads into _choices, which must not change after the constructor while such a
    // pointer is in use.
    return found == _choices.end() ? nullptr : &*found;
}

void PKDroppedFilesPage::narrowList(std::string_view)
{
    // The layout has to keep a PKComboWidget under this name, as the cast to a reference throws
    // for any other type.
    auto& box = dynamic_cast<PKComboWidget&>(*childNamed("athlete"));
    const std::string typed = textForName("athlete");
    const AthleteChoice* const named = choiceLabelled(typed);
    if (named)
        box.setText(named->label); // in the label's case; an equal text raises nothing, so this does not loop
    box.nativeWidget()->removeAllItems();
    for (const AthleteChoice& choice : _choices) {
        // A complete label lifts the filter, so that the user can still pick somebody else. With
        // Ann Smith and Bob Smith, "bob" leaves one name, and "bob smith" lists both again.
        if (named || typed.empty() || PKApp::current()->findNoCase(choice.label, typed) >= 0)
            box.nativeWidget()->addItem(choice.label);
    }
}

std::string PKDroppedFilesPage::chosenAthlete() const
{
    const AthleteChoice* const choice = choiceLabelled(textForName("athlete"));
    return choice ? choice->uniqueName : std::string();
}

bool PKDroppedFilesPage::validate()
{
    // Text that merely narrows the list is not a choice yet, so "bob" is invalid where the label
    // is "Bob Smith".
    _valid = PKDialogPageBase::validate() && !chosenAthlete().empty();
    return _valid;
}

std::string PKDroppedFilesDialog::run(const std::vector<std::string>& paths)
{
    // Comes before the check for athletes, so that an empty list raises no error message.
    if (paths.empty())
        return {};
    if (!requireAthletes())
        return "cancel";
    PKApp& app = *PKApp::current();
    const auto choices = athleteChoices();
    const bool asks = choices.size() != 1;
    const std::string athlete = asks ? askWhoseFiles(paths) : choices.front().uniqueName;
    if (athlete.empty() || !openChosenAthlete(athlete))
        return "cancel";

    // Stored even when no question was asked. PKGarminPage preselects this athlete in its
    // pull-down.
    rememberChosenAthlete(athlete);
    app.log("Dropped Files: Will attempt to copy %u files to the Import folder for %s",
        unsigned(paths.size()), athlete);
    app.queueThread(std::make_unique<PKCopyFilesThread>(athlete, std::set(paths.begin(), paths.end())));
    return asks ? "close" : "";
}
