/*
 * Runs the window's periodic work: syncing with the service, exchanging charts and noticing a new
 * day. startTimers sets the timers up, and the handlers decide at each tick whether there is
 * anything to do. The sync timer has one name for both modes, so restartSyncTimer can stop either.
 */
#include "athlete/document/PKAthleteDocument.h"
#include "athlete/library/PKHomeDocument.h"
#include "core/app/PKNotices.h"
#include "core/network/PKAddresses.h"
#include "core/objects/PKClassRegistry.h"
#include "core/units/conversions.h"
#include "mainwindow/root/PKRootWidget.h"

#include <algorithm>

namespace {

constexpr std::string_view syncTimer = "synctimer";
constexpr std::string_view syncAtStart = "startupsync";
constexpr std::string_view syncEveryHour = "hourlysync";
constexpr float secondsBeforeFirstSync = 20;
constexpr float secondsPerMinute = 60;
constexpr float secondsPerHour = 3600;

// In the hourly mode 3599 seconds since the last attempt are too few and 3600 are enough. The
// startup mode is due whenever its timer fires, and any other mode never is.
bool isSyncDue(std::string_view mode, const PKDateTime& lastAttempt, const PKDateTime& now)
{
    if (mode != syncEveryHour)
        return mode == syncAtStart;
    const double seconds = toSeconds(now.millisecondsSinceStart() - lastAttempt.millisecondsSinceStart());
    return seconds < 0 || seconds >= secondsPerHour; // below 0 the clock was set back
}

// Without a linked athlete a sync says so, which only a user who asked for one should hear.
bool hasLinkedAthlete(const PKHomeDocument& home)
{
    return std::ranges::any_of(
        home.athletes(), [](const auto& athlete) { return !athlete->serviceLoginName.empty(); });
}

} // namespace

void PKRootWidget::startTimers()
{
    auto& app = *PKApp::current();
    // Must come before the startup timer is started: it stops the timer of that same name.
    restartSyncTimer();
    if (app.homeDocument()->syncMode() == syncAtStart)
        app.startTimer(syncTimer, *this, secondsBeforeFirstSync, false);
    app.startTimer("chartexchangetimer", *this, secondsPerHour, true);
    // Every minute: a timer aimed at midnight would stand still while the computer sleeps.
    _day = app.now().date;
    app.startTimer("updatecharts", *this, secondsPerMinute, true);
}

void PKRootWidget::restartSyncTimer()
{
    auto& app = *PKApp::current();
    app.stopTimer(syncTimer);
    // Ticks every minute although syncs are an hour apart, as isSyncDue measures from the last
    // attempt and not from the start of the timer.
    if (app.homeDocument()->syncMode() == syncEveryHour)
        app.startTimer(syncTimer, *this, secondsPerMinute, true);
}

void PKRootWidget::startSync()
{
    if (auto thread = createByName<PKThread>("PACobaltMeadowsThread"))
        PKApp::current()->queueThread(std::move(thread));
}

void PKRootWidget::onSyncTimer(std::string_view)
{
    auto& app = *PKApp::current();
    // Mode and last attempt are read afresh at each tick, so a change to either counts from the
    // next one.
    const std::string mode = app.homeDocument()->syncMode();
    const PKDateTime lastAttempt = app.homeDocument()->lastSyncAttempt();
    if (!app.addresses().hasService() || !hasLinkedAthlete(*app.homeDocument())
        || !isSyncDue(mode, lastAttempt, app.utcNow()))
        return;
    app.log("[SYNC]Last attempt to sync %s. Starting %s.", lastAttempt.longDateTimeString(), mode);
    startSync();
}

void PKRootWidget::onChartExchangeTimer(std::string_view)
{
    PKApp::current()->log("[CHARTEXCHANGE] Chart exchange timer expired.");
    PKApp::current()->startChartExchange();
}

void PKRootWidget::onUpdateChartsTimer(std::string_view)
{
    auto& app = *PKApp::current();
    const PKDate today = app.now().date;
    // Stores the new day and compares the old one in a single step, so the work below runs once
    // for each change of date, also when the clock is set back.
    if (std::exchange(_day, today) == today)
        return;
    app.postNotice(Notice::sportOrDayChanged);
    // The documents update ranges such as "Last 30 Days" and the tiles' numbers.
    app.homeDocument()->startUpdateDocument();
    if (PKAthleteDocument* const athlete = currentAthleteDocument())
        athlete->startUpdateDocument();
}
