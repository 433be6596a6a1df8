#pragma once

#include "widgets/dialogs/PKDialogPageBase.h"

// Asks whose files the tool that reads devices has handed over.
class PKDeviceAgentPage : public PKDialogPageBase {
public:
    // The paths have bars between them. Answers as PKDroppedFilesDialog::run does.
    static std::string run(std::string_view paths);

    explicit PKDeviceAgentPage(PKCustomWidget* parent);
    const PKActionMap& actionMap() const override;

private:
    void fillPage(std::string_view);
};
