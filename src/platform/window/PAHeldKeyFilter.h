#pragma once

#include <QKeyEvent>
#include <QObject>

// Marks every repeat of a held key as one. On X11 a repeat is a release and a press of the same moment. Where
// the press arrives a little later than the release, Qt takes it for that of a key that was let go.
class PAHeldKeyFilter : public QObject {
public:
    PAHeldKeyFilter();

protected:
    bool eventFilter(QObject*, QEvent*) override;

private:
    bool isUnmarkedRepeat(const QKeyEvent&) const;

    // The last release:
    int _key = 0;
    quint64 _time = 0; // in milliseconds
};
