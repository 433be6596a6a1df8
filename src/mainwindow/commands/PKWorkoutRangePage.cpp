/*
 * Edits a workout range whose ends are stored in one time format and shown in another. shownEnd
 * converts for the fields and storedEnd converts back, and both leave expressions as they are.
 * When an end is completed, the page compares the converted texts with the stored ones, and only a
 * real change is evaluated, measured and saved.
 */
#include "mainwindow/commands/PKWorkoutRangePage.h"

#include "core/units/parseEntry.h"
#include "core/units/timeUnits.h"
#include "mainwindow/PKCommittingDialog.h"
#include "mainwindow/root/PKRootWidget.h"
#include "workout/document/PKWorkoutDocument.h"

namespace {

const PKUnits& shownTimeUnits()
{
    return PKApp::current()->unitsByName(UnitsKey::hhmmss);
}

// Writes a time in other units. A text that is not a time as the first units write it is an expression, and
// stays.
std::string convertTime(const std::string& text, const PKUnits& from, const PKUnits& to)
{
    // Parsing alone does not prove that a text is a plain time. The seconds are written back in
    // the same units, and only if that gives exactly the same text is it converted.
    const double seconds = from.parse(text);
    return !isMissingValue(seconds) && from.format(seconds) == text ? to.format(seconds) : text;
}

std::string shownEnd(const std::string& stored)
{
    return convertTime(stored, expressionDurationUnits(), shownTimeUnits());
}

// An end that was left alone keeps the fraction of a second that its field does not show.
std::string storedEnd(const std::string& typed, const std::string& before)
{
    // This has to come first. With 90.4 seconds stored, the field shows 90; converting that back
    // would store 90 and move the end, though nobody edited it.
    if (typed == shownEnd(before))
        return before;
    // Times that parseNamedTime understands are tried before the shown format. What neither
    // recognises is stored as typed, as an expression.
    if (const auto seconds = parseNamedTime(typed))
        return expressionDurationUnits().format(*seconds);
    return convertTime(typed, shownTimeUnits(), expressionDurationUnits());
}

} // namespace

PKWorkoutRangePage::PKWorkoutRangePage(
    PKCustomWidget* parent, PKWorkoutDocument& workout, PKWorkoutRangeItem& interval)
    : PKRangePage(parent, { "fromtime", "totime", "limit(500)" }, workout, interval)
    , _workout(workout)
    , _interval(interval)
{
}

const PKActionMap& PKWorkoutRangePage::actionMap() const
{
    using Page = PKWorkoutRangePage;
    // Unlike on the athlete's page, the name too waits until the entry is completed.
    static constexpr PKActionEntry entries[] = {
        { "", "initialupdate", actionHandler<&Page::onInitialUpdate> },
        { "name", Action::completed, actionHandler<&Page::onNameEdited> },
        { "fromtime", Action::completed, actionHandler<&Page::onTimeCompleted> },
        { "totime", Action::completed, actionHandler<&Page::onTimeCompleted> },
    };
    static const PKActionMap map { &PKDialogPageBase::actionMap(), entries };
    return map;
}

void PKWorkoutRangePage::onInitialUpdate(std::string_view)
{
    fillFields(shownEnd(_interval.fromText()), shownEnd(_interval.toText()));
    markValidEnds();
}

void PKWorkoutRangePage::markValidEnds()
{
    setLabelValid("fromtimelabel", _interval.evaluateFromText(_workout));
    setLabelValid("totimelabel", _interval.evaluateToText(_workout));
}

void PKWorkoutRangePage::onTimeCompleted(std::string_view)
{
    const std::string from = storedEnd(textForName("fromtime"), _interval.fromText());
    const std::string to = storedEnd(textForName("totime"), _interval.toText());
    // Leaving a field without changing it ends here, without recalculating or saving.
    if (!isEditableRange(_interval) || (from == _interval.fromText() && to == _interval.toText()))
        return;
    // The ends are stored before they are evaluated and measured, as both steps work from the
    // range. Saving comes last, so that it includes the new metrics.
    _interval.setFromText(from);
    _interval.setToText(to);
    markValidEnds();
    _interval.updateMetrics(_workout);
    endsChanged();
}

std::string runWorkoutRangeDialog(PKWidgetBase* parent, PKWorkoutRangeItem* range)
{
    PKRootWidget* const root = parent ? parent->rootWidget() : PKApp::current()->rootWidget();
    if (!root || !range)
        return {};
    // Held until the function returns, and declared before the dialog because the page refers to
    // the workout.
    const auto workout = root->holdShown<PKWorkoutDocument>();
    if (!workout)
        return {};
    PKCommittingDialog dialog(isEditableRange(*range) ? "Edit Workout Range" : "View Workout Range", root);
    const auto& page = dialog.make<PKWorkoutRangePage>("page", *workout, *range);
    const std::string result = dialog.runModal();
    // Read only after the dialog has ended, since ending it can still commit a last edit. Without
    // any save the caller gets "cancel", whichever way the dialog was closed.
    return page.hasSaved() ? result : "cancel";
}
