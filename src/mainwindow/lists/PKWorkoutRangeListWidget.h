#pragma once

#include "mainwindow/lists/PKExplorerListWidget.h"

class PKWorkoutDocument;

// The whole of a workout, its laps and peaks, and the ranges that its owner has made.
class PKWorkoutRangeListWidget : public PKExplorerListWidget {
public:
    explicit PKWorkoutRangeListWidget(PKCustomWidget* parent);

    void setFilter(const PKWorkoutDocument&, std::string_view text); // relists
    void clearList() override;

private:
    bool hasDocument() const override { return _workout; }
    Items listItems() override;
    void updateControls() override;

    const PKWorkoutDocument* _workout = nullptr;
    std::string _filter;
};
