// The stand-in for the online service as a program, for trying the real ZEQ4 against it.

#include "core/text/formatString.h"
#include "core/time/PKDate.h"
#include "support/StandInService.h"

#include <unistd.h>

#include <csignal>
#include <ctime>
#include <filesystem>
#include <fstream>
#include <iostream>
#include <sstream>

namespace {

PKDate today()
{
    const std::time_t now = std::time(nullptr);
    std::tm local {};
    localtime_r(&now, &local);
    return { uint32_t(local.tm_year + 1900), uint32_t(local.tm_mon + 1), uint32_t(local.tm_mday) };
}

void addWeekOfPlans(StandInService& service)
{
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
    std::ifstream file(path, std::ios::binary);
    std::ostringstream bytes;
    if (!(bytes << file.rdbuf()))
        return false;
    const int id = service.addWorkout(StandInService::ann,
        formatString(R"({ "startTime": "%sT09:00:00", "workoutTypeValueId": 2 })", day.isoString()));
    service.attach(id, { path.filename(), bytes.str() });
    service.addComment(id, "Well ridden.");
    return true;
}

bool writeAddresses(const PKAddresses& addresses, const std::filesystem::path& path)
{
    PKJson json;
    json.member("serviceApi").setString(addresses.serviceApi);
    json.member("serviceToken").setString(addresses.serviceToken);
    json.member("serviceClientSecret").setString(addresses.serviceClientSecret);
    json.member("usage").setString(addresses.usage);
    json.member("crashReports").setString(addresses.crashReports);
    json.member("mapTiles").setString({});
    return bool(std::ofstream(path) << json.stringify() << std::endl);
}

int fail(const std::string& reason)
{
    std::cerr << reason << "\nUsage: zeq4-standin [--port N] [FILE ...]\n";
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
    sigprocmask(SIG_BLOCK, &endings, nullptr);

    const bool hasPort = argc > 2 && std::string_view(argv[1]) == "--port";
    StandInService service(hasPort ? std::atoi(argv[2]) : 0);
    if (!service.server().port())
        return fail("Unable to listen on that port.");
    addWeekOfPlans(service);
    PKDate day = today();
    for (int index = hasPort ? 3 : 1; index < argc; ++index)
        if (!addRide(service, argv[index], --day))
            return fail(formatString("Unable to read %s.", argv[index]));

    std::string folder = std::filesystem::temp_directory_path() / "zeq4-standin-XXXXXX";
    if (!mkdtemp(folder.data()) || !writeAddresses(service.addresses(), folder + "/addresses.json"))
        return fail("Unable to write the addresses.");
    std::cout << "ZEQ_ADDRESSES=" << folder << "/addresses.json ./run" << std::endl;
    service.server().setListener([](const StandInServer::Request& request, int status) {
        std::cout << formatString("%d %s %s\n", status, request.method, request.path) << std::flush;
    });

    int ending = 0;
    sigwait(&endings, &ending);
    std::filesystem::remove_all(folder);
}
