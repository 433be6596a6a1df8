#pragma once

#include <optional>
#include <string>
#include <string_view>

// Who answers a URL. Two URLs of the same origin may be told the same secrets.
struct UrlOrigin {
    bool isSecure = false;
    std::string host; // in lower case; an IPv6 address keeps its brackets
    unsigned port = 0;

    bool isLoopback() const;
    friend bool operator==(const UrlOrigin&, const UrlOrigin&) = default;
};

// None for all but plain http and https URLs: one with a user's name, too, which only disguises its host.
std::optional<UrlOrigin> urlOrigin(std::string_view url);
bool isLoopbackHost(std::string_view host);

// Leaves only letters, digits and "-._~" as they are.
std::string percentEncoded(std::string_view);
std::string percentDecoded(std::string_view);
