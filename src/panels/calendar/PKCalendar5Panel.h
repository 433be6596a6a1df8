#pragma once

#include "core/objects/PKThread.h"
#include "widgets/PKCustomWidget.h"

class PKCalendar5Thread;
class PKCalendar5Widget;

// The names of the weekdays, which stay while the weeks scroll.
class PKCalendar5Heading final : public PKCustomWidget {
public:
    explicit PKCalendar5Heading(PKCustomWidget* parent);
    void setWeekStart(uint32_t weekday);
    float heightFor(float width);
};

// The athlete's workouts week by week. A notice has the calendar built anew on a thread; a hidden panel waits
// with that until it is shown.
class PKCalendar5Panel final : public PKCustomWidget {
public:
    explicit PKCalendar5Panel(PKCustomWidget* parent);
    ~PKCalendar5Panel() override;

    PKCalendar5Widget& calendarWidget() const { return _calendar; }
    const PKActionMap& actionMap() const override;
    void onUpdate(int noticeFlags, const PKObject* hint) override;
    void layoutContent() override;
    void reload(); // in place of a build that runs

private:
    bool wantsReload(int noticeFlags, const PKObject* hint) const;
    void onCalendarThreadCompleted(std::string_view identifier);

    bool _reloadPending = false;
    std::unique_ptr<PKCalendar5Thread, PKQuitAndDelete> _calendarThread;
    PKCalendar5Heading& _heading;
    PKCalendar5Widget& _calendar;
};
