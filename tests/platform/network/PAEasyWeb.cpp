#include "platform/network/PAEasyWeb.h"

#include "core/app/PKApp.h"
#include "core/encoding/compression.h"
#include "platform/qtTexts.h"
#include "support/StandInServer.h"
#include "support/TestApp.h"
#include "support/waitUntil.h"

#include <gmock/gmock.h>
#include <QFile>
#include <QSslKey>
#include <QSslServer>
#include <QTcpServer>
#include <QTcpSocket>
#include <QTest>

#include <set>

namespace {

using Answer = StandInServer::Answer;
using Damage = StandInServer::Damage;
using testing::HasSubstr;
using testing::StartsWith;

struct EasyWeb : testing::Test {
    EasyWeb()
    {
        server.route(
            {}, "/echo", [](const auto& request) { return Answer { .body = "got " + request.body }; });
    }
    StandInServer server;
    PAEasyWeb web;
};

struct Fetcher : PKThread {
    explicit Fetcher(std::string url)
        : url(std::move(url))
    {
    }
    void run() override
    {
        const auto web = PKEasyWeb::make();
        web->abortWith(*this);
        answer = web->get(url);
    }
    std::string url, answer;
};

} // namespace

TEST_F(EasyWeb, SendsEachVerbWithItsHeadersOverOneConnection)
{
    const std::string large(300000, 'x');
    EXPECT_EQ(PKEasyWeb::make()->get(server.url("/echo?c=1%2F2")), "got ");
    web.setBearerToken("abc");
    EXPECT_EQ(web.postForm(server.url("/echo"), large), "got " + large);
    EXPECT_EQ(web.postJson(server.url("/echo"), ""), "got ");
    EXPECT_EQ(web.putJson(server.url("/echo"), "[2]"), "got [2]");
    EXPECT_EQ(web.deleteJson(server.url("/echo"), ""), "got ");
    EXPECT_EQ(web.lastStatus(), 200);

    std::vector<std::string> seen;
    std::set<int> connections;
    for (const auto& request : server.requests()) {
        seen.push_back(request.method + ' ' + request.target + ' ' + request.header("content-type") + ' '
            + request.header("authorization"));
        connections.insert(request.connection);
        EXPECT_EQ(request.header("user-agent"), "ZEQ4/PC/381");
        EXPECT_EQ(request.header("accept-encoding"), "gzip");
    }
    EXPECT_THAT(seen,
        testing::ElementsAre("GET /echo?c=1%2F2  ", "POST /echo application/x-www-form-urlencoded Bearer abc",
            "POST /echo application/json Bearer abc", "PUT /echo application/json Bearer abc",
            "DELETE /echo application/json Bearer abc"));
    EXPECT_EQ(connections.size(), 1u);
}

TEST_F(EasyWeb, OnlyAWhole200IsASuccess)
{
    for (const int status : { 201, 401, 404, 500 }) {
        server.order({}, "/echo", 1, { .status = status });
        EXPECT_EQ(
            web.postJson(server.url("/echo"), "{}"), formatString(R"({"error":"HTTP error %d"})", status));
        EXPECT_EQ(web.lastStatus(), status);
    }
    server.order({}, "/echo", 1, { .damage = Damage::Cut });
    EXPECT_THAT(web.get(server.url("/echo")), StartsWith(R"({"error":)"));
    EXPECT_EQ(web.lastStatus(), 0);

    server.order({}, "/echo", 1, { .stalls = true });
    web.setLongestSilence(std::chrono::milliseconds(50));
    EXPECT_THAT(web.get(server.url("/echo")), HasSubstr(noResponseMessage));
    EXPECT_EQ(web.lastStatus(), 0);

    EXPECT_EQ(web.get("file:///etc/passwd"), "");
    EXPECT_EQ(web.get("HTTP://127.0.0.1"), "");
}

TEST_F(EasyWeb, AnAnswerThatIsTooLargeIsAFailure)
{
    if (!qEnvironmentVariableIsSet("ZEQ_SOAK"))
        GTEST_SKIP() << "Takes a gigabyte of memory; ZEQ_SOAK=1 runs it.";
    server.route("GET", "/huge",
        [](const auto&) { return Answer { .body = std::string(largestInflatedSize + 1, ' ') }; });
    EXPECT_EQ(web.get(server.url("/huge")).substr(0, 80), R"({"error":"The answer is too large."})");
    EXPECT_EQ(web.get(server.url("/echo")), "got ");
}

TEST_F(EasyWeb, InflatesWhatIsSoundAndKeepsNoCookies)
{
    std::string packed;
    ASSERT_TRUE(gzipString("plain", packed));
    server.route("GET", "/packed", [&](const auto&) {
        return Answer { .body = packed,
            .headers = { { "Content-Encoding", "gzip" }, { "Set-Cookie", "a=b" } } };
    });
    server.serve("/broken", "\x1F\x8B and no more");
    EXPECT_EQ(web.get(server.url("/packed")), "plain");
    EXPECT_EQ(web.get(server.url("/broken")), "\x1F\x8B and no more");
    EXPECT_EQ(server.requests().back().header("cookie"), "");
}

