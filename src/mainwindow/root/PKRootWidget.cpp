/*
 * Builds the main window as nested splits, sends the named actions of its widgets to handler
 * methods and reacts to notices. An action comes in through sendAction, which closes status lines
 * itself and offers everything else to the widget's own handlers, the shown document and the
 * application. A notice comes in through onUpdate, which brings the root's own state up to date
 * before the base class gets it. Both paths have to keep apart what the user did, which countMove
 * counts, from what the program does under a ProgramMove.
 */
#include "mainwindow/root/PKRootWidget.h"

#include "core/app/PKNotices.h"
#include "mainwindow/explorer/PKExplorerWidget.h"
#include "mainwindow/import/PKIncomingFiles.h"
#include "mainwindow/lineHeights.h"
#include "mainwindow/mainbar/PKMainBarWidget.h"
#include "mainwindow/mainbar/tileDialogs.h"
#include "mainwindow/root/PKLeftWidget.h"
#include "mainwindow/root/PKTwoUpWidget.h"
#include "mainwindow/views/PKViewWidget.h"
#include "panels/panelNotices.h"
#include "widgets/PKStaticWidget.h"

namespace {
using Orientation = PKTwoUpWidget::Orientation;
using Resizing = PKTwoUpWidget::Resizing;

constexpr float mainBarLines = 4;
constexpr float messagePercent = 130;
constexpr std::string_view statusPrefix = "status"; // of every progress hint's name
} // namespace

// The members are initialised in the order the class declares them, whatever the order here. The
// declarations must therefore keep a split before the widgets made in it: _clientSplit before
// _leftWidget and _documentSplit, and _documentSplit before _viewSplit and _rangeExplorer.
PKRootWidget::PKRootWidget()
    : _mainBar(make<PKMainBarWidget>("maintoolbar"))
    , _clientSplit(make<PKTwoUpWidget>("clientsplit", Orientation::SideBySide, Resizing::KeepsFirst))
    , _leftWidget(_clientSplit.make<PKLeftWidget>("leftwidget"))
    , _messageText(_clientSplit.make<PKStaticWidget>("messagetext"))
    , _documentSplit(
          _clientSplit.make<PKTwoUpWidget>("documentsplit", Orientation::SideBySide, Resizing::KeepsSecond))
    , _viewSplit(
          _documentSplit.make<PKTwoUpWidget>("viewsplit", Orientation::Stacked, Resizing::InProportion))
    , _rangeExplorer(_documentSplit.make<PKExplorerWidget>("filterexplorer", PKExplorerWidget::Kind::Ranges))
    , _incomingFiles(std::make_unique<PKIncomingFiles>(*this))
{
    // The action map lists this name as the sender of "deleteathlete" and "trashworkout", and
    // sendAction compares it with the sender to recognise the timer of a status line.
    setName("root");
    setRootContent(std::make_unique<PKContent>());
    _messageText.setFont(PKApp::current()->font(messagePercent, false, false, false));
    _messageText.rootContent()->setVerticalAlignment(VerticalAlignment::Middle);
    _messageText.rootContent()->setHorizontalAlignment(HorizontalAlignment::Center);
    _messageText.rootContent()->setInsets({ lineHeights(2), 0, lineHeights(2), 0 });
    arrangeSplits();
    refresh();
    restorePlace();
    startTimers();
}

PKRootWidget::~PKRootWidget()
{
    // The panels go while their document is open and their pane still answers.
    deleteViews();
    deletePeer();
    // Done here and not left to a base destructor, in which the members of this class are gone and
    // virtual calls no longer reach its overrides.
    deleteChildren();
}

PKExplorerWidget& PKRootWidget::explorer() const
{
    return _leftWidget.explorer();
}

