#include "core/encoding/digest.h"

std::string hexDigest(std::string_view digest)
{
    constexpr char digits[] = "0123456789abcdef";
    std::string text;
    text.reserve(2 * digest.size());
    for (const unsigned char byte : digest)
        text.append({ digits[byte >> 4], digits[byte & 15] });
    return text;
}
