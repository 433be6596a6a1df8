// The stand-in for the servers as a program, for trying the real ZEQ4 against it.

#include "core/text/formatString.h"
#include "core/text/text.h"
#include "core/time/PKDate.h"
#include "support/madeUpTiles.h"
#include "support/StandInService.h"

#include <QCryptographicHash>

#include <unistd.h>

#include <csignal>
#include <ctime>
#include <filesystem>
#include <fstream>
#include <iostream>
#include <optional>
#include <sstream>

namespace {

struct Options {
    int port = 0;
    std::filesystem::path charts; // with the folders "Athlete" and "Workout"
    int build = 0; // that the update feed offers
    std::vector<std::filesystem::path> rides;
};

// An option counts only if a value follows it; everything else is taken for a ride. A lone
// "--port" at the end thus becomes a file of that name, and main ends with "Unable to read
// --port."
Options readOptions(int argc, char** argv)
{
    Options options;
    for (int index = 1; index < argc; ++index) {
        const std::string_view argument = argv[index];
        const bool hasValue = index + 1 < argc;
        if (argument == "--port" && hasValue)
            options.port = std::atoi(argv[++index]);
        else if (argument == "--charts" && hasValue)
            options.charts = argv[++index];
        else if (argument == "--build" && hasValue)
            options.build = std::atoi(argv[++index]);
        else
            options.rides.emplace_back(argument);
    }
    return options;
}

std::optional<std::string> bytesOf(const std::filesystem::path& path)
{
    std::ostringstream bytes;
    // Inserting a stream buffer that yields no characters sets the fail bit, so a missing file and
    // an empty one both give no value.
    if (!(bytes << std::ifstream(path, std::ios::binary).rdbuf()))
        return {};
    return bytes.str();
}

PKDate today()
{
    const std::time_t now = std::time(nullptr);
    std::tm local {};
    localtime_r(&now, &local);
    // tm_year counts from 1900 and tm_mon from 0: 125 and 0 become January 2025.
    return { uint32_t(local.tm_year + 1900), uint32_t(local.tm_mon + 1), uint32_t(local.tm_mday) };
}

void addWeekOfPlans(StandInService& service)
{
    // These texts go into the JSON below as they stand, so they must not contain quotation marks
    // or backslashes.
    const struct {
        const char* title;
        int type;
        double hours, stress;
        const char* description;
        const char* advice;
    } plans[] = {
        { "Easy spin", 2, 1, 40, "Flat roads, light gears.", "Slower than you think it should be." },
        { "Threshold 3 x 12", 2, 1.5, 95, "Three times 12 minutes, 6 between.", "Even from first to last." },
        { "Short run", 3, 0.75, 45, "On soft ground.", "Stop if the calf speaks up." },
        { "Rest", 7, 0, 0, "Nothing at all.", "Sleep an hour longer." },
        { "Hills", 2, 1.25, 85, "Six times the short climb.", "Seated, but for the last one." },
        { "Long ride", 2, 4, 190, "The lake and back.", "Eat from the first hour on." },
        { "Swim", 1, 0.75, 35, "Drills, then 10 x 100.", "Long strokes." },
    };
    // One plan a day, beginning today: "Easy spin" falls on today and "Swim" six days later.
    PKDate day = today();
    for (const auto& plan : plans) {
        service.addWorkout(StandInService::ann,
            formatStringLocale(R"({ "workoutDay": "%sT00:00:00", "title": "%s", "workoutTypeValueId": %d,
                "totalTimePlanned": %g, "tssPlanned": %g, "description": "%s", "coachComments": "%s" })",
                day.isoString(), plan.title, plan.type, plan.hours, plan.stress, plan.description,
                plan.advice));
        ++day;
    }
}

bool addRide(StandInService& service, const std::filesystem::path& path, const PKDate& day)
{
    // Read before anything is added, so that an unreadable file leaves no workout without its
    // ride.
    const auto bytes = bytesOf(path);
    if (!bytes)
        return false;
    // The id ties the file and the comment to this workout.
    const int id = service.addWorkout(StandInService::ann,
        formatString(R"({ "startTime": "%sT09:00:00", "workoutTypeValueId": 2 })", day.isoString()));
    service.attach(id, { path.filename(), *bytes });
    service.addComment(id, "Well ridden.");
    return true;
}

std::string listOfCharts(const std::filesystem::path& folder)
{
    std::vector<std::string> elements;
    // With an error code the iterator does not throw on a missing folder but is at its end at
    // once. If both folders are missing, the list is "[]".
    std::error_code noSuchFolder;
    for (const std::string kind : { "Athlete", "Workout" })
        for (const auto& file : std::filesystem::directory_iterator(folder / kind, noSuchFolder)) {
            const QByteArray bytes = QByteArray::fromStdString(bytesOf(file).value_or(""));
            PKJson json;
            // Kind and name together form the path under which serveCharts hands out the same
            // file.
            json.member("file").setString(kind + '/' + file.path().filename().string());
            json.member("md5").setString(
                QCryptographicHash::hash(bytes, QCryptographicHash::Md5).toHex().toStdString());
            elements.push_back(json.stringify());
        }
    return '[' + joinStrings(",", elements) + ']';
}

