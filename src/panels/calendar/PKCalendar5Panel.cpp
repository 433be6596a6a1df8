/*
 * Shows an athlete's workouts week by week under a fixed row of weekday names, and has the weeks
 * built on a thread. A notice that matters leads from onUpdate to reload, at once when the panel
 * is visible, else through _reloadPending at a later layout. reload starts the thread, whose
 * "completed" action comes back through the mailbox and hands the finished weeks to the calendar.
 * Heading and weeks both take their first weekday from the home document, or 0 without one.
 */
#include "panels/calendar/PKCalendar5Panel.h"

#include "athlete/library/PKHomeDocument.h"
#include "charts/PKChartPane.h"
#include "core/app/PKNotices.h"
#include "panels/calendar/calendarColors.h"
#include "panels/calendar/PKCalendar5Thread.h"
#include "panels/calendar/PKCalendar5Widget.h"
#include "panels/panelNotices.h"

#include <algorithm>

namespace {
uint32_t chosenWeekStart()
{
    const PKHomeDocument* const home = PKApp::current()->homeDocument();
    return home ? uint32_t(home->weekStart()) : 0;
}
} // namespace

PKCalendar5Heading::PKCalendar5Heading(PKCustomWidget* parent)
    : PKCustomWidget("PANativeCustomWidget", parent)
{
    setRootContent(std::make_unique<PKCalendar5Content>(chosenWeekStart()));
}

void PKCalendar5Heading::setWeekStart(uint32_t weekday)
{
    setRootContent(std::make_unique<PKCalendar5Content>(weekday));
    relayout();
}

float PKCalendar5Heading::heightFor(float width)
{
    // The height of 0 is a placeholder: layout sets the real one for this width, which is then
    // read back.
    rootContent()->setFrame({ 0, 0, width, 0 });
    rootContent()->layout();
    return rootContent()->frame().height;
}

PKCalendar5Panel::PKCalendar5Panel(PKCustomWidget* parent)
    : PKCustomWidget("PANativeCustomWidget", parent)
    , _heading(make<PKCalendar5Heading>("heading"))
    , _calendar(make<PKCalendar5Widget>("calendar"))
{
    setRootContent(std::make_unique<PKContent>());
    rootContent()->setFillColor(CalendarColor::ground);
}

PKCalendar5Panel::~PKCalendar5Panel()
{
    deletePeer();
}

const PKActionMap& PKCalendar5Panel::actionMap() const
{
    static constexpr PKActionEntry entries[] = {
        { "calendar5thread", "completed", actionHandler<&PKCalendar5Panel::onCalendarThreadCompleted> },
    };
    static const PKActionMap map { &PKCustomWidget::actionMap(), entries };
    return map;
}

void PKCalendar5Panel::onUpdate(int noticeFlags, const PKObject* hint)
{
    if (!PKApp::current()->isMainThread() || !wantsReload(noticeFlags, hint))
        return;
    if (isVisibleInTree())
        return reload();
    // Leaves the work to the next layout, which also comes when only an ancestor is shown.
    _reloadPending = _needsLayout = true;
}

bool PKCalendar5Panel::wantsReload(int noticeFlags, const PKObject* hint) const
{
    constexpr int always = Notice::documentShown | Notice::rangeSelectionChanged | Notice::sportOrDayChanged
        | Notice::unitsOrWeekChanged;
    const PKAthleteDocument* const athlete = _calendar.athlete();
    // Without a configuration or an athlete, even the notices in "always" are ignored.
    return panelConfig() && athlete
        && (noticeFlags & always || isChangeOfDocument(noticeFlags, hint, athlete)
            || isChangeOfDefinition(noticeFlags, hint, *this));
}

void PKCalendar5Panel::reload()
{
    _reloadPending = false;
    // The running build is dropped before its successor starts. A "completed" that it has already
    // posted is turned away by the identifier check in onCalendarThreadCompleted.
    _calendarThread.reset();
    const PKAthleteDocument* const athlete = _calendar.athlete();
    // This also ends the busy state when no athlete is left, as the dropped build will not do so.
    setBusy(athlete);
    if (!athlete)
        return;
    auto thread = std::make_unique<PKCalendar5Thread>(
        mailbox(), *athlete, PKChartPane::of(*this)->selectedSportTypes(), chosenWeekStart());
    // The member has its own deleter, PKQuitAndDelete, so the pointer cannot simply be moved over.
    _calendarThread.reset(thread.release());
    _calendarThread->start();
}

void PKCalendar5Panel::onCalendarThreadCompleted(std::string_view identifier)
{
    if (!_calendarThread || _calendarThread->identifier() != identifier)
        return;
    // The member is emptied first, while the temporary keeps the thread alive until its content
    // has been handed over.
    _calendar.showCalendar(std::exchange(_calendarThread, {})->takeContent());
    _heading.setWeekStart(chosenWeekStart());
    setBusy(false);
    relayout();
}

void PKCalendar5Panel::layoutContent()
{
    PKCustomWidget::layoutContent();
    const PKSize whole = size();
    const float headingHeight = _heading.heightFor(whole.width);
    // A panel 20 high under a heading of 30 gives the calendar a height of 0, not -10.
    _calendar.setFrame({ 0, headingHeight, whole.width, std::max(whole.height - headingHeight, 0.f) });
    // The heading leaves out the scroll bar, too, so that the names stand over their columns.
    _calendar.relayout();
    _heading.setFrame({ 0, 0, _calendar.size().width, headingHeight });
    if (_reloadPending && isVisibleInTree())
        reload();
}
