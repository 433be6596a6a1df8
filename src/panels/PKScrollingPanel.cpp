#include "panels/PKScrollingPanel.h"

#include "widgets/dialogs/PKDialogFrameBase.h"

#include <algorithm>

PKCustomWidget* PKScrollingPanel::onlyChild() const
{
    return children().size() == 1 ? dynamic_cast<PKCustomWidget*>(children().front()) : nullptr;
}

void PKScrollingPanel::layoutContent()
{
    PKCustomWidget* const child = onlyChild();
    if (!child)
        return;
    PKSize canvas = size();
    for (const PKWidgetBase* page : child->children()) {
        canvas.width = std::max(canvas.width, page->frame().width);
        canvas.height = std::max(canvas.height, page->frame().height);
    }
    setContentSize(canvas);
    child->setFrame(PKRect({}, canvas));
}

// Charts on the page wait with their builds while they are hidden, and only the page can tell them to go on.
void PKScrollingPanel::setVisible(bool visible)
{
    const auto alive = life().watch();
    PKCustomScrollingWidget::setVisible(visible);
    const auto* const frame = alive && visible ? dynamic_cast<PKDialogFrameBase*>(onlyChild()) : nullptr;
    if (frame && frame->currentPage())
        frame->currentPage()->setVisible(true);
}
