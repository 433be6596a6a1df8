/*
 * Asks the X server for the atom of the close request, then looks through the native events for
 * one sent to the window. With a dialog open it starts the program's exit itself; otherwise Qt
 * gets the message.
 */
#include "platform/window/PACloseBoxFilter.h"

#include "core/app/PKApp.h"

#include <QGuiApplication>
#include <QWidget>
#include <xcb/xcb.h>

PACloseBoxFilter::PACloseBoxFilter(const QWidget& window)
    : _window(window)
{
    if (QGuiApplication::platformName() != "xcb")
        return;
    const auto* const x11 = qGuiApp->nativeInterface<QNativeInterface::QX11Application>();
    constexpr std::string_view name = "WM_DELETE_WINDOW";
    const auto request = xcb_intern_atom(x11->connection(), false, name.size(), name.data());
    const std::unique_ptr<xcb_intern_atom_reply_t, void (*)(void*)> reply(
        xcb_intern_atom_reply(x11->connection(), request, nullptr), std::free);
    if (!reply)
        return;
    _closeRequest = reply->atom;
    // Installed only once the atom is known, so no message is ever compared with the initial 0.
    qGuiApp->installNativeEventFilter(this);
}

bool PACloseBoxFilter::nativeEventFilter(const QByteArray& type, void* message, qintptr*)
{
    // This bit marks events that a client sent: 0xA1 without it is 0x21, the client message 33.
    constexpr uint8_t sentByClient = 0x80;
    const auto* const event = static_cast<const xcb_client_message_event_t*>(message);
    const bool isCloseBox = type == "xcb_generic_event_t"
        && (event->response_type & ~sentByClient) == XCB_CLIENT_MESSAGE
        && event->window == _window.internalWinId() && event->data.data32[0] == _closeRequest;
    if (!isCloseBox || !PKApp::current()->isDialogOpen())
        return false;
    PKApp::current()->quitApplication();
    return true;
}
