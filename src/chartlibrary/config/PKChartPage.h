#pragma once

#include "chartlibrary/config/ConfiguredChart.h"
#include "widgets/dialogs/PKDialogPageBase.h"

// For edits: stores the value, and answers whether it was a new one.
template <class Field, class Value> bool storeIfNew(Field& field, const Value& value)
{
    if (field == value)
        return false;
    field = value;
    return true;
}

// A page of the dialog that configures a chart. It keeps nothing of the definition: it reads a copy from
// chart(), and writes through commitChartChange alone.
class PKChartPage : public PKDialogPageBase {
public:
    PKChartPage(PKCustomWidget* parent, ConfiguredChart&, std::string_view layoutText);
    bool sendAction(std::string_view sender, std::string_view action, std::string_view argument) override;

protected:
    void buildWidgets() override;
    ConfiguredChart& chart() const { return _chart; }

    // Where the edit answers true, the chart is stored, marked and announced with Notice::chartChanged and
    // the further notice. The page may be gone afterwards: watch life(). What controls raise while
    // "initialupdate" fills them is no edit.
    bool commitChartChange(const ConfiguredChart::Edit&, int furtherNotice = 0);
    bool commitGraphChange(const std::function<bool(PKGraphConfig&)>&); // does nothing for other panels

    // The control of that name in the layout.
    template <class Widget = PKWidgetBase> Widget& control(std::string_view name) const
    {
        return dynamic_cast<Widget&>(*childNamed(name));
    }
    void setCheckedForName(std::string_view name, bool);
    void fitHeightToContent(std::string_view name, int mostLines);
    void fitDialog(); // after rows came, went or grew

private:
    ConfiguredChart& _chart;
    bool _isFilling = false;
};
