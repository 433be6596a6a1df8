#include "mainwindow/root/PKLeftWidget.h"

#include "mainwindow/explorer/PKExplorerWidget.h"
#include "mainwindow/root/PKStatusWidget.h"

PKLeftWidget::PKLeftWidget(PKCustomWidget* parent)
    : PKCustomWidget("PANativeCustomWidget", parent)
    , _explorer(make<PKExplorerWidget>("explorerwidget", PKExplorerWidget::Kind::Documents))
{
}

std::vector<PKStatusWidget*> PKLeftWidget::statusLines() const
{
    std::vector<PKStatusWidget*> lines;
    for (PKWidgetBase* child : children()) {
        if (auto* line = dynamic_cast<PKStatusWidget*>(child))
            lines.push_back(line);
    }
    return lines;
}

void PKLeftWidget::layoutContent()
{
    PKRect rest = bounds();
    for (PKStatusWidget* line : statusLines()) {
        const float height = line->heightFor(rest.width, size().height / 2);
        line->setFrame({ 0, rest.height - height, rest.width, height });
        line->setVisible(rest.height > 0);
        rest.setHeight(rest.height - height);
    }
    _explorer.setFrame(rest);
}