// The folder is read at each request, so that charts can come and go while the server runs.
void serveCharts(StandInServer& server, const std::filesystem::path& folder)
{
    using Answer = StandInServer::Answer;
    server.route(
        "GET", R"(/zeq4charts\.php)", [=](const auto&) { return Answer { .body = listOfCharts(folder) }; });
    // The first capture is the kind with the name, as "Athlete/" and a file name without a further
    // slash. The handler outlives this call, so it keeps its own copy of folder.
    server.route("GET", "/zeq4charts/((?:Athlete|Workout)/[^/]+)", [=](const auto& request) {
        const auto bytes = bytesOf(folder / request.captures[0]);
        return bytes ? Answer { .body = *bytes } : Answer { .status = 404 };
    });
}

void serveUpdateFeed(StandInServer& server, int build)
{
    // One pattern answers for both feeds, release and private. The offered version is the build
    // from the command line, 0 if none was given, and the link leads back to this server.
    server.serve(R"(/zeq4(?:release|private)/zeq4_win_appcast\.xml)",
        formatString("<rss><channel><item><link>%s</link><version>%d</version></item></channel></rss>",
            server.url("/download"), build));
    server.serve("/download", "There is nothing to download here.");
}

bool writeAddresses(StandInService& service, const Options& options, const std::filesystem::path& path)
{
    const PKAddresses addresses = service.addresses();
    const std::string server = service.server().url();
    PKJson json;
    json.member("serviceApi").setString(addresses.serviceApi);
    json.member("serviceToken").setString(addresses.serviceToken);
    json.member("serviceClientSecret").setString(addresses.serviceClientSecret);
    json.member("usage").setString(addresses.usage);
    json.member("crashReports").setString(addresses.crashReports);
    json.member("mapTiles").setString(server);
    json.member("updateFeed").setString(server);
    // Left empty without a charts folder, because main sets up no chart routes then.
    json.member("chartServer").setString(options.charts.empty() ? "" : server);
    // endl flushes before the stream is tested, so a write that fails on the disk is noticed too,
    // not only a file that cannot be opened.
    return bool(std::ofstream(path) << json.stringify() << std::endl);
}

// Returns the exit code, so that main can end with this call.
int fail(const std::string& reason)
{
    std::cerr << reason << "\nUsage: zeq4-standin [--port N] [--charts FOLDER] [--build N] [FILE ...]\n";
    return 1;
}

} // namespace

int main(int argc, char** argv)
{
    // Before there are threads, so that only this one hears them.
    sigset_t endings;
    sigemptyset(&endings);
    sigaddset(&endings, SIGINT);
    sigaddset(&endings, SIGTERM);
    // Threads started later inherit this mask. sigwait needs the signals blocked as well:
    // otherwise they would end the program at once and leave the folder behind.
    sigprocmask(SIG_BLOCK, &endings, nullptr);

    const Options options = readOptions(argc, argv);
    StandInService service(options.port);
    // Port 0 after the construction means that the server is not listening.
    if (!service.server().port())
        return fail("Unable to listen on that port.");
    addWeekOfPlans(service);
    PKDate day = today();
    // The day goes back before each use, so the first ride is yesterday's and the second is from
    // the day before, clear of the plans that begin today.
    for (const auto& ride : options.rides)
        if (!addRide(service, ride, --day))
            return fail(formatString("Unable to read %s.", ride.string()));
    service.server().serve(tileRoute, madeUpTile());
    serveUpdateFeed(service.server(), options.build);
    if (!options.charts.empty())
        serveCharts(service.server(), options.charts);

    std::string folder = std::filesystem::temp_directory_path() / "zeq4-standin-XXXXXX";
    // mkdtemp writes the real name over the X's in folder, so it must come before the path of the
    // address file is put together.
    if (!mkdtemp(folder.data()) || !writeAddresses(service, options, folder + "/addresses.json"))
        return fail("Unable to write the addresses.");
    // This line can be pasted into a shell to start the program with these addresses. endl sends
    // it out at once, also into a pipe.
    std::cout << "ZEQ_ADDRESSES=" << folder << "/addresses.json ./run" << std::endl;
    service.server().setListener([](const StandInServer::Request& request, int status) {
        std::cout << formatString("%d %s %s\n", status, request.method, request.path) << std::flush;
    });

    int ending = 0;
    // The main thread sleeps here until one of the two signals comes, and only then is the folder
    // with the addresses removed.
    sigwait(&endings, &ending);
    std::filesystem::remove_all(folder);
}
