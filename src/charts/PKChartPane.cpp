/*
 * Climbs from a widget through its parents, casting across to the pane interface, which is no
 * widget class itself.
 */
#include "charts/PKChartPane.h"

#include "widgets/PKCustomWidget.h"

PKChartPane* PKChartPane::of(const PKWidgetBase& widget)
{
    for (auto* ancestor = const_cast<PKWidgetBase*>(&widget); ancestor; ancestor = ancestor->parent())
        if (auto* pane = dynamic_cast<PKChartPane*>(ancestor))
            return pane;
    return nullptr;
}
