#pragma once

#include "core/objects/PKObject.h"

#include <span>

class PKActionTarget;

// One row of a class's action map: which action of which sender calls which member.
struct PKActionEntry {
    std::string_view sender; // empty: the target itself, which is how timers arrive
    std::string_view action;
    void (*handler)(PKActionTarget&, std::string_view argument);
};

struct PKActionMap {
    const PKActionMap* base; // null in the root map only
    std::span<const PKActionEntry> entries;
};

// Turns a member function into a row's handler: { "ok", "clicked", actionHandler<&Page::accept> }.
template <auto member> struct PKActionHandler;
template <class Class, void (Class::*member)(std::string_view)> struct PKActionHandler<member> {
    static void call(PKActionTarget& target, std::string_view argument);
};
template <auto member> inline constexpr auto actionHandler = &PKActionHandler<member>::call;

// Receives actions: (sender, action, argument), all texts.
class PKActionTarget : public PKObject {
public:
    using PKObject::PKObject;
    ~PKActionTarget() override; // stops the timers that point here

    virtual const PKActionMap& actionMap() const;
    // True when a handler was found in the class's map or in one of its bases' maps.
    virtual bool sendAction(std::string_view sender, std::string_view action, std::string_view argument);

    // Passes every action on, as a popup menu does to the widget that opened it. Not owned.
    void setForwardTarget(PKActionTarget* target) { _forwardTarget = target; }
    PKActionTarget* forwardTarget() const { return _forwardTarget; }

private:
    PKActionTarget* _forwardTarget = nullptr;
};

template <class Class, void (Class::*member)(std::string_view)>
void PKActionHandler<member>::call(PKActionTarget& target, std::string_view argument)
{
    (static_cast<Class&>(target).*member)(argument);
}
