#pragma once

#include <optional>
#include <string>
#include <string_view>

// The program only tells of a newer build and offers its page. It never fetches or runs one.

struct OfferedBuild {
    unsigned number = 0; // 0: the feed offers none
    std::string page;
};
// The newest build in an RSS feed. Nothing, and the reason, for a text that is no whole feed.
std::optional<OfferedBuild> newestBuildInFeed(std::string_view feed, std::string& error);

// Both checks return at once, and do nothing without the address of a feed.
void checkForUpdatesWhenDue(); // at most once an hour, and silent unless there is a newer build
void checkForUpdatesNow(); // always answers
