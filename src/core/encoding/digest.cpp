/*
 * Turns the raw bytes of a digest into hexadecimal text or into a number.
 */
#include "core/encoding/digest.h"

#include <algorithm>
#include <cstring>

std::string hexDigest(std::string_view digest)
{
    constexpr char digits[] = "0123456789abcdef";
    std::string text;
    text.reserve(2 * digest.size());
    // The byte must be unsigned to serve as an index: 0xAF gives 10 and 15, thus "af".
    for (const unsigned char byte : digest)
        text.append({ digits[byte >> 4], digits[byte & 15] });
    return text;
}

uint64_t digestNumber(std::string_view digest)
{
    uint64_t number = 0;
    // A shorter digest leaves the other bytes zero. The bytes keep their order in memory, so the
    // number depends on the machine's byte order.
    std::memcpy(&number, digest.data(), std::min(digest.size(), sizeof number));
    return number;
}
