#pragma once

#include <QObject>
#include <QPointer>

// Ends a drag, without a result, when the widget under the mouse goes away, as the calendar does when a new
// ride is shown. Qt would tell that widget of the next move, although it is deleted.
class PADragFilter : public QObject {
public:
    PADragFilter();

protected:
    bool eventFilter(QObject*, QEvent*) override;

private:
    QPointer<QObject> _underMouse; // the widget that was offered the drag last
};
