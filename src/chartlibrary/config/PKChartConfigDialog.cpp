#include "chartlibrary/config/PKChartConfigDialog.h"

#include "chartlibrary/config/PKChartMainPage.h"

void PKChartConfigDialog::show(
    PKWidgetBase* owner, PKWidgetBase* chartWidget, PKChartDocument* chart, std::string_view tag)
{
    auto* const parent = dynamic_cast<PKCustomWidget*>(owner);
    if (!parent || !chart || !chart->configuration())
        return;
    auto dialog = std::make_unique<PKChartConfigDialog>(*parent, chartWidget, *chart);
    dialog->setName("chartconfig|" + parent->name());
    dialog->make<PKChartMainPage>("dialogpage", dialog->_chart, tag);
    open(std::move(dialog));
}

PKChartConfigDialog::PKChartConfigDialog(
    PKCustomWidget& owner, PKWidgetBase* chartWidget, const PKChartDocument& chart)
    : PKModelessDialog("Configure", &owner)
    , _chart(*this, chartWidget, chart)
{
}

// The base would commit too late: the documents are closed by then.
PKChartConfigDialog::~PKChartConfigDialog()
{
    _chart.postNotices();
    if (!_hasEnded)
        commitPending();
    _chart.saveChanges();
    _hasEnded = true;
    deletePeer();
    deleteChildren();
}

void PKChartConfigDialog::endDialog(std::string_view result)
{
    if (_hasEnded)
        return;
    const std::string ownResult(result);
    const auto alive = life().watch();
    commitPending();
    if (!alive)
        return;
    _chart.renewPicture();
    PKModelessDialog::endDialog(ownResult); // the destructor saves
}
