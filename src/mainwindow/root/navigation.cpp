/*
 * Moves the window between documents. exploreTo opens a place, gives it to the explorer, remembers
 * it for restorePlace and lets followExplorer request what is selected there, while exploreForUser
 * counts a user's move and posts the text instead of exploring at once. A link that leads
 * elsewhere travels as the explorer's stored selection: openLink sends it along with the athlete's
 * path, exploreTo stores it, and restoreLinkedRange reads it back when the workout is the current
 * document.
 */
#include "athlete/document/PKAthleteDocument.h"
#include "athlete/library/PKHomeDocument.h"
#include "athlete/library/PKSettingsDocument.h"
#include "core/app/PKApp.h"
#include "core/app/PKNotices.h"
#include "mainwindow/explorer/PKExplorerWidget.h"
#include "mainwindow/mainbar/PKMainBarWidget.h"
#include "mainwindow/root/PKRootWidget.h"
#include "mainwindow/root/PKTwoUpWidget.h"
#include "workout/document/PKWorkoutDocument.h"

#include <algorithm>

namespace {

constexpr std::string_view placeKey = "explore";

// The fields of a link, and of a selection that came from one
enum LinkField { linkedWorkout, linkName, linkStart, linkLength, linkFieldCount };

std::string selectionKeyOf(const PKDocumentBase& document)
{
    return PKExplorerWidget::selectionSettingsKey(document.relativePath());
}

// The count is tested first, as the fields are read by index. A stored selection that is just a
// path has one field instead of four and so leads nowhere.
bool leadsTo(const std::vector<std::string>& link, const PKDocumentBase& workout)
{
    const auto& app = *PKApp::current();
    return link.size() == linkFieldCount
        && app.comparePaths(app.fromUniformPath(link[linkedWorkout]), workout.relativePath()) == 0;
}

// False for a link to the whole workout.
bool selectLinkedRange(const std::vector<std::string>& link, PKWorkoutDocument& workout)
{
    // Callers must have had a yes from leadsTo, which proves that all four fields are there.
    const double length = parseDouble(link[linkLength]);
    if (nearlyEqual(length, 0))
        return false;
    workout.setTransientRange(parseDouble(link[linkStart]), length);
    if (const auto range = std::dynamic_pointer_cast<PKWorkoutRangeItem>(workout.transientRange()))
        range->updateMetrics(workout);
    return true;
}

// Does nothing for null or for a document that is not an athlete's, and posts a change only when
// setAthleteCacheFlag returns true.
void markVisited(const PKDocumentBase* explored)
{
    PKHomeDocument* const home = PKApp::current()->homeDocument();
    if (home && dynamic_cast<const PKAthleteDocument*>(explored)
        && home->setAthleteCacheFlag(explored->path(), true))
        home->postDocumentChanged();
}

} // namespace

void PKRootWidget::restorePlace()
{
    // The place is stored relative to the home document's folder, so it is joined to that folder
    // again here. Home is the fallback when nothing is stored or the place does not open.
    const auto& app = *PKApp::current();
    const PKHomeDocument& home = *app.homeDocument();
    const std::string place = app.fromUniformPath(storedViewSetting(name(), placeKey));
    // After a run of crashes, what was shown may be the reason.
    if (app.settingsDocument()->hasCrashedOften() || place.empty()
        || !exploreTo(app.toUniformPath(app.joinPath(home.folderPath(), place))))
        exploreTo(app.toUniformPath(home.path()));
}

bool PKRootWidget::exploreTo(std::string_view text)
{
    const auto& app = *PKApp::current();
    const ProgramMove exploring(*this);
    const std::string line(text.substr(0, text.find('\n')));
    // Without a tab, find gives npos, which is cut to the line's length: for "home" tab is 4, the
    // path is all of it, and the selection starts at min(5, 4) and is empty. A start beyond the
    // end would make substr throw.
    const size_t tab = std::min(line.find('\t'), line.size());
    const std::string path = app.fromUniformPath(line.substr(0, tab));
    const std::string selection = line.substr(std::min(tab + 1, line.size()));

    markVisited(explorer().document());
    if (path.empty()) {
        nativeWidget()->detachDocument();
        explorer().setDocument({});
        setDocument(nullptr);
        return true;
    }
    // Opens the new place before the old one closes: if both are the same athlete, she need not be read
    // again.
    const OpenedDocument<PKDocumentBase> place(path);
    nativeWidget()->detachDocument();
    if (!place) {
        updateMainBar();
        showOpenFailure(path, place.error());
        return false;
    }

    // Stored before the explorer gets the document, so that the setting is in place when
    // followExplorer asks for the selected keys.
    if (!selection.empty())
        storeViewSetting(explorer().name(), selectionKeyOf(*place), selection);
    explorer().setDocument(path);
    markVisited(&*place);
    place->startUpdateDocument();
    // Reached only when the place has opened, so one that fails is never remembered for the next
    // start.
    storeViewSetting(name(), placeKey, app.toUniformPath(place->relativePath()));
    updateMainBar();
    followExplorer();
    return true;
}

