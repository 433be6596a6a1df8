#include "core/encoding/scramble.h"

std::string scrambleText(std::string_view text)
{
    // Blanks and above fall into groups of 16 that exchange their places, so that printable text stays
    // printable.
    constexpr unsigned offset = ' ';
    std::string result(text);
    for (size_t i = 0; i < result.size(); ++i) {
        const unsigned mask = unsigned(7 * i + result.size()) & 15;
        result[i] = char((((unsigned char)result[i] - offset) ^ mask) + offset);
    }
    return result;
}
