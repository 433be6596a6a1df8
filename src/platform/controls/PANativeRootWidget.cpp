/*
 * Manages top-level panes, each with at most one open document. Attaching a document commits
 * pending edits, closes the old document, opens the new one and tells the root widget how it went.
 * The posted variants leave the work to the event loop, so that the caller can finish first.
 */
#include "platform/controls/PANativeRootWidget.h"

#include "core/app/PKApp.h"
#include "platform/qtTexts.h"
#include "widgets/PKRootWidgetBase.h"

#include <QApplication>
#include <QResizeEvent>

#include <utility>

namespace {
// Owns nothing: a pane enters itself in createWindow and leaves in its destructor.
std::vector<PANativeRootWidget*> panes;

class RootWindow : public PACustomWindow {
public:
    using PACustomWindow::PACustomWindow;

protected:
    void resizeEvent(QResizeEvent* event) override
    {
        if (owner())
            owner()->windowResized({ float(event->size().width()), float(event->size().height()) });
    }
};
} // namespace

const std::vector<PANativeRootWidget*>& PANativeRootWidget::all()
{
    return panes;
}

PANativeRootWidget::~PANativeRootWidget()
{
    std::erase(panes, this);
    // The window still exists here, as the base class releases it only after this body.
    closeDocument();
}

PKRootWidgetBase* PANativeRootWidget::rootWidget() const
{
    // Null without an owner or with one of another class, so callers test it.
    return dynamic_cast<PKRootWidgetBase*>(owner());
}

bool PANativeRootWidget::createWindow(PKWidgetBase& owner, PKNativeWidgetBase*)
{
    // The window gets no parent, which makes it a top-level one.
    takeWindow(owner, [this] { return new RootWindow(*this, nullptr); });
    panes.push_back(this);
    return true;
}

PKRect PANativeRootWidget::frame() const
{
    // On the screen, and without the title bar, as mapToGlobal starts from the inner area.
    return control() ? rectOf({ control()->mapToGlobal(QPoint()), control()->size() }) : PKRect();
}

void PANativeRootWidget::closeDocument()
{
    // Both members are emptied before the document is told to close, so that a further call finds
    // nothing to close twice.
    if (PKDocumentBase* const document = std::exchange(_document, nullptr))
        document->closeDocument(std::exchange(_handle, {}));
    if (control())
        control()->setWindowTitle({});
}

void PANativeRootWidget::showDocumentTitle()
{
    if (control() && _document)
        control()->setWindowTitle(
            toQString(PKApp::current()->buildText() + " - " + _document->documentTitle()));
}

void PANativeRootWidget::attachDocument(std::string_view path)
{
    if (rootWidget())
        rootWidget()->commitPending(); // what was typed belongs to the document that is still open
    closeDocument();
    if (!path.empty())
        _document = PKApp::current()->openDocument(path, _handle);
    // When opening fails, _handle holds the reason instead of a handle. It is taken out here, so
    // that no later call uses it as one.
    const std::string reason = _document ? std::string() : std::exchange(_handle, {});
    showDocumentTitle();
    // Null after a failure or for an empty path; the root widget must not keep the document just
    // closed.
    if (rootWidget())
        rootWidget()->setDocument(_document);
    if (rootWidget() && !_document && !path.empty())
        rootWidget()->showOpenFailure(path, reason);
}

void PANativeRootWidget::detachDocument()
{
    _postedPath.reset(); // drops what was chosen at the place that the pane leaves
    if (rootWidget()) {
        rootWidget()->commitPending();
        rootWidget()->closeCurrentDocument();
    }
    closeDocument();
}

void PANativeRootWidget::postAttachDocument(std::string_view path)
{
    // Only the newest path counts. If "a" and "b" are posted before the event loop runs, the first
    // call attaches "b" and the second finds nothing left.
    _postedPath = path;
    const auto attachNewest = [this] {
        if (const auto newest = std::exchange(_postedPath, {}))
            attachDocument(*newest);
    };
    // The context ends with the peer, and Qt then drops the calls still waiting.
    QMetaObject::invokeMethod(context(), attachNewest, Qt::QueuedConnection);
}

void PANativeRootWidget::postExplore(std::string_view text)
{
    // Takes a copy, as the caller's text may be gone when this runs. Unlike paths, texts posted in
    // a row are all explored, in their order.
    const auto explore = [this, text = std::string(text)] {
        if (rootWidget())
            rootWidget()->exploreTo(text);
    };
    QMetaObject::invokeMethod(context(), explore, Qt::QueuedConnection);
}

void PANativeRootWidget::quitApplication()
{
    PKApp::current()->quitApplication();
}

void PANativeRootWidget::suspendRedraw()
{
    // Does not count: a single resumeRedraw ends several suspensions.
    if (control())
        control()->setUpdatesEnabled(false);
}

void PANativeRootWidget::resumeRedraw()
{
    if (!control())
        return;
    control()->setUpdatesEnabled(true);
    updateNow();
}
