/*
 * Sends named actions to small pages and checks which handler ran, as noted in a string. Each
 * class has a table of sender, action and handler that is linked to the table of its base, so the
 * search begins at the most derived class and ends at the first match. A forward target takes the
 * place of that whole search.
 */
#include "core/objects/PKActionTarget.h"

#include <gtest/gtest.h>

namespace {

class Page : public PKActionTarget {
public:
    using PKActionTarget::PKActionTarget;
    std::string called;

    void accept(std::string_view argument) { called = "accept " + std::string(argument); }
    void reject(std::string_view) { called = "reject"; }
    void tick(std::string_view) { called = "tick"; }

    const PKActionMap& actionMap() const override
    {
        // Of the two entries for ok the first wins. An empty sender stands for the page itself, by
        // its own name or by none, while the star is no wildcard: a click from other finds no
        // handler.
        static constexpr PKActionEntry entries[] = {
            { "ok", "clicked", actionHandler<&Page::accept> },
            { "ok", "clicked", actionHandler<&Page::reject> },
            { "cancel", "clicked", actionHandler<&Page::reject> },
            { "*", "clicked", actionHandler<&Page::tick> },
            { "", "timer", actionHandler<&Page::tick> },
        };
        // Naming the base class calls its version directly; a virtual call would come back here
        // without end. The map and its entries are static because a reference to the map is
        // returned.
        static const PKActionMap map { &PKActionTarget::actionMap(), entries };
        return map;
    }
};

class SpecialPage : public Page {
public:
    using Page::Page;
    void special(std::string_view) { called = "special"; }

    const PKActionMap& actionMap() const override
    {
        static constexpr PKActionEntry entries[]
            = { { "cancel", "clicked", actionHandler<&SpecialPage::special> } };
        static const PKActionMap map { &Page::actionMap(), entries };
        return map;
    }
};

TEST(ActionTarget, FirstMatchingEntryOfTheNearestClassWins)
{
    struct Case {
        const char* sender;
        const char* action;
        const char* called; // empty: nobody handles it
    };
    const Case cases[] = {
        { "ok", "clicked", "accept x" },
        { "cancel", "clicked", "special" },
        { "page", "timer", "tick" },
        { "", "timer", "tick" },
        { "other", "timer", "" },
        { "other", "clicked", "" },
        { "ok", "Clicked", "" },
    };
    for (const auto& [sender, action, called] : cases) {
        // A new page for each case, so that an unhandled action leaves the note empty.
        SpecialPage page("page");
        EXPECT_EQ(page.sendAction(sender, action, "x"), *called != 0) << sender << ' ' << action;
        EXPECT_EQ(page.called, called) << sender << ' ' << action;
    }
}

TEST(ActionTarget, AForwardTargetTakesEveryAction)
{
    Page menu, owner;
    menu.setForwardTarget(&owner);
    EXPECT_TRUE(menu.sendAction("cancel", "clicked", ""));
    // The menu has a handler for this action itself, but is passed over.
    EXPECT_EQ(menu.called, "");
    EXPECT_EQ(owner.called, "reject");
}

} // namespace
