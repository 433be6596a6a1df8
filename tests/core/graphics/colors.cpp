/*
 * Checks how colours are made from hexadecimal texts and from hue, saturation and value, how they
 * are stored, and which colour a channel gets by default. Components are floats from 0 to 1, and
 * comparisons allow for rounding in the last digits.
 */
#include "core/encoding/PKEncoder.h"
#include "core/graphics/colorConstants.h"

#include <gtest/gtest.h>

static void expectComponents(const PKColor& color, float red, float green, float blue, float alpha)
{
    EXPECT_FLOAT_EQ(color.red(), red);
    EXPECT_FLOAT_EQ(color.green(), green);
    EXPECT_FLOAT_EQ(color.blue(), blue);
    EXPECT_FLOAT_EQ(color.alpha(), alpha);
}

TEST(Color, ReadsHexadecimalTexts)
{
    expectComponents(PKColor::fromHex("#e6CE3F", 0.5), 230 / 255.f, 206 / 255.f, 63 / 255.f, 0.5);
    // CC is 204, and 204 / 255 is 0.8. The pair with a letter that is no digit gives 0 without
    // spoiling the other two, and alpha is 1 when it is not passed.
    expectComponents(PKColor::fromHex("#ccCC0g"), 0.8f, 0.8f, 0, 1);
    // A wrong length or a misplaced # gives opaque black, and the alpha of 0.5 is ignored too. The
    // last text has the right length, so counting characters is not enough.
    for (const char* bad : { "", "#CCCCC", "#CCCCCCC", "CCCCCC#" })
        expectComponents(PKColor::fromHex(bad, 0.5), 0, 0, 0, 1);
}

TEST(Color, HueSaturationAndValueBothWays)
{
    // Hue is a fraction of the circle. For (0.25, 0.5, 0.5) the value is the maximum, 0.5, the
    // saturation (0.5 - 0.25) / 0.5 = 0.5, and the hue 180 / 360. Greys have no hue and report 0.
    const struct {
        PKColor color;
        float hue, saturation, value;
    } cases[] = {
        { PKColor(1, 0, 0, 1), 0, 1, 1 },
        { PKColor(0, 0.5, 0, 1), 1 / 3.f, 1, 0.5 },
        { PKColor(0, 0, 1, 1), 2 / 3.f, 1, 1 },
        { PKColor(1, 0, 0.5, 1), 330 / 360.f, 1, 1 },
        { PKColor(0.25, 0.5, 0.5, 1), 0.5, 0.5, 0.5 },
        { PKColor(0.7f, 0.7f, 0.7f, 1), 0, 0, 0.7f },
        { PKColor(), 0, 0, 0 },
    };
    for (const auto& c : cases) {
        EXPECT_FLOAT_EQ(c.color.hue(), c.hue);
        EXPECT_FLOAT_EQ(c.color.saturation(), c.saturation);
        EXPECT_FLOAT_EQ(c.color.value(), c.value);
        const auto back = PKColor::fromHSV(c.hue, c.saturation, c.value);
        EXPECT_NEAR(back.red(), c.color.red(), 1e-6);
        EXPECT_NEAR(back.green(), c.color.green(), 1e-6);
        EXPECT_NEAR(back.blue(), c.color.blue(), 1e-6);
    }
    expectComponents(PKColor::fromHSV(1, 1, 1, 0.3f), 1, 0, 1, 0.3f); // the end of the circle is magenta
}

TEST(Color, OnlyTheClearColourIsNone)
{
    EXPECT_FALSE(PKColor(0, 0, 0, 0).isSet());
    EXPECT_TRUE(Colors::black.isSet());
    EXPECT_TRUE(PKColor(0, 0, 0, 0.01f).isSet());
}

TEST(Color, KeepsItsComponentsInDocuments)
{
    PKEncoder encoder(1);
    Colors::elevation.encode(encoder);
    // Starts with other components, so that decoding has to replace all of them; an empty payload
    // later resets them to the clear colour.
    PKColor read(0.1f, 0.2f, 0.3f, 0.4f);
    EXPECT_TRUE(read.decode(encoder.payload()));
    EXPECT_TRUE(read.compareObjects(Colors::elevation));
    EXPECT_FLOAT_EQ(read.value(), 0.4f);
    EXPECT_TRUE(read.decode({}));
    EXPECT_FALSE(read.isSet());
}

TEST(Color, EveryChannelHasOne)
{
    const PKColor grey = PKColor::fromHex("#949494");
    // The pairs hold references, so grey needs a name: a temporary in this list would be gone
    // before the loop. One digit at the end of a plain name is ignored, but not after a prefix
    // such as 60/.
    const std::pair<const char*, const PKColor&> cases[] = {
        { "power2", Colors::power },
        { "elevation3", Colors::elevation },
        { "_elevation", grey },
        { "bikepower", grey },
        { "rowpace", Colors::speed },
        { "60/speed", Colors::speed },
        { "60/speed2", grey },
        { "", grey },
    };
    for (const auto& [channel, color] : cases)
        EXPECT_TRUE(defaultChannelColor(channel).compareObjects(color)) << channel;
}
