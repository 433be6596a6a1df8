#pragma once

#include "platform/controls/PANativePeer.h"

#include <QDateTimeEdit>

#include <map>

// Without a frame, in the user's own order of day and month. Who types a date types it as it is written.
class PADateTimeWindow : public QDateTimeEdit {
public:
    explicit PADateTimeWindow(QWidget* parent);
    void finishTyping(); // when nothing more will come
    void fitText(); // smaller where it would be cut off
    void stepBy(int steps) override;

protected:
    bool eventFilter(QObject*, QEvent*) override;
    void keyPressEvent(QKeyEvent*) override;
    void contextMenuEvent(QContextMenuEvent*) override;
    void focusOutEvent(QFocusEvent*) override;
    void resizeEvent(QResizeEvent*) override;
    bool focusNextPrevChild(bool next) override;

private:
    struct EndedPart {
        Section part = NoSection;
        QString digits;
        bool hasSeparator = false;
    };

    bool pasteDate();
    void startAtSelection();
    bool typeHalfOfDay(QChar); // false where Qt has to read more letters
    void typeDigit(int);
    void eraseDigit();
    bool endPart(int step); // false when there is no such part
    void takeNumber(int); // for the part that is being typed
    void showTyped();
    void showDigits(Section, const QString& digits);

    Section _part = NoSection; // that was typed last
    QString _digits; // typed there, and perhaps not all
    bool _isRefused = false; // as they are no such part
    EndedPart _ended; // from which typing has gone on
    std::map<Section, int> _before;
    std::map<Section, int> _numbers; // what was typed, over what was there before
    QDateTime _result; // what they have become so far, while the user types
    bool _isInKey = false;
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
