/*
 * Passes letters from worker threads to a widget's peer, first in, first out, under one lock.
 */
#include "widgets/PKMailbox.h"

#include "widgets/PKNativeWidgets.h"

void PKMailbox::post(std::string_view sender, std::string_view action, std::string_view argument)
{
    const std::lock_guard lock(_mutex);
    // Holding the lock across both steps keeps take from looking before the letter is stored, and
    // setPeer from withdrawing the peer during wake.
    if (_peer && _peer->wake())
        _letters.push_back({ std::string(sender), std::string(action), std::string(argument) });
}

void PKMailbox::setPeer(PKNativeWidgetBase* peer)
{
    const std::lock_guard lock(_mutex);
    _peer = peer;
    _letters.clear();
}

std::optional<PKMailbox::Letter> PKMailbox::take()
{
    const std::lock_guard lock(_mutex);
    if (_letters.empty())
        return std::nullopt;
    auto letter = std::move(_letters.front());
    _letters.pop_front();
    return letter;
}
