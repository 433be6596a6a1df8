#pragma once

#include "online/wizard/pages/PKWizardPage.h"

// Each is also the name of its radio button and of the page that follows.
namespace InstallMode {
inline constexpr std::string_view fresh = "fresh";
inline constexpr std::string_view upgrade = "upgrade";
inline constexpr std::string_view sync = "sync";
} // namespace InstallMode

// Where the first athletes come from.
class PKInstallModeDialog : public PKWizardPage {
public:
    explicit PKInstallModeDialog(PKCustomWidget* frame);
    std::string_view mode() const;

private:
    void onInitialUpdate() override;
};
