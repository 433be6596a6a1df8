#pragma once

#include "mainwindow/commands/PKRangePage.h"

class PKWorkoutDocument;
class PKWorkoutRangeItem;

// Edits a range whose ends are expressions. A plain time is shown and typed as times are elsewhere.
class PKWorkoutRangePage : public PKRangePage {
public:
    PKWorkoutRangePage(PKCustomWidget* parent, PKWorkoutDocument&, PKWorkoutRangeItem&);
    const PKActionMap& actionMap() const override;

private:
    void onInitialUpdate(std::string_view);
    void onTimeCompleted(std::string_view);
    void markValidEnds();

    PKWorkoutDocument& _workout;
    PKWorkoutRangeItem& _interval;
};

// For a range of the shown workout. The caller holds the range. "cancel" when nothing was changed.
std::string runWorkoutRangeDialog(PKWidgetBase* parent, PKWorkoutRangeItem*);
