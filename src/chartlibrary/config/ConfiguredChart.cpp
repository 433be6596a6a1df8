/*
 * Lets a dialog edit a chart's definition and keeps the chart, its athlete and the document shown
 * with it open meanwhile. An edit runs on a copy with converted units; if it reports a change, the
 * copy replaces the definition under the document's update mutex, is saved and is announced.
 * Whatever stores something asks isStillOpen first, which ends the dialog once the chart's file is
 * deleted. Renewing the picture just marks the chart as modified, so that a later saveChanges
 * writes it.
 */
#include "chartlibrary/config/ConfiguredChart.h"

#include "athlete/document/PKAthleteDocument.h"
#include "athlete/library/PKHomeDocument.h"
#include "charts/definitions/PKGraphConfig.h"
#include "charts/PKChartPane.h"
#include "core/app/PKNotices.h"
#include "core/documents/saveChanged.h"
#include "core/keys.h"
#include "widgets/contents/PKImage.h"
#include "widgets/PKCustomWidget.h"

#include <algorithm>

namespace {

// Asks the widget's pane for a document and opens that by its path; without a pane or a document
// the holder stays empty.
template <class Document>
OpenedDocument<Document> heldFromPane(const PKWidgetBase& widget, Document* (PKChartPane::*ask)() const)
{
    const PKChartPane* const pane = PKChartPane::of(widget);
    const Document* const document = pane ? (pane->*ask)() : nullptr;
    return document ? OpenedDocument<Document>(document->path()) : OpenedDocument<Document>();
}

// Asks a dashboard's tiles, too: it is not busy itself while they are.
bool showsSpinner(const PKWidgetBase& widget)
{
    const auto* const container = dynamic_cast<const PKCustomWidget*>(&widget);
    const auto spins = [](const PKWidgetBase* child) { return child->isVisible() && showsSpinner(*child); };
    return widget.isBusy() || (container && std::ranges::any_of(container->children(), spins));
}

} // namespace

ConfiguredChart::ConfiguredChart(
    PKWidgetBase& dialog, PKWidgetBase* chartWidget, const PKChartDocument& chart)
    : _dialog(dialog)
    , _widget(chartWidget)
    , _athlete(heldFromPane(dialog, &PKChartPane::currentAthleteDocument))
    , _shown(heldFromPane(dialog, &PKChartPane::document))
    , _chart(chart.path())
{
}

ConfiguredChart::~ConfiguredChart() = default;

// The folder of the chart tells its group: the workout's sport may have changed since the chart was opened.
std::string ConfiguredChart::sportGroup() const
{
    return _chart->documentType() == DocumentKind::workout ? _chart->relativeDirectory() : std::string();
}

std::unique_ptr<PKPanelConfig> ConfiguredChart::definition() const
{
    auto copy = _chart->configuration()->clone();
    if (auto* const graph = dynamic_cast<PKGraphConfig*>(copy.get()))
        graph->convertUnitsSystem(PKApp::current()->homeDocument()->unitSystem(), shownDocument());
    return copy;
}

std::unique_ptr<PKGraphConfig> ConfiguredChart::graph() const
{
    if (!dynamic_cast<const PKGraphConfig*>(_chart->configuration()))
        return nullptr;
    // The static cast relies on clone() keeping the type that was tested above.
    return std::unique_ptr<PKGraphConfig>(static_cast<PKGraphConfig*>(definition().release()));
}

bool ConfiguredChart::isStillOpen()
{
    // Without an athlete's document there is nobody to ask, and the chart counts as open.
    if (!_athlete || !_athlete->isChartDeleted(_chart->path()))
        return true;
    _chart->setModified(false); // or the last close would write the file again
    _dialog.postAction(_dialog.name(), "enddialog", "cancel");
    return false;
}

bool ConfiguredChart::change(const Edit& edit, int furtherNotice)
{
    if (!isStillOpen())
        return false;
    // Converting the units evaluates expressions, which must not happen under a lock.
    auto edited = definition();
    auto* const graph = dynamic_cast<PKGraphConfig*>(edited.get());
    if (graph)
        _units.meet(*graph, shownDocument());
    if (!edit(*edited))
        return false;
    if (graph)
        _units.joinOthers(*graph);
    {
        // The lock covers the exchange alone; saving and notices come after its release.
        PKUniqueLock lock("ConfiguredChart::change", _chart->updateMutex());
        _chart->setConfiguration(std::move(edited));
    }
    _wasChanged = true;
    saveChanged(*_chart); // the dialog may stay open for hours
    // Nothing may touch a member after this call, as a listener may have destroyed this object.
    notify(Notice::chartChanged | furtherNotice, std::make_unique<PKStringObject>(_chart->fileName()));
    return true;
}

void ConfiguredChart::notify(int notice, std::unique_ptr<PKObject> hint) const
{
    // A posted notice outlives this call and so takes the hint over; a broadcast borrows it, and
    // it dies with this method.
    if (_postsNotices)
        PKApp::current()->postNotification(notice, std::move(hint));
    else
        PKApp::current()->broadcastNotification(notice, hint.get());
}

void ConfiguredChart::saveChanges()
{
    if (isStillOpen() && _chart->isModified())
        saveChanged(*_chart);
}

bool ConfiguredChart::renewPicture()
{
    const bool canBeSeen = _widget && _widget->isVisibleInTree() && !showsSpinner(*_widget.get());
    // isStillOpen comes last, since asking it can end the dialog.
    if (!canBeSeen || !(_wasChanged || _chart->isModified()) || !isStillOpen())
        return false;
    const auto picture = _widget->renderImage();
    if (!picture)
        return false;
    {
        PKUniqueLock lock("ConfiguredChart::renewPicture", _chart->updateMutex());
        _chart->configuration()->setPreviewImage(picture.get());
    }
    // The picture went into the configuration in place, so the chart must be marked, or
    // saveChanges would pass it over.
    _chart->setModified(true);
    return true;
}
