#include "widgets/PKMailbox.h"

#include "widgets/PKNativeWidgets.h"

void PKMailbox::post(std::string_view sender, std::string_view action, std::string_view argument)
{
    const std::lock_guard lock(_mutex);
    if (_peer)
        _peer->postAction(sender, action, argument);
}

void PKMailbox::setPeer(PKNativeWidgetBase* peer)
{
    const std::lock_guard lock(_mutex);
    _peer = peer;
}
