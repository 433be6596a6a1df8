#include "athlete/library/PKHomeDocument.h"
#include "core/app/PKApp.h"
#include "mainwindow/explorer/PKExplorerWidget.h"
#include "mainwindow/lineHeights.h"
#include "mainwindow/mainbar/PKMainBarWidget.h"
#include "mainwindow/root/PKLeftWidget.h"
#include "mainwindow/root/PKRootWidget.h"
#include "mainwindow/root/PKTwoUpWidget.h"
#include "mainwindow/views/PKViewWidget.h"
#include "widgets/PKStaticWidget.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr std::string_view splitKey = "split";
constexpr float explorerCharacters = 35;
constexpr float explorersShare = 2 / 3.f; // of the window at most, to leave the charts the rest

float storedExplorerWidth(const PKTwoUpWidget& split)
{
    const double stored = parseDouble(storedViewSetting(split.name(), splitKey));
    return std::round(stored > split.minimumSize() ? float(stored) : characterWidths(explorerCharacters));
}

// Stores nothing while a pane is collapsed: the next start shows all of them.
void storeExplorerWidth(const PKTwoUpWidget& split)
{
    const float width = split.keptSize();
    if (width > split.minimumSize() && !split.isFirstCollapsed() && !split.isSecondCollapsed())
        storeViewSetting(split.name(), splitKey, formatStringLocale("%.0f", width));
}

// Whether a list is open, and no wider than it was stored: the user may have drawn it over the charts.
bool hasStoredWidth(const PKTwoUpWidget& split)
{
    return split.keptSize() >= split.minimumSize() && split.keptSize() <= storedExplorerWidth(split);
}

void toggleSecondPane(PKTwoUpWidget& split)
{
    if (split.isSecondCollapsed())
        split.expandSecond();
    else
        split.collapseSecond();
}

void setChecked(PKButtonWidget& button, bool isChecked)
{
    if (auto* peer = button.nativeWidget())
        peer->setChecked(isChecked);
}

} // namespace

void PKRootWidget::arrangeSplits()
{
    _clientSplit.setFirstSize(storedExplorerWidth(_clientSplit));
    _documentSplit.setSecondSize(storedExplorerWidth(_documentSplit));
    _viewSplit.setSplitRatio(0.5f);
    _documentSplit.setFirstView(&_viewSplit);
    _documentSplit.setSecondView(&_rangeExplorer);
    _documentSplit.setVisible(false);
    _clientSplit.setFirstView(&_leftWidget);
    _clientSplit.setSecondView(&_messageText);
}

// Narrows both lists in proportion to leave the charts room, and gives back what is stored as the window
// grows. What the user has made wider or narrower stays so until then.
void PKRootWidget::fitExplorers(Fitting fitting)
{
    std::vector<PKTwoUpWidget*> splits { &_clientSplit, &_documentSplit };
    std::erase_if(splits, [](const PKTwoUpWidget* split) { return !hasStoredWidth(*split); });
    float room = explorersShare * size().width, wanted = 0;
    for (const PKTwoUpWidget* split : splits) {
        room -= split->splitterThickness();
        wanted += storedExplorerWidth(*split);
    }
    for (PKTwoUpWidget* split : splits) {
        const float stored = storedExplorerWidth(*split);
        const float fitted
            = std::max(wanted > room ? std::floor(stored * room / wanted) : stored, split->minimumSize());
        split->setKeptSize(fitting == Fitting::Shrink ? std::min(split->keptSize(), fitted)
                                                      : std::max(split->keptSize(), fitted));
    }
}

// Fits a list that comes back, as its width may be from a window of another width.
void PKRootWidget::refitExplorers()
{
    const std::pair before(_clientSplit.keptSize(), _documentSplit.keptSize());
    fitExplorers(Fitting::Grow);
    fitExplorers(Fitting::Shrink);
    if (before != std::pair(_clientSplit.keptSize(), _documentSplit.keptSize()))
        _clientSplit.relayout();
}

void PKRootWidget::updateSplitButtons()
{
    setChecked(_mainBar.splitLeftButton(), _leftWidget.isVisible());
    setChecked(_mainBar.splitRightButton(), _rangeExplorer.isVisible());
    setChecked(_mainBar.splitBottomButton(), _lowerView && _lowerView->isVisible());
}

void PKRootWidget::onClientSplitChanged(std::string_view cause)
{
    updateSplitButtons();
    if (cause == PKTwoUpWidget::dragged)
        storeExplorerWidth(_clientSplit);
}

void PKRootWidget::onDocumentSplitChanged(std::string_view cause)
{
    updateSplitButtons();
    if (cause == PKTwoUpWidget::dragged)
        storeExplorerWidth(_documentSplit);
}

void PKRootWidget::onViewSplitChanged(std::string_view)
{
    updateSplitButtons();
}

void PKRootWidget::onClientSplitDoubleClicked(std::string_view)
{
    _clientSplit.collapseFirst();
}

void PKRootWidget::onDocumentSplitDoubleClicked(std::string_view)
{
    _documentSplit.collapseSecond();
}

void PKRootWidget::onViewSplitDoubleClicked(std::string_view)
{
    _viewSplit.collapseSecond();
}

// These update the buttons, as a click flips its own even without a pane to follow it.

void PKRootWidget::onSplitLeftClicked(std::string_view)
{
    if (_clientSplit.isFirstCollapsed()) {
        _clientSplit.expandFirst();
        refitExplorers();
    } else
        _clientSplit.collapseFirst();
    updateSplitButtons();
}

void PKRootWidget::onSplitRightClicked(std::string_view)
{
    toggleSecondPane(_documentSplit);
    if (!_documentSplit.isSecondCollapsed())
        refitExplorers();
    updateSplitButtons();
}

void PKRootWidget::onSplitBottomClicked(std::string_view)
{
    toggleSecondPane(_viewSplit);
    updateSplitButtons();
}

void PKRootWidget::showOnlyTopPane()
{
    _clientSplit.collapseFirst();
    _documentSplit.collapseSecond();
    _viewSplit.collapseSecond();
    _viewSplit.expandFirst();
}

void PKRootWidget::showOnlyBottomPane()
{
    _clientSplit.collapseFirst();
    _documentSplit.collapseSecond();
    _viewSplit.collapseFirst();
    _viewSplit.expandSecond();
}

void PKRootWidget::restoreAllPanes()
{
    for (PKTwoUpWidget* split : { &_clientSplit, &_documentSplit, &_viewSplit }) {
        split->expandSecond();
        split->expandFirst();
    }
    refitExplorers();
}
