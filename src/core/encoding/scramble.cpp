#include "core/encoding/scramble.h"

std::string scrambleText(std::string_view text)
{
    // From the blank on, characters are exchanged within groups of 16: printable text stays printable, but
    // for a rare DEL.
    constexpr unsigned offset = ' ';
    std::string result(text);
    for (size_t i = 0; i < result.size(); ++i) {
        const unsigned mask = unsigned(7 * i + result.size()) & 15;
        result[i] = char((((unsigned char)result[i] - offset) ^ mask) + offset);
    }
    return result;
}
