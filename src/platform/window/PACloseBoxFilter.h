#pragma once

#include <cstdint>
#include <QAbstractNativeEventFilter>

class QWidget;

// While a dialog is open, Qt drops a click on the close box of the window behind it. On X11 this hears the
// click first, and ends the program all the same.
class PACloseBoxFilter : public QAbstractNativeEventFilter {
public:
    explicit PACloseBoxFilter(const QWidget& window);
    bool nativeEventFilter(const QByteArray& type, void* message, qintptr*) override;

private:
    const QWidget& _window;
    uint32_t _closeRequest = 0; // the atom
};
