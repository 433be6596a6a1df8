#pragma once

#include "core/documents/PKPanelConfig.h"
#include "core/time/PKDateTime.h"
#include "widgets/dialogs/PKDialogItem.h"
#include "widgets/entries/PKEntryWidget.h"
#include "widgets/PKCustomWidget.h"

// A page of a dialog or of a panel: builds its widgets from a layout table and reaches them by name. Made
// hidden; its frame shows it. Entries complete their edit when the user pauses, too, and what he typed last
// is reported before the page is built anew, hidden or closed, but not when its dialog was cancelled. Whoever
// fills the page from another document calls commitPending first.
class PKDialogPageBase : public PKCustomWidget {
public:
    // The frame counts the page by its number; -1 stands for its place among the pages.
    explicit PKDialogPageBase(PKCustomWidget* parent, std::string_view layoutText = {}, int pageNumber = -1);

    // Builds the widgets, anew if there are some, and sends the page "initialupdate".
    void create();
    // Whether the page may be closed or left. An override calls this one first, marks its labels with
    // setLabelValid and answers _valid.
    virtual bool validate();
    int pageNumber() const { return _pageNumber; }

    const PKDialogItem* findItem(std::string_view name) const; // null when there is none
    std::string textForName(std::string_view name) const; // without blanks at its ends
    void setTextForName(std::string_view name, std::string_view text); // an equal text changes nothing
    bool isCheckedForName(std::string_view name) const;
    void setTokensForName(std::string_view name, const PKTagSet&);
    PKDateTime dateTimeForName(std::string_view name) const; // also of a text field, in ISO 8601
    PKDate dateForName(std::string_view name) const { return dateTimeForName(name).date; }
    void setDateTimeForName(std::string_view name, const PKDateTime&);
    void setDateForName(std::string_view name, const PKDate& date) { setDateTimeForName(name, { date, {} }); }
    // These show a document that has changed. They leave alone what the user is typing in, so call them again
    // when that entry has completed. Where only blanks at the ends differ, an entry keeps its caret and its
    // undo. No text is taken for markup.
    void refillText(std::string_view name, std::string_view text);
    void refillTokens(std::string_view name, const PKTagSet&);
    void refillDateTime(std::string_view name, const PKDateTime&);
    bool hasPendingEdit(std::string_view name) const;
    // Shows the label in the colour of errors or not; an error makes the page invalid too.
    void setLabelValid(std::string_view name, bool);
    // Shows or hides a widget and all on its line. What lies below moves.
    void showRow(std::string_view name, bool show);
    void setItemHeight(std::string_view name, float height);

    bool sendAction(std::string_view sender, std::string_view action, std::string_view argument) override;
    void commitPending() override;
    void setVisible(bool) override;

protected:
    // A page whose rows depend on data composes its layout text here first.
    virtual void parseLayout();
    virtual void buildWidgets();
    void setPageHeight(float);

    std::string _layoutText;
    std::vector<PKDialogItem> _items;
    float _columnUnit = 0; // pixels
    float _rowUnit = 0;
    bool _valid = false;

private:
    template <class Widget> Widget* child(std::string_view name) const
    {
        return dynamic_cast<Widget*>(childNamed(name));
    }
    template <class Operation> void fill(const PKWidgetBase&, Operation);
    PKEntryWidget* entryNamed(std::string_view) const;
    void fitHeight();
    PKEntryWidget* forgetEdit();
    void completePending();

    int _pageNumber;
    bool _isBuilding = false;
    int _fillDepth = 0;
    PKWeakPointer<PKEntryWidget> _edited; // by the user, since its last "completed"
};
