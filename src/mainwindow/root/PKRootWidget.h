#pragma once

#include "charts/PKChartPane.h"
#include "core/documents/OpenedDocument.h"
#include "widgets/PKRootWidgetBase.h"

#include <map>
#include <optional>
#include <set>

class PKChartDocument;
class PKExplorerWidget;
class PKIncomingFiles;
class PKLeftWidget;
class PKMainBarWidget;
class PKProgressHint;
class PKRangeItemBase;
class PKStaticWidget;
class PKTwoUpWidget;
class PKViewWidget;
class PKWorkoutCacheItem;

// All that the main window shows, and where the actions of its widgets end:
//
//     main bar
//     explorer     | main view  | range explorer
//     status lines | lower view |
//
// Exploring moves the explorer to the library or to an athlete. What is selected there is then shown: the
// root holds it open and builds the views for it. Wants the home document open, and starts where the user
// left off.
class PKRootWidget final : public PKRootWidgetBase, public PKChartPane {
public:
    PKRootWidget();
    ~PKRootWidget() override;

    PKMainBarWidget& mainBar() const { return _mainBar; }
    PKExplorerWidget& explorer() const;
    PKExplorerWidget& rangeExplorer() const { return _rangeExplorer; }
    PKViewWidget* mainView() const { return _mainView; } // null while no document is shown
    PKViewWidget* lowerView() const { return _lowerView; } // of the charts that the one above links to

    PKRootWidget* rootWidget() override { return this; }
    const PKActionMap& actionMap() const override;
    bool sendAction(std::string_view sender, std::string_view action, std::string_view argument) override;
    void onUpdate(int noticeFlags, const PKObject* hint) override;
    void layoutContent() override;
    void refresh() override;

    // The shown document (documents.cpp)
    PKDocumentBase* document() const override;
    PKAthleteDocument* currentAthleteDocument() const override; // without a document, the main bar's
    void setDocument(PKDocumentBase*) override;
    void showOpenFailure(std::string_view path, std::string_view reason) override;
    void closeCurrentDocument() override;
    // Holds the shown document while a command asks the user, as the pane may go elsewhere. Empty for another
    // kind.
    template <class Document> OpenedDocument<Document> holdShown() const
    {
        return dynamic_cast<Document*>(document()) ? OpenedDocument<Document>(document()->path())
                                                   : OpenedDocument<Document>();
    }

    // Navigation (navigation.cpp). The text is the uniform path of the library or of an athlete; after a tab
    // may follow the uniform relative path of what to select there, and after that a name, a start and a
    // length in seconds. An empty text lets go of every document.
    bool exploreTo(std::string_view text) override;
    bool exploreToWorkout(std::string_view path);
    void openLink(std::string_view link) override;
    void leaveFolder(std::string_view folder);
    void selectInExplorer(std::string_view key);
    void setRememberedSelection(std::string_view key) override;
    bool isWorkedIn() const override;
    // Counts how often the user himself went elsewhere or to a field of the views, or chose a tab, a range or
    // a mark, not where the program took him.
    unsigned userMoves() const { return _userMoves; }
    void countMove(std::string_view = {}); // unless the program makes it

    // Panes (splits.cpp)
    void onSplitLeft() { onSplitLeftClicked({}); } // both hide an explorer, or bring it back
    void onSplitRight() { onSplitRightClicked({}); }
    void showOnlyTopPane();
    void showOnlyBottomPane();
    void restoreAllPanes();

    // What charts and panels share (chartServices.cpp)
    std::vector<std::string> selectedRanges() const override;
    void addRangeToSelection(std::string_view rangeKey) override;
    std::vector<std::string> selectedSportTypes() const override;
    PKChartCursor cursor() const override; // the pinned one of the selected tab, or the last one shown
    void setCursor(const PKChartCursor&) override;
    bool isCursorTracking() const override;
    void setCursorTracking(bool) override;
    void selectChartTab(std::string_view chartFileName) override;
    void sendNotice(int flags, const PKObject* hint = nullptr) override { onUpdate(flags, hint); }
    std::string selectedChartKey() const;
    PKChartDocument* currentChartDocument() const;
    bool isHighlightingRanges() const;

    // Charts come into My Charts, and from there to the shown athlete (chartImport.cpp). All of these ask
    // before they replace anything, and tell the user what fails.
    bool importChartData(std::string_view fileName, std::string_view bytes, std::string& kind);
    bool importChartFile(std::string_view path, std::string& kind);
    // Imports all and opens the main chart, or in an archive that was renamed the first one.
    void openChartZip(std::string_view path, std::string_view mainChart);
    void checkoutCloudChart(std::string_view kind, std::string_view fileName);
    void openChartFile(std::string_view kind, std::string_view fileName);

    // Workouts and charts from outside; what is neither is named in a status line (import/droppedFiles.cpp)
    void openDroppedFiles(const std::vector<std::string>& paths);

private:
    // While one lives, what the explorer selects is not the user's doing.
    class ProgramMove {
    public:
        explicit ProgramMove(PKRootWidget& root)
            : _root(&root)
        {
            ++root._programMoves;
        }
        ~ProgramMove()
        {
            if (_root)
                --_root->_programMoves;
        }
        ProgramMove(const ProgramMove&) = delete;
        ProgramMove& operator=(const ProgramMove&) = delete;

    private:
        PKWeakPointer<PKRootWidget> _root;
    };

    void onRangeExplorerChanged(std::string_view);
    void onSportFilterChanged(std::string_view);

