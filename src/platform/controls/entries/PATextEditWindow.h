#pragma once

#include "platform/controls/entries/PAMultilineWindow.h"
#include "platform/controls/entries/PATextRuns.h"
#include "platform/controls/PANativePeer.h"

#include <QSyntaxHighlighter>
#include <QTextEdit>

#include <map>
#include <optional>
#include <utility>

class PANativeTextEditWidget;

// Several lines of plain text. How they look is laid over them, so that nothing but the user's edits is ever
// undone, and new colours leave the text alone. No key, menu or drop changes protected text.
class PATextEditWindow : public PAMultilineWindow<QTextEdit> {
public:
    PATextEditWindow(PANativeTextEditWidget&, QWidget* parent);

    QString text() const;
    // What is selected, or all. Numbers are plain where nobody can write: such a text is for other programs.
    std::string textToCopy() const;
    const PATextRuns& runs() const { return _runs; }
    // Whether the user changed the text or moved the caret since the last call
    bool takeChange() { return std::exchange(_isChanged, false); }
    bool takeCaretMove() { return std::exchange(_selection, selection()) != selection(); }

    // The program's own changes: these raise no signals and cannot be undone.
    void clearText();
    void appendMarkup(std::string_view, const std::vector<int>& columnAlignments);
    void insertText(const QString&);
    void select(int start, int length);
    void setStyle(char style, const QTextCharFormat&);
    void setRangeFormat(int start, int last, const QTextCharFormat&);

    void setEditable(bool);
    bool wantsReturn = true;

protected:
    void keyPressEvent(QKeyEvent*) override;
    void changeEvent(QEvent*) override;
    void focusOutEvent(QFocusEvent*) override;
    QMimeData* createMimeDataFromSelection() const override;
    void insertFromMimeData(const QMimeData*) override;
    void inputMethodEvent(QInputMethodEvent*) override;
    void paintEvent(QPaintEvent*) override;
    void showEvent(QShowEvent*) override;

private:
    class Look : public QSyntaxHighlighter {
    public:
        explicit Look(PATextEditWindow& window)
            : QSyntaxHighlighter(window.document())
            , _window(window)
        {
        }

    protected:
        void highlightBlock(const QString&) override;

    private:
        PATextEditWindow& _window;
    };
    struct RangeFormat {
        PATextSpan span;
        int property; // which the format sets
        QTextCharFormat format;
    };

    std::pair<int, int> selection() const { return { textCursor().anchor(), textCursor().position() }; }
    template <class Operation> void change(Operation);
    template <class Operation> void changeAsWhole(Operation);
    void follow(int position, int removed, int added);
    void updateEditable();
    bool isProtected(const QTextCursor&) const;
    std::optional<QTextCursor> reachOf(const QKeyEvent&) const;

    PAPeerPointer<PANativeTextEditWidget> _peer;
    PATextRuns _runs;
    QString _known; // the text as the runs know it
    std::vector<RangeFormat> _rangeFormats;
    std::map<char, QTextCharFormat> _styles;
    Look* _look;
    std::pair<int, int> _selection;
    bool _isEditable = true;
    bool _isAppending = false;
    bool _isLookPending = false;
    bool _isChanged = false;
};
