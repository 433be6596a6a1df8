/*
 * Opens a modal window with a line for each colour of the platform, its name on the left and a
 * swatch filled with it on the right. The list is walked twice: parseLayout composes the layout
 * table from it, and "initialupdate" fills the swatches once the widgets exist. The swatches are
 * found again by names made from the index, so both walks have to meet the colours in the same
 * order.
 */
#include "widgets/dialogs/PKNativeColorPage.h"

#include "core/app/PKApp.h"
#include "core/text/formatString.h"
#include "widgets/dialogs/PKDialogFrameBase.h"
#include "widgets/PKStaticWidget.h"

namespace {
// Calls the operation with each colour that the platform names.
template <class Operation> void forEachNativeColor(Operation operation)
{
    std::string name;
    PKColor color;
    // The first index that nativeColor refuses ends the list.
    for (int index = 0; PKApp::current()->nativeColor(index, name, color); ++index)
        operation(formatString("color%u", index), name, color);
}
} // namespace

void PKNativeColorPage::show(PKCustomWidget* parent)
{
    PKModalDialog dialog("Show Native Colors", parent);
    dialog.make<PKNativeColorPage>("page");
    dialog.runModal();
}

const PKActionMap& PKNativeColorPage::actionMap() const
{
    static constexpr PKActionEntry entries[] = {
        { "", "initialupdate", actionHandler<&PKNativeColorPage::fillSwatches> },
    };
    static const PKActionMap map { &PKDialogPageBase::actionMap(), entries };
    return map;
}

void PKNativeColorPage::parseLayout()
{
    _layoutText.clear();
    // With three colours the lines begin at 0.5, 1.5 and 2.5, and the button at 4, half a row
    // below the last line.
    float row = 0.5f;
    forEachNativeColor([&](const std::string& swatch, const std::string& name, const PKColor&) {
        _layoutText += layoutRow(
            swatch + "label", "PKStaticTextFieldWidget", { 1, row, 30, 1 }, "right|middle", name);
        _layoutText += layoutRow(swatch, "PKStaticTextFieldWidget", { 31, row, 8, 1 });
        ++row;
    });
    // A window that nothing closes would hold up the program.
    _layoutText += layoutRow("cancel", "PKButtonWidget", { 29, row + 0.5f, 10, 1 }, {}, "Close");
    PKDialogPageBase::parseLayout();
}

void PKNativeColorPage::fillSwatches(std::string_view)
{
    forEachNativeColor([&](const std::string& swatch, const std::string&, const PKColor& color) {
        if (auto* widget = dynamic_cast<PKStaticWidget*>(childNamed(swatch)))
            widget->setFillColor(color);
    });
}
