/*
 * Converts between bytes and base64 text. Both directions push their input into a small bit store
 * from the right and take finished groups from its upper end, six bits for a character and eight
 * for a byte.
 */
#include "core/encoding/base64.h"

#include <array>
#include <cstdint>

namespace {

constexpr std::string_view base64Alphabet
    = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";

constexpr auto base64Values = [] {
    std::array<int8_t, 256> values {};
    // Marks every character outside the alphabet, so that the decoder can tell it from "A", whose
    // value is 0.
    values.fill(-1);
    for (size_t value = 0; value < base64Alphabet.size(); ++value)
        values[uint8_t(base64Alphabet[value])] = int8_t(value);
    return values;
}();

} // namespace

std::string encodeBase64(std::string_view bytes)
{
    // Starts as padding only, and letters overwrite it from the left: one byte makes (1 + 2) / 3 *
    // 4 = 4 characters, of which two remain "=".
    std::string text((bytes.size() + 2) / 3 * 4, '=');
    char* next = text.data();
    uint32_t bits = 0;
    unsigned count = 0;
    for (const uint8_t byte : bytes) {
        bits = bits << 8 | byte;
        for (count += 8; count >= 6; count -= 6)
            *next++ = base64Alphabet[bits >> (count - 6) & 63];
    }
    if (count)
        *next = base64Alphabet[bits << (6 - count) & 63];
    return text;
}

std::string decodeBase64(std::string_view text)
{
    std::string bytes;
    bytes.reserve(text.size() / 4 * 3);
    uint32_t bits = 0;
    unsigned count = 0;
    for (const uint8_t character : text) {
        const int value = base64Values[character];
        // Skips line breaks and the padding alike.
        if (value < 0)
            continue;
        bits = bits << 6 | uint32_t(value);
        // Four characters give three bytes: count goes to 6, then 12 and down to 4, 10 to 2, 8 to
        // 0.
        if ((count += 6) >= 8)
            bytes += char(bits >> (count -= 8));
    }
    return bytes;
}
