#include "online/upgrade/PKUpgradeProgressDialog.h"

#include "core/app/PKApp.h"
#include "core/text/text.h"
#include "widgets/PKProgressWidget.h"

namespace {

constexpr std::string_view upgradeProgressLayout = R"(
title, PKStaticTextFieldWidget, 3, 1, 62, 1, center, "Preparing to Import Data"
progress, PKProgressWidget, 5, 3, 58, 1, , ""
margin, PKStaticWidget, 0, 4, 68, 1.5, , ""
)";

PKNativeProgressWidget* progressBarOf(const PKDialogPageBase& page)
{
    const auto* bar = dynamic_cast<PKProgressWidget*>(page.childNamed("progress"));
    return bar ? bar->nativeWidget() : nullptr;
}

} // namespace

PKUpgradeProgressPage::PKUpgradeProgressPage(PKCustomWidget* parent)
    : PKDialogPageBase(parent, upgradeProgressLayout)
{
}

const PKActionMap& PKUpgradeProgressPage::actionMap() const
{
    static constexpr PKActionEntry entries[] = {
        { UpgradeAction::sender, UpgradeAction::title, actionHandler<&PKUpgradeProgressPage::showTitle> },
        { UpgradeAction::sender, UpgradeAction::range, actionHandler<&PKUpgradeProgressPage::showRange> },
        { UpgradeAction::sender, UpgradeAction::value, actionHandler<&PKUpgradeProgressPage::showValue> },
    };
    static const PKActionMap map { &PKDialogPageBase::actionMap(), entries };
    return map;
}

void PKUpgradeProgressPage::showTitle(std::string_view title)
{
    setTextForName("title", title);
}

void PKUpgradeProgressPage::showRange(std::string_view range)
{
    const auto ends = splitQuotedFields(range);
    if (auto* bar = progressBarOf(*this); bar && ends.size() == 2)
        bar->setRange(parseDouble(ends[0]), parseDouble(ends[1]));
}

void PKUpgradeProgressPage::showValue(std::string_view value)
{
    if (auto* bar = progressBarOf(*this))
        bar->setValue(parseDouble(value));
}

PKUpgradeProgressDialog::PKUpgradeProgressDialog()
    : PKModelessDialog("ZEQ4", nullptr)
{
}

const PKActionMap& PKUpgradeProgressDialog::actionMap() const
{
    static constexpr PKActionEntry entries[] = {
        { UpgradeAction::sender, UpgradeAction::failures,
            actionHandler<&PKUpgradeProgressDialog::keepFailures> },
    };
    static const PKActionMap map { &PKModelessDialog::actionMap(), entries };
    return map;
}

void PKUpgradeProgressDialog::endDialog(std::string_view result)
{
    // Only the exit of the program ends this dialog by "cancel", and it wants no window.
    if (result == "close") {
        auto& app = *PKApp::current();
        // Leaves it to the main window to queue the import of what was copied. The window would cut off one
        // that runs already, and the workouts of that one would not be counted.
        app.newMainWindow();
        if (!_failures.empty()) // told when this has gone
            app.callWhenNobodyTypes([&app, message = _failures] { app.showError(message); });
    }
    PKModelessDialog::endDialog(result);
}
