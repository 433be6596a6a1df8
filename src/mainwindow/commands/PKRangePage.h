#pragma once

#include "widgets/dialogs/PKDialogPageBase.h"

class PKDocumentBase;
class PKRangeItemBase;

// Whether the user has made the range. The program itself keeps up others, such as the entire workout or the
// last 30 days.
bool isUserRange(std::string_view id);
bool isEditableRange(const PKRangeItemBase&); // a user's, or the selection

// A range's name and the texts of its two ends. Edits count at once. The code that shows the page holds the
// range and its document.
class PKRangePage : public PKDialogPageBase {
public:
    bool hasSaved() const { return _hasSaved; }

protected:
    // The fields of the ends, whose labels are named after them
    struct Ends {
        std::string_view from, to, flags;
    };
    PKRangePage(PKCustomWidget* parent, const Ends&, PKDocumentBase&, PKRangeItemBase&);

    void fillFields(std::string_view fromText, std::string_view toText);
    void onNameEdited(std::string_view);
    void endsChanged();

private:
    const Ends _ends;
    PKDocumentBase& _document;
    PKRangeItemBase& _range;
    bool _hasSaved = false;
};
