#pragma once

#include "platform/controls/PANativePeer.h"

#include <QLineEdit>
#include <QStringListModel>

class PANativeTokenFieldWidget;

// Tokens in rows, and after the last one the line where the user types the next. A token is selected and
// deleted as a whole; the keyboard goes through them from the start of the line.
class PATokenFieldWindow : public QLineEdit {
public:
    PATokenFieldWindow(PANativeTokenFieldWidget&, QWidget* parent);

    PKTagSet tokens() const;
    void setTokens(const PKTagSet&);
    void setCompletions(const PKTagSet&);
    void commit(); // makes a token of what was typed
    int contentHeight() const { return _contentHeight; }

protected:
    void paintEvent(QPaintEvent*) override;
    void resizeEvent(QResizeEvent*) override;
    void changeEvent(QEvent*) override;
    void keyPressEvent(QKeyEvent*) override;
    void inputMethodEvent(QInputMethodEvent*) override;
    void mousePressEvent(QMouseEvent*) override;
    void mouseMoveEvent(QMouseEvent*) override;
    void mouseDoubleClickEvent(QMouseEvent*) override;
    void focusOutEvent(QFocusEvent*) override;

private:
    struct Token {
        std::string name;
        QString text; // on one line
        QRect place;
    };

    void add(const std::string& name);
    void layOut();
    int blankWidth() const { return fontMetrics().horizontalAdvance(' '); } // on both sides of a token
    int tokenAt(QPoint) const; // -1: none
    void select(int token, bool extend = false); // -1: none
    bool isSelected(int token) const;
    void removeTokens(int first, int last);
    void copyTokens() const;
    bool handleKey(const QKeyEvent&);
    void report(std::string_view action, std::string_view argument = {});

    PAPeerPointer<PANativeTokenFieldWidget> _peer;
    QStringListModel _completions;
    std::vector<Token> _tokens;
    int _selectionStart = -1; // where the selection began
    int _selected = -1; // where it is now
    int _contentHeight = 0;
    int _scrollOffset = 0;
};
