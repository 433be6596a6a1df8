/*
 * The common part of the pages that edit a range: it lays out the name and both ends, fills them,
 * and saves edits. A derived page names its end fields, stores their texts in the range itself,
 * and then calls endsChanged. Ranges that are not editable get the same page with read-only
 * fields.
 */
#include "mainwindow/commands/PKRangePage.h"

#include "core/app/PKApp.h"
#include "core/app/PKNotices.h"
#include "core/documents/PKRangeItemBase.h"
#include "core/documents/saveChanged.h"
#include "core/keys.h"
#include "widgets/entries/PKTextFieldWidget.h"
#include "widgets/interfaceColors.h"

namespace {
std::string rangeFieldRow(std::string_view name, float y, std::string_view flags, std::string_view caption)
{
    // The label's name is the field's with "label" added, as in "fromdatelabel". Derived pages use
    // these names to mark an end as valid, so the suffix must stay the same.
    return layoutRow(std::string(name) + "label", "PKStaticTextFieldWidget", { 3, y, 6, 1 }, "right|middle",
               caption)
        + layoutRow(name, "PKTextFieldWidget", { 10, y, 32, 1 }, flags);
}

// Dims the text, as a disabled field looks like any other.
void showAsReadOnly(PKTextFieldWidget& field)
{
    field.setEnabled(false);
    if (auto* const peer = field.nativeWidget())
        peer->setTextColor(PKApp::current()->paletteColor(InterfaceColor::faintFieldText));
}
} // namespace

bool isUserRange(std::string_view id)
{
    constexpr std::string_view prefix = "range";
    // Something must follow the prefix: "range7" is a user's range, "range" alone is not.
    return id.starts_with(prefix) && id.size() > prefix.size();
}

bool isEditableRange(const PKRangeItemBase& range)
{
    return isUserRange(range.name()) || range.name().starts_with(RangeId::transient);
}

// The page keeps only views of the names in ends, so their characters must outlive it; string
// literals do.
PKRangePage::PKRangePage(
    PKCustomWidget* parent, const Ends& ends, PKDocumentBase& document, PKRangeItemBase& range)
    : PKDialogPageBase(parent,
        rangeFieldRow("name", 1, "limit(50)", "Name") + rangeFieldRow(ends.from, 2.5f, ends.flags, "From")
            + rangeFieldRow(ends.to, 4, ends.flags, "To")
            + layoutRow("close", "PKButtonWidget", { 18.5f, 6.5f, 10, 1 }, {}, "Close"))
    , _ends(ends)
    , _document(document)
    , _range(range)
{
}

void PKRangePage::fillFields(std::string_view fromText, std::string_view toText)
{
    // Kept in a variable because the table below holds only views of its texts.
    const std::string name = _range.displayName();
    const std::pair<std::string_view, std::string_view> fields[]
        = { { "name", name }, { _ends.from, fromText }, { _ends.to, toText } };
    for (const auto& [field, text] : fields) {
        refillText(field, text);
        if (!isEditableRange(_range))
            showAsReadOnly(dynamic_cast<PKTextFieldWidget&>(*childNamed(field)));
    }
}

void PKRangePage::onNameEdited(std::string_view)
{
    const std::string name = textForName("name");
    // An emptied field is ignored, so the range keeps its last name while the user clears the
    // field to type another. An unchanged name causes no save.
    if (!isEditableRange(_range) || name.empty() || name == _range.displayName())
        return;
    _range.setDisplayName(name);
    _hasSaved = true;
    saveChanged(_document);
    PKApp::current()->broadcastNotification(Notice::rangesChanged, nullptr);
}

// To be called after the new ends and metrics are in the range, as the document is saved here.
void PKRangePage::endsChanged()
{
    _hasSaved = true;
    saveChanged(_document);
    _document.sendDocumentChanged();
}
