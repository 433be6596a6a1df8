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

// Commits what was typed last here: the destructor of the base would do it too late, after the documents are
// closed.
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

const PKActionMap& PKChartConfigDialog::actionMap() const
{
    static constexpr PKActionEntry entries[] = {
        { "", "renewpicture", actionHandler<&PKChartConfigDialog::onRenewPicture> },
    };
    static const PKActionMap map { &PKModelessDialog::actionMap(), entries };
    return map;
}

void PKChartConfigDialog::onRenewPicture(std::string_view)
{
    _chart.renewPicture();
}

void PKChartConfigDialog::endDialog(std::string_view result)
{
    if (_hasEnded)
        return;
    const std::string ownResult(result);
    const auto alive = life().watch();
    // The picture is taken before the last edit is stored: any edit, even of an author's name, has the chart
    // built anew, which gives no picture meanwhile.
    const bool hasNewPicture = _chart.renewPicture();
    commitPending();
    if (!alive)
        return;
    if (!hasNewPicture)
        _chart.renewPicture();
    PKModelessDialog::endDialog(ownResult); // the destructor saves
}
