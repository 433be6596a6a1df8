/*
 * Turns bytes into base32 text by collecting bits and taking them out five at a time, highest
 * first.
 */
#include "core/encoding/base32.h"

std::string base32Encode(std::string_view bytes)
{
    constexpr char alphabet[] = "ABCDEFGHIJKLMNOPQRSTUVWXYZ234567";
    constexpr size_t longestInput = 1 << 28;
    if (bytes.size() > longestInput)
        return {};

    std::string text;
    // Rounds up: one byte has 8 bits and needs (8 + 4) / 5 = 2 letters.
    text.reserve((bytes.size() * 8 + 4) / 5);
    unsigned pending = 0;
    int bits = 0;
    for (const unsigned char byte : bytes) {
        // Used bits drift out at the top; only the lowest ones, counted by "bits", still matter.
        pending = pending << 8 | byte;
        for (bits += 8; bits >= 5; bits -= 5)
            text += alphabet[pending >> (bits - 5) & 31];
    }
    // Fills the last letter with zeros on the right: after one byte 3 bits are left, shifted by 2.
    if (bits)
        text += alphabet[pending << (5 - bits) & 31];
    return text;
}
