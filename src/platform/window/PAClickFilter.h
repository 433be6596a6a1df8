#pragma once

#include <optional>
#include <QMouseEvent>
#include <QObject>
#include <QPointer>
#include <QWidget>

// Makes of what hands do the clicks that they mean, for all windows, menus and lists.
//
// The mouse moves a little while a button is down. A way of a few pixels is no drag: its moves are dropped,
// and the release is told where the press was. Once the mouse has gone further, the drag passes whole, there
// and back.
//
// People double-click where one click is meant. Behind "Close" they would also hit what the dialog has
// covered, and on a chart's axis the first item of the menu that has opened. So a second press is dropped,
// with its release, once the first one has changed what is there to be hit: what took it has gone, or a menu
// has opened, which stays open. On Wayland nobody knows where a dialog lies, so a press behind one still
// passes there.
class PAClickFilter : public QObject {
public:
    PAClickFilter();

protected:
    bool eventFilter(QObject*, QEvent*) override;

private:
    void notePress(const QMouseEvent&);
    bool isSecondPress(const QMouseEvent&) const;
    void noteTaker(QWidget&, const QMouseEvent&);
    bool hasTakerGone() const { return _taker && (!*_taker || !(*_taker)->isVisible()); }
    bool hasMenuOpened() const;
    bool isDrag(const QMouseEvent&);

    std::optional<QPointer<QWidget>> _taker; // of the first press; nobody where that only closed a menu
    QPointer<QWidget> _popup; // that was open at the first press
    // The last press:
    QPointF _place; // on the screen, as what was pressed may move away under the button
    quint64 _time = 0; // in milliseconds
    Qt::MouseButton _button = Qt::NoButton;
    bool _isSecond = false;
    bool _isDropped = false;
    bool _isDrag = false; // since the mouse has gone further than a click does
};
