/*
 * Packs and unpacks gzip data with zlib. Both directions set up a stream, hand it to the shared
 * loop in collect with their own step, and end the stream whether or not that worked. Output grows
 * buffer by buffer, and what was gathered before a failure is thrown away.
 */
#include "core/encoding/compression.h"

#include <climits>
#include <memory>
#include <zlib.h>

namespace {

constexpr int gzipWindowBits = 31; // the largest window, with the gzip wrapper

// Runs inflate or deflate to the end of the stream and collects what comes out.
template <class Step>
bool collect(z_stream& stream, std::string_view input, std::string& output, size_t bufferSize,
    size_t largestSize, Step step)
{
    // zlib counts the input in an unsigned int, so a longer one is refused rather than cut.
    if (input.size() > UINT_MAX)
        return false;
    stream.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(input.data()));
    stream.avail_in = uInt(input.size());
    const auto buffer = std::make_unique_for_overwrite<char[]>(bufferSize);
    for (;;) {
        stream.next_out = reinterpret_cast<Bytef*>(buffer.get());
        stream.avail_out = uInt(bufferSize);
        const int status = step(&stream);
        const size_t produced = bufferSize - stream.avail_out;
        // The output never exceeds the limit, so the subtraction cannot wrap: with a limit of 100
        // and 90 bytes held, 11 more fail before they are appended. Input that breaks off ends
        // here too, because zlib reports Z_BUF_ERROR once it can make no progress.
        if ((status != Z_OK && status != Z_STREAM_END) || produced > largestSize - output.size())
            return false;
        output.append(buffer.get(), produced);
        if (status == Z_STREAM_END)
            return true;
    }
}

} // namespace

bool gzipString(std::string_view bytes, std::string& compressed, PackingEffort effort)
{
    compressed.clear();
    z_stream stream {};
    if (deflateInit2(&stream, int(effort), Z_DEFLATED, gzipWindowBits, 8, Z_DEFAULT_STRATEGY) != Z_OK)
        return false;
    const bool done = collect(stream, bytes, compressed, 65536, compressed.max_size(),
        [](z_stream* s) { return deflate(s, Z_FINISH); });
    deflateEnd(&stream);
    if (!done)
        compressed.clear();
    return done;
}

bool gunzipString(std::string_view compressed, std::string& bytes, size_t largestSize)
{
    bytes.clear();
    z_stream stream {};
    if (inflateInit2(&stream, gzipWindowBits) != Z_OK)
        return false;
    const bool done = collect(
        stream, compressed, bytes, 32768, largestSize, [](z_stream* s) { return inflate(s, Z_NO_FLUSH); });
    inflateEnd(&stream);
    if (!done)
        bytes = std::string(); // gives the memory back too
    return done;
}

std::string inflateIfGzipped(std::string bytes)
{
    std::string inflated;
    // Unpacks into a string of its own, so that the input is still whole when it has to be
    // returned.
    return bytes.starts_with(gzipMagic) && gunzipString(bytes, inflated) ? inflated : bytes;
}
