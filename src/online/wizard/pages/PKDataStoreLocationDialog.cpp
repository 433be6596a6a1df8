/*
 * Lets the user choose the folder of the new library and judges the choice. The location field is
 * disabled, so its text comes from the two buttons: one puts in the default, the other a folder
 * picked in a dialog. validate() then judges that text and shows the verdict below it.
 */
#include "online/wizard/pages/PKDataStoreLocationDialog.h"

#include "core/app/PKApp.h"
#include "online/dialogs/preferenceChoices.h"

namespace {
constexpr std::string_view locationLayout
    = R"(title, PKStaticTextFieldWidget, 3, 1, 65, 1, center, "Choose a Data Folder Location"
    instructions, PKStaticWidget, 3, 3, 65, 5, left, "ZEQ4 will be installed on your computer in the folder listed below. We recommend you use the default location.  To install on your computer in a different location, click the ... button and select the location."
    location, PKTextFieldWidget, 3, 9, 60.5, 1, disable
    browse, PKButtonWidget, 64, 9, 3, 1, , ...
    status, PKStaticWidget, 3, 10.2, 64, 1.8, left|top
    default, PKButtonWidget, 23, 12, 24, 1.5, , "Use the Default Location")";
} // namespace

PKDataStoreLocationDialog::PKDataStoreLocationDialog(PKCustomWidget* frame)
    : PKWizardPage(frame, locationLayout, 2)
{
}

const PKActionMap& PKDataStoreLocationDialog::actionMap() const
{
    static constexpr PKActionEntry entries[] = {
        { "browse", "clicked", actionHandler<&PKDataStoreLocationDialog::onBrowse> },
        { "default", "clicked", actionHandler<&PKDataStoreLocationDialog::onDefault> },
    };
    static const PKActionMap map { &PKWizardPage::actionMap(), entries };
    return map;
}

void PKDataStoreLocationDialog::onDefault(std::string_view)
{
    setTextForName("location", PKApp::current()->newLibraryFolder());
}

void PKDataStoreLocationDialog::onBrowse(std::string_view)
{
    auto& app = *PKApp::current();
    const auto alive = life().watch();
    // The picker starts one level above the present location.
    const std::string folder
        = app.folderDialog("Choose the ZEQ4 Storage Directory", app.parentFolder(location()));
    // The page may have gone while the picker was open, and an empty result means that no folder
    // was picked. The field gets what libraryLocationIn() makes of the folder, not the folder
    // itself.
    if (alive && !folder.empty())
        setTextForName("location", libraryLocationIn(folder));
}

bool PKDataStoreLocationDialog::validate()
{
    PKWizardPage::validate();
    // The button is of use only while the location differs from the default.
    childNamed("default")->setEnabled(location() != PKApp::current()->newLibraryFolder());
    const LocationVerdict verdict = judgeNewLibraryLocation(location());
    showStatus(*this, verdict.text, verdict.isValid);
    return _valid;
}
