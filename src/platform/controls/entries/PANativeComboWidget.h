/*
 * Declares the peer of an editable box with a list. Two fields carry the state of an edit between
 * the events: one stops repeated reports of a text, the other remembers that a commit is due.
 */
#pragma once

#include "platform/controls/entries/PAListWindow.h"
#include "platform/controls/PANativePeer.h"

class PANativeComboWidget : public PANativePeer<PKNativeComboWidget, PAListWindow> {
public:
    std::string text() const override;
    void setText(std::string_view) override;
    std::string placeholder() const override;
    void setPlaceholder(std::string_view) override;
    void removeAllItems() override;
    void addItem(std::string_view) override;
    int itemCount() const override { return control() ? control()->count() : 0; }
    std::string itemText(int index) const override;
    void setFont(const PKFont*) override;
    void setTextColor(const PKColor&) override;
    void setBackgroundColor(const PKColor&) override;
    void commitPending() override;
    // Already true while listeners hear "changed", and false again when they hear "completed".
    bool hasPendingEdit() const override { return _isEdited; }

protected:
    PAListWindow* makeWindow(QWidget& parent) override;
    HeightRule heightRule() const override { return HeightRule::Standard; }

private:
    // Defined in the source file, so it can be used only there.
    template <class Operation> void keepText(Operation);
    void reportChange();

    std::string _reported; // the text of the last "changed"
    bool _isEdited = false; // and no "completed" has followed
};
