/*
 * Feeds address files to the reader and checks what the application then holds. The JSON file is
 * found through an environment variable, and a text file in the desktop folder can replace the
 * service's addresses. Both are state of the whole process or machine, so the helper sets them up
 * and undoes them around each reading. The last test covers the URL functions alone.
 */
#include "core/app/PKApp.h"
#include "core/network/urls.h"
#include "support/TestApp.h"

#include <gmock/gmock.h>

namespace {

// Returns what the application hands out after taking the addresses, so whatever the reader and
// the setter do to them is tested together.
PKAddresses readFrom(std::string_view json, std::string_view hosts = {})
{
    auto& app = *PKApp::current();
    const TestFolder folder;
    const std::string hostsPath = app.joinPath(app.desktopFolder(), "zeq4hosts.txt");
    std::string error;
    EXPECT_TRUE(app.writeFile(folder / "addresses.json", json, error));
    // The hosts file is written even when the text is empty, so that one left by an earlier run
    // has no effect.
    EXPECT_TRUE(app.makeFolder(app.desktopFolder(), error) && app.writeFile(hostsPath, hosts, error));
    const QByteArray before = qgetenv("ZEQ_ADDRESSES");
    qputenv("ZEQ_ADDRESSES", QByteArray::fromStdString(folder / "addresses.json"));
    app.setAddresses(readAddresses());
    qputenv("ZEQ_ADDRESSES", before);
    app.deleteFile(hostsPath, error);
    // This copy has to be made before the application's addresses are cleared for the tests that
    // follow.
    const PKAddresses addresses = app.addresses();
    app.setAddresses({});
    return addresses;
}

} // namespace

TEST(Addresses, ComeInOneFormWithDefaultsOnlyForTheMap)
{
    const auto addresses
        = readFrom(R"({ "serviceApi": "https://a.example/v", "serviceToken": "https://a.example/t/",
        "helpSite": "http://h.example//", "serviceClientSecret": "s e", "mapTerms": "" })");
    EXPECT_TRUE(addresses.hasService());
    // The API address gains a closing slash, the token address stays as written, and the help site
    // loses all its closing slashes.
    EXPECT_EQ(addresses.serviceApi, "https://a.example/v/");
    EXPECT_EQ(addresses.serviceToken, "https://a.example/t/");
    EXPECT_EQ(addresses.helpSite, "http://h.example");
    EXPECT_EQ(addresses.serviceClientSecret, "s e");
    EXPECT_EQ(addresses.mapTiles, "https://tile.openstreetmap.org");
    // An empty text in the file is a choice and keeps the default away, while the absent mapTiles
    // above gets one.
    EXPECT_EQ(addresses.mapTerms + addresses.usage + addresses.chartServer, "");
}

TEST(Addresses, SecretsTravelOpenlyOnlyWithinThisComputer)
{
    // HTTPS may go to any host, plain HTTP only to the loopback ones. The host must be parsed out
    // for this: text before an @ is user information and a # ends the host part, so in both such
    // cases the host is a.example.
    const std::pair<std::string, bool> cases[] = {
        { "https://a.example:8443/t", true },
        { "http://127.0.0.1:81/t", true },
        { "http://LOCALHOST", true },
        { "http://[::1]:81/t", true },
        { "http://a.example/t", false },
        { "http://127.0.0.1.a.example/t", false },
        { "http://127.0.0.1:81@a.example/t", false },
        { "http://a.example#@127.0.0.1", false },
        { "ftp://127.0.0.1/t", false },
        { "https://", false },
    };
    for (const auto& [url, isTaken] : cases)
        EXPECT_EQ(readFrom(R"({ "serviceToken": ")" + url + "\" }").serviceToken, isTaken ? url : "");
}

TEST(Addresses, AFileThatDoesNotParseIsToldAndGivesTheDefaults)
{
    // Capturing has to begin before the reading, which is when the message is printed.
    testing::internal::CaptureStderr();
    const auto addresses = readFrom(R"({ "usage": "https://u.example", )");
    EXPECT_THAT(
        testing::internal::GetCapturedStderr(), testing::HasSubstr("addresses.json. Error parsing JSON"));
    // The address stood before the error, yet nothing of a broken file is used.
    EXPECT_EQ(addresses.usage, "");
    EXPECT_EQ(addresses.mapTerms, "https://www.openstreetmap.org/copyright");
}

TEST(Addresses, TheHostsFileReplacesThoseOfTheServiceLineByLine)
{
    const char* json = R"({ "serviceApi": "https://a.example", "serviceToken": "https://a.example/t" })";
    // The first line stands for the token address and the second for the API, trimmed of blanks
    // and line ends. A line that is absent keeps the old address, an empty one clears it, a third
    // is ignored, and the rule about plain HTTP applies here as well.
    const std::pair<const char*, const char*> cases[] = {
        { " https://b.example/t \r\n", "https://b.example/t https://a.example/" },
        { "\nhttps://b.example\nmore", " https://b.example/" },
        { "https://b.example/t\nhttp://b.example/", "https://b.example/t " },
    };
    for (const auto& [hosts, expected] : cases) {
        const auto addresses = readFrom(json, hosts);
        EXPECT_EQ(addresses.serviceToken + ' ' + addresses.serviceApi, expected);
    }
}

TEST(Urls, EncodingLeavesOnlyWhatIsSafeEverywhere)
{
    // Text is escaped byte by byte, so é, two bytes in UTF-8, becomes two escapes.
    EXPECT_EQ(percentEncoded("aZ9-._~ %+&/é"), "aZ9-._~%20%25%2B%26%2F%C3%A9");
    // Decoding accepts small hexadecimal digits, leaves a plus sign alone and keeps an escape that
    // is cut short.
    EXPECT_EQ(percentDecoded("%20%2b%C3%A9+%2"), " +é+%2");
    // An origin ignores the case of the host, the path and the query, and fills in 443 for HTTPS.
    EXPECT_EQ(urlOrigin("https://A.example/x"), urlOrigin("https://a.example:443?y"));
    EXPECT_NE(urlOrigin("https://a.example"), urlOrigin("https://a.example:444"));
}
