#pragma once

#include <optional>
#include <QObject>
#include <QPointer>
#include <QWidget>

// Drops the second press of a double click, with its release, when what took the first press has gone. People
// double-click "Close", and would also hit what lies behind the dialog. Wayland is left as it is: there Qt
// tells such a press as a single click.
class PASecondPressFilter : public QObject {
public:
    PASecondPressFilter();

protected:
    bool eventFilter(QObject*, QEvent*) override;

private:
    void noteTaker(QWidget&, const QMouseEvent&);
    bool hasTakerGone() const { return _taker && (!*_taker || !(*_taker)->isVisible()); }

    std::optional<QPointer<QWidget>> _taker; // of the first press; nobody where that only closed a menu
    bool _drops = false; // the press that has begun
};
