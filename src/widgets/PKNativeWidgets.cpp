/*
 * Puts a clicked button into its new state before "clicked" is raised, so handlers already read
 * the new one.
 */
#include "widgets/PKNativeWidgets.h"

#include "widgets/PKCustomWidget.h"
#include "widgets/untakenClicks.h"

void PKNativeButtonWidget::sendClicked()
{
    switch (buttonStyle()) {
    case ButtonStyle::Push:
        break;
    case ButtonStyle::Toggle:
    case ButtonStyle::Check:
        setChecked(!isChecked());
        break;
    case ButtonStyle::Radio:
        if (owner()->parent()) {
            for (PKWidgetBase* sibling : owner()->parent()->children()) {
                auto* button = dynamic_cast<PKNativeButtonWidget*>(sibling->nativeWidget());
                if (button && button->buttonStyle() == ButtonStyle::Radio)
                    button->setChecked(false);
            }
        }
        // Comes after the loop, which clears this button too; a radio button that was already on
        // therefore stays on.
        setChecked(true);
        break;
    }
    const bool isStateEnough = buttonStyle() == ButtonStyle::Radio; // pages may read the state on closing
    const std::string name = owner()->name(); // the handler may delete the button
    // raise stands first so that it also runs for radio buttons, which only skip the report.
    if (!owner()->raise("clicked") && !isStateEnough)
        reportUntakenClick(name);
}
