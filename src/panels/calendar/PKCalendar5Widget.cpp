/*
 * Scrolls the weeks and turns clicks and drags into opening, adding, moving and copying workouts.
 * showCalendar notes the scroll place and swaps the content, layoutContent gives it its size, and
 * layoutPasses then scrolls back to the noted place. Clicks and drags find their target through
 * contentAt. dragOver and drop both ask chooseDragOperation, so a drop follows the same rules as
 * the feedback before it, and the changes themselves are made by the workout commands.
 */
#include "panels/calendar/PKCalendar5Widget.h"

#include "athlete/document/PKAthleteDocument.h"
#include "charts/PKChartPane.h"
#include "core/app/PKApp.h"
#include "core/objects/PKClassRegistry.h"
#include "expression/linkText.h"
#include "panels/calendar/calendarColors.h"
#include "panels/calendar/workoutCommands.h"
#include "widgets/PKDragData.h"
#include "widgets/PKNativeWidgets.h"
#include "workout/newWorkoutTitle.h"

#include <algorithm>

PKCalendar5Widget::PKCalendar5Widget(PKCustomWidget* parent)
    : PKCustomScrollingWidget(parent)
{
    setBackgroundColor(CalendarColor::ground);
    nativeWidget()->registerDragFormat(workoutFormat);
}

PKAthleteDocument* PKCalendar5Widget::athlete() const
{
    const PKChartPane* const pane = PKChartPane::of(*this);
    return pane ? dynamic_cast<PKAthleteDocument*>(pane->document()) : nullptr;
}

PKCalendar5Content* PKCalendar5Widget::calendar() const
{
    // The cast relies on showCalendar being the one that sets the root content. The result is null
    // until then.
    return static_cast<PKCalendar5Content*>(rootContent());
}

void PKCalendar5Widget::showCalendar(std::unique_ptr<PKCalendar5Content> content)
{
    // A place that still waits is kept: the content it was meant for has not been scrolled yet, so
    // the present offset says nothing about what she last saw.
    if (!_placeToShow)
        _placeToShow = scrollPlace();
    setRootContent(std::move(content));
    relayout();
}

PKCalendar5Widget::ScrollPlace PKCalendar5Widget::scrollPlace() const
{
    if (calendar()) {
        const float top = nativeWidget()->scrollOffset().y;
        for (const PKCalendar5Week* week : calendar()->weeks()) {
            // With weeks 100 high and an offset of 250, this picks the third week, which ends at
            // 300, and notes 50 pixels above. A week that ends exactly at the top no longer
            // counts.
            if (week->frame().bottom() > top)
                return { week->firstDay(), top - week->frame().y };
        }
    }
    return { PKDate::today() };
}

void PKCalendar5Widget::layoutContent()
{
    PKContent* const content = rootContent();
    // Heights follow from the workouts alone, so only another width is worth a walk through all the years.
    if (content && content->frame().width != size().width) {
        content->setFrame(bounds());
        content->layout();
    }
    setContentSize(content ? content->frame().size() : PKSize());
}

void PKCalendar5Widget::layoutPasses()
{
    // The base class goes first, because the week positions read below come from layout. Without a
    // width the place keeps waiting for a later pass.
    PKCustomScrollingWidget::layoutPasses();
    if (!_placeToShow || !calendar() || size().width == 0)
        return;
    const auto& weeks = calendar()->weeks();
    // The new calendar may cover other days, so the noted day is held between its first and last
    // week. findDay then gives the week that contains the day, even if weeks now begin on another
    // weekday.
    const PKDate day = std::clamp(_placeToShow->day, weeks.front()->firstDay(), weeks.back()->firstDay());
    const float weekTop = calendar()->findDay(day)->parent()->frame().y;
    nativeWidget()->setScrollOffset({ 0, weekTop + _placeToShow->pixelsAbove });
    _placeToShow.reset();
}

template <class Content> Content* PKCalendar5Widget::contentAt(PKPoint point) const
{
    // Climbs from the content that was hit through its parents, so a point on a part of a workout
    // finds the workout, and also the day around it.
    for (PKContent* hit = calendar() ? calendar()->hitTest(point) : nullptr; hit; hit = hit->parent()) {
        if (auto* content = dynamic_cast<Content*>(hit))
            return content;
    }
    return nullptr;
}

bool PKCalendar5Widget::mouseDown(PKPoint point, unsigned)
{
    _pressedWorkout = contentAt<PKCalendar5Workout>(point);
    return true;
}

bool PKCalendar5Widget::mouseUp(PKPoint, unsigned)
{
    _pressedWorkout = nullptr;
    return true;
}

