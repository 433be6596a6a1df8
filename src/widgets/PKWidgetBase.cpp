#include "widgets/PKWidgetBase.h"

#include "core/objects/PKClassRegistry.h"
#include "widgets/contents/PKImage.h"
#include "widgets/PKBusyWidget.h"
#include "widgets/PKMailbox.h"
#include "widgets/PKNativeWidgets.h"

#include <algorithm>

PKWidgetBase::PKWidgetBase(std::string_view peerClass, PKCustomWidget* parent)
    : _mailbox(std::make_shared<PKMailbox>())
{
    createPeer(peerClass, parent);
}

PKWidgetBase::~PKWidgetBase()
{
    _busyOverlay.reset();
    deletePeer();
    if (_parent)
        _parent->removeChild(*this);
}

void PKWidgetBase::createPeer(std::string_view peerClass, PKCustomWidget* parent)
{
    if (_peer || peerClass.empty())
        return;
    _peer = createByName<PKNativeWidgetBase>(peerClass);
    if (!_peer || !_peer->createWindow(*this, parent ? parent->nativeWidget() : nullptr))
        return;
    _mailbox->setPeer(_peer.get());
    if (parent) {
        parent->addChild(*this);
        _parent = parent;
    }
}

void PKWidgetBase::deletePeer()
{
    _mailbox->setPeer(nullptr);
    _peer.reset();
}

bool PKWidgetBase::sendAction(std::string_view sender, std::string_view action, std::string_view argument)
{
    // A handler may delete this widget, its parent, or the widget whose name and text are being passed.
    const std::string ownSender(sender);
    const std::string ownAction(action);
    const std::string ownArgument(argument);
    const PKWeakPointer<PKWidgetBase> parent(_parent);

    const bool handled = PKActionTarget::sendAction(ownSender, ownAction, ownArgument);
    return (parent && parent->sendAction(ownSender, ownAction, ownArgument)) || handled;
}

void PKWidgetBase::postAction(std::string_view sender, std::string_view action, std::string_view argument)
{
    _mailbox->post(sender, action, argument);
}

void PKWidgetBase::receivePosted()
{
    if (const auto letter = _mailbox->take())
        sendAction(letter->sender, letter->action, letter->argument);
}

PKRootWidget* PKWidgetBase::rootWidget()
{
    return _parent ? _parent->rootWidget() : nullptr;
}

PKDialogFrameBase* PKWidgetBase::dialogFrame()
{
    return _parent ? _parent->dialogFrame() : nullptr;
}

void PKWidgetBase::commitPending()
{
    if (_peer)
        _peer->commitPending();
}

PKRect PKWidgetBase::frame() const
{
    return _peer ? _peer->frame() : PKRect();
}

void PKWidgetBase::setFrame(const PKRect& frame)
{
    if (_peer)
        _peer->setFrame(frame);
    layoutBusyOverlay();
}

void PKWidgetBase::setSize(const PKRect& frame)
{
    if (_peer)
        _peer->setSize(frame);
    layoutBusyOverlay();
}

PKRect PKWidgetBase::bounds() const
{
    return PKRect({}, size());
}

PKSize PKWidgetBase::size() const
{
    return _peer ? _peer->size() : PKSize();
}

void PKWidgetBase::setVisible(bool visible)
{
    if (_peer)
        _peer->setVisible(visible);
}

bool PKWidgetBase::isVisible() const
{
    return _peer && _peer->isVisible();
}

bool PKWidgetBase::isVisibleInTree() const
{
    for (const PKWidgetBase* widget = this; widget; widget = widget->_parent) {
        if (widget->_peer && !widget->_peer->isVisible())
            return false;
    }
    return true;
}

void PKWidgetBase::setEnabled(bool enabled)
{
    if (_peer)
        _peer->setEnabled(enabled);
}

bool PKWidgetBase::isEnabled() const
{
    return _peer && _peer->isEnabled();
}

void PKWidgetBase::refresh()
{
    repaint();
}

void PKWidgetBase::repaint()
{
    if (!_peer)
        return;
    const PKSize visible = _peer->size();
    const PKSize canvas = _peer->contentSize();
    const PKRect all(0, 0, std::max(visible.width, canvas.width), std::max(visible.height, canvas.height));
    if (all.width > 0 && all.height > 0)
        _peer->invalidate(all);
}

void PKWidgetBase::setBusy(bool busy)
{
    if (!_peer || busy == isBusy())
        return;
    if (busy) {
        auto* container = dynamic_cast<PKCustomWidget*>(this);
        _busyOverlay = std::make_unique<PKBusyWidget>(container);
        // The overlay is no child, so that code that replaces the children leaves it alone.
        if (container)
            container->removeChild(*_busyOverlay);
        layoutBusyOverlay();
    } else
        _busyOverlay.reset();
    repaint();
}

void PKWidgetBase::layoutBusyOverlay()
{
    if (!_busyOverlay)
        return;
    _busyOverlay->setFrame(bounds());
    _busyOverlay->relayout();
    if (auto* peer = _busyOverlay->nativeWidget())
        peer->bringToFront();
}

void PKWidgetBase::copyImage()
{
    copyImageToClipboard({}); // all of it, also what is scrolled out of sight
}

void PKWidgetBase::copyImageToClipboard(const PKRect& rect)
{
    if (_peer)
        _peer->copyImageToClipboard(rect);
}

void PKWidgetBase::copySelection()
{
    if (_peer)
        _peer->copySelection();
}

std::unique_ptr<PKImage> PKWidgetBase::snapshotImage(const PKRect& rect)
{
    return _peer ? _peer->snapshotImage(rect) : nullptr;
}

std::unique_ptr<PKImage> PKWidgetBase::renderImage()
{
    if (!_peer)
        return nullptr;
    const PKRect shown = frame();
    const PKPoint offset = _peer->scrollOffset();
    const PKRect large(0, 0, 1024, 576);
    setFrame(large);
    layoutForImage();
    const auto snapshot = snapshotImage(large);
    setFrame(shown);
    layoutForImage();
    _peer->setScrollOffset(offset);
    return snapshot ? snapshot->scaledToFit({ 256, 144 }) : nullptr;
}
