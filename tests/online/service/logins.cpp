#include "core/encoding/base64.h"
#include "core/objects/PKClassRegistry.h"
#include "online/service/CobaltMeadows.h"
#include "online/service/PKCobaltMeadowsAthleteThread.h"
#include "support/StandInService.h"
#include "support/TestLibrary.h"
#include "support/TestWindowApp.h"
#include "support/waitUntil.h"

#include <gmock/gmock.h>
#include <QTest>

namespace {

struct ServiceClient : testing::Test {
    // The application object outlives the fixture, so its addresses are emptied again before this
    // server goes.
    ServiceClient() { app.setAddresses(service.addresses()); }
    ~ServiceClient() override { app.setAddresses({}); }

    // The error, or who was found.
    std::string logIn(const char* userName, const char* password)
    {
        // Declared before the thread and so destroyed after it, since the thread posts to this
        // window's mailbox.
        ShownWindow window;
        PKCobaltMeadowsAthleteThread thread("login", window.mailbox(), userName, password);
        thread.start();
        // Waiting this way keeps the event loop running, without which the posted action would not
        // arrive. The request id ties the action to this very login.
        EXPECT_TRUE(QTest::qWaitFor(
            [&] { return std::ranges::count(window.actions, "login completed " + thread.requestId()) == 1; },
            20000));
        thread.wait();
        // A success must leave the error empty, or it would show in front of the names.
        std::string found = thread.errorText() + thread.account().firstName;
        for (const auto& athlete : thread.athletes())
            found += ' ' + athlete.firstName;
        return found;
    }

    PKApp& app = *PKApp::current();
    StandInService service;
    StandInServer& server = service.server();
};

} // namespace

TEST_F(ServiceClient, ALoginTellsWhoIsThereOrWhatWentWrong)
{
    EXPECT_EQ(logIn("ann", ""), "Username and password are required.");
    EXPECT_EQ(server.count(), 0u);
    EXPECT_EQ(logIn("ann", "wrong"), "Please check your username and password, then try again.");
    // These characters have a meaning in form data, so the password only matches if it is escaped
    // on the way. Its own %20 must not turn into a space.
    service.setPassword("coach", "a+b&c%20");
    EXPECT_EQ(logIn("coach", "a+b&c%20"), "Carl Bob Ann");
    server.order("POST", "/oauth/token", 1, { .damage = StandInServer::Damage::Empty });
    EXPECT_EQ(logIn("ann", "ann"), noResponseMessage);

    // Zoe Adams comes first by last name although she is answered last, and anna comes before Bob.
    // Athlete 3 has no userName and is left out.
    server.serve("/users/v1/user", R"({ "userId": 4, "userType": 2, "firstName": "Di", "athletes": [
        { "athleteId": 1, "userName": "b", "lastName": "smith", "firstName": "Bob" },
        { "athleteId": 2, "userName": "a", "lastName": "Smith", "firstName": "anna" },
        { "athleteId": 3, "lastName": "Without", "firstName": "Login" },
        { "athleteId": 4, "userName": "z", "lastName": "Adams", "firstName": "Zoe" } ] })");
    EXPECT_EQ(logIn("ann", "ann"), "Di Zoe anna Bob");
    // A userId of 0 gives neither a name nor an error.
    server.serve("/users/v1/user", R"({ "userId": 0, "userType": 2, "firstName": "Di" })");
    EXPECT_EQ(logIn("ann", "ann"), "");
}

TEST_F(ServiceClient, ALoginThatWasGivenUpPostsNothing)
{
    server.order("POST", "/oauth/token", 1, { .stalls = true });
    ShownWindow window;
    PKCobaltMeadowsLoginThread thread("login", window.mailbox(), "ann", "ann");
    thread.start();
    // Once the request has been counted, the thread is in the midst of a login that gets no
    // answer.
    EXPECT_TRUE(waitUntil([&] { return server.count() == 1; }));
    thread.quitAndWait();
    // Delivers what may still be queued, so that a late message would be seen by the check below.
    QCoreApplication::processEvents();
    EXPECT_THAT(window.actions, testing::Each(testing::Not(testing::StartsWith("login"))));
}

TEST_F(ServiceClient, RefusesTheRecordOfAnotherWorkoutOrAthlete)
{
    const PKThread owner;
    CobaltMeadows client(owner);
    // An empty expectation stands for no error text. An answer without ids fails for the workout
    // but passes for its details, while athlete 4 in place of 3 is refused by both.
    const struct {
        const char *answer, *ofWorkout, *ofDetails;
    } cases[] = {
        { R"({ "workoutId": 7, "athleteId": 3 })", "", "" },
        { "", "", "" },
        { R"({ "title": "x" })", "Invalid workoutId returned when requesting workout.", "" },
        { R"({ "workoutId": 7, "athleteId": 4 })", "Invalid athleteId returned when requesting workout.",
            "Invalid athleteId returned when requesting workout details." },
        { R"({ "error": "Busy" })", "Busy", "Busy" },
    };
    for (const auto& test : cases) {
        server.serve(".*/3/workouts/7.*", test.answer);
        PKJson record;
        std::string error;
        EXPECT_EQ(client.getWorkout(3, 7, record, error) ? "" : error, test.ofWorkout) << test.answer;
        EXPECT_EQ(client.getWorkoutDetails(3, 7, record, error) ? "" : error, test.ofDetails) << test.answer;
    }
}

TEST_F(ServiceClient, UsageRecordsGoOnlyOnceTheyHaveArrived)
{
    TestLibrary library;
    // Tells whether the record is still in the library after the posting thread has run to its
    // end.
    const auto isKeptAfterARun = [&] {
        library.restart();
        library.home->addUsageRecord();
        library.restart();
        const auto thread = createByName<PKThread>("PKPostUsageThread");
        thread->start();
        thread->wait();
        return !library.home->usageInfoJson().empty();
    };
    server.order("POST", "/zeq4usage.php", 1, { .status = 500, .lasts = true });
    EXPECT_TRUE(isKeptAfterARun());
    server.forgetMishaps();
    EXPECT_FALSE(isKeptAfterARun());
    server.route(
        "POST", "/zeq4usage.php", [](const auto&) { return StandInServer::Answer { .body = "OK" }; });
    EXPECT_TRUE(isKeptAfterARun());
    // With no address to post to, the record is dropped as well.
    app.setAddresses({});
    EXPECT_FALSE(isKeptAfterARun());
}

TEST(Base64, PadsAndPassesOverWhatIsNotOfItsAlphabet)
{
    // The last case has the top bits set: FB FF FE splits into the six-bit values 62, 63, 63, 62,
    // which gives both special characters, "+//+".
    const std::pair<std::string, std::string> cases[] = { { "", "" }, { "f", "Zg==" }, { "fo", "Zm8=" },
        { "foobar", "Zm9vYmFy" }, { "\xFB\xFF\xFE", "+//+" } };
    for (const auto& [bytes, text] : cases) {
        EXPECT_EQ(encodeBase64(bytes), text);
        EXPECT_EQ(decodeBase64(text), bytes);
    }
    // The line break within a group is skipped, so "Zm9v" gives "foo". The single Y left over has
    // six bits, too few for a byte, and is dropped.
    EXPECT_EQ(decodeBase64("Zm9\r\nvY"), "foo");
}
