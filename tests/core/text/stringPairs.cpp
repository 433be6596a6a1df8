/*
 * Checks a list of string pairs that by default finds its keys without regard to case, in German
 * letters too, and checks its way through the encoder and back.
 */
#include "core/encoding/fieldNumbers.h"
#include "core/encoding/PKEncoder.h"
#include "core/text/PKStringPairs.h"

#include <gtest/gtest.h>

TEST(StringPairs, OneEntryWhateverTheCase)
{
    PKStringPairs pairs;
    pairs.setValueForKey("Größe", "a");
    pairs.setValueForKey("GRÖSSE 2", "other");
    pairs.setValueForKey("grÖße", "b");
    ASSERT_EQ(pairs.pairs().size(), 2u);
    // The later spelling replaced the value, but the entry keeps the key it was created with.
    EXPECT_EQ(pairs.find("GRÖßE")->first, "Größe");
    EXPECT_EQ(pairs.valueForKey("größe"), "b");
    std::string value = "untouched";
    EXPECT_FALSE(pairs.findValueForKey("absent", value));
    EXPECT_EQ(value, "untouched");
}

TEST(StringPairs, CopiesCompareLikeTheirSource)
{
    PKStringPairs exact(KeyComparison::Bytes);
    PKStringPairs copy;
    // Assignment takes over the way keys are compared as well. Otherwise "power" would overwrite
    // "Power" and the answer would be "2".
    copy = exact;
    copy.setValueForKey("Power", "1");
    copy.setValueForKey("power", "2");
    EXPECT_EQ(PKStringPairs(copy).valueForKey("Power"), "1");
}

TEST(StringPairs, StoredEntries)
{
    PKStringPairs pairs;
    pairs.setValueForKey("b", "2");
    pairs.setValueForKey("A", "");
    PKEncoder encoder(1);
    pairs.encode(encoder);
    // An entry without a key is added by hand; decoding files it under the empty key. Decoding
    // also drops "old", which leaves three entries.
    encoder.addObject(Field::mapEntry).encodeString(Field::value, "without key");

    PKStringPairs read;
    read.setValueForKey("old", "goes");
    EXPECT_TRUE(read.decode(encoder.payload()));
    EXPECT_EQ(read.pairs().size(), 3u);
    EXPECT_EQ(read.valueForKey("B"), "2");
    EXPECT_EQ(read.valueForKey(""), "without key");
}
