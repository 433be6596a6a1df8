#include "platform/app/PACoreApp.h"

#include <QTimer>

#include <cmath>
#include <mutex>

// The table alone says which timers there are, so that any thread may stop one; an expiry that finds its
// entry gone or replaced does nothing.
struct PACoreApp::Timers {
    struct Entry {
        uint64_t id;
        PKActionTarget* target;
        std::chrono::milliseconds interval;
        bool repeat;
    };
    std::mutex mutex;
    std::map<std::string, Entry, std::less<>> entries;
    uint64_t lastId = 0;
};

std::shared_ptr<PACoreApp::Timers> PACoreApp::makeTimers()
{
    return std::make_shared<Timers>();
}

void PACoreApp::startTimer(std::string_view name, PKActionTarget& target, float seconds, bool repeat)
{
    const std::chrono::milliseconds interval(std::lround(std::max(seconds, 0.f) * 1000));
    std::unique_lock lock(_timers->mutex);
    const auto id = ++_timers->lastId;
    _timers->entries.insert_or_assign(std::string(name), Timers::Entry { id, &target, interval, repeat });
    lock.unlock();
    if (isMainThread())
        armTimer(std::string(name), id, interval);
    else
        callLater([this, name = std::string(name), id, interval] { armTimer(name, id, interval); });
}

void PACoreApp::armTimer(const std::string& name, uint64_t id, std::chrono::milliseconds interval)
{
    QTimer::singleShot(interval, _mainThread.get(), [this, name, id, interval] {
        {
            std::lock_guard lock(_timers->mutex);
            auto found = _timers->entries.find(name);
            if (found == _timers->entries.end() || found->second.id != id)
                return;
            // The timer is armed again before the action, which may open a dialog and take minutes.
            if (found->second.repeat)
                armTimer(name, id, interval);
        }
        fireTimer(name);
    });
}

void PACoreApp::stopTimer(std::string_view name, const PKActionTarget* target)
{
    std::lock_guard lock(_timers->mutex);
    auto found = _timers->entries.find(name);
    if (found != _timers->entries.end() && (!target || found->second.target == target))
        _timers->entries.erase(found);
}

void PACoreApp::stopTimersOf(const PKActionTarget& target)
{
    std::lock_guard lock(_timers->mutex);
    std::erase_if(_timers->entries, [&](const auto& timer) { return timer.second.target == &target; });
}

void PACoreApp::stopTimersAndWatchers()
{
    _volumeWatcher.reset();
    std::lock_guard lock(_timers->mutex);
    _timers->entries.clear();
}

void PACoreApp::fireTimer(std::string_view name)
{
    std::unique_lock lock(_timers->mutex);
    auto found = _timers->entries.find(name);
    if (found == _timers->entries.end())
        return;
    auto* target = found->second.target;
    // A one-shot timer goes first: its action may start it again.
    if (!found->second.repeat)
        _timers->entries.erase(found);
    lock.unlock();
    target->sendAction(std::string(target->name()), std::string(name), {});
}
