/*
 * Checks what the application takes from the system: clocks and time zones, chance, the usage
 * record, proxies and crash reports. Tests that depend on a zone put it in place first and return
 * if they can't. The crash tests die in a child process, which leaves a report in a temporary
 * folder for the parent to read.
 */
#include "platform/app/crashReport.h"
#include "support/TestApp.h"

#include <csignal>
#include <filesystem>
#include <fstream>
#include <gmock/gmock.h>
#include <set>
#include <unistd.h>

using testing::HasSubstr;
using testing::MatchesRegex;

namespace {
const PKApp& app()
{
    return *PKApp::current();
}
} // namespace

TEST(System, ClocksFollowTheTimeZoneOfThatDay)
{
    if (!inPlace("en_US.UTF-8", "America/Los_Angeles"))
        return;
    // Los Angeles is 7 hours behind in April and 8 in January, so the offset must be that of the
    // date, not of today. The second pair also crosses into the previous year.
    const std::pair<PKDateTime, PKDateTime> universalAndLocal[] = {
        { PKDateTime(2018, 4, 27, 3, 0, 0, 250), PKDateTime(2018, 4, 26, 20, 0, 0, 250) },
        { PKDateTime(2018, 1, 1, 3, 0, 0), PKDateTime(2017, 12, 31, 19, 0, 0) },
        { PKDateTime(), PKDateTime() }, // no date is none anywhere
    };
    for (const auto& [universal, local] : universalAndLocal) {
        EXPECT_EQ(universal.toLocalTime(), local);
        EXPECT_EQ(local.toUniversalTime(), universal);
    }
    PKDateTime parsed;
    // With `true` the result is local time. The call after it goes the other way and takes a text
    // without a zone as local.
    EXPECT_TRUE(parsed.parseISO8601("2018-04-27T03:00:00Z", true));
    EXPECT_EQ(parsed.isoString(), "2018-04-26T20:00:00");
    EXPECT_TRUE(parsed.parseISO8601Utc("2018-04-26T20:00:00"));
    EXPECT_EQ(parsed.isoString(), "2018-04-27T03:00:00");
    EXPECT_LE(std::abs(app().now().toUniversalTime().millisecondsBetween(app().utcNow())), 1000);
}

TEST(System, AnHourThatTheClockRepeatsOrSkipsIsAlwaysTheSame)
{
    if (!inPlace("C.UTF-8", "Europe/Berlin"))
        return;
    // 2:30 comes twice on the October day, and the first is meant: summer time, 0:30 universal. On
    // the March day it does not exist and is read with the winter offset, giving 1:30.
    const PKDateTime repeated(2021, 10, 31, 2, 30, 0), skipped(2021, 3, 28, 2, 30, 0);
    // Whatever was converted before: the C library goes by its last answer.
    for (const PKDateTime& before : { PKDateTime(2021, 7, 1, 12, 0, 0), PKDateTime(2021, 12, 1, 12, 0, 0) }) {
        (void)before.toUniversalTime();
        EXPECT_EQ(repeated.toUniversalTime(), PKDateTime(2021, 10, 31, 0, 30, 0));
        EXPECT_EQ(skipped.toUniversalTime(), PKDateTime(2021, 3, 28, 1, 30, 0));
    }
    EXPECT_EQ(PKDateTime(2021, 10, 31, 3, 0, 0).toUniversalTime(), PKDateTime(2021, 10, 31, 2, 0, 0));
    EXPECT_EQ(PKDateTime(2021, 3, 28, 3, 0, 0).toUniversalTime(), PKDateTime(2021, 3, 28, 1, 0, 0));
}

TEST(System, ChanceDigestsAndIdentifiers)
{
    std::set<int> numbers;
    std::set<std::string> identifiers;
    for (int i = 0; i < 100; ++i) {
        numbers.insert(app().rand());
        identifiers.insert(app().newUUID());
    }
    // Leaves room for a few numbers to repeat by chance; identifiers may not.
    EXPECT_GT(numbers.size(), 95u);
    EXPECT_GE(*numbers.begin(), 0);
    EXPECT_EQ(identifiers.size(), 100u);
    EXPECT_THAT(*identifiers.begin(), MatchesRegex("[0-9a-f]{32}"));
    // The digest is 16 raw bytes, not hexadecimal text.
    EXPECT_EQ(app().digest("abc"), "\x90\x01\x50\x98\x3c\xd2\x4f\xb0\xd6\x96\x3f\x7d\x28\xe1\x7f\x72");
}

TEST(System, UsageRecordsNameProgramAndSystem)
{
    const auto record = app().usageRecord();
    EXPECT_EQ(record.at("AppName"), "ZEQ4");
    EXPECT_EQ(record.at("AppVersion"), app().versionString());
    EXPECT_THAT(record.at("OSVer"), MatchesRegex("LINUX [0-9]+\\.[0-9]+"));
    EXPECT_EQ(record.at("CleanExit") + record.at("Duration") + record.at("AthleteCount"), "00Unknown");
    EXPECT_EQ(record.count("AnonymousID"), 0u); // no library is open
}

TEST(System, ProxiesComeFromTheSystem)
{
    EXPECT_FALSE(app().proxySettings().http.enabled);
    setenv("http_proxy", "http://proxy:8080", 1);
    setenv("https_proxy", "http://secure:8443", 1);
    // Kept in a local object, so the variables can be removed before the checks and don't reach
    // later tests.
    const PKProxySettings settings = app().proxySettings();
    unsetenv("http_proxy");
    unsetenv("https_proxy");
    EXPECT_TRUE(settings.http.enabled);
    EXPECT_EQ(settings.http.host, "proxy");
    EXPECT_EQ(settings.http.port, 8080);
    EXPECT_EQ(settings.https.host, "secure");
    EXPECT_EQ(settings.https.port, 8443);
}

TEST(System, ACrashLeavesItsBacktrace)
{
    const TestFolder folder;
    const std::string path = folder / "crash.txt";
    EXPECT_EXIT(
        {
            installCrashReport(path, "381");
            std::raise(SIGSEGV);
        },
        testing::KilledBySignal(SIGSEGV), "");
    std::ifstream file(path);
    const std::string report(std::istreambuf_iterator<char>(file), {});
    EXPECT_THAT(report, HasSubstr("ZEQ4 381, started 20"));
    EXPECT_THAT(report, HasSubstr("test_platform"));
}

// Each level needs over 2 KB, so ten million of them need some 20 GB. The volatile array, read
// again after the call, keeps the compiler from turning the recursion into a loop.
static int useStack(int depth)
{
    volatile char frame[2048];
    frame[0] = char(depth);
    return depth ? useStack(depth - 1) + frame[0] : 0;
}

TEST(System, AnOverflowingStackIsReportedFromEveryThread)
{
    const TestFolder folder;
    const std::string path = folder / "crash.txt";
    // The overflow happens on a second thread while the main one waits. A handler cannot run on a
    // full stack, so that thread needs another one for signals.
    EXPECT_EXIT(
        {
            installCrashReport(path, "381");
            PKApp::current()->startThread([](void*) { std::exit(useStack(10'000'000)); }, nullptr);
            pause();
        },
        testing::KilledBySignal(SIGSEGV), "");
    EXPECT_GT(std::filesystem::file_size(path), 0u);
}
