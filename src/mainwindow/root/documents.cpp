#include "athlete/document/PKAthleteDocument.h"
#include "athlete/library/PKHomeDocument.h"
#include "athlete/library/PKSettingsDocument.h"
#include "core/app/PKNotices.h"
#include "core/channelTables.h"
#include "core/documents/saveChanged.h"
#include "mainwindow/explorer/PKExplorerWidget.h"
#include "mainwindow/mainbar/PKMainBarWidget.h"
#include "mainwindow/root/PKRootWidget.h"
#include "mainwindow/root/PKTwoUpWidget.h"
#include "mainwindow/views/PKViewWidget.h"
#include "widgets/entries/isBeingEdited.h"
#include "widgets/PKStaticWidget.h"
#include "workout/document/PKWorkoutDocument.h"

namespace {

PKAthleteDocument* athleteAround(PKDocumentBase* document)
{
    for (; document; document = document->parentDocument()) {
        if (auto* athlete = dynamic_cast<PKAthleteDocument*>(document))
            return athlete;
    }
    return nullptr;
}

// Saves a document in the background before the pane lets go of it: its last close would do so while the user
// waits.
void saveIfModified(PKDocumentBase* document)
{
    std::string error;
    if (document && document->isModified() && !document->saveDocument(error))
        PKApp::current()->log("Error saving %s: %s", document->path(), error);
}

// Only the list of athletes leaves the pane empty: among an athlete's workouts it falls back on her.
std::string_view whyNothingIsShown(const PKExplorerWidget& explorer)
{
    const auto* const home = dynamic_cast<const PKHomeDocument*>(explorer.document());
    if (!home)
        return {};
    if (home->athleteCount() == 0)
        return "Add an athlete with the + button below the list of athletes.";
    if (explorer.rowCount() > 0 && PKApp::current()->settingsDocument()->hasCrashedOften())
        return "ZEQ4 ended unexpectedly several times in a row, so it has not reopened what was shown "
               "last.\n\n"
               "Choose an athlete from the list to continue.";
    return "Choose an athlete from the list.";
}

} // namespace

PKDocumentBase* PKRootWidget::document() const
{
    return _document ? &**_document : nullptr;
}

PKAthleteDocument* PKRootWidget::currentAthleteDocument() const
{
    return document() ? athleteAround(document()) : _mainBar.document();
}

std::string PKRootWidget::shownSportGroup() const
{
    const auto* workout = dynamic_cast<const PKWorkoutDocument*>(document());
    return workout ? std::string(sportGroup(workout->sportType())) : std::string();
}

std::vector<std::string> PKRootWidget::shownChannels() const
{
    const auto* workout = dynamic_cast<const PKWorkoutDocument*>(document());
    return workout ? workout->channelNames() : std::vector<std::string>();
}

void PKRootWidget::setDocument(PKDocumentBase* next)
{
    const ProgramMove showing(*this);
    _isDocumentRequested = false;
    explorer().holdListUpdates(true);
    nativeWidget()->suspendRedraw();
    letDocumentGo();
    saveIfModified(PKApp::current()->homeBase());

    // Charts are an athlete's, so nothing else can be shown.
    if (PKAthleteDocument* const athlete = athleteAround(next)) {
        if (OpenedDocument<PKDocumentBase> opened(next->path()); opened)
            _document.emplace(std::move(opened));
        markShownWorkoutRead();
        if (next != athlete)
            restoreLinkedRange();
    }
    updateMainBar();
    _rangeExplorer.setDocument(document() ? document()->path() : std::string());
    if (document())
        showViewsAnew(std::exchange(_chartToShow, {}));
    else if (next)
        showOpenFailure(next->path(), {});
    else
        showMessage(whyNothingIsShown(explorer()));

    explorer().holdListUpdates(false);
    nativeWidget()->resumeRedraw();
    if (document())
        document()->startUpdateDocument();
}

void PKRootWidget::closeCurrentDocument()
{
    _isDocumentRequested = false;
    letDocumentGo();
    _rangeExplorer.setDocument({});
    _mainBar.releaseDocument();
}

void PKRootWidget::letDocumentGo()
{
    deleteViews(); // their dialogs may still store an edit
    saveIfModified(document());
    _document.reset();
    _pinnedCursors.clear(); // the next document may have no sample there
}

void PKRootWidget::deleteViews()
{
    hideLowerView();
    if (!_mainView)
        return;
    _mainView->raise("hide");
    _viewSplit.setFirstView(nullptr);
    _viewSplit.deleteChild(*std::exchange(_mainView, nullptr));
}

void PKRootWidget::showViewsAnew(std::string_view chartKey)
{
    deleteViews();
    _channels = shownChannels();
    _mainView = &_viewSplit.make<PKViewWidget>(
        "topview", *currentAthleteDocument(), document()->documentType(), shownSportGroup());
    updatePickerCount();
    _viewSplit.setFirstView(_mainView);
    _clientSplit.setSecondView(&_documentSplit);
    _mainView->rebuildTabs(chartKey);
    updateSplitButtons();
}

void PKRootWidget::markShownWorkoutRead()
{
    PKAthleteDocument* const athlete = athleteAround(document());
    if (!athlete || document() == athlete || athlete->setWorkoutRead(document()->relativePath()) == 0)
        return;
    athlete->setModified(true);
    athlete->sendDocumentChanged();
}

// Has the charts follow what the shown workout has become: a plan, for instance, whose ride has come in.
void PKRootWidget::followWorkout()
{
    const auto before = std::exchange(_channels, shownChannels());
    // The charts of another sport come later, as this notice may be from the very page on which the user has
    // chosen it.
    if (_mainView->sportGroup() != shownSportGroup())
        postAction(name(), "followsport", {});
    else if (_channels != before)
        sendNotice(Notice::channelsChanged); // in place, as the user may be typing beside them
    if (_channels != before)
        document()->startUpdateDocument(); // which finds the ranges of a ride
}

// Shows the charts of the workout's new sport in a new view, as soon as the user has stopped typing.
void PKRootWidget::followSport(std::string_view)
{
    if (!_mainView || _mainView->sportGroup() == shownSportGroup())
        return;
    if (isBeingEdited(_viewSplit))
        return PKApp::current()->startTimer("followsport", *this, 1, false);
    const ProgramMove following(*this);
    commitPending();
    showViewsAnew(selectedChartKey());
}

void PKRootWidget::showOpenFailure(std::string_view path, std::string_view reason)
{
    showMessage(formatString("Unable to open file %s", path)
        + (reason.empty() ? std::string() : formatString("\n\n%s", reason)));
}

void PKRootWidget::showMessage(std::string_view text)
{
    _messageText.setText(text);
    _clientSplit.setSecondView(&_messageText);
    updateSplitButtons();
}

void PKRootWidget::updateMainBar()
{
    auto* const explored = dynamic_cast<PKAthleteDocument*>(explorer().document());
    _mainBar.setDocument(document() ? currentAthleteDocument() : explored, explored != nullptr);
}

void PKRootWidget::updatePickerCount()
{
    const PKSettingsDocument* const settings = PKApp::current()->settingsDocument();
    if (!settings || !_mainView)
        return;
    const uint32_t count = settings->newLibraryChartCount(_mainView->kind());
    _mainView->setPickerText(count ? formatString("%u", count) : std::string());
}