    // documents.cpp
    std::string shownSportGroup() const; // empty unless a workout is shown
    std::vector<std::string> shownChannels() const; // the same
    void letDocumentGo();
    void deleteViews();
    void showViewsAnew(std::string_view chartKey);
    void markShownWorkoutRead();
    void followWorkout();
    void followSport(std::string_view);
    void showMessage(std::string_view);
    void updateMainBar();
    void updatePickerCount();

    // navigation.cpp
    void restorePlace();
    void exploreForUser(std::string_view text); // later, when the caller has returned
    void requestDocument(std::string_view path);
    void followExplorer();
    void restoreLinkedRange();
    void onExplorerChanged(std::string_view path);
    void onRowClicked(std::string_view);
    void onExplorerDoubleClicked(std::string_view path);

    // splits.cpp
    enum class Fitting { Shrink, Grow };
    void arrangeSplits();
    void fitExplorers(Fitting);
    void refitExplorers();
    void updateSplitButtons();
    void onClientSplitDoubleClicked(std::string_view);
    void onDocumentSplitDoubleClicked(std::string_view);
    void onViewSplitDoubleClicked(std::string_view);
    void onClientSplitChanged(std::string_view);
    void onDocumentSplitChanged(std::string_view);
    void onViewSplitChanged(std::string_view);
    void onSplitLeftClicked(std::string_view);
    void onSplitBottomClicked(std::string_view);
    void onSplitRightClicked(std::string_view);

    // chartServices.cpp
    void releaseCursorsOfOtherRanges();
    void updateLowerView(int noticeFlags, const PKObject* hint);
    void showLowerView();
    void hideLowerView();

    // chartImport.cpp
    enum class ChartImport { Failed, Kept, Imported }; // Kept: the user prefers the one in My Charts
    bool canTakeCharts() const; // tells the user why not
    ChartImport takeChart(
        std::string_view fileName, std::string_view bytes, std::string& kind, std::string& error);
    std::shared_ptr<const PKWorkoutCacheItem> workoutToShow(const PKAthleteDocument&) const;
    std::string sportGroupForCheckout(std::string_view kind) const;
    void exploreToKind(std::string_view kind, const PKAthleteDocument&);

    // statusLines.cpp
    void showProgress(const PKProgressHint&);
    void closeStatusLine(std::string_view name);

    // burgerMenu.cpp
    void onBurgerButtonClicked(std::string_view);
    void onBurgerMenuClicked(std::string_view key);
    void onProductButtonClicked(std::string_view);

    // timers.cpp
    void startTimers();
    void restartSyncTimer();
    static void startSync();
    void onSyncTimer(std::string_view);
    void onChartExchangeTimer(std::string_view);
    void onUpdateChartsTimer(std::string_view);

    // commands/athleteCommands.cpp
    void newAthlete(std::string_view);
    void deleteAthlete(std::string_view);
    void moveAthleteToTrash(std::string_view path);
    void showAthleteMenu(std::string_view);
    void onAthletemenuClicked(std::string_view key);
    void onBackButtonClicked(std::string_view);
    using TileDialog = void (*)(PKCustomWidget*, PKAthleteDocument&);
    void openTileDialog(TileDialog);
    template <TileDialog run> void onTileClicked(std::string_view) { openTileDialog(run); }
    void onSyncCompleted(std::string_view);

    // commands/workoutCommands.cpp
    void newWorkout(std::string_view);
    void deleteWorkout(std::string_view);
    void trashWorkout(std::string_view path);
    void trashUnreadableWorkout(PKAthleteDocument&, const PKWorkoutCacheItem&);
    void showWorkoutMenu(std::string_view);
    void onWorkoutmenuClicked(std::string_view key);

    // commands/rangeCommands.cpp; the ranges are the shown document's
    std::vector<std::shared_ptr<PKRangeItemBase>> selectedRangeItems() const;
    void runRangeDialog(PKRangeItemBase&); // the caller holds the range
    void presentNewRange(PKRangeItemBase&);
    bool presentMarkAsRange();
    void endMark();
    void newAthleteRange(std::string_view);
    void newWorkoutRange(std::string_view);
    void editClickedRange(std::string_view);
    void editRange(std::string_view);
    void deleteRanges(std::string_view);
    void onSaveRange(std::string_view);
    void zoomViews(const std::function<void(PKViewWidget&)>&);
    void zoomRange(std::string_view);
    void zoomPrevious(std::string_view);
    void zoomAll(std::string_view);
    bool copyRangeSamples(std::string_view channel); // whether there were any
    void clearRangeSamples(std::string_view channel);
    void onRangePopup(std::string_view key);

    std::optional<OpenedDocument<PKDocumentBase>> _document;
    std::vector<std::string> _channels; // of the shown workout, for which the charts were adapted
    bool _isDocumentRequested = false; // the window has yet to open what the explorer selected
    unsigned _userMoves = 0;
    int _programMoves = 0;
    PKDate _day; // that the lists and tiles were made for
    PKChartCursor _cursor;
    std::map<std::string, PKChartCursor> _pinnedCursors; // of the shown document, by the tab's chart
    std::vector<std::string> _rangesAtCursor; // those selected, but for a mark
    std::string _chartToShow; // with the next document, for which it was opened
    std::set<std::string> _statusNames; // also of lines that were closed: they do not come back

    PKMainBarWidget& _mainBar;
    PKTwoUpWidget& _clientSplit;
    float _laidOutWidth = 0;
    PKLeftWidget& _leftWidget;
    PKStaticWidget& _messageText; // in place of the document split while no document is shown
    PKTwoUpWidget& _documentSplit;
    PKTwoUpWidget& _viewSplit;
    PKExplorerWidget& _rangeExplorer;
    PKViewWidget* _mainView = nullptr;
    PKViewWidget* _lowerView = nullptr;
    std::unique_ptr<PKIncomingFiles> _incomingFiles;
};
