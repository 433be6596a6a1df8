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

namespace {

constexpr std::string_view splitKey = "split";
constexpr float explorerCharacters = 35;

float storedExplorerWidth(const PKTwoUpWidget& split)
{
    const double stored = parseDouble(storedViewSetting(split.name(), splitKey));
    return stored > split.minimumSize() ? float(stored) : characterWidths(explorerCharacters);
}

// What leaves a pane collapsed is not kept: the next start shows all of them.
void storeExplorerWidth(const PKTwoUpWidget& split, float width)
{
    if (width > split.minimumSize() && !split.isFirstCollapsed() && !split.isSecondCollapsed())
        storeViewSetting(split.name(), splitKey, formatStringLocale("%.0f", width));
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

void PKRootWidget::updateSplitButtons()
{
    setChecked(_mainBar.splitLeftButton(), _leftWidget.isVisible());
    setChecked(_mainBar.splitRightButton(), _rangeExplorer.isVisible());
    setChecked(_mainBar.splitBottomButton(), _lowerView && _lowerView->isVisible());
}

void PKRootWidget::onClientSplitChanged(std::string_view)
{
    updateSplitButtons();
    storeExplorerWidth(_clientSplit, _clientSplit.firstSize());
}

void PKRootWidget::onDocumentSplitChanged(std::string_view)
{
    updateSplitButtons();
    storeExplorerWidth(_documentSplit, _documentSplit.secondSize());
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

// A click has flipped its button, also where there is no pane to follow it.

void PKRootWidget::onSplitLeftClicked(std::string_view)
{
    if (_clientSplit.isFirstCollapsed())
        _clientSplit.expandFirst();
    else
        _clientSplit.collapseFirst();
    updateSplitButtons();
}

void PKRootWidget::onSplitRightClicked(std::string_view)
{
    toggleSecondPane(_documentSplit);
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
}
