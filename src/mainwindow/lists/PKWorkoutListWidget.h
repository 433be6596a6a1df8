#pragma once

#include "mainwindow/lists/FilterExpression.h"
#include "mainwindow/lists/PKExplorerListWidget.h"

class PKAthleteRangeItem;
class PKWorkoutCacheItem;

// An athlete's workouts, the newest first. The filter is the name of one of her ranges; else a tag, together
// with a condition or, where that selects nothing, with a part of the workouts' texts.
class PKWorkoutListWidget : public PKExplorerListWidget {
public:
    // Tells the parent to relist, as the filter's condition has been worked out.
    static constexpr std::string_view expressionAnswered = "expressionanswered";

    explicit PKWorkoutListWidget(PKCustomWidget* parent);

    void setFilter(const PKAthleteDocument&, std::string_view text); // relists
    bool matchesFilter(const PKWorkoutCacheItem&) const; // as of the last relist
    bool awaitsAnswer() const; // whether the filter's condition is still being worked out
    PKImage* sportImage(std::string_view sport) const;
    void clearList() override;
    void refresh() override;

private:
    bool hasDocument() const override { return _athlete; }
    Items listItems() override;
    void updateControls() override;
    int defaultRow() const override;
    void readFilter();

    const PKAthleteDocument* _athlete = nullptr;
    std::string _filter;
    std::shared_ptr<const PKAthleteRangeItem> _filterRange;
    FilterExpression _expression;
    PKTagSet _shownUntilAnswered;
    mutable std::map<std::string_view, std::unique_ptr<PKImage>> _sportImages; // by name, as far as needed
};
