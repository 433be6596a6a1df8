#pragma once

#include "mainwindow/import/athleteChoice.h"
#include "widgets/dialogs/PKDialogPageBase.h"

// Asks for the athlete in a box whose list narrows to what is typed: a coach has hundreds.
class PKDroppedFilesPage : public PKDialogPageBase {
public:
    PKDroppedFilesPage(PKCustomWidget* parent, std::vector<std::string> paths);

    const PKActionMap& actionMap() const override;
    bool validate() override;
    std::string chosenAthlete() const; // her unique name; empty while the text names nobody

private:
    void fillPage(std::string_view);
    void narrowList(std::string_view);
    const AthleteChoice* choiceLabelled(std::string_view) const;

    std::vector<std::string> _paths;
    std::vector<AthleteChoice> _choices;
};

struct PKDroppedFilesDialog {
    // Has the files imported for an athlete, and asks for which when there are several. "cancel" when they
    // are not imported, else "close" after a question and nothing without one.
    static std::string run(const std::vector<std::string>& paths);
};
