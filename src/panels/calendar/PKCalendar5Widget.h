#pragma once

#include "core/keys.h"
#include "panels/calendar/PKCalendar5Content.h"
#include "widgets/PKCustomWidget.h"

#include <optional>

class PKAthleteDocument;

// The weeks, scrolling. A double click opens or adds a workout, a drag moves or copies one.
class PKCalendar5Widget final : public PKCustomScrollingWidget {
public:
    static constexpr std::string_view workoutFormat = Setting::workoutClipboardFormat; // its path

    explicit PKCalendar5Widget(PKCustomWidget* parent);

    PKAthleteDocument* athlete() const; // null where the pane shows something else
    PKCalendar5Content* calendar() const;
    // The first one opens at today's week; later ones leave the week at the top where it is.
    void showCalendar(std::unique_ptr<PKCalendar5Content>);
    void layoutContent() override;

    bool mouseDown(PKPoint, unsigned modifiers) override;
    bool mouseUp(PKPoint, unsigned modifiers) override;
    bool mouseDoubleClick(PKPoint, unsigned modifiers) override;
    bool mouseDrag(PKPoint) override;
    std::string dragOperations(std::string_view format) override;
    std::string dragOver(PKPoint, const PKDragData&) override;
    void dragExit() override;
    bool drop(PKPoint, const PKDragData&) override;

protected:
    void layoutPasses() override;

private:
    struct ScrollPlace {
        PKDate day; // of the week at the top
        float pixelsAbove = 0; // of that week, scrolled out of sight
    };
    ScrollPlace scrollPlace() const;
    template <class Content> Content* contentAt(PKPoint) const;
    std::string_view chooseDragOperation(const PKCalendar5Day*, const PKDragData&) const;
    void setDropDay(PKCalendar5Day*);
    void addWorkout(PKDate);
    void openWorkout(std::string_view path, std::string_view linkName);

    std::optional<ScrollPlace> _placeToShow; // until the weeks are laid out
    // The calendar may be built anew during a drag.
    PKWeakPointer<PKCalendar5Workout> _pressedWorkout;
    PKWeakPointer<PKCalendar5Day> _dropDay;
};