TEST_F(EasyWeb, APostArrivesOnceWhenTheServerHangsUp)
{
    web.get(server.url("/echo")); // a used connection is the one that Qt distrusts
    server.order("POST", "/echo", 1, { .damage = Damage::HangUp });
    EXPECT_EQ(web.postJson(server.url("/echo"), "{}"), R"({"error":"Connection closed"})");
    EXPECT_EQ(web.lastStatus(), 0);
    EXPECT_EQ(web.get(server.url("/echo")), "got ");
    EXPECT_EQ(server.count("POST"), 1u);
}

TEST_F(EasyWeb, ARedirectTakesNoTokenAndNoFormToAnotherServer)
{
    StandInServer other;
    other.serve("/there", "moved");
    server.route({}, "/away", [there = other.url("/there")](const auto&) {
        return Answer { .status = 307, .headers = { { "Location", there } } };
    });
    web.postForm(server.url("/away"), "password=1");
    EXPECT_EQ(other.count(), 0u);
    EXPECT_EQ(web.get(server.url("/away")), "moved");
    web.setBearerToken("abc");
    EXPECT_THAT(web.get(server.url("/away")), StartsWith(R"({"error":)"));
    EXPECT_EQ(other.count(), 1u);
}

TEST_F(EasyWeb, AQuitRequestEndsARequestThatStalls)
{
    server.order({}, "/echo", 1, { .stalls = true });
    Fetcher fetcher(server.url("/echo"));
    fetcher.start();
    EXPECT_TRUE(waitUntil([&] { return server.count() == 1; }));
    EXPECT_EQ(web.get(server.url("/echo")), "got "); // others are not held up
    fetcher.requestQuit();
    EXPECT_TRUE(waitUntil([&] { return fetcher.isFinished(); }));
    EXPECT_EQ(fetcher.answer, R"({"error":"Cancelled."})");
}

TEST_F(EasyWeb, AProxyGetsTheLoginOfItsAddress)
{
    server.route("GET", "http://zeq.example/", [](const auto& request) {
        // "ann:secret"
        if (request.header("proxy-authorization") == "Basic YW5uOnNlY3JldA==")
            return Answer { .body = "passed on" };
        return Answer { .status = 407, .headers = { { "Proxy-Authenticate", "Basic realm=\"office\"" } } };
    });
    setenv("http_proxy", formatString("http://ann:secret@127.0.0.1:%d", server.port()).c_str(), 1);
    EXPECT_EQ(web.get("http://zeq.example/"), "passed on");
    unsetenv("http_proxy");
}

TEST_F(EasyWeb, OffersNoHttp2)
{
    QTcpServer listener;
    ASSERT_TRUE(listener.listen(QHostAddress::LocalHost));
    Fetcher fetcher(formatString("https://127.0.0.1:%d/", listener.serverPort()));
    fetcher.start();
    ASSERT_TRUE(listener.waitForNewConnection(10'000));
    QTcpSocket& connection = *listener.nextPendingConnection();
    ASSERT_TRUE(connection.waitForReadyRead(10'000));
    const std::string greeting = connection.readAll().toStdString();
    EXPECT_THAT(greeting, testing::Not(HasSubstr("\x02h2")));
    connection.close();
    fetcher.quitAndWait();
}

TEST_F(EasyWeb, RefusesACertificateThatNobodyVouchesFor)
{
    const TestFolder folder;
    const std::string key = folder / "key.pem", certificate = folder / "certificate.pem";
    ASSERT_EQ(
        std::system(("openssl req -x509 -newkey rsa:2048 -nodes -batch -days 2 -subj /CN=localhost -addext "
                     "subjectAltName=IP:127.0.0.1 -keyout '"
            + key + "' -out '" + certificate + "' 2>/dev/null")
                        .c_str()),
        0);
    QFile keyFile(toQString(key));
    ASSERT_TRUE(keyFile.open(QFile::ReadOnly));
    QSslConfiguration configuration = QSslConfiguration::defaultConfiguration();
    configuration.setPrivateKey(QSslKey(&keyFile, QSsl::Rsa));
    configuration.setLocalCertificateChain(QSslCertificate::fromPath(toQString(certificate)));
    QSslServer impostor;
    impostor.setSslConfiguration(configuration);
    ASSERT_TRUE(impostor.listen(QHostAddress::LocalHost));

    Fetcher fetcher(formatString("https://127.0.0.1:%d/", impostor.serverPort()));
    fetcher.start();
    EXPECT_TRUE(QTest::qWaitFor([&] { return fetcher.isFinished(); }, 20000));
    fetcher.quitAndWait();
    EXPECT_THAT(fetcher.answer, HasSubstr("SSL handshake failed"));
}
