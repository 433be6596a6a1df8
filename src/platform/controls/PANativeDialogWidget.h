#pragma once

#include "platform/controls/PANativeCustomWidget.h"

class QEventLoop;

// The window of a dialog frame. Its frame is the area inside the title bar, on the screen.
class PANativeDialogWidget : public PANativeCustomWidget {
public:
    bool createWindow(PKWidgetBase& owner, PKNativeWidgetBase* parentPeer) override;
    void setFrame(const PKRect&) override;
    // A dialog is laid out as if it were visible before it comes on the screen with activate.
    void setVisible(bool) override;
    bool isVisible() const override { return control() && _visible; }
    void setTitle(std::string_view) override;
    void focusFirstField() override;
    void setCancelButton(PKWidgetBase*) override;

    void cancel(); // as its button does; without one the dialog decides

protected:
    void show();
    void hide();

private:
    void takeFirstPlace();

    QPointer<QWidget> _parentWindow;
    bool _canCancel = false;
    bool _visible = false;
    bool _active = false;
};

class PANativeModalDialogWidget : public PANativeDialogWidget {
public:
    void activate() override;
    void close() override;

private:
    QEventLoop* _loop = nullptr; // while it runs
};

class PANativeModelessDialogWidget : public PANativeDialogWidget {
public:
    void activate() override;
    void close() override;
};
