#pragma once

#include "widgets/dialogs/PKDialogFrameBase.h"

// What the upgrade's thread posts to the page.
namespace UpgradeAction {
inline constexpr std::string_view sender = "worker";
inline constexpr std::string_view title = "title";
inline constexpr std::string_view range = "range"; // "0,5000"
inline constexpr std::string_view value = "value";
inline constexpr std::string_view failures = "failures"; // the message that follows the main window
} // namespace UpgradeAction

class PKUpgradeProgressPage final : public PKDialogPageBase {
public:
    explicit PKUpgradeProgressPage(PKCustomWidget* parent);
    const PKActionMap& actionMap() const override;

private:
    void showTitle(std::string_view);
    void showRange(std::string_view);
    void showValue(std::string_view);
};

// All that there is of the program while the upgrade runs. Nobody can cancel it; its end brings the main
// window and the import of what was copied.
class PKUpgradeProgressDialog final : public PKModelessDialog {
public:
    PKUpgradeProgressDialog();
    const PKActionMap& actionMap() const override;
    void endDialog(std::string_view result) override;

private:
    void keepFailures(std::string_view message) { _failures = message; }

    std::string _failures;
};
