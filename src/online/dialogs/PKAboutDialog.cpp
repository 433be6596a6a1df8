#include "online/dialogs/PKAboutDialog.h"

#include "core/graphics/colorConstants.h"
#include "online/dialogs/dialogParent.h"
#include "widgets/dialogs/PKDialogFrameBase.h"
#include "widgets/PKStaticWidget.h"

namespace {
// The names "icon" and "credits" must match those in onInitialUpdate. The icon also has to remain
// a PKStaticWidget, or the cast of the reference there throws.
constexpr std::string_view aboutLayout = R"(icon, PKStaticWidget, 2, 1, 12, 4.5
    title, PKStaticTextFieldWidget, 15, 2, 54, 1, left, ZEQ4
    copyright, PKStaticTextFieldWidget, 15, 3.5, 54, 1, left, "Copyright © the ZEQ4 authors"
    credits, PKTextEditWidget, 3, 5.5, 64, 10, disable
    cancel, PKButtonWidget, 30, 16, 12, 1.5, , Close)";

constexpr std::string_view credits = R"(AUTHORS
Made and tested by the ZEQ4 authors.

LIBRARIES AND MAP DATA
Qt: GNU Lesser General Public License 3
QtKeychain, libzip: BSD licence with three clauses
RapidJSON: MIT licence
TinyXML-2, zlib: zlib licence
JAMA/C++, TNT: public domain
Map data © OpenStreetMap contributors: Open Database License)";
} // namespace

PKAboutDialog::PKAboutDialog(PKCustomWidget* frame)
    : PKDialogPageBase(frame, aboutLayout)
{
}

const PKActionMap& PKAboutDialog::actionMap() const
{
    static constexpr PKActionEntry entries[] = {
        { "", "initialupdate", actionHandler<&PKAboutDialog::onInitialUpdate> },
    };
    // Built once, on the first call, and linked to the map of the base class, so that the actions
    // of the base remain available.
    static const PKActionMap map { &PKDialogPageBase::actionMap(), entries };
    return map;
}

void PKAboutDialog::onInitialUpdate(std::string_view)
{
    dynamic_cast<PKStaticWidget&>(*childNamed("icon")).setImageNamed("icon_256x256", Colors::clear);
    setTextForName("credits", credits);
}

std::string runAboutDialog(PKWidgetBase* parent)
{
    PKModalDialog dialog("About ZEQ4", dialogParent(parent));
    dialog.make<PKAboutDialog>("about");
    return dialog.runModal();
}
