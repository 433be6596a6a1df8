/*
 * Stacks status lines at the bottom of the left pane and gives the explorer the room above them.
 * The status lines are found among the children at each layout, so no list of them has to be kept.
 */
#include "mainwindow/root/PKLeftWidget.h"

#include "mainwindow/explorer/PKExplorerWidget.h"
#include "mainwindow/root/PKStatusWidget.h"

#include <ranges>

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

// Shows the newest status lines, but leaves the list a third of the height. Older ones wait until one is
// closed.
void PKLeftWidget::layoutContent()
{
    PKRect rest = bounds();
    // Half the height is captured before the rectangle shrinks, so both loops measure a line
    // alike.
    const auto heightOf = [&, most = rest.height / 2](
                              const PKStatusWidget* line) { return line->heightFor(rest.width, most); };
    const std::vector<PKStatusWidget*> lines = statusLines();
    float room = rest.height * 2 / 3;
    for (PKStatusWidget* line : lines | std::views::reverse) {
        const float height = heightOf(line);
        // In a height of 900 the room is 600: lines of 200 and 300 leave 100, so an older one of
        // 250 is hidden, but a still older one of 90 shows.
        line->setVisible(height <= room);
        room -= line->isVisible() ? height : 0;
    }
    for (PKStatusWidget* line : lines) {
        const float height = line->isVisible() ? heightOf(line) : 0;
        line->setFrame({ 0, rest.height - height, rest.width, height });
        rest.setHeight(rest.height - height);
    }
    _explorer.setFrame(rest);
}
