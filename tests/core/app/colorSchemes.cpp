/*
 * Loads color schemes with and without a replacement file on the desktop and compares single
 * palette entries. The file is read when a scheme is loaded, so each case sets it up first.
 */
#include "core/app/PKApp.h"

#include <gtest/gtest.h>

namespace {

TEST(InterfaceColors, SchemesAndTheFileThatReplacesThem)
{
    auto& app = *PKApp::current();
    const auto overrides = app.joinPath(app.desktopFolder(), "zeq4colors.txt");
    std::string error;
    ASSERT_TRUE(app.makeFolder(app.desktopFolder(), error)) << error;

    struct Case {
        const char* overrides; // null: no such file
        int scheme;
        int index;
        PKColor color;
    };
    const auto unset = PKColor::fromHex("#800000");
    // A scheme that does not exist gives the unset color, an index outside the palette a default
    // PKColor. In the file, the line number counted from 0 is the index: after two blank lines
    // #00FF00 is color 2. Blank lines and bad digits, as in #12345G, leave their colors unset.
    const Case cases[] = {
        { nullptr, 0, 13, PKColor::fromHex("#1F1F1F") },
        { nullptr, 1, 13, PKColor::fromHex("#E9E9E9") },
        { nullptr, 0, 28, PKColor::fromHex("#FFFFFF", 0.5f) },
        { nullptr, 1, 29, PKColor::fromHex("#000000", 0.2f) },
        { nullptr, 0, 35, PKColor::fromHex("#FEFC00") },
        { nullptr, 2, 0, unset },
        { nullptr, 0, 36, PKColor() },
        { nullptr, 0, -1, PKColor() },
        { "\n\n  #00FF00 for the lists\r\n#12345G\n", 0, 2, PKColor::fromHex("#00FF00") },
        { "\n\n  #00FF00 for the lists\r\n#12345G\n", 1, 0, unset },
        { "\n\n  #00FF00 for the lists\r\n#12345G\n", 1, 3, unset },
    };
    for (const auto& [text, scheme, index, color] : cases) {
        // Removes what the case before may have left.
        app.deleteFile(overrides, error);
        if (text) {
            ASSERT_TRUE(app.writeFile(overrides, text, error)) << error;
        }
        app.loadColorScheme(scheme);
        EXPECT_TRUE(objectsEqual(app.paletteColor(index), color)) << scheme << ' ' << index;
    }
    app.deleteFile(overrides, error);
}

} // namespace
