#pragma once

#include "widgets/entries/PKSegmentedWidget.h"

// A toggle for each of an athlete's sports, and before them "all", which is checked exactly when they all
// are. Raises "changed" with the name of the one clicked.
class PKSportFilterWidget : public PKSegmentedWidget {
public:
    PKSportFilterWidget(PKCustomWidget* parent, PKTagSet sports); // all checked

    const PKTagSet& sports() const { return _sports; }
    void setSportChecked(std::string_view sport, bool);
    PKTagSet selectedSports() const;

    bool sendAction(std::string_view sender, std::string_view action, std::string_view argument) override;

private:
    PKButtonWidget* segmentNamed(std::string_view) const;
    std::vector<PKButtonWidget*> sportSegments() const;
    void checkAll(bool);
    void updateAllSegment();

    PKTagSet _sports;
};
