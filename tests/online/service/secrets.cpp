/*
 * Checks where passwords are kept and when crash reports are sent. A password goes into an
 * accounts file in the data folder, not readable there as plain text, while the library keeps the
 * account without it. A crash report stays on disk until the server has accepted it. Both tests
 * work on the shared application object and its data folder, and the second puts the addresses
 * back when it is done.
 */
#include "core/encoding/scramble.h"
#include "core/network/PKAddresses.h"
#include "platform/app/sendCrashReport.h"
#include "platform/passwords/accountsFile.h"
#include "support/StandInServer.h"
#include "support/TestLibrary.h"
#include "support/waitUntil.h"

#include <gtest/gtest.h>
#include <QTest>

#include <filesystem>

namespace fs = std::filesystem;

static std::string bytesOfFile(const std::string& path)
{
    std::string bytes, error;
    EXPECT_TRUE(PKApp::current()->readFile(path, bytes, error)) << path << ": " << error;
    return bytes;
}

// Tests have no session bus, and so no keyring.
TEST(Passwords, WithoutAKeyringTheyLieInTheDataFolderAndNeverInTheLibrary)
{
    auto& app = *PKApp::current();
    TestLibrary library;
    const std::string file = app.joinPath(app.dataFolder(), "accounts");
    std::string error;
    // The file exists beforehand with full permissions, to show that storing a password narrows
    // those of an old file too.
    ASSERT_TRUE(app.writeFile(file, "", error));
    fs::permissions(file, fs::perms::all);
    PKCobaltMeadowsAccount account;
    account.userName = "dora";
    account.password = "a long s3cret";
    library.home->setServiceAccount(account);
    ASSERT_TRUE(QTest::qWaitFor([] { return passwordInAccountsFile("dora") == "a long s3cret"; }, 30000));
    EXPECT_EQ(fs::status(file).permissions(), fs::perms::owner_read | fs::perms::owner_write);
    EXPECT_EQ(bytesOfFile(file).find("s3cret"), std::string::npos);

    library.restart();
    ASSERT_TRUE(library.home->serviceAccount("dora", account)) << "an account stays without its password";
    // The variable still held the password from above, so this also shows that the field is
    // overwritten.
    EXPECT_EQ(account.password, "");
    // Searches for the scrambled form, as a search for the plain text would miss a password stored
    // that way.
    EXPECT_EQ(bytesOfFile(library.home->path()).find(scrambleText("a long s3cret")), std::string::npos);

    setPasswordInAccountsFile("emil", "of an earlier run");
    EXPECT_EQ(app.storedPassword("emil", PKThread()), "of an earlier run");
    // An empty password removes the entry, and the file goes with the last one.
    setPasswordInAccountsFile("emil", {});
    setPasswordInAccountsFile("dora", {});
    EXPECT_FALSE(fs::exists(file));

    // The file is now created anew in a folder open to the group, and must still be for its owner
    // alone.
    fs::permissions(app.dataFolder(), fs::perms::group_all, fs::perm_options::add);
    setPasswordInAccountsFile("emil", "of no group");
    EXPECT_EQ(fs::status(file).permissions(), fs::perms::owner_read | fs::perms::owner_write);
}

TEST(CrashReports, GoOnceAndOnlyWhereAnAddressIsSet)
{
    auto& app = *PKApp::current();
    const TestFolder folder;
    const std::string path = folder / "zeq4-crashes.txt";
    std::string error;
    ASSERT_TRUE(app.writeFile(path, "signal 11 & more\n", error));
    StandInServer server;
    server.route("POST", "/crashreports", [](const auto&) { return StandInServer::Answer {}; });
    // The application has not been given this server's address yet. The count of 2 further down
    // shows that this call did not reach it.
    sendCrashReport(path);

    const PKAddresses before = app.addresses();
    PKAddresses addresses = before;
    addresses.crashReports = server.url("/crashreports");
    app.setAddresses(addresses);
    server.order("POST", "/crashreports", 1, { .status = 500 });
    sendCrashReport(path);
    const std::string log = app.joinPath(app.dataFolder(), "zeq4.log");
    // bytesOfFile() counts an unreadable file as a failure, so the log gets a line before it is
    // polled.
    app.log("Waiting for the refusal");
    ASSERT_TRUE(waitUntil([&] { return bytesOfFile(log).find("was not sent") != std::string::npos; }));
    EXPECT_TRUE(fs::exists(path));

    sendCrashReport(path);
    // The report is sent in the background, and the vanished file is the sign that it was
    // accepted.
    ASSERT_TRUE(waitUntil([&] { return !fs::exists(path); }));
    ASSERT_EQ(server.count(), 2);
    // An unescaped & would end the Report field early. Here the space becomes %20, the & becomes
    // %26 and the line end %0A.
    EXPECT_EQ(server.requests()[1].body, "AppName=ZEQ4&AppVersion=381&Report=signal%2011%20%26%20more%0A");
    app.setAddresses(before);
}
