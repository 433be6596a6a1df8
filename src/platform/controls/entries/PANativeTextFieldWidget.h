#pragma once

#include "platform/controls/PANativePeer.h"

#include <QLineEdit>

// Leaves out what no file name may have, where one is typed. In a field for numbers every character stays, so
// that parseEntry can refuse it.
class PATextFieldWindow : public QLineEdit {
public:
    explicit PATextFieldWindow(QWidget* parent);

    InputFilter filter = InputFilter::None;

protected:
    void keyPressEvent(QKeyEvent*) override;
    void inputMethodEvent(QInputMethodEvent*) override;
    void mouseDoubleClickEvent(QMouseEvent*) override;

private:
    bool accepts(const QString& typed) const;
};

class PANativeTextFieldWidget : public PANativePeer<PKNativeTextFieldWidget, PATextFieldWindow> {
public:
    int lengthLimit() const override { return _lengthLimit; }
    void setLengthLimit(int) override;
    InputFilter inputFilter() const override { return control() ? control()->filter : InputFilter::None; }
    void setInputFilter(InputFilter) override;
    std::string text() const override;
    void setText(std::string_view) override;
    std::string placeholder() const override;
    void setPlaceholder(std::string_view) override;
    void setFont(const PKFont*) override;
    void setTextColor(const PKColor&) override;
    void setBackgroundColor(const PKColor&) override;
    void setPlaceholderColor(const PKColor&) override;
    void setEnabled(bool) override; // a disabled field can still be read and copied
    void commitPending() override;
    bool hasPendingEdit() const override { return _isEdited; }

protected:
    PATextFieldWindow* makeWindow(QWidget& parent) override;
    HeightRule heightRule() const override { return HeightRule::Standard; }

private:
    void reportChange();
    void reportCompleted();

    int _lengthLimit = 0;
    bool _isEdited = false; // by the user, and no "completed" has followed
};

class PANativeSecureTextWidget : public PANativeTextFieldWidget {
protected:
    PATextFieldWindow* makeWindow(QWidget& parent) override;
};
