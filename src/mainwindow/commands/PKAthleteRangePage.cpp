/*
 * Lets the user edit an athlete's range by the texts of its first and last day. The base page
 * fills the fields and handles the name; this one stores the dates, marks them as valid or not,
 * recalculates the metrics and then has the base save. The dialog function at the end finds the
 * athlete and holds the document while the page is open.
 */
#include "mainwindow/commands/PKAthleteRangePage.h"

#include "athlete/document/PKAthleteDocument.h"
#include "core/keys.h"
#include "mainwindow/PKCommittingDialog.h"
#include "mainwindow/root/PKRootWidget.h"

PKAthleteRangePage::PKAthleteRangePage(
    PKCustomWidget* parent, PKAthleteDocument& athlete, PKAthleteRangeItem& days)
    : PKRangePage(parent, { "fromdate", "todate", {} }, athlete, days)
    , _athlete(athlete)
    , _days(days)
{
}

const PKActionMap& PKAthleteRangePage::actionMap() const
{
    using Page = PKAthleteRangePage;
    // The name is handled on each change, the dates only once an entry is completed.
    static constexpr PKActionEntry entries[] = {
        { "", "initialupdate", actionHandler<&Page::onInitialUpdate> },
        { "name", Action::changed, actionHandler<&Page::onNameEdited> },
        { "fromdate", Action::completed, actionHandler<&Page::onDateCompleted> },
        { "todate", Action::completed, actionHandler<&Page::onDateCompleted> },
    };
    static const PKActionMap map { &PKDialogPageBase::actionMap(), entries };
    return map;
}

void PKAthleteRangePage::onInitialUpdate(std::string_view)
{
    fillFields(_days.fromText(), _days.toText());
    markValidEnds();
}

void PKAthleteRangePage::markValidEnds()
{
    setLabelValid("fromdatelabel", _days.evaluateFromText(_athlete));
    setLabelValid("todatelabel", _days.evaluateToText(_athlete));
}

void PKAthleteRangePage::onDateCompleted(std::string_view)
{
    if (!isEditableRange(_days))
        return;
    // The texts are stored even if they do not evaluate; then the label shows it. Storing comes
    // first because markValidEnds evaluates what the range holds, not the fields.
    _days.setFromText(textForName("fromdate"));
    _days.setToText(textForName("todate"));
    markValidEnds();
    _athlete.calculateRangeMetrics(_days);
    endsChanged();
}

std::string runAthleteRangeDialog(PKWidgetBase* parent, PKAthleteRangeItem* range)
{
    PKRootWidget* const root = parent ? parent->rootWidget() : PKApp::current()->rootWidget();
    if (!root || !range || !root->currentAthleteDocument())
        return {};
    // Declared ahead of the dialog, so that it is destroyed after the page, which keeps a
    // reference to the athlete.
    const OpenedDocument<PKAthleteDocument> athlete(root->currentAthleteDocument()->path());
    if (!athlete)
        return {};
    PKCommittingDialog dialog("Athlete Range", root);
    dialog.make<PKAthleteRangePage>("page", *athlete, *range);
    return dialog.runModal();
}
