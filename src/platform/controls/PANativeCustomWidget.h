#pragma once

#include "platform/controls/PANativePeer.h"
#include "platform/controls/PAWaker.h"
#include "widgets/PKDragData.h"

class PADrawingContext;
class PANativeCustomWidget;
class QDrag;
class QPainter;

// The window of a widget that draws itself: it hands on what the mouse and the keyboard do, and has the
// widget paint. Behind it the windows of its ancestors have painted already.
class PACustomWindow : public QWidget {
public:
    PACustomWindow(PANativeCustomWidget&, QWidget* parent, Qt::WindowFlags = {});
    PKWidgetBase* owner() const; // null while the window waits for its end
    void acceptDragFormat(std::string_view);
    bool beginDrag(std::string_view data, std::string_view format, const PKImage&, PKPoint offset);
    // Leaves it to the desktop whether the drag copies, as on Wayland the keys go there meanwhile. Some
    // desktops never look at them and always choose "move". So a drag that begins with Ctrl copies, and a
    // "move" only counts from a desktop that has chosen "copy" during this drag.
    static void letDesktopChoose(QDrag&);

protected:
    void paintEvent(QPaintEvent*) override;
    void mousePressEvent(QMouseEvent*) override;
    void mouseReleaseEvent(QMouseEvent*) override;
    void mouseDoubleClickEvent(QMouseEvent*) override;
    void mouseMoveEvent(QMouseEvent*) override;
    void enterEvent(QEnterEvent*) override;
    void leaveEvent(QEvent*) override;
    void keyPressEvent(QKeyEvent*) override;
    bool focusNextPrevChild(bool next) override;
    void dragEnterEvent(QDragEnterEvent*) override;
    void dragMoveEvent(QDragMoveEvent*) override;
    void dragLeaveEvent(QDragLeaveEvent*) override;
    void dropEvent(QDropEvent*) override;

private:
    void hover(const QPointF&);
    std::optional<PKDragData> dragDataOf(const QDropEvent&) const; // nothing for other formats

    PAPeerPointer<PANativeCustomWidget> _peer;
    std::optional<QPointF> _hovered; // where the mouse was last, while it is inside
    QPoint _pressedAt;
    QPoint _draggedTo;
    bool _pressedByFinger = false;
    std::vector<std::string> _dragFormats;
};

class PANativeCustomWidget : public PANativePeer<PKNativeWidgetBase> {
public:
    bool createWindow(PKWidgetBase& owner, PKNativeWidgetBase* parentPeer) override;
    void* window() const override { return canvas(); }
    void setFrame(const PKRect&) override;
    void invalidate(const PKRect&) override;
    void updateNow() override;
    void copyImageToClipboard(const PKRect&) override;
    std::unique_ptr<PKImage> snapshotImage(const PKRect&) override;
    bool wake() override { return _waker.wake(); }
    void registerDragFormat(std::string_view) override;
    bool beginDrag(std::string_view data, std::string_view format, const PKImage&, PKPoint offset) override;

    // What the widget paints on and its children lie on
    virtual QWidget* canvas() const { return control(); }
    // What an overlay lies on
    virtual QWidget* visibleArea() const { return control(); }

protected:
    QWidget* makeWindow(QWidget& parent) override;
    QRect windowRect(const PKRect&) const override; // rounds the size, not the far edges
    void moveTo(const PKRect&); // and tells the widget when it is resized

private:
    QRect pictureArea(const PKRect&) const;
    void paintAncestors(PADrawingContext&) const;

    PAWaker _waker { *this };
};

// The overlay of a widget that waits
class PANativeBusyWidget : public PANativeCustomWidget {
public:
    bool createWindow(PKWidgetBase& owner, PKNativeWidgetBase* parentPeer) override;
};

// Self-drawn controls of one line
class PANativeSegmentedWidget : public PANativeCustomWidget {
protected:
    HeightRule heightRule() const override { return HeightRule::Standard; }
};

class PANativeStaticTextFieldWidget : public PANativeCustomWidget {
protected:
    HeightRule heightRule() const override { return HeightRule::Standard; }
};

class PANativeSplitButtonWidget : public PANativeCustomWidget {
public:
    void setSize(const PKRect& frame) override { moveTo(frame); }

protected:
    HeightRule heightRule() const override { return HeightRule::Standard; }
};