bool PKRootWidget::exploreToWorkout(std::string_view path)
{
    const auto& app = *PKApp::current();
    // The text is the athlete's path, a tab and the workout's path relative to the athlete's
    // folder. With that one field as the selection, no range is selected later.
    const std::string athlete = app.athleteDocumentPath(path);
    return !athlete.empty()
        && exploreTo(formatString("%s\t%s", app.toUniformPath(athlete),
            app.toUniformPath(app.relativePath(path, app.parentFolder(athlete)))));
}

void PKRootWidget::exploreForUser(std::string_view text)
{
    ++_userMoves;
    nativeWidget()->postExplore(text);
}

void PKRootWidget::leaveFolder(std::string_view folder)
{
    const auto& app = *PKApp::current();
    const PKDocumentBase* const held[]
        = { document(), explorer().document(), _rangeExplorer.document(), _mainBar.document() };
    // One held document inside the folder is enough to go home; widgets without a document are
    // skipped.
    if (std::ranges::any_of(held,
            [&](const PKDocumentBase* each) { return each && app.isPathInFolder(each->path(), folder); }))
        exploreTo(app.toUniformPath(app.homeDocument()->path()));
}

void PKRootWidget::followExplorer()
{
    const PKTagSet keys = explorer().selectedKeys();
    requestDocument(keys.empty()
            ? std::string()
            : PKApp::current()->joinPath(explorer().document()->folderPath(), *keys.begin()));
}

void PKRootWidget::requestDocument(std::string_view selectedPath)
{
    std::string path(selectedPath);
    if (const auto* athlete = dynamic_cast<const PKAthleteDocument*>(explorer().document());
        athlete && path.empty())
        path = athlete->path();
    // The shown document counts only while no request is pending. With A shown and B requested,
    // going back to A must post again, or B would still replace it.
    if (!_isDocumentRequested && document() && PKApp::current()->comparePaths(document()->path(), path) == 0)
        return;
    _isDocumentRequested = true;
    nativeWidget()->postAttachDocument(path);
}

void PKRootWidget::countMove(std::string_view)
{
    // A selection that changes while the program itself is moving is not the user's move.
    if (_programMoves == 0)
        ++_userMoves;
}

void PKRootWidget::onExplorerChanged(std::string_view path)
{
    countMove();
    requestDocument(path);
}

// Tries the selected row again, whose document may open by now: a click on it raises nothing else.
void PKRootWidget::onRowClicked(std::string_view)
{
    if (!document() && !_isDocumentRequested)
        followExplorer();
}

void PKRootWidget::onExplorerDoubleClicked(std::string_view path)
{
    exploreForUser(PKApp::current()->toUniformPath(path));
}

void PKRootWidget::selectInExplorer(std::string_view key)
{
    explorer().selectKeys({ std::string(key) });
}

void PKRootWidget::setRememberedSelection(std::string_view key)
{
    explorer().replaceRememberedSelection(key);
}

bool PKRootWidget::isWorkedIn() const
{
    return _viewSplit.nativeWidget()->hasFocus();
}

void PKRootWidget::openLink(std::string_view text)
{
    const auto& app = *PKApp::current();
    const PKAthleteDocument* const athlete = document() ? currentAthleteDocument() : nullptr;
    std::vector<std::string> link = splitString(text, '\t');
    // A link of three fields lacks the name, so the file name without its extension goes in at
    // index 1: workout, start, length becomes workout, name, start, length.
    if (link.size() == linkFieldCount - 1)
        link.insert(link.begin() + linkName,
            app.removeExtension(app.fileName(app.fromUniformPath(link[linkedWorkout]))));
    if (!athlete || link.size() != linkFieldCount)
        return;

    auto* const workout = dynamic_cast<PKWorkoutDocument*>(document());
    // Another workout is reached through its athlete, with the link as the selection; in the
    // current one the range can be selected right away.
    if (!workout || !leadsTo(link, *workout))
        exploreForUser(formatString("%s\t%s", app.toUniformPath(athlete->path()), joinStrings("\t", link)));
    else if (selectLinkedRange(link, *workout))
        sendNotice(Notice::transientRangeChanged);
}

// Selects the range that a link to this workout has left in the explorer's selection, but only once.
void PKRootWidget::restoreLinkedRange()
{
    auto* const workout = dynamic_cast<PKWorkoutDocument*>(document());
    if (!workout)
        return;
    // The parent's key is the one under which exploreTo stored the link, as it explored to the
    // athlete and not to the workout.
    const std::string key = selectionKeyOf(*workout->parentDocument());
    const auto link = splitString(storedViewSetting(explorer().name(), key), '\t');
    if (!leadsTo(link, *workout))
        return;
    // Cuts the stored link down to the workout's path. The workout stays selected, but leadsTo
    // refuses the single field next time, so the range is not forced on the user again.
    storeViewSetting(explorer().name(), key, link[linkedWorkout]);
    if (selectLinkedRange(link, *workout))
        storeViewSetting(_rangeExplorer.name(), selectionKeyOf(*workout), workout->transientRange()->name());
}
