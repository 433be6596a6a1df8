#include "mainwindow/explorer/PKSportFilterWidget.h"

#include "mainwindow/lists/sportPictures.h"

#include <algorithm>

namespace {
constexpr std::string_view allSegment = "all";
}

PKSportFilterWidget::PKSportFilterWidget(PKCustomWidget* parent, PKTagSet sports)
    : PKSegmentedWidget(parent)
    , _sports(std::move(sports))
{
    addImageSegment(allSegment, "CheckAll");
    for (const SportPictures& pictures : sportPictures) {
        if (_sports.contains(pictures.sport))
            addImageSegment(pictures.sport, pictures.alone);
    }
    checkAll(true);
}

PKButtonWidget* PKSportFilterWidget::segmentNamed(std::string_view name) const
{
    return dynamic_cast<PKButtonWidget*>(childNamed(name));
}

std::vector<PKButtonWidget*> PKSportFilterWidget::sportSegments() const
{
    std::vector<PKButtonWidget*> segments;
    for (const SportPictures& pictures : sportPictures) {
        if (PKButtonWidget* segment = segmentNamed(pictures.sport))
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
    if (sender == allSegment)
        checkAll(clicked->isChecked());
    else
        updateAllSegment();
    raise(Action::changed, sender);
    return true;
}
