/*
 * Writes bytes to a file or appends them to a string in memory. The file writer keeps its first
 * failure, a failed open included, so that a caller may go on writing and still learn from close()
 * that something was lost.
 */
#include "core/encoding/PKWriter.h"

#include "core/app/PKApp.h"

PKFileWriter::PKFileWriter(std::string_view path)
    : _file(PKApp::current()->openFile(path, "wb"))
    , _path(path)
    , _failed(!_file)
{
}

PKFileWriter::~PKFileWriter()
{
    (void)close();
}

bool PKFileWriter::writeBytes(const void* bytes, uint32_t count)
{
    if (!_file || std::fwrite(bytes, 1, count, _file) != count)
        _failed = true;
    return !_failed;
}

bool PKFileWriter::close()
{
    if (_file && std::fclose(_file) != 0)
        _failed = true;
    // The stream is gone even when fclose fails. With null here, a second close, such as the
    // destructor's, only repeats the result.
    _file = nullptr;
    return !_failed;
}

bool PKMemoryWriter::writeBytes(const void* bytes, uint32_t count)
{
    _bytes.append(static_cast<const char*>(bytes), count);
    return true;
}
