/*
 * Reads bytes, lines or whole contents, either from an open file or from bytes in memory. Both
 * readers fix their size when they are made and move a position forward with each read;
 * remaining() is the distance between the two. Reading everything differs: the file reader goes
 * back to the start first and ends up at the end, while the memory reader leaves its position
 * alone.
 */
#include "core/encoding/PKReader.h"

#include "core/app/PKApp.h"

#include <algorithm>
#include <cstring>
#include <limits>

PKFileReader::PKFileReader(std::string_view path)
    : _file(PKApp::current()->openFile(path, "rb"))
    , _path(path)
{
    if (!_file)
        return;
    // A file that cannot be positioned gets the size 0, so readAll and remaining() treat it as
    // empty.
    const long size = std::fseek(_file, 0, SEEK_END) == 0 ? std::ftell(_file) : 0;
    // A folder opens as well, and then claims to be endless.
    if (size < 0 || size > std::numeric_limits<uint32_t>::max()) {
        std::fclose(_file);
        _file = nullptr;
        return;
    }
    _size = uint32_t(size);
    std::rewind(_file);
}

PKFileReader::~PKFileReader()
{
    if (_file)
        std::fclose(_file);
}

uint32_t PKFileReader::readBytes(void* buffer, uint32_t count, bool peek)
{
    return _file && !peek ? uint32_t(std::fread(buffer, 1, count, _file)) : 0;
}

uint32_t PKFileReader::readAll(std::string& out)
{
    if (!_file)
        return 0;
    rewind();
    out.resize(_size);
    // Cuts the text down to what arrived, in case the file has become shorter since it was opened.
    out.resize(readBytes(out.data(), _size));
    return uint32_t(out.size());
}

bool PKFileReader::readLine(std::string& out)
{
    int character = _file ? std::getc(_file) : EOF;
    if (character == EOF)
        return false;
    out.clear();
    for (; character != EOF && character != '\r' && character != '\n'; character = std::getc(_file))
        out += char(character);
    if (character != EOF) {
        const int next = std::getc(_file);
        // Two characters make one line end only if they differ: "a\r\nb" is two lines, but
        // "a\n\nb" has an empty one in between.
        const bool belongsToLineEnd = (next == '\r' || next == '\n') && next != character;
        if (next != EOF && !belongsToLineEnd)
            std::ungetc(next, _file);
    }
    // Drops what follows a NUL within the line, as the memory reader does.
    out.resize(std::strlen(out.c_str()));
    return true;
}

uint32_t PKFileReader::remaining() const
{
    const long position = _file ? std::ftell(_file) : 0;
    // A position past the recorded size, as in a file that has grown, gives 0 instead of wrapping
    // round to a huge number.
    return position >= 0 && position < long(_size) ? _size - uint32_t(position) : 0;
}

void PKFileReader::rewind()
{
    if (_file)
        std::rewind(_file);
}

uint32_t PKMemoryReader::readBytes(void* buffer, uint32_t count, bool peek)
{
    count = std::min(count, remaining());
    if (count)
        std::memcpy(buffer, _bytes.data() + _position, count);
    if (!peek)
        _position += count;
    return count;
}

uint32_t PKMemoryReader::readAll(std::string& out)
{
    out = _bytes;
    return size();
}

bool PKMemoryReader::readLine(std::string& out)
{
    if (!remaining())
        return false;
    // Without a further line end the search gives npos, which the minimum turns into the end of
    // the bytes.
    const size_t end = std::min(_bytes.find_first_of("\r\n", _position), _bytes.size());
    const std::string_view line = _bytes.substr(_position, end - _position);
    out = line.substr(0, line.find('\0'));

    _position = uint32_t(end);
    if (remaining()) {
        const char lineEnd = _bytes[_position++];
        if (remaining() && _bytes[_position] == (lineEnd == '\r' ? '\n' : '\r'))
            ++_position;
    }
    return true;
}
