/*
 * Packs strings to gzip and back, with damaged input, a limit on the unpacked size, and data that
 * may not be gzip at all. A failed unpacking leaves its output string empty.
 */
#include "core/encoding/compression.h"

#include <gtest/gtest.h>

TEST(Compression, RoundTrip)
{
    std::string large;
    for (unsigned i = 0; i < 300'000; ++i)
        large += char(i * i >> 7);
    for (const std::string& text : { std::string(), std::string("a\0b", 3), large }) {
        std::string packed;
        std::string unpacked;
        ASSERT_TRUE(gzipString(text, packed));
        EXPECT_TRUE(packed.starts_with("\x1F\x8B"));
        EXPECT_TRUE(gunzipString(packed, unpacked));
        EXPECT_EQ(unpacked, text);
        EXPECT_TRUE(gunzipString(packed + packed, unpacked)); // the first member counts
        EXPECT_EQ(unpacked, text);

        // This byte belongs to the length at the end of the gzip data, so the text itself is still
        // complete, and must be refused even so.
        packed.pop_back();
        EXPECT_FALSE(gunzipString(packed, unpacked));
        EXPECT_EQ(unpacked, "");
    }
}

TEST(Compression, ASmallFileCannotFillTheMemory)
{
    std::string packed;
    std::string unpacked;
    ASSERT_TRUE(gzipString(std::string(100'000, ' '), packed));
    EXPECT_TRUE(gunzipString(packed, unpacked, 100'000));
    // The limit is inclusive: 100,000 bytes pass at 100,000 and fail at one less.
    EXPECT_FALSE(gunzipString(packed, unpacked, 99'999));
    EXPECT_EQ(unpacked, "");
}

TEST(Compression, OnlySoundGzipDataIsInflated)
{
    std::string packed;
    ASSERT_TRUE(gzipString("body", packed));
    EXPECT_EQ(inflateIfGzipped(packed), "body");
    for (const std::string& text : { std::string(), std::string("plain"), packed.substr(0, 12) })
        EXPECT_EQ(inflateIfGzipped(text), text);
}
