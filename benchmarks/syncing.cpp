#include "harness.h"

#include "athlete/document/PKAthleteDocument.h"
#include "core/app/waitUntilIdle.h"
#include "core/network/PKEasyWeb.h"
#include "core/objects/PKClassRegistry.h"
#include "platform/qtTexts.h"
#include "registerRooms.h"
#include "support/makeFitRide.h"
#include "support/StandInService.h"
#include "support/TestLibrary.h"
#include "support/waitUntil.h"
#include "workout/workoutFileNames.h"

#include <fstream>
#include <QEventLoop>
#include <QNetworkAccessManager>
#include <QNetworkReply>
#include <set>

namespace {

// Unlike assert, it also stops a build with NDEBUG, which is how benchmarks are usually built.
void require(bool isSo, const char* what)
{
    if (!isSo) {
        std::fprintf(stderr, "Not so: %s\n", what);
        std::abort();
    }
}

StandInServer& smallServer()
{
    static StandInServer& server = makeLasting<StandInServer>();
    return server;
}

const Benchmark smallGets({
    .name = "http-gets",
    .what = "200 small GETs, each by a new client, beside one access manager",
    .baseline =
        [] {
            static auto& manager = makeLasting<QNetworkAccessManager>();
            for (int count = 0; count < 200; ++count) {
                // The caller owns the reply that the manager returns, so each is deleted at the
                // end of its round. The loop makes the requests run one after another, as get does
                // in .measured.
                const std::unique_ptr<QNetworkReply> reply(
                    manager.get(QNetworkRequest(toQString(smallServer().url("/a")))));
                QEventLoop loop;
                QObject::connect(reply.get(), &QNetworkReply::finished, &loop, &QEventLoop::quit);
                loop.exec();
                keep(reply->readAll());
            }
        },
    .measured =
        [] {
            for (int count = 0; count < 200; ++count)
                keep(PKEasyWeb::make()->get(smallServer().url("/a")));
            // The clients are new each time, but all 200 requests must come over a single
            // connection. The log has to be cleared before, or the connections of the baseline
            // would be counted too.
            std::set<int> connections;
            for (const auto& request : smallServer().requests())
                connections.insert(request.connection);
            require(connections.size() == 1, "one connection");
        },
    .prepare =
        [] {
            smallServer().forgetRequests();
            smallServer().serve("/a", "{}");
        },
    .timesBaseline = 1.5,
});

// A new athlete of the open library. She is linked only while she syncs, so that no other takes her turn.
class SyncedAthlete {
public:
    // Each object starts with an athlete of her own, so a sync or an import begins without
    // workouts. The _handle given to addAthlete is needed again to close her document.
    SyncedAthlete()
    {
        registerRooms();
        if (!_app.homeDocument())
            makeLasting<TestLibrary>();
        _athlete = _app.homeDocument()->addAthlete("Smith", "Ann", _handle);
    }
    ~SyncedAthlete()
    {
        _athlete->closeDocument(_handle);
        waitUntilIdle();
    }
    PKAthleteDocument* operator->() const { return _athlete; }

