/*
 * Opens the workout that a panel's pane shows, and tells from a notice's flags and optional string
 * hint whether it concerns a given document or panel.
 */
#include "panels/panelNotices.h"

#include "charts/PKChartPane.h"
#include "core/app/PKNotices.h"
#include "widgets/PKCustomWidget.h"
#include "workout/document/PKWorkoutDocument.h"

OpenedDocument<PKWorkoutDocument> openShownWorkout(const PKCustomWidget& panel)
{
    const PKChartPane* const pane = PKChartPane::of(panel);
    const auto* const workout = pane ? dynamic_cast<PKWorkoutDocument*>(pane->document()) : nullptr;
    // No pane and a document of another type both end in an empty handle.
    return workout ? OpenedDocument<PKWorkoutDocument>(workout->path()) : OpenedDocument<PKWorkoutDocument>();
}

bool isChangeOfDocument(int noticeFlags, const PKObject* hint, const PKDocumentBase* document)
{
    const auto* const path = dynamic_cast<const PKStringObject*>(hint);
    // A hint that is not a string counts as naming no document.
    return (noticeFlags & Notice::documentChanged) && document && (!path || path->value == document->path());
}

bool isChangeOfDefinition(int noticeFlags, const PKObject* hint, const PKCustomWidget& panel)
{
    const auto* const name = dynamic_cast<const PKStringObject*>(hint);
    // An empty name also means all here, unlike an empty path above.
    return (noticeFlags & Notice::chartChanged)
        && (!name || name->value.empty()
            || (panel.panelConfig() && name->value == panel.panelConfig()->name()));
}
