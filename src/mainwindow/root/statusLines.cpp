/*
 * Keeps a line in the left widget for each named job: showProgress makes or updates it from a
 * hint, and closeStatusLine stops the job and deletes the line, at once or later.
 */
#include "core/app/PKNotices.h"
#include "import/intake/importReport.h"
#include "mainwindow/import/PKIncomingFiles.h"
#include "mainwindow/root/PKLeftWidget.h"
#include "mainwindow/root/PKRootWidget.h"
#include "mainwindow/root/PKStatusWidget.h"
#include "mainwindow/root/PKTwoUpWidget.h"

void PKRootWidget::showProgress(const PKProgressHint& hint)
{
    // A name stays in the set when its line is closed here, so a late hint finds no line and
    // returns instead of bringing it back.
    if (_statusNames.insert(hint.name()).second)
        _leftWidget.make<PKStatusWidget>(hint.name());
    auto* const line = dynamic_cast<PKStatusWidget*>(_leftWidget.childNamed(hint.name()));
    if (!line)
        return;
    const bool wasError = line->isError();
    line->showHint(hint);
    // One line for each error: a night of hourly syncs without a network would leave no room for the list.
    for (PKStatusWidget* other : _leftWidget.statusLines()) {
        if (other->isOutdatedBy(hint))
            _leftWidget.deleteChild(*other);
    }
    if (hint.removalDelay < 1)
        return closeStatusLine(hint.name());

    if (hint.removalDelay != missingFloat)
        PKApp::current()->startTimer(hint.name(), *this, hint.removalDelay, false);
    // Opens the pane only as the line turns into an error, so further hints do not reopen one that
    // the user has collapsed.
    if (line->isError() && !wasError)
        _clientSplit.expandFirst();
    _leftWidget.relayout();
}

void PKRootWidget::closeStatusLine(std::string_view name)
{
    auto* const line = dynamic_cast<PKStatusWidget*>(_leftWidget.childNamed(name));
    if (!line)
        return;
    if (const auto stopped = line->stopJob(); stopped && line->recurringTask() == importTask)
        _incomingFiles->tellOfRestAfter(stopped);
    _leftWidget.deleteChild(*line);
    _leftWidget.relayout();
}
