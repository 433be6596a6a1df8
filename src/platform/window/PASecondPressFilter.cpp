#include "platform/window/PASecondPressFilter.h"

#include <QApplication>
#include <QMouseEvent>

#include <utility>

PASecondPressFilter::PASecondPressFilter()
{
    qApp->installEventFilter(this);
}

// Hears of a first press from each widget that it is offered to; the last of them takes it. A second press is
// dropped before its window looks for a widget.
bool PASecondPressFilter::eventFilter(QObject* receiver, QEvent* event)
{
    switch (event->type()) {
    case QEvent::MouseButtonPress:
        _dropsRelease = false;
        if (receiver->isWidgetType()) {
            auto& widget = static_cast<QWidget&>(*receiver);
            // A menu also gets the press beside it, which closes it.
            const bool isBeside
                = !widget.rect().contains(static_cast<QMouseEvent*>(event)->position().toPoint());
            _taker = isBeside ? std::nullopt : std::optional<QPointer<QWidget>>(&widget);
        }
        return false;
    case QEvent::MouseButtonDblClick:
        return receiver->isWindowType() && (_dropsRelease = hasTakerGone());
    case QEvent::MouseButtonRelease:
        return receiver->isWindowType() && std::exchange(_dropsRelease, false);
    default:
        return false;
    }
}
