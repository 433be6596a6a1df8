/*
 * Queues calls, notifications among them, for the event loop of the thread that _mainThread lives
 * in.
 */
#include "platform/PACoreApp.h"

#include <QObject>

void PACoreApp::callLater(std::function<void()> call)
{
    QMetaObject::invokeMethod(_mainThread.get(), std::move(call), Qt::QueuedConnection);
}

void PACoreApp::postNotification(int flags, std::unique_ptr<PKObject> object)
{
    // A std::function must be copyable, so the object changes from unique_ptr to shared_ptr.
    callLater([this, flags, object = std::shared_ptr<PKObject>(std::move(object))] {
        broadcastNotification(flags, object.get());
    });
}

// Only windows listen, and here is none.
void PACoreApp::broadcastNotification(int, const PKObject*) { }