// Ties a sender's name and an action to a method. The names must match the ones the widgets were
// made with, such as "viewsplit" in the constructor: a wrong one still compiles, but its action no
// longer finds the method.
const PKActionMap& PKRootWidget::actionMap() const
{
    static constexpr PKActionEntry entries[] = {
        { "clientsplit", "doubleclicked", actionHandler<&PKRootWidget::onClientSplitDoubleClicked> },
        { "documentsplit", "doubleclicked", actionHandler<&PKRootWidget::onDocumentSplitDoubleClicked> },
        { "viewsplit", "doubleclicked", actionHandler<&PKRootWidget::onViewSplitDoubleClicked> },
        { "clientsplit", "changed", actionHandler<&PKRootWidget::onClientSplitChanged> },
        { "documentsplit", "changed", actionHandler<&PKRootWidget::onDocumentSplitChanged> },
        { "viewsplit", "changed", actionHandler<&PKRootWidget::onViewSplitChanged> },
        { "splitleft", "clicked", actionHandler<&PKRootWidget::onSplitLeftClicked> },
        { "splitbottom", "clicked", actionHandler<&PKRootWidget::onSplitBottomClicked> },
        { "splitright", "clicked", actionHandler<&PKRootWidget::onSplitRightClicked> },

        { "zeq4button", "clicked", actionHandler<&PKRootWidget::onProductButtonClicked> },
        { "burgerbutton", "clicked", actionHandler<&PKRootWidget::onBurgerButtonClicked> },
        { "burgermenu", "clicked", actionHandler<&PKRootWidget::onBurgerMenuClicked> },

        { "explorerwidget", "changed", actionHandler<&PKRootWidget::onExplorerChanged> },
        { "explorerwidget", "doubleclicked", actionHandler<&PKRootWidget::onExplorerDoubleClicked> },
        { "filterexplorer", "changed", actionHandler<&PKRootWidget::onRangeExplorerChanged> },
        { "sportfilterwidget", "changed", actionHandler<&PKRootWidget::onSportFilterChanged> },
        { "menubar", "changed", actionHandler<&PKRootWidget::countMove> }, // to another tab
        { "", "followsport", actionHandler<&PKRootWidget::followSport> },

        { "athletelist", "clicked", actionHandler<&PKRootWidget::onRowClicked> },
        { "athletelist", "gridadd", actionHandler<&PKRootWidget::newAthlete> },
        { "athletelist", "griddelete", actionHandler<&PKRootWidget::deleteAthlete> },
        { "athletelist", "gridmenu", actionHandler<&PKRootWidget::showAthleteMenu> },
        { "athletemenu", "clicked", actionHandler<&PKRootWidget::onAthletemenuClicked> },
        { "root", "deleteathlete", actionHandler<&PKRootWidget::moveAthleteToTrash> },
        { "backbutton", "clicked", actionHandler<&PKRootWidget::onBackButtonClicked> },
        { "ctlbutton", "clicked", actionHandler<&PKRootWidget::onTileClicked<runCtlPreferencesDialog>> },
        { "atlbutton", "clicked", actionHandler<&PKRootWidget::onTileClicked<runAtlPreferencesDialog>> },
        { "tsbbutton", "clicked", actionHandler<&PKRootWidget::onTileClicked<runTsbPreferencesDialog>> },
        { "rampbutton", "clicked", actionHandler<&PKRootWidget::onTileClicked<runRampPreferencesDialog>> },

        { "workoutlist", "clicked", actionHandler<&PKRootWidget::onRowClicked> },
        { "workoutlist", "gridadd", actionHandler<&PKRootWidget::newWorkout> },
        { "workoutlist", "griddelete", actionHandler<&PKRootWidget::deleteWorkout> },
        { "workoutlist", "gridmenu", actionHandler<&PKRootWidget::showWorkoutMenu> },
        { "workoutmenu", "clicked", actionHandler<&PKRootWidget::onWorkoutmenuClicked> },
        { "root", "trashworkout", actionHandler<&PKRootWidget::trashWorkout> },

        { "athleterangelist", "gridadd", actionHandler<&PKRootWidget::newAthleteRange> },
        { "athleterangelist", "griddelete", actionHandler<&PKRootWidget::deleteRanges> },
        { "athleterangelist", "doubleclicked", actionHandler<&PKRootWidget::editClickedRange> },
        { "workoutrangelist", "gridadd", actionHandler<&PKRootWidget::newWorkoutRange> },
        { "workoutrangelist", "griddelete", actionHandler<&PKRootWidget::deleteRanges> },
        { "workoutrangelist", "doubleclicked", actionHandler<&PKRootWidget::editClickedRange> },
        { "rangepopup_rhe", "clicked", actionHandler<&PKRootWidget::onRangePopup> },

        { "CobaltmeadowsSyncThread", "completed", actionHandler<&PKRootWidget::onSyncCompleted> },
        { "", "synctimer", actionHandler<&PKRootWidget::onSyncTimer> },
        { "", "chartexchangetimer", actionHandler<&PKRootWidget::onChartExchangeTimer> },
        { "", "updatecharts", actionHandler<&PKRootWidget::onUpdateChartsTimer> },
    };
    static const PKActionMap map { &PKCustomWidget::actionMap(), entries };
    return map;
}

