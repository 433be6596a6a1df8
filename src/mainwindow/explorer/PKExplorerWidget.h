#pragma once

#include "core/documents/OpenedDocument.h"
#include "mainwindow/lists/PKExplorerListWidget.h"

class PKAthleteDocument;
class PKAthleteListWidget;
class PKAthleteRangeListWidget;
class PKComboWidget;
class PKSportFilterWidget;
class PKWorkoutListWidget;
class PKWorkoutRangeListWidget;

// A list with its filters, over a document that it holds open. Selection and filters are kept in the home
// document's view settings, under the explorer's name.
//
// Of documents it raises "changed" with the path of the selected athlete or workout, empty for none, and
// "doubleclicked" with an athlete's path. Of ranges it raises "changed" with nothing and "doubleclicked" with
// the range's identifier. What its lists, their buttons and its menus raise passes through it.
class PKExplorerWidget : public PKCustomWidget {
public:
    enum class Kind {
        Documents, // the athletes of the library, the workouts of an athlete
        Ranges // of an athlete or of a workout
    };
    PKExplorerWidget(PKCustomWidget* parent, Kind);
    ~PKExplorerWidget() override;

    PKDocumentBase* document() const; // null when there is none
    // Lists the document, selects what is stored for it and raises "changed", also when it is the one that
    // was listed. A stored athlete or workout is listed whatever the filter says. An empty path closes the
    // document; that and a failure, which answers false, raise nothing.
    bool setDocument(std::string_view path);
    void holdListUpdates(bool); // nests; "changed" comes with the last release

    // The selection (selection.cpp)
    PKExplorerListWidget* visibleList() const { return _visibleList; } // null before the first document
    int rowCount() const;
    int selectedRow() const; // -1 when none
    PKExplorerListWidget::Items selectedItems() const;
    PKTagSet selectedKeys() const; // paths below the document's folder, or identifiers of ranges
    bool selectRow(int); // -1 selects none
    bool selectKeys(const PKTagSet&); // whether a row matched; relists first for what is not listed yet
    void replaceRememberedSelection(std::string_view key); // the next relist lists it whatever the filter
    // The key of a document's selection in the view settings. An empty value means none.
    static std::string selectionSettingsKey(std::string_view relativePath);

    // The filters (filters.cpp)
    PKTagSet selectedSportTypes() const; // empty unless the document is an athlete

    const PKActionMap& actionMap() const override;
    void refresh() override;
    void onUpdate(int noticeFlags, const PKObject* hint) override;
    void layoutContent() override;

private:
    static constexpr std::string_view filterApplied = "filterapplied";

    PKAthleteDocument* athlete() const; // the document, if it is one
    std::vector<PKExplorerListWidget*> lists() const;
    void showList(PKExplorerListWidget&);
    void feedList();
    void updateLists();
    bool concernsDocument(const PKObject* hint) const;
    void onRelistDue(std::string_view);

    // selection.cpp
    PKTagSet storedSelection() const;
    void storeSelection(std::string_view);
    void storeRanges(const PKTagSet&);
    void selectMark();
    void restoreSelection();
    void forgetSelectedAthlete();
    // These are listed whatever the filter says. Of athletes and workouts it is the selected one, until she
    // selects another or gives a filter that it does not match. Where that filter takes long to be worked
    // out, it spares a workout whose charts or pages she has gone on to. Of ranges, these are those just
    // made.
    void rememberSelection(const PKTagSet&);
    bool matchesFilter(std::string_view key) const;
    std::string pathOfItem(const PKExplorerListItem&) const;
    void onDocumentSelected(std::string_view);
    void onRangeSelected(std::string_view);
    void updateRangeButtons();
    void onAthleteDoubleClicked(std::string_view);
    void onRangeDoubleClicked(std::string_view);

    // filters.cpp
    void updateFilters();
    void followDocument();
    void updateSportFilter();
    void deleteSportFilter();
    void updateDateFilter();
    void showFilterText(std::string_view);
    std::string filterSettingsKey() const;
    std::string appliedFilter() const;
    void onFilterChanged(std::string_view);
    void onTypingPaused(std::string_view);
    void onFilterCompleted(std::string_view);
    void onFilterApplied(std::string_view);
    void onSportFilterChanged(std::string_view);

    // rangeMenu.cpp
    void onRangePopup(std::string_view);

    const Kind _kind;
    std::optional<OpenedDocument<PKDocumentBase>> _document;
    std::string _filterText; // as last applied; the box may hold a newer one
    bool _ignoresFilterBox = false; // true while the program changes the box
    PKComboWidget* _filterBox = nullptr;
    PKSportFilterWidget* _sportFilter = nullptr;
    PKExplorerListWidget* _visibleList = nullptr;
    PKAthleteListWidget* _athleteList = nullptr;
    PKWorkoutListWidget* _workoutList = nullptr;
    PKAthleteRangeListWidget* _athleteRangeList = nullptr;
    PKWorkoutRangeListWidget* _workoutRangeList = nullptr;
};
