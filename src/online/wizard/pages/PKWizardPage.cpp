/*
 * Turns the "initialupdate" and "visible" actions into virtual calls for the pages of the wizard,
 * then passes every action on to PKDialogPageBase.
 */
#include "online/wizard/pages/PKWizardPage.h"

#include "core/app/PKApp.h"
#include "widgets/dialogs/PKDialogFrameBase.h"
#include "widgets/PKStaticWidget.h"

bool PKWizardPage::sendAction(std::string_view sender, std::string_view action, std::string_view argument)
{
    if (action == "initialupdate") {
        const PKFont* const titleFont = PKApp::current()->font(110, true, false, false);
        // Each layout needs a "title" of this class, since the cast to a reference throws for
        // another one.
        dynamic_cast<PKStaticWidget&>(*childNamed("title")).setFont(titleFont);
        onInitialUpdate();
    } else if (action == "visible") {
        // The page brings its state up to date first, so that the button is updated after it.
        onVisible();
        updateNextButton();
    }
    return PKDialogPageBase::sendAction(sender, action, argument);
}

void PKWizardPage::updateNextButton()
{
    // Does nothing while the page has no dialog frame.
    if (PKDialogFrameBase* const frame = dialogFrame())
        frame->updateCloseButton();
}

void PKWizardPage::showWidgets(std::initializer_list<std::string_view> names, bool show)
{
    for (const std::string_view name : names)
        childNamed(name)->setVisible(show);
}