bool PKCalendar5Widget::mouseDoubleClick(PKPoint point, unsigned)
{
    if (!athlete())
        return true;
    if (const auto* entry = contentAt<PKCalendar5Workout>(point)) {
        // The weeks can be older than the document, so a workout that is no longer listed opens
        // nothing.
        if (const auto workout = athlete()->findWorkoutByPath(entry->path()))
            openWorkout(workout->path, "Workout");
    } else if (const auto* addNew = contentAt<PKCalendar5AddNew>(point))
        addWorkout(addNew->date());
    return true;
}

void PKCalendar5Widget::addWorkout(PKDate day)
{
    std::string error;
    const std::string path = addWorkoutOnDay(*athlete(), day, error);
    if (path.empty())
        return PKApp::current()->showError(formatString("Unable to add a workout. %s", error));
    // The notice below may lead to this widget being deleted, so its members are used afterwards
    // only if it is still alive.
    const auto alive = life().watch();
    PKChartPane::of(*this)->setRememberedSelection(path);
    athlete()->sendDocumentChanged();
    if (alive)
        openWorkout(path, newWorkoutTitle);
}

void PKCalendar5Widget::openWorkout(std::string_view path, std::string_view linkName)
{
    // Links carry the uniform form of a path, while the entries hold the form that addWorkouts
    // converted from it.
    const PKLinkText link { PKApp::current()->toUniformPath(path), std::string(linkName) };
    PKChartPane::of(*this)->openLink(link.text());
}

bool PKCalendar5Widget::mouseDrag(PKPoint)
{
    PKCalendar5Workout* const entry = _pressedWorkout.get();
    if (!entry)
        return true;
    const auto image = createByName<PKImage>("PAImage");
    image->renderContent(*entry);
    const PKPoint corner = entry->convertRectToAncestor(rootContent(), entry->frame()).origin();
    // The drag takes the release of the button, so no mouseUp follows.
    const auto alive = life().watch();
    // The widget may be gone when beginDrag returns, so alive is tested after it and before the
    // member is touched. If no drag took place, the press stands and the next movement tries
    // again.
    if (nativeWidget()->beginDrag(entry->path(), workoutFormat, *image, corner) && alive)
        _pressedWorkout = nullptr;
    return true;
}

std::string PKCalendar5Widget::dragOperations(std::string_view format)
{
    if (format != workoutFormat)
        return {};
    return formatString("%s\t%s", DragOperation::move, DragOperation::copy);
}

std::string_view PKCalendar5Widget::chooseDragOperation(
    const PKCalendar5Day* day, const PKDragData& drag) const
{
    if (!day || !athlete() || drag.format != workoutFormat)
        return {};
    const auto workout = athlete()->findWorkoutByPath(drag.data);
    if (!workout)
        return {};
    const std::vector<std::string> offered = splitString(drag.offered, '\t');
    // Where moving is offered, it wins over copying, and the workout's own day refuses the drop as
    // nothing would change. Where copying alone is offered, that same day is accepted and gets a
    // second workout.
    if (std::ranges::count(offered, DragOperation::move))
        return workout->fields.start.date != day->date() ? DragOperation::move : std::string_view();
    return std::ranges::count(offered, DragOperation::copy) ? DragOperation::copy : std::string_view();
}

void PKCalendar5Widget::setDropDay(PKCalendar5Day* day)
{
    PKCalendar5Day* const before = std::exchange(_dropDay, day).get();
    for (PKCalendar5Day* changed : { before, day }) {
        // As the pointer moves within one day, both are the same and nothing is redrawn. Otherwise
        // the old day loses its mark and the new one gets it; either may be null.
        if (!changed || before == day)
            continue;
        changed->setDropTarget(changed == day);
        invalidateContent(changed);
    }
}

std::string PKCalendar5Widget::dragOver(PKPoint point, const PKDragData& drag)
{
    PKCalendar5Day* const day = contentAt<PKCalendar5Day>(point);
    const std::string_view operation = chooseDragOperation(day, drag);
    setDropDay(operation.empty() ? nullptr : day);
    return std::string(operation);
}

void PKCalendar5Widget::dragExit()
{
    setDropDay(nullptr);
}

bool PKCalendar5Widget::drop(PKPoint point, const PKDragData& drag)
{
    setDropDay(nullptr);
    const PKCalendar5Day* const day = contentAt<PKCalendar5Day>(point);
    // Decided afresh instead of kept from dragOver, since the day or the workout may have changed
    // in between.
    const std::string_view operation = chooseDragOperation(day, drag);
    if (operation.empty())
        return false;
    const bool moves = operation == DragOperation::move;
    std::string error;
    if ((moves ? moveWorkoutToDay : copyWorkoutToDay)(*athlete(), drag.data, PKDate(day->date()), error))
        return true;
    // The message comes later, as the drag still holds the pointer.
    PKApp::current()->callLater([text = formatString("Unable to %s the workout. %s", moves ? "move" : "copy",
                                     error)] { PKApp::current()->showError(text); });
    return false;
}
