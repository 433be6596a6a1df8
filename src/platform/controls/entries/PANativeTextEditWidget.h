/*
 * Declares the multi-line text peer. The window holds the text, its formats and the return key
 * setting, while this class keeps the column alignments and the flag for an edit not yet
 * completed. reportChange sets that flag; commitPending and setMarkup clear it.
 */
#pragma once

#include "platform/controls/entries/PATextEditWindow.h"

class PANativeTextEditWidget : public PANativePeer<PKNativeTextEditWidget, PATextEditWindow> {
public:
    bool createWindow(PKWidgetBase& owner, PKNativeWidgetBase* parentPeer) override;
    std::string text() const override;
    std::vector<PKTextSegment> segments() const override;
    // Replaces the whole text, but leaves the column alignments as they are.
    void setMarkup(std::string_view) override;
    void appendMarkup(std::string_view) override;
    void insertText(std::string_view) override;
    void setFont(const PKFont*) override;
    void setTextColor(const PKColor&) override;
    void setReadOnlyTextColor(const PKColor&) override;
    void setBackgroundColor(const PKColor&) override;
    void setAlternateBackgroundColor(const PKColor&) override;
    void setEditable(bool) override;
    void setWrapLines(bool) override;
    void setRangeBackgroundColor(int start, int end, const PKColor&) override;
    void setRangeTextColor(int start, int end, const PKColor&) override;
    void setRangeUnderline(int start, int end, bool) override;
    void setWantsReturn(bool) override;
    bool wantsReturn() const override { return control() && control()->wantsReturn; }
    void setColumnAlignment(int index, int alignment) override;
    int columnAlignment(int index) const override;
    void clearColumnAlignments() override { _columnAlignments.clear(); }
    void setSelection(int start, int length) override;
    // Without a window this is -1, which differs from 0, the caret before the first character.
    int caretPosition() const override { return control() ? control()->textCursor().position() : -1; }
    PKSize contentSize() const override;
    void copySelection() override;
    std::unique_ptr<PKImage> snapshotImage(const PKRect&) override;
    void commitPending() override;
    bool hasPendingEdit() const override { return _isEdited; }

protected:
    PATextEditWindow* makeWindow(QWidget& parent) override;
    HeightRule heightRule() const override { return HeightRule::AtLeastStandard; }

private:
    void reportChange();
    void reportCaret();
    // Called after both kinds of report, since typing can move the caret out of view as well.
    void showCaret();

    // Indexed by column, with 0 where nothing was set. Stays until clearColumnAlignments.
    std::vector<int> _columnAlignments;
    bool _isEdited = false; // by the user, and no "completed" has followed
};
