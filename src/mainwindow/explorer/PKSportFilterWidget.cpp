/*
 * Builds toggles from the table of sports below and keeps the one for all of them in step. What is
 * checked is kept in the buttons alone, which are found by name among the children, so
 * selectedSports reads it afresh each time. A click reaches sendAction, which adjusts the other
 * toggles before it raises the change.
 */
#include "mainwindow/explorer/PKSportFilterWidget.h"

#include "core/keys.h"

#include <algorithm>

namespace {
constexpr std::string_view allSegment = "all";
// Above a list, a dialog's colour looks like that of a selected row.
constexpr PKButtonColors listColors { .text = InterfaceColor::disabledText,
    .background = InterfaceColor::bar };

// Sets the order of the toggles, whatever that of the set. A sport needs an entry here to get a
// toggle and to be counted by selectedSports.
constexpr std::pair<std::string_view, std::string_view> sportSegmentImages[] = {
    { Sport::roadBike, "BikePos" },
    { Sport::mountainBike, "MountainBikePos" },
    { Sport::run, "RunPos" },
    { Sport::walk, "WalkPos" },
    { Sport::swim, "SwimPos" },
    { Sport::row, "RowPos" },
    { Sport::xCSki, "SkiPos" },
    { Sport::strength, "StrengthPos" },
    { Sport::dayOff, "DayOffPos" },
    { Sport::other, "OtherPos" },
};
} // namespace

PKSportFilterWidget::PKSportFilterWidget(PKCustomWidget* parent, PKTagSet sports)
    : PKSegmentedWidget(parent)
    , _sports(std::move(sports))
{
    addImageSegment(allSegment, "CheckAll");
    for (const auto& [sport, image] : sportSegmentImages) {
        if (_sports.contains(sport))
            addImageSegment(sport, image);
    }
    segmentNamed(allSegment)->setColors(listColors);
    for (PKButtonWidget* segment : sportSegments())
        segment->setColors(listColors);
    checkAll(true);
}

PKButtonWidget* PKSportFilterWidget::segmentNamed(std::string_view name) const
{
    // Null for a child that is not a button; sendAction passes on what does not come from a
    // segment by this.
    return dynamic_cast<PKButtonWidget*>(childNamed(name));
}

std::vector<PKButtonWidget*> PKSportFilterWidget::sportSegments() const
{
    std::vector<PKButtonWidget*> segments;
    for (const auto& [sport, image] : sportSegmentImages) {
        if (PKButtonWidget* segment = segmentNamed(sport))
            segments.push_back(segment);
    }
    return segments;
}

void PKSportFilterWidget::checkAll(bool checked)
{
    for (PKButtonWidget* segment : sportSegments())
        segment->nativeWidget()->setChecked(checked);
    updateAllSegment();
}

void PKSportFilterWidget::updateAllSegment()
{
    // True also when there are no sport segments. With two sports, clearing one clears "all", and
    // checking it again checks "all".
    const bool areAllChecked = std::ranges::all_of(sportSegments(), &PKButtonWidget::isChecked);
    segmentNamed(allSegment)->nativeWidget()->setChecked(areAllChecked);
}

void PKSportFilterWidget::setSportChecked(std::string_view sport, bool checked)
{
    if (PKButtonWidget* segment = segmentNamed(sport))
        segment->nativeWidget()->setChecked(checked);
    updateAllSegment();
}

PKTagSet PKSportFilterWidget::selectedSports() const
{
    PKTagSet sports;
    for (const PKButtonWidget* segment : sportSegments()) {
        if (segment->isChecked())
            sports.insert(segment->name());
    }
    return sports;
}

bool PKSportFilterWidget::sendAction(
    std::string_view sender, std::string_view action, std::string_view argument)
{
    const PKButtonWidget* const clicked = action == Action::clicked ? segmentNamed(sender) : nullptr;
    if (!clicked)
        return PKCustomWidget::sendAction(sender, action, argument);
    // Counts on the button having toggled before its click arrives: the new state of "all" is
    // copied to the sports.
    if (sender == allSegment)
        checkAll(clicked->isChecked());
    else
        updateAllSegment();
    // Comes last, so that a listener asking selectedSports gets the settled state.
    raise(Action::changed, sender);
    return true;
}
