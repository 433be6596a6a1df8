#pragma once

#include "widgets/dialogs/PKDialogPageBase.h"

// Lists the colours that the platform itself names, for whoever picks colours for the interface.
class PKNativeColorPage : public PKDialogPageBase {
public:
    static void show(PKCustomWidget* parent);

    using PKDialogPageBase::PKDialogPageBase;
    const PKActionMap& actionMap() const override;

private:
    void parseLayout() override;
    void fillSwatches(std::string_view);
};
