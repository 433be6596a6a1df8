/*
 * Asks for a folder and a file type and builds the export path from them. The path is never
 * stored: location() joins folder, stem and type anew, both for the field on the page and for the
 * caller's result. runExportDialog prepares these parts, shows the page, and hands out the choice
 * only if the user accepts.
 */
#include "mainwindow/commands/PKExportPage.h"

#include "athlete/library/PKHomeDocument.h"
#include "core/app/PKApp.h"
#include "core/text/text.h"
#include "mainwindow/root/PKRootWidget.h"
#include "widgets/dialogs/PKDialogFrameBase.h"
#include "widgets/entries/PKPullDownWidget.h"

#include <cstdlib>

namespace {

// The button captioned Export is named "close", and that name is the result that runExportDialog
// takes as consent.
constexpr std::string_view exportLayout = R"(instructions, PKStaticWidget, 5, 1, 60, 1, left|top, ""
location, PKTextFieldWidget, 5, 3, 61, 1, disable, ""
browse, PKButtonWidget, 66, 3, 3, 1, , "..."
status, PKStaticTextFieldWidget, 5, 4.2, 61, 1, , ""
type, PKPullDownWidget, 20, 5.5, 34, 1, , ""
cancel, PKButtonWidget, 25, 8.5, 10, 1.5, , "Cancel"
close, PKButtonWidget, 39, 8.5, 10, 1.5, , "Export"
)";
constexpr std::string_view exportSettings = "exportdialog";
constexpr std::string_view lastFolderKey = "path";

// Tries the last export folder, then the desktop, and takes the first that still exists as a
// folder. Failing both, HOME is used without such a check, or the desktop's parent if HOME is not
// set.
std::string firstExportFolder()
{
    const auto& app = *PKApp::current();
    for (const std::string& folder :
        { storedViewSetting(exportSettings, lastFolderKey), app.desktopFolder() }) {
        if (PKFileAttributes entry; !folder.empty() && app.fileAttributes(folder, entry) && entry.isFolder())
            return folder;
    }
    const char* const home = std::getenv("HOME");
    return home ? home : app.parentFolder(app.desktopFolder());
}

} // namespace

PKExportPage::PKExportPage(
    PKCustomWidget* parent, std::string_view folder, std::string_view stem, std::string_view types)
    : PKDialogPageBase(parent, exportLayout)
    , _folder(folder)
    , _stem(stem)
    , _types(types)
{
}

const PKActionMap& PKExportPage::actionMap() const
{
    static constexpr PKActionEntry entries[] = {
        { "", "initialupdate", actionHandler<&PKExportPage::onInitialUpdate> },
        { "type", "changed", actionHandler<&PKExportPage::onTypeChanged> },
        { "browse", "clicked", actionHandler<&PKExportPage::onBrowse> },
    };
    static const PKActionMap map { &PKDialogPageBase::actionMap(), entries };
    return map;
}

std::string PKExportPage::location() const
{
    // The type is appended, not swapped in: stem "ride.v2" with type "csv" gives "ride.v2.csv".
    return PKApp::current()->joinPath(_folder, _stem + '.' + _fileType);
}

void PKExportPage::onInitialUpdate(std::string_view)
{
    setTextForName("instructions", "Choose a path to store the exported file, and choose a file type.");
    auto& choice = dynamic_cast<PKPullDownWidget&>(*childNamed("type"));
    const std::vector<std::string> parts = splitString(_types, '|');
    // Steps through pairs: "csv|Table|tcx|Training" adds csv with Table, then tcx with Training. A
    // last extension without a caption is left out.
    for (size_t index = 0; index + 1 < parts.size(); index += 2)
        choice.addItem(parts[index], parts[index + 1]);
    // Called by hand so that the type and the shown location are set before the user changes
    // anything.
    onTypeChanged({});
}

void PKExportPage::onTypeChanged(std::string_view)
{
    _fileType = textForName("type");
    setTextForName("location", location());
}

void PKExportPage::onBrowse(std::string_view)
{
    const std::string folder = PKApp::current()->folderDialog("Export", _folder);
    if (folder.empty())
        return;
    _folder = folder;
    setTextForName("location", location());
}

bool runExportDialog(PKWidgetBase* parent, std::string_view title, std::string_view fileName,
    std::string_view types, std::string& chosenPath, std::string& chosenType)
{
    const auto& app = *PKApp::current();
    auto* owner = dynamic_cast<PKCustomWidget*>(parent);
    // A parent that is null or not a PKCustomWidget falls back to the root widget.
    if (!owner)
        owner = app.rootWidget();
    if (!owner)
        return false;

    // For "ride.fit" without given types, the stem is "ride" and the only choice "fit|Files
    // (.fit)".
    const std::string extension = app.fileExtension(fileName);
    PKModalDialog dialog(title, owner);
    const auto& page = dialog.make<PKExportPage>(exportSettings, firstExportFolder(),
        app.removeExtension(app.fileName(fileName)),
        types.empty() ? formatString("%s|Files (.%s)", extension, extension) : std::string(types));
    if (dialog.runModal() != "close")
        return false;
    // The page belongs to the dialog, so it is read while the dialog still exists. After a cancel,
    // neither the caller's strings nor the remembered folder change.
    chosenPath = page.location();
    chosenType = page.fileType();
    storeViewSetting(exportSettings, lastFolderKey, app.parentFolder(chosenPath));
    return true;
}
