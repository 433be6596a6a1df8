#pragma once

#include "widgets/dialogs/PKDialogPageBase.h"

// Asks where an exported file goes, and as which type. The types read "extension|caption|extension|caption".
class PKExportPage : public PKDialogPageBase {
public:
    PKExportPage(
        PKCustomWidget* parent, std::string_view folder, std::string_view stem, std::string_view types);

    std::string location() const;
    const std::string& fileType() const { return _fileType; }
    const PKActionMap& actionMap() const override;

private:
    void onInitialUpdate(std::string_view);
    void onTypeChanged(std::string_view);
    void onBrowse(std::string_view);

    std::string _folder;
    const std::string _stem; // kept apart from the type, as it may have dots of its own
    const std::string _types;
    std::string _fileType;
};

// Offers the file's name in the folder of the last export. Without types, the file's own is the only one.
// False when the user cancels. The caller writes the file.
bool runExportDialog(PKWidgetBase* parent, std::string_view title, std::string_view fileName,
    std::string_view types, std::string& chosenPath, std::string& chosenType);