// Returns whether anyone handled the action. Handling does not stop it: widget, document and
// application are asked in turn, except for the actions of status lines, which end here.
bool PKRootWidget::sendAction(std::string_view sender, std::string_view action, std::string_view argument)
{
    // The handlers may delete whoever owns these texts.
    const std::string ownSender(sender), ownAction(action), ownArgument(argument);
    // The button of a line comes as the sender, its timer as the action. So "statussync" with
    // "clicked", and "root" with "statussync", both close the line "statussync". Another widget
    // with this prefix in its name would have its "clicked" taken here too.
    const bool isStatusButton = sender.starts_with(statusPrefix) && action == "clicked";
    const bool isStatusTimer = sender == name() && action.starts_with(statusPrefix);
    if (isStatusButton || isStatusTimer) {
        closeStatusLine(isStatusButton ? ownSender : ownAction);
        return true;
    }
    // A handler may delete the root itself. Then the document can no longer be asked, but the
    // application still gets the action, as that call needs only the local copies.
    const auto alive = life().watch();
    bool isHandled = PKWidgetBase::sendAction(ownSender, ownAction, ownArgument);
    if (alive && document())
        isHandled |= document()->sendAction(ownSender, ownAction, ownArgument);
    // Stands before the || so that it is called even when the action is already handled.
    return PKApp::current()->sendAction(ownSender, ownAction, ownArgument) || isHandled;
}

void PKRootWidget::onRangeExplorerChanged(std::string_view)
{
    // The cursors are released before the notice goes out, so whoever asks for the cursor in
    // answer to it gets one that fits the new selection.
    countMove();
    releaseCursorsOfOtherRanges();
    sendNotice(Notice::rangeSelectionChanged);
}

void PKRootWidget::onSportFilterChanged(std::string_view)
{
    sendNotice(Notice::sportOrDayChanged);
}

void PKRootWidget::onUpdate(int noticeFlags, const PKObject* hint)
{
    // A notice that arrives on another thread is dropped, not queued, as what follows works on
    // widgets.
    if (!PKApp::current()->isMainThread())
        return;
    if (noticeFlags & Notice::transientRangeChanged) // only the user marks
        countMove();
    // Comes after the mark is counted, because a move made while this object lives is taken for
    // the program's. It lives to the end of the method, so selections that change during the
    // updates below do not count as the user's.
    const ProgramMove relisting(*this);
    if (noticeFlags & Notice::newChartCountChanged)
        updatePickerCount();
    if (const auto* progress = dynamic_cast<const PKProgressHint*>(hint);
        progress && noticeFlags & Notice::progress)
        showProgress(*progress);
    if (noticeFlags & Notice::unitsOrWeekChanged && document() && document()->parentDocument())
        document()->parentDocument()->updateFromChildDocument(*document());
    if (_mainView && isChangeOfDocument(noticeFlags, hint, document()))
        followWorkout();
    if (noticeFlags & Notice::documentChanged)
        markShownWorkoutRead(); // a plan is new again when its ride has come in
    // cursor() prefers the pinned cursor of the selected tab and falls back on _cursor, so without
    // a pin this changes nothing.
    if (noticeFlags & Notice::selectedChartChanged)
        _cursor = cursor(); // a tab without a pinned one goes on from what was shown last
    if (noticeFlags & (Notice::chartChanged | Notice::linkedChartsChanged | Notice::selectedChartChanged))
        updateLowerView(noticeFlags, hint);
    PKCustomWidget::onUpdate(noticeFlags, hint);
}

void PKRootWidget::layoutContent()
{
    PKCustomWidget::layoutContent();
    const PKSize whole = size();
    // The new width is stored before the explorers are fitted, so a layout that the fitting sets
    // off sees no change and does not fit again. The first layout, from 0 to 1200, shrinks; 1200
    // to 1400 grows; 1400 to 1000 shrinks.
    if (const float before = std::exchange(_laidOutWidth, whole.width); before != whole.width)
        fitExplorers(before > 0 && whole.width > before ? Fitting::Grow : Fitting::Shrink);
    const float barHeight = std::round(lineHeights(mainBarLines));
    _mainBar.setFrame({ 0, 0, whole.width, barHeight });
    // In a window 50 high under a bar of 72 the split gets 0, not -22.
    _clientSplit.setFrame({ 0, barHeight, whole.width, std::max(0.f, whole.height - barHeight) });
}

void PKRootWidget::refresh()
{
    PKCustomWidget::refresh();
    rootContent()->setFillColor(PKApp::current()->paletteColor(InterfaceColor::view));
    rootContent()->setTextColor(PKApp::current()->paletteColor(InterfaceColor::text));
}
