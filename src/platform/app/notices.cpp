#include "platform/app/PACoreApp.h"

#include <deque>
#include <mutex>
#include <QCoreApplication>

namespace {

// Makes calls on the user-interface thread. They wait here, and Qt's event only wakes the thread, as what is
// handed over inside of Qt looks unguarded to the thread sanitizer.
class MainThread : public QObject {
public:
    void post(std::function<void()> call)
    {
        {
            std::lock_guard lock(_mutex);
            _calls.push_back(std::move(call));
        }
        QCoreApplication::postEvent(this, new QEvent(QEvent::User));
    }

protected:
    void customEvent(QEvent*) override
    {
        std::unique_lock lock(_mutex);
        const std::function<void()> call = std::move(_calls.front());
        _calls.pop_front();
        lock.unlock();
        call();
    }

private:
    std::mutex _mutex;
    std::deque<std::function<void()>> _calls;
};

} // namespace

std::shared_ptr<QObject> PACoreApp::makeMainThread()
{
    return std::make_shared<MainThread>();
}

void PACoreApp::callLater(std::function<void()> call)
{
    static_cast<MainThread&>(*_mainThread).post(std::move(call));
}

void PACoreApp::postNotification(int flags, std::unique_ptr<PKObject> object)
{
    callLater([this, flags, object = std::shared_ptr<PKObject>(std::move(object))] {
        broadcastNotification(flags, object.get());
    });
}

// Only windows listen to notices, and here is none.
void PACoreApp::broadcastNotification(int, const PKObject*) { }
