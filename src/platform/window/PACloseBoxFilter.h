#pragma once

#include <cstdint>
#include <QAbstractNativeEventFilter>

class QWidget;

// Lets the close box of the main window end the program also while a dialog is open. Qt drops the click then,
// but on X11 this filter hears it first.
class PACloseBoxFilter : public QAbstractNativeEventFilter {
public:
    explicit PACloseBoxFilter(const QWidget& window);
    bool nativeEventFilter(const QByteArray& type, void* message, qintptr*) override;

private:
    const QWidget& _window;
    uint32_t _closeRequest = 0; // the atom
};
