#pragma once

#include "core/app/PKDevice.h"
#include "widgets/dialogs/PKDialogPageBase.h"

// Asks, once or for good, whose device was plugged in.
class PKGarminPage : public PKDialogPageBase {
public:
    // Has the new recordings in the device's folder imported. Answers the dialog's result, nothing when there
    // was none, and "cancel" when there is no athlete.
    static std::string run(std::string_view activityFolder, const PKDevice&, std::string_view extension);

    PKGarminPage(PKCustomWidget* parent, const PKDevice&);
    const PKActionMap& actionMap() const override;
    bool validate() override; // false while the library has no athlete

private:
    void fillPage(std::string_view);

    PKDevice _device;
};
