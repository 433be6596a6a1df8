/*
 * Plays the pane that charts and panels talk to, answering them from public fields that a test
 * sets. Ranges and sport types are worked out from those fields and the shown document at each
 * call. Notices are recorded first and then passed on to the widgets through onUpdate.
 */
#include "support/TestPane.h"

#include "athlete/document/PKAthleteDocument.h"
#include "core/app/PKNotices.h"
#include "workout/document/PKWorkoutDocument.h"

#include <algorithm>

// A null document fails the cast too, and so starts with the whole range.
TestPane::TestPane(PKDocumentBase* document, PKSize size)
    : ShownWindow(size)
    , shownDocument(document)
    , ranges { std::string(dynamic_cast<PKAthleteDocument*>(document) ? RangeId::last90days : RangeId::all) }
{
}

// Panels may ask their pane something as they go.
TestPane::~TestPane()
{
    // Left to the base destructor, the children would go after the fields of this class, from
    // which it answers them.
    deleteChildren();
}

PKCustomWidget* TestPane::show(const PKPanelConfig& definition)
{
    // updateFromDocument changes the panel, so it works on a copy and the caller's definition
    // stays as it was.
    const auto filled = definition.clone();
    filled->updateFromDocument(shownDocument);
    PKCustomWidget* const panel = filled->createPanel(*this);
    if (panel) {
        panel->setFrame(bounds());
        panel->setVisible(true);
        panel->onUpdate(Notice::documentShown, nullptr);
    }
    return panel;
}

PKAthleteDocument* TestPane::currentAthleteDocument() const
{
    if (const auto* workout = dynamic_cast<PKWorkoutDocument*>(shownDocument))
        return workout->athleteDocument();
    return dynamic_cast<PKAthleteDocument*>(shownDocument);
}

std::vector<std::string> TestPane::selectedRanges() const
{
    std::vector<std::string> selected = ranges;
    // Added to the copy, so the transient range drops out again once the document has none.
    if (shownDocument && shownDocument->transientRange() && !std::ranges::count(selected, RangeId::transient))
        selected.emplace_back(RangeId::transient);
    return selected;
}

void TestPane::addRangeToSelection(std::string_view key)
{
    if (!std::ranges::count(ranges, key))
        ranges.emplace_back(key);
    // Sent even when the key was selected already.
    sendNotice(Notice::rangeSelectionChanged);
}

std::vector<std::string> TestPane::selectedSportTypes() const
{
    const PKAthleteDocument* const athlete = currentAthleteDocument();
    return sportFilter.empty() && athlete ? athlete->sportTypesInUse() : sportFilter;
}

void TestPane::sendNotice(int flags, const PKObject* hint)
{
    const auto* text = dynamic_cast<const PKStringObject*>(hint);
    const auto* pair = dynamic_cast<const PKStringPair*>(hint);
    // Recorded before onUpdate, so notices that widgets send in response come after the one that
    // caused them.
    notices.emplace_back(flags, text ? text->value : pair ? pair->value : std::string());
    onUpdate(flags, hint);
}
