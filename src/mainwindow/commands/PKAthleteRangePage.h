#pragma once

#include "mainwindow/commands/PKRangePage.h"

class PKAthleteDocument;
class PKAthleteRangeItem;

// Edits a range by expressions for its first and last day, which are stored as they are typed.
class PKAthleteRangePage : public PKRangePage {
public:
    PKAthleteRangePage(PKCustomWidget* parent, PKAthleteDocument&, PKAthleteRangeItem&);
    const PKActionMap& actionMap() const override;

private:
    void onInitialUpdate(std::string_view);
    void markValidEnds();
    void onDateCompleted(std::string_view);

    PKAthleteDocument& _athlete;
    PKAthleteRangeItem& _days;
};

// For a range of the pane's athlete. The caller holds the range.
std::string runAthleteRangeDialog(PKWidgetBase* parent, PKAthleteRangeItem*);
