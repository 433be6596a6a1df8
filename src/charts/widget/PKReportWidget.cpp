/*
 * Fills a native text view with the tables of a report, group after group. The text lives in the
 * native peer alone: setReport() replaces it, clear() empties it, and refresh() hands over the
 * colours of the current palette. While there is no peer, setReport() and clear() do nothing.
 */
#include "charts/widget/PKReportWidget.h"

#include "core/app/PKApp.h"
#include "widgets/interfaceColors.h"

PKReportWidget::PKReportWidget(PKCustomWidget* parent)
    : PKTextEditWidget(parent)
{
    if (auto* peer = nativeWidget())
        peer->setWrapLines(false);
    makeReadOnly();
}

void PKReportWidget::setReport(const PKReport& report, float fontPercent)
{
    PKNativeTextEditWidget* const peer = nativeWidget();
    if (!peer)
        return;
    clear();
    peer->setFont(PKApp::current()->font(fontPercent, false, false, false));
    for (const PKReportGroup& group : report) {
        // Alignments belong to the peer, not to the text of a group. Without this, a group with
        // fewer columns would take over those of the group before.
        peer->clearColumnAlignments();
        for (size_t column = 0; column < group.alignments.size(); ++column)
            peer->setColumnAlignment(int(column), int(group.alignments[column]));
        peer->appendMarkup(group.text);
    }
}

void PKReportWidget::clear()
{
    if (auto* peer = nativeWidget())
        peer->setMarkup({});
}

void PKReportWidget::refresh()
{
    if (auto* peer = nativeWidget()) {
        const PKApp* const app = PKApp::current();
        peer->setBackgroundColor(app->paletteColor(InterfaceColor::view));
        peer->setAlternateBackgroundColor(app->paletteColor(InterfaceColor::alternateRow));
        peer->setTextColor(app->paletteColor(InterfaceColor::text));
    }
    repaint();
}
