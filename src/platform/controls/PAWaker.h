#pragma once

#include "widgets/PKNativeWidgets.h"
#include "widgets/PKWidgetBase.h"

#include <QCoreApplication>

// Has the widget of a peer take what was posted to it.
class PAWaker : public QObject {
public:
    explicit PAWaker(PKNativeWidgetBase& peer)
        : _peer(peer)
    {
    }

    bool wake() // from any thread
    {
        QCoreApplication::postEvent(this, new QEvent(QEvent::User));
        return true;
    }

private:
    // The event is not looked at: another thread has made it, and the thread sanitizer does not see how Qt
    // hands it over.
    void customEvent(QEvent*) override
    {
        if (_peer.owner())
            _peer.owner()->receivePosted();
    }

    PKNativeWidgetBase& _peer;
};
