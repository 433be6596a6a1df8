#pragma once

#include "widgets/PKNativeWidgets.h"

#include <QPointer>
#include <QWidget>

class QLineEdit;
class QMimeData;

// Which height a control takes when it is given a frame.
enum class HeightRule {
    AsGiven,
    Standard, // one line, whatever is given
    StandardForZero,
    AtLeastStandard,
};

// A frame in whole pixels: each edge goes to the nearest one.
QRect pixelRect(const PKRect&);
PKRect rectOf(const QRect&);
float controlHeight(HeightRule, float given);

// The Qt widget behind a peer or a widget; null without one.
QWidget* windowOf(const PKNativeWidgetBase*);
QWidget* windowOf(const PKWidgetBase&);

// Colours an enabled control; a disabled one keeps the interface's colours.
void setWindowColor(QWidget*, QPalette::ColorRole, const PKColor&);
// The wheel, Page Up and Page Down scroll the page that a control lies on, also when the user has been in the
// control.
void leaveScrollingToPage(QWidget&);
// Makes blanks of pasted line breaks and tabulators: in names and lists of tags they would end the entry.
void keepToOneLine(QLineEdit&);
// The tabulator skips a read-only text: what was typed into it would be lost.
void setTabStop(QWidget&, bool isEntry);
// As takeFocusFrom
void moveFocus(QWidget& from, QWidget& to);
// Whether a key gives something to write, and is no command.
bool isWritten(const QString& typed);
// Offers a selection as plain text alone. The toolkit would add HTML, of which a spreadsheet makes one cell
// for each row.
QMimeData* plainTextData(const QString&);

// What all peers do in the same way with their window, a Qt widget of class Window. A peer makes its window
// and adds what its control can do:
//
//     class PANativeSliderWidget : public PANativePeer<PKNativeSliderWidget, QSlider> {
//         ...
//     protected:
//         QSlider* makeWindow(QWidget& parent) override;
//         HeightRule heightRule() const override { return HeightRule::Standard; }
//     };
//
// A handler may delete the widget, and with it the peer, inside one of the window's own signals. So the
// window lives until the event loop runs again, and only then goes. Connect its signals with context() as the
// receiver, and let windows that call back hold a PAPeerPointer: both end with the peer.
template <class Interface, class Window = QWidget> class PANativePeer : public Interface {
public:
    ~PANativePeer() override { releaseWindow(); }

    bool createWindow(PKWidgetBase& owner, PKNativeWidgetBase* parentPeer) override
    {
        QWidget* const parent = windowOf(parentPeer);
        if (!parent)
            return false;
        takeWindow(owner, [&] { return makeWindow(*parent); });
        // New controls lie below their elder siblings, so that a box around fields never takes their clicks.
        _window->lower();
        _window->show();
        return true;
    }
    void* window() const override { return _window.data(); }

    PKRect frame() const override { return _window ? rectOf(_window->geometry()) : PKRect(); }
    void setFrame(const PKRect& frame) override
    {
        place({ frame.x, frame.y, frame.width, controlHeight(heightRule(), frame.height) });
    }
    void setVisible(bool visible) override
    {
        if (_window)
            _window->setVisible(visible);
    }
    bool isVisible() const override { return _window && !_window->isHidden(); }
    void setEnabled(bool enabled) override
    {
        if (_window)
            _window->setEnabled(enabled);
    }
    // Its own state, also while a parent is disabled
    bool isEnabled() const override { return _window && !_window->testAttribute(Qt::WA_ForceDisabled); }
    void bringToFront() override
    {
        if (_window)
            _window->raise();
    }

    bool hasFocus() const override
    {
        const QWidget* const focused = _window ? _window->window()->focusWidget() : nullptr;
        return focused && (focused == _window || _window->isAncestorOf(focused));
    }
    void takeFocusFrom(const PKNativeWidgetBase& other) override
    {
        if (_window && other.window())
            moveFocus(*windowOf(&other), *_window);
    }

    QObject* context() const { return _context.get(); }

protected:
    virtual Window* makeWindow(QWidget& parent) = 0; // the owner is known already
    virtual HeightRule heightRule() const { return HeightRule::AsGiven; }
    virtual QRect windowRect(const PKRect& frame) const { return pixelRect(frame); }

    Window* control() const { return static_cast<Window*>(_window.data()); }
    void place(const PKRect& frame)
    {
        if (_window && windowRect(frame) != _window->geometry())
            _window->setGeometry(windowRect(frame));
    }
    template <class Maker> void takeWindow(PKWidgetBase& owner, Maker make)
    {
        this->_owner = &owner;
        _window = make();
    }
    // Hides the window, and deletes it later. Its callbacks end first: hiding it moves the focus, which would
    // complete an edit.
    void releaseWindow()
    {
        _context.reset();
        this->_owner = nullptr;
        if (!_window)
            return;
        _window->hide();
        _window->deleteLater();
        _window = nullptr;
    }

private:
    std::unique_ptr<QObject> _context = std::make_unique<QObject>();
    QPointer<QWidget> _window;
};

// How a window reaches its peer. It points at nothing once the peer has gone.
template <class Peer> class PAPeerPointer {
public:
    explicit PAPeerPointer(Peer& peer)
        : _peer(&peer)
        , _alive(peer.context())
    {
    }
    Peer* operator->() const { return _peer; }
    Peer& operator*() const { return *_peer; }
    explicit operator bool() const { return !_alive.isNull(); }

private:
    Peer* _peer;
    QPointer<QObject> _alive;
};

inline PKPoint pointOf(const QPointF& point)
{
    return { float(point.x()), float(point.y()) };
}
