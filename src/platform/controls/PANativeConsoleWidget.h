#pragma once

#include "platform/controls/entries/PAMultilineWindow.h"
#include "platform/controls/PANativePeer.h"
#include "platform/controls/PAWaker.h"

#include <QPlainTextEdit>

class PANativeConsoleWidget;

// Output, and after the last prompt a command. Where the selection reaches into the output, no key, menu or
// mouse changes the text.
class PAConsoleWindow : public PAMultilineWindow<QPlainTextEdit> {
public:
    PAConsoleWindow(PANativeConsoleWidget&, QWidget* parent);
    void appendText(const QString&);
    void showPrompt();
    void clearText();

protected:
    void showEvent(QShowEvent*) override;
    void keyPressEvent(QKeyEvent*) override;
    void inputMethodEvent(QInputMethodEvent*) override;
    QVariant inputMethodQuery(Qt::InputMethodQuery) const override;
    QMimeData* createMimeDataFromSelection() const override;
    void insertFromMimeData(const QMimeData*) override;
    bool canInsertFromMimeData(const QMimeData*) const override;

private:
    void protectOutput();
    void goToCommand();
    void goToStartOfCommand(bool select);
    void deleteBackwards(QTextCursor::MoveOperation);
    void runCommand();

    PAPeerPointer<PANativeConsoleWidget> _peer;
    int _commandStart = 0;
    bool _isPrompting = false;
};

class PANativeConsoleWidget : public PANativePeer<PKNativeConsoleWidget, PAConsoleWindow> {
public:
    void setTextColor(const PKColor&) override;
    void setBackgroundColor(const PKColor&) override;
    void appendText(std::string_view) override;
    void showPrompt() override;
    void clear() override;
    void copySelection() override;
    void copyImageToClipboard(const PKRect&) override; // copies all its text, not a picture
    void invalidate(const PKRect&) override;
    bool wake() override { return _waker.wake(); }

protected:
    PAConsoleWindow* makeWindow(QWidget& parent) override;

private:
    PAWaker _waker { *this };
};
