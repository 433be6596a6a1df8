/*
 * Brings an action to its handler: a forward target takes it at once, otherwise the search climbs
 * from the object's own action map through those of the base classes. The first matching row ends
 * it, so a derived class's row hides one of its base.
 */
#include "core/objects/PKActionTarget.h"

#include "core/app/PKApp.h"

#include <algorithm>

PKActionTarget::~PKActionTarget()
{
    if (auto* app = PKApp::current())
        app->stopTimersOf(*this);
}

const PKActionMap& PKActionTarget::actionMap() const
{
    // Its null base ends the climb.
    static constexpr PKActionMap root { nullptr, {} };
    return root;
}

bool PKActionTarget::sendAction(std::string_view sender, std::string_view action, std::string_view argument)
{
    if (_forwardTarget)
        return _forwardTarget->sendAction(sender, action, argument);

    auto matches = [&](const PKActionEntry& entry) {
        return entry.action == action
            && (entry.sender == sender || (entry.sender.empty() && sender == name()));
    };
    for (auto* map = &actionMap(); map; map = map->base) {
        auto entry = std::find_if(map->entries.begin(), map->entries.end(), matches);
        if (entry != map->entries.end()) {
            entry->handler(*this, argument);
            return true;
        }
    }
    return false;
}
