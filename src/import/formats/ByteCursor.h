#pragma once

#include <algorithm>
#include <array>
#include <bit>
#include <cstdint>
#include <string_view>

// A number as it stands in a file. The caller has checked that its bytes are there.
template <class Number> Number numberFromBytes(const char* bytes, bool isBigEndian = false)
{
    std::array<char, sizeof(Number)> copy;
    std::copy_n(bytes, copy.size(), copy.begin());
    if (isBigEndian != (std::endian::native == std::endian::big))
        std::ranges::reverse(copy);
    return std::bit_cast<Number>(copy);
}

// Walks the bytes of a binary file, little-endian, and never leaves them: what is missing reads as zero or an
// empty text and sets hasFailed, so that a reader may read a whole header and ask once.
class ByteCursor {
public:
    explicit ByteCursor(std::string_view bytes)
        : _bytes(bytes)
    {
    }

    size_t position() const { return _position; }
    size_t remaining() const { return _bytes.size() - _position; }
    bool hasFailed() const { return _hasFailed; }

    // All of the bytes, or none of them.
    std::string_view readBytes(size_t count)
    {
        if (count > remaining()) {
            _hasFailed = true;
            return {};
        }
        const std::string_view read = _bytes.substr(_position, count);
        _position += count;
        return read;
    }
    // Called as readNumber<uint16_t>()
    template <class Number> Number readNumber(bool isBigEndian = false)
    {
        const std::string_view read = readBytes(sizeof(Number));
        return read.empty() ? Number() : numberFromBytes<Number>(read.data(), isBigEndian);
    }
    void skip(size_t count) { readBytes(count); }

private:
    std::string_view _bytes;
    size_t _position = 0;
    bool _hasFailed = false;
};
