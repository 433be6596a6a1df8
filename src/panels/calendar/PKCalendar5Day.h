#pragma once

#include "core/time/PKDateTime.h"
#include "widgets/contents/PKContent.h"

// A bar in a day.
class PKCalendar5Entry : public PKContent {
public:
    void layout() override;

protected:
    PKCalendar5Entry(PKContent* parent, std::string_view title);
};

class PKCalendar5Workout final : public PKCalendar5Entry {
public:
    PKCalendar5Workout(
        PKContent* day, const PKDateTime& start, std::string_view path, std::string_view title);
    const PKDateTime& startDateTime() const { return _start; }
    // Below the athlete's folder. Only this tells two workouts of one start apart.
    const std::string& path() const { return _path; }

private:
    PKDateTime _start;
    std::string _path;
};

class PKCalendar5AddNew final : public PKCalendar5Entry {
public:
    PKCalendar5AddNew(PKContent* day, const PKDate&);
    const PKDate& date() const { return _date; }

private:
    PKDate _date;
};

// A day with its workouts by time of day, or the name of a weekday in the heading.
class PKCalendar5Day final : public PKContent {
public:
    PKCalendar5Day(PKContent* week, const PKDate&, std::string_view title, bool isToday);
    PKCalendar5Day(PKContent* week, std::string_view weekdayName);

    const PKDate& date() const { return _date; }
    void addWorkout(const PKDateTime& start, std::string_view path, std::string_view title);
    const std::vector<PKCalendar5Workout*>& workouts() const { return _workouts; }
    PKCalendar5AddNew* addNew() const { return _addNew; } // null in the heading
    bool isDropTarget() const { return _dropTarget; }
    void setDropTarget(bool isTarget) { _dropTarget = isTarget; }
    // For a title with the name of a day or a month in it
    void setShortTitle(std::string_view);
    bool isLongTitleWiderThan(float) const;
    void showShortTitle(bool);

    void layout() override;
    void draw(PKDrawingContext&) override;

private:
    bool _dropTarget = false;
    PKDate _date;
    std::string _longTitle; // both are empty unless there is a short one
    std::string _shortTitle;
    std::vector<PKCalendar5Workout*> _workouts;
    PKCalendar5AddNew* _addNew = nullptr;
};
