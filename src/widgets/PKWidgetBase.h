#pragma once

#include "core/graphics/PKRect.h"
#include "core/objects/PKActionTarget.h"
#include "widgets/PKLifeToken.h"

class PKBusyWidget;
class PKCustomWidget;
class PKDialogFrameBase;
class PKDrawingContext;
class PKImage;
class PKMailbox;
class PKNativeWidgetBase;
class PKRootWidget;
struct PKDragData;

namespace Modifier {
inline constexpr unsigned shift = 1;
inline constexpr unsigned control = 2;
} // namespace Modifier

// A widget: a name, a parent, and a native peer made by class name that drives one platform window. Actions
// go through the widget's own maps and then always on to its parent. User-interface thread only, but for
// postAction.
class PKWidgetBase : public PKActionTarget {
public:
    // Without a class name, or for a name that nobody registered, the widget has no peer and answers
    // defaults.
    PKWidgetBase(std::string_view peerClass, PKCustomWidget* parent);
    ~PKWidgetBase() override;

    bool sendAction(std::string_view sender, std::string_view action, std::string_view argument) override;
    // Arrives as sendAction in the order posted. From any thread, while the widget lives: a worker that may
    // outlive it keeps the mailbox instead. Only self-drawn widgets receive posted actions.
    void postAction(std::string_view sender, std::string_view action, std::string_view argument);
    const std::shared_ptr<PKMailbox>& mailbox() const { return _mailbox; }
    // Raises an action of this widget's own.
    bool raise(std::string_view action, std::string_view argument = {})
    {
        return sendAction(name(), action, argument);
    }

    PKNativeWidgetBase* nativeWidget() const { return _peer.get(); }
    PKCustomWidget* parent() const { return _parent; }
    virtual PKRootWidget* rootWidget();
    virtual PKDialogFrameBase* dialogFrame(); // the nearest one around this widget
    const PKLifeToken& life() const { return _life; }

    virtual std::string text() const { return {}; }
    virtual void setText(std::string_view) { }
    // Reports what the user typed since the last "completed", before the widget is hidden, refilled or gone.
    virtual void commitPending();

    virtual void addChild(PKWidgetBase&) { }
    virtual void removeChild(PKWidgetBase&) { }
    virtual PKWidgetBase* childNamed(std::string_view) const { return nullptr; }
    virtual PKWidgetBase* descendantNamed(std::string_view) const { return nullptr; }
    virtual void clearContent() { }

    virtual PKRect frame() const;
    virtual void setFrame(const PKRect&); // one-line controls take the standard height
    virtual void setSize(const PKRect&); // the same, but buttons take any height
    virtual PKRect bounds() const;
    virtual PKSize size() const;
    virtual void setVisible(bool);
    bool isVisible() const;
    bool isVisibleInTree() const;
    virtual void setEnabled(bool);
    virtual bool isEnabled() const;
    virtual void refresh(); // reads the interface colours again and repaints

    // A message or a spinner over the whole widget, which is not to be used meanwhile.
    bool isBusy() const { return _busyOverlay != nullptr; }
    virtual void setBusy(bool);

    // Called by the peer
    void receivePosted(); // one action from the mailbox
    virtual void windowResized(PKSize) { }
    virtual void paint(PKDrawingContext&) { }
    virtual void paintBackground(PKDrawingContext&) { }
    virtual bool mouseDown(PKPoint, unsigned /*modifiers*/) { return false; }
    virtual bool mouseDoubleClick(PKPoint, unsigned) { return false; }
    virtual bool mouseUp(PKPoint, unsigned) { return false; }
    virtual bool rightMouseDown(PKPoint, unsigned) { return false; }
    virtual bool rightMouseDoubleClick(PKPoint, unsigned) { return false; }
    virtual bool rightMouseUp(PKPoint, unsigned) { return false; }
    virtual bool mouseDrag(PKPoint) { return false; }
    virtual bool mouseEnter(PKPoint) { return false; }
    virtual bool mouseMove(PKPoint) { return false; }
    virtual bool mouseExit() { return false; }
    virtual bool keyDown(std::string_view /*character*/) { return false; }
    virtual bool keyUp(std::string_view) { return false; }

    // A drag of a format that the peer has registered. Lists of operations have tabs between them.
    virtual std::string dragOperations(std::string_view /*format*/) { return {}; } // those that it takes
    virtual std::string dragOver(PKPoint, const PKDragData&) { return {}; } // what a drop there would do
    virtual void dragExit() { }
    virtual bool drop(PKPoint, const PKDragData&) { return false; }

    virtual void onUpdate(int /*noticeFlags*/, const PKObject* /*hint*/) { }

    // To the clipboard
    virtual void copyImage();
    virtual void copyImageToClipboard(const PKRect&);
    virtual void copySelection();
    std::unique_ptr<PKImage> snapshotImage(const PKRect&);
    virtual std::unique_ptr<PKImage> renderImage(); // 256 x 144, as it looks at 1024 x 576

protected:
    template <class Peer> Peer* peerAs() const { return dynamic_cast<Peer*>(_peer.get()); }
    // For widgets whose peer class is chosen after construction.
    void createPeer(std::string_view peerClass, PKCustomWidget* parent);
    // Comes first in a destructor that does more than free members: nothing may call back into a
    // half-destroyed widget.
    void deletePeer();
    void repaint(); // all of it, also what is scrolled out of sight
    // Called when the parent goes or drops its children. A widget that somebody else holds only leaves it.
    virtual void deleteWithParent() { delete this; }
    void leaveParent() { _parent = nullptr; }
    virtual void layoutForImage() { }

private:
    friend class PKCustomWidget;
    void layoutBusyOverlay();

    std::unique_ptr<PKNativeWidgetBase> _peer;
    std::shared_ptr<PKMailbox> _mailbox;
    PKCustomWidget* _parent = nullptr;
    std::unique_ptr<PKBusyWidget> _busyOverlay;
    PKLifeToken _life;
};
