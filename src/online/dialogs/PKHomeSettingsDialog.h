#pragma once

#include "widgets/dialogs/PKDialogPageBase.h"

// The Preferences. Every choice counts at once, but for the library's location: that waits for the next
// start.
class PKHomeSettingsDialog : public PKDialogPageBase {
public:
    explicit PKHomeSettingsDialog(PKCustomWidget* frame);
    const PKActionMap& actionMap() const override;
    bool validate() override;

private:
    void onInitialUpdate(std::string_view);
    void onAppearanceChanged(std::string_view);
    void onUnitsChanged(std::string_view);
    void onWeekStartChanged(std::string_view);
    void onSyncChoiceChanged(std::string_view);
    void onUsageChanged(std::string_view);
    void onBrowse(std::string_view);
};

std::string runPreferencesDialog(PKWidgetBase* parent);
