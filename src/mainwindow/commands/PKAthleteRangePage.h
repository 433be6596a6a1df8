#pragma once

#include "mainwindow/commands/PKRangePage.h"

class PKAthleteDocument;
class PKAthleteRangeItem;

// Its ends are expressions for the first and the last day, stored as they are typed.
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

// For a range of the pane's athlete, which the caller holds.
std::string runAthleteRangeDialog(PKWidgetBase* parent, PKAthleteRangeItem*);