    // With null it clears the addresses and the login name, which unlinks her. It returns after
    // the change is saved and the app is idle, so a following run starts from the stored fields.
    void link(StandInService* service)
    {
        _app.setAddresses(service ? service->addresses() : PKAddresses());
        _app.storePassword("ann", "ann");
        _athlete->editFields([&](PKAthleteFields& fields) {
            fields.serviceLoginName = service ? "ann" : "";
            fields.serviceAthleteId = StandInService::ann;
        });
        std::string error;
        require(_athlete->saveDocumentNow(error), "saved");
        waitUntilIdle();
    }
    // Waits for the job to end, so the caller can check the result on the next line.
    void run(std::string_view job)
    {
        _app.queueThread(createByName<PKThread>(job));
        waitUntilIdle();
    }

private:
    PKApp& _app = *PKApp::current();
    PKAthleteDocument* _athlete;
    std::string _handle;
};

int addPlan(StandInService& service, const PKDateTime& start)
{
    return service.addWorkout(StandInService::ann,
        formatString(R"({ "startTime": "%s", "workoutTypeValueId": 2 })", start.isoString()));
}

// Its argument can't be negative, so a day in the future is reached by adding to morningOf(0).
PKDateTime morningOf(unsigned daysAgo)
{
    return { PKDate::today() - daysAgo, PKTime(7, 0, 0) };
}

struct ThousandRides {
    static constexpr unsigned count = 1000;
    ThousandRides()
    {
        // One ride every second day, from 1 to 1,999 days ago, so no two share a start. The bytes
        // are also kept in files, which lets the baseline import the same rides that the service
        // hands out.
        for (unsigned ride = 0; ride < count; ++ride) {
            files.push_back(makeFitRide(morningOf(2 * ride + 1), 3600, 150 + ride % 97));
            service.attach(addPlan(service, morningOf(2 * ride + 1)), { "ride.fit", files.back() });
        }
    }
    StandInService service;
    std::vector<std::string> files;
};
ThousandRides& thousandRides()
{
    static ThousandRides& rides = makeLasting<ThousandRides>();
    return rides;
}

const Benchmark firstSync({
    .name = "sync-first",
    .what = "1,000 rides of 1 h come down, beside importing their files",
    .baseline =
        [] {
            SyncedAthlete athlete;
            // Each stream is a temporary that closes at the end of its statement, so all files are
            // complete before the import begins. The names are built from the same mornings as the
            // rides.
            for (unsigned ride = 0; ride < ThousandRides::count; ++ride)
                std::ofstream(PKApp::current()->homeDocument()->importFolder() + '/'
                    + workoutFileStem(athlete->relativeDirectory(), morningOf(2 * ride + 1)) + ".fit")
                    << thousandRides().files[ride];
            athlete.run("PAImportFilesThread");
            require(athlete->countWorkouts() == ThousandRides::count, "all imported");
        },
    .measured =
        [] {
            SyncedAthlete athlete;
            athlete.link(&thousandRides().service);
            athlete.run("PACobaltMeadowsThread");
            // Unlinked before the checks, so that she is out of the way even while this object
            // still lives.
            athlete.link(nullptr);
            require(athlete->countWorkouts() == ThousandRides::count, "all came down");
            // An exact count: 3,000 requests for single workouts or what lies below them. Without
            // .prepare, a second run would find 6,000. That step also builds the fixture outside
            // the measured time.
            require(thousandRides().service.server().count({}, R"(.*/workouts/\d+(/.*)?)")
                    == 3 * ThousandRides::count,
                "3 requests a ride");
        },
    .prepare = [] { thousandRides().service.server().forgetRequests(); },
    .timesBaseline = 3,
});

// One workout a day, up to the plans of three months ahead; those of the last month are rides.
struct YearsInStep {
    YearsInStep()
    {
        for (unsigned number = 0; number < 5000; ++number) {
            // Number 0 is 90 days ahead, 90 is today and 4,999 is 4,909 days ago. Numbers 90 to
            // 120 get a file, which makes 31 rides, and the older ones stay plans.
            const PKDateTime start = morningOf(0) + 90 - number;
            const int id = addPlan(service, start);
            if (number >= 90 && number <= 120)
                service.attach(id, { "ride.fit", makeFitRide(start, 3600, 100 + number) });
        }
        // This first sync brings everything down, so that quickSync finds nothing left to do.
        athlete.link(&service);
        athlete.run("PACobaltMeadowsThread");
    }
    StandInService service;
    SyncedAthlete athlete;
};
YearsInStep& yearsInStep()
{
    static YearsInStep& years = makeLasting<YearsInStep>();
    return years;
}

const Benchmark quickSync({
    .name = "sync-quick",
    .what = "nothing has changed in 5,000 workouts",
    .measured =
        [] {
            // The stamp is taken before the sync, so that an equal one afterwards shows that the
            // athlete's content was left alone.
            const uint64_t stamp = yearsInStep().athlete->contentStamp();
            yearsInStep().athlete.run("PACobaltMeadowsThread");
            require(yearsInStep().service.server().count() == 5, "5 requests");
            require(yearsInStep().athlete->contentStamp() == stamp, "no workout written");
        },
    .prepare = [] { yearsInStep().service.server().forgetRequests(); },
    .milliseconds = 300,
});

const Benchmark quitSync({
    .name = "sync-quit",
    .what = "a quit request while the server stalls",
    .measured = [] { require(waitUntil([] { return PKApp::current()->quitBackgroundThreads(); }), "ended"); },
    .prepare =
        [] {
            StandInServer& server = yearsInStep().service.server();
            // A request that an earlier run left stalled is let go first. The log is cleared
            // before the job is queued, so that the count of 1 means the new request. The job is
            // queued directly because SyncedAthlete::run would wait for it to end. The clock
            // starts once the server holds the request, with the job in the middle of its wait.
            server.release();
            server.forgetRequests();
            server.order("GET", StandInService::listPath, 1, { .stalls = true });
            PKApp::current()->queueThread(createByName<PKThread>("PACobaltMeadowsThread"));
            require(waitUntil([&] { return server.count("GET", StandInService::listPath) == 1; }), "stalled");
        },
    .milliseconds = 200,
});

} // namespace
