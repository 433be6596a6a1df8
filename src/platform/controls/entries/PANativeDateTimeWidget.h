#pragma once

#include "platform/controls/PANativePeer.h"
#include "widgets/entries/TypedDateTime.h"

#include <QDateTimeEdit>

#include <optional>

// A date field without a frame, in the user's own order of day and month. What the keys make of the date is
// decided by TypedDateTime.
class PADateTimeWindow : public QDateTimeEdit {
public:
    explicit PADateTimeWindow(QWidget* parent);
    void finishTyping(); // when nothing more will come
    void forgetTyping() { _typing.reset(); }
    bool showsMoment() const { return !_typing || _typing->isMoment(); }
    void fitText(); // smaller where it would be cut off
    void stepBy(int steps) override;

protected:
    bool event(QEvent*) override;
    bool eventFilter(QObject*, QEvent*) override;
    void keyPressEvent(QKeyEvent*) override;
    void contextMenuEvent(QContextMenuEvent*) override;
    void focusInEvent(QFocusEvent*) override;
    void focusOutEvent(QFocusEvent*) override;
    void resizeEvent(QResizeEvent*) override;
    bool focusNextPrevChild(bool next) override;

private:
    bool pasteDate();
    void startAtSelection();
    void type(QChar);
    TypedDateTime& typing();
    void showTyped();
    void showEdited();
    void putDigits(TypedDateTime::Part, QString& shown);

    std::optional<TypedDateTime> _typing; // while the user types
};

class PANativeDateTimeWidget : public PANativePeer<PKNativeDateTimeWidget, PADateTimeWindow> {
public:
    void setMode(int) override;
    PKDateTime dateTime() const override;
    void setDateTime(const PKDateTime&) override;
    void setFont(const PKFont*) override;
    void setTextColor(const PKColor&) override;
    void setBackgroundColor(const PKColor&) override;
    void commitPending() override;
    bool hasPendingEdit() const override { return _isEdited; }

protected:
    PADateTimeWindow* makeWindow(QWidget& parent) override;
    HeightRule heightRule() const override { return HeightRule::Standard; }

private:
    bool _isEdited = false; // and no "completed" has followed
};
