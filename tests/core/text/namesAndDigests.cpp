/*
 * Checks base32 and hex text, the scrambling of strings and the order of dated file names against
 * known results. Zero bytes and bytes above 127 appear because signed characters or
 * zero-terminated strings would spoil them.
 */
#include "core/encoding/base32.h"
#include "core/encoding/digest.h"
#include "core/encoding/scramble.h"
#include "core/text/nameOrder.h"

#include <gtest/gtest.h>

TEST(Base32, FiveBitsALetter)
{
    // A zero byte needs the counted constructor, as a literal would end at it. Letters hold five
    // bits, so the 32 bits of "foob" need seven, and no '=' is appended.
    const std::pair<std::string, const char*> cases[] = {
        { "", "" }, { std::string(1, '\0'), "AA" }, { "hello", "NBSWY3DP" }, { "foob", "MZXW6YQ" },
        { "\xFF\xFF", "777Q" }, // bytes above 127 are no negative numbers
    };
    for (const auto& [bytes, text] : cases)
        EXPECT_EQ(base32Encode(bytes), text);
}

TEST(Digest, TwoDigitsAByte)
{
    EXPECT_EQ(hexDigest("\x01\xAB\xFF"), "01abff");
}

TEST(Scramble, TwiceGivesTheTextBack)
{
    for (const std::string text : { "", "x", "pass word 123 ~", "caf\xC3\xA9 \xFF\x01" }) {
        const auto scrambled = scrambleText(text);
        EXPECT_EQ(scrambled.size(), text.size());
        EXPECT_EQ(scrambleText(scrambled), text);
    }
    EXPECT_NE(scrambleText("password"), "password");
}

TEST(NameOrder, NewestFileFirst)
{
    const std::string older = "/b/Ann-2018-04-30-23-59-59.zeq4";
    const std::string newer = "/a/Zoe-2018-05-01-08-00-00#2.fit";
    EXPECT_TRUE(compareDatedFileNames(newer, older));
    EXPECT_FALSE(compareDatedFileNames(older, newer));
    // A file is not before itself; std::sort demands this of a comparison.
    EXPECT_FALSE(compareDatedFileNames(older, older));
    EXPECT_TRUE(compareDatedFileNames("short.fit", "another"));
}
