/*
 * Gives the pages of the chart dialog a common way to edit and to take their size. Actions pass
 * through sendAction, which marks the time of the initial update, and commitChartChange refuses
 * edits during that time. Height changes go from the page to its parent and then to the dialog.
 */
#include "chartlibrary/config/PKChartPage.h"

#include "charts/definitions/PKGraphConfig.h"
#include "widgets/contents/PKFont.h"
#include "widgets/dialogs/PKDialogFrameBase.h"

#include <algorithm>
#include <cmath>

PKChartPage::PKChartPage(PKCustomWidget* parent, ConfiguredChart& chart, std::string_view layoutText)
    : PKDialogPageBase(parent, layoutText)
    , _chart(chart)
{
}

// Fits the height to the widgets: there is no margin, and an entry is higher than its row.
void PKChartPage::buildWidgets()
{
    PKDialogPageBase::buildWidgets();
    // Starting from the page's own height means that it can only grow: with a height of 100 and an
    // entry that ends at 104, it becomes 104.
    float bottom = frame().height;
    for (const PKWidgetBase* child : children())
        bottom = std::max(bottom, child->frame().bottom());
    setPageHeight(bottom);
}

bool PKChartPage::sendAction(std::string_view sender, std::string_view action, std::string_view argument)
{
    if (action != "initialupdate")
        return PKDialogPageBase::sendAction(sender, action, argument);
    const auto alive = life().watch();
    // The former value is kept, so that a nested initial update doesn't end the filling of the
    // outer one. The flag is put back only if the handler left the page alive.
    const bool wasFilling = std::exchange(_isFilling, true);
    const bool handled = PKDialogPageBase::sendAction(sender, action, argument);
    if (alive)
        _isFilling = wasFilling;
    return handled;
}

bool PKChartPage::commitChartChange(const ConfiguredChart::Edit& edit, int furtherNotice)
{
    // While filling, the edit isn't even run, and the caller gets the same false as for an edit
    // that changed nothing.
    return !_isFilling && _chart.change(edit, furtherNotice);
}

bool PKChartPage::commitGraphChange(const std::function<bool(PKGraphConfig&)>& edit)
{
    return commitChartChange([&](PKPanelConfig& definition) {
        auto* const graph = dynamic_cast<PKGraphConfig*>(&definition);
        return graph && edit(*graph);
    });
}

void PKChartPage::setCheckedForName(std::string_view name, bool isChecked)
{
    control<PKButtonWidget>(name).nativeWidget()->setChecked(isChecked);
}

void PKChartPage::fitHeightToContent(std::string_view name, int mostLines)
{
    const PKWidgetBase& entry = control(name);
    const float line = PKApp::current()->standardFont()->lineHeight();
    const float needed = entry.nativeWidget()->contentSize().height;
    // With a line of 16 and at most 5 lines, contents of 8, 40 and 200 give 16, 40 and 80.
    // mostLines must be at least 1, as std::clamp needs its bounds in order.
    const float height = std::round(std::clamp(needed, line, float(mostLines) * line));
    if (height == entry.frame().height)
        return;
    setItemHeight(name, height);
    fitDialog();
}

// Lays the dialog out around its pages, also while it is hidden: it is placed with the size that it has then.
void PKChartPage::fitDialog()
{
    // The parent goes first, so that the dialog measures its new size.
    parent()->relayout(true);
    if (PKDialogFrameBase* const dialog = dialogFrame())
        dialog->relayout(true);
}
