#pragma once

#include "athlete/document/PKAthleteDocument.h"
#include "mainwindow/lists/PKExplorerListWidget.h"

// An athlete's ranges of dates, with what she did in each in the chosen sports.
class PKAthleteRangeListWidget : public PKExplorerListWidget {
public:
    explicit PKAthleteRangeListWidget(PKCustomWidget* parent);

    void setFilter(const PKAthleteDocument&, std::string_view text, PKTagSet sports); // relists
    void clearList() override;

private:
    bool hasDocument() const override { return _athlete; }
    Items listItems() override;
    void updateControls() override;
    int defaultRow() const override;

    const PKAthleteDocument* _athlete = nullptr;
    std::string _filter;
    PKTagSet _sports;
};

// The athlete's ranges that are to be shown: first those that end latest, and of these the shortest.
PKAthleteDocument::Ranges listedAthleteRanges(const PKAthleteDocument&);
// "3/1/2018", "to", "3/7/2018"; none for a range that ends where it starts.
std::vector<std::string> dateRangeTexts(const PKDateRange&);
