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

// Only plain http and https URLs have one, not those with a user's name, which only disguises the host.
std::optional<UrlOrigin> urlOrigin(std::string_view url);
bool isLoopbackHost(std::string_view host);

// Leaves only letters, digits and "-._~" as they are.
std::string percentEncoded(std::string_view);
std::string percentDecoded(std::string_view);
