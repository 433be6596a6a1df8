/*
 * Finds out which scheme, host and port a URL leads to, and turns text into percent notation and
 * back. urlOrigin checks one part after the other and answers nothing at the first that does not
 * fit. It shares the number check with the loopback test and the character check with
 * percentEncoded.
 */
#include "core/network/urls.h"

#include "core/text/text.h"

#include <algorithm>
#include <charconv>

namespace {

bool isUnreserved(char c)
{
    return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9')
        || std::string_view("-._~").find(c) != std::string_view::npos;
}

bool isNumberUpTo(std::string_view text, unsigned largest, unsigned& number)
{
    // from_chars takes no sign or space for an unsigned number, and "80a" fails because reading
    // stops before the end.
    const auto [end, failure] = std::from_chars(text.data(), text.data() + text.size(), number);
    return failure == std::errc() && end == text.data() + text.size() && number <= largest;
}

bool isHostName(std::string_view host)
{
    // The first character that is neither a hex digit, colon nor dot must be the closing bracket
    // at the very end.
    if (host.starts_with('['))
        return host.size() > 2 && host.find_first_not_of("0123456789abcdef:.", 1) == host.size() - 1
            && host.ends_with(']');
    return !host.empty() && std::ranges::all_of(host, isUnreserved);
}

} // namespace

bool UrlOrigin::isLoopback() const
{
    return isLoopbackHost(host);
}

bool isLoopbackHost(std::string_view host)
{
    if (host == "localhost" || host == "::1" || host == "[::1]")
        return true;
    const auto parts = splitString(host, '.');
    unsigned number = 0;
    return parts.size() == 4 && parts[0] == "127"
        && std::ranges::all_of(parts, [&](const auto& part) { return isNumberUpTo(part, 255, number); });
}

std::optional<UrlOrigin> urlOrigin(std::string_view url)
{
    UrlOrigin origin;
    origin.isSecure = url.starts_with("https://");
    if (!origin.isSecure && !url.starts_with("http://"))
        return {};
    url.remove_prefix(url.find('/') + 2);
    std::string_view host = url.substr(0, url.find_first_of("/?#"));

    origin.port = origin.isSecure ? 443 : 80;
    // Colons before a closing bracket belong to an IPv6 address, not to a port.
    if (const auto colon = host.rfind(':'); colon != std::string_view::npos && !host.ends_with(']')) {
        if (!isNumberUpTo(host.substr(colon + 1), 65535, origin.port))
            return {};
        host = host.substr(0, colon);
    }
    origin.host = toLowerCase(host);
    return isHostName(origin.host) ? std::optional(origin) : std::nullopt;
}

std::string percentEncoded(std::string_view text)
{
    constexpr std::string_view digits = "0123456789ABCDEF";
    std::string encoded;
    // Unsigned, as a negative char would give a negative index into digits. A space, 0x20, becomes
    // "%20".
    for (const unsigned char byte : text) {
        if (isUnreserved(char(byte)))
            encoded += char(byte);
        else
            encoded += { '%', digits[byte >> 4], digits[byte & 15] };
    }
    return encoded;
}

std::string percentDecoded(std::string_view text)
{
    std::string decoded;
    while (!text.empty()) {
        unsigned byte = 0;
        // Both digits must be read: "%4G" stays as it stands.
        const bool isEncoded = text[0] == '%' && text.size() >= 3
            && std::from_chars(text.data() + 1, text.data() + 3, byte, 16).ptr == text.data() + 3;
        decoded += isEncoded ? char(byte) : text[0];
        text.remove_prefix(isEncoded ? 3 : 1);
    }
    return decoded;
}
