#pragma once

#include <string>
#include <string_view>
#include <vector>

// One entry of a menu. Without a title it is a separator; with sub-items it opens a menu and cannot be
// chosen.
struct PKMenuItem {
    static constexpr int disabled = 1;
    static constexpr int checked = 2;

    std::string key; // the argument of "clicked" when it is chosen
    std::string title;
    int flags = 0;
    std::vector<PKMenuItem> subItems;

    PKMenuItem& addSubItem(std::string_view key, std::string_view title, int flags = 0)
    {
        return subItems.emplace_back(PKMenuItem { std::string(key), std::string(title), flags, {} });
    }
    void addSeparator() { subItems.emplace_back(); }
};
