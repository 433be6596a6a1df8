/*
 * Plays the online service for tests: it keeps users, settings and workouts in maps and answers
 * HTTP requests from them. Tests change the same maps directly, so both sides take one mutex,
 * which is recursive because handlers call public methods that lock it again. A request for an
 * athlete passes a check of its token and its athlete, then where needed a search for the workout,
 * and only then reaches its handler. Whatever changes a workout's record ends in store, which
 * brings it into the service's form and keeps it as JSON text.
 */
#include "support/StandInService.h"

#include "core/encoding/base64.h"
#include "core/encoding/compression.h"
#include "core/text/formatString.h"
#include "core/text/numbers.h"
#include "core/time/PKDateTime.h"

#include <algorithm>
#include <climits>
#include <stdexcept>

namespace {

using Answer = StandInServer::Answer;

constexpr int badRequest = 400, unauthorized = 401, forbidden = 403;
// A token is this prefix and the user name. No list of tokens is kept, so one handed out before
// setPassword still works after it.
constexpr std::string_view tokenPrefix = "t0ken-of-";

Answer answerOf(std::string json)
{
    return { .body = std::move(json), .contentType = "application/json" };
}

PKJson parsed(const std::string& text)
{
    PKJson json;
    if (!json.parse(text))
        throw std::invalid_argument("No JSON: " + text);
    return json;
}

// The service writes 50, never 50.0.
void setNumber(PKJsonMember member, double number)
{
    // The limit keeps the conversion to int defined: 50.0 becomes 50, while 62.5 and 3e9 stay
    // doubles.
    if (number == std::floor(number) && std::fabs(number) < INT_MAX)
        member.setInt(int(number));
    else
        member.setDouble(number);
}

// With characters that an URL has to escape.
std::string fileId(size_t index)
{
    // The id is the file's place in the workout's list, so the first is "file #0?". After
    // deleteFiles the count starts again, and an old id may then name a new file.
    return formatString("file #%u?", unsigned(index));
}

} // namespace

// The servers are the last members of the class and so are destroyed first, while the mutex and
// the maps that their handlers use still exist.
StandInService::StandInService(int port)
    : _users { { "ann", { 1, 1, "Ann", "Smith", "ann", { ann } } },
        { "coach", { 2, 2, "Carl", "Coach", "coach", { ann, bob } } },
        { "basic", { 3, 3, "Cleo", "Basic", "basic", { cleo } } },
        { "guest", { 4, 0, "Gus", "Guest", "guest", { ann } } } }
    , _server(port)
{
    _settings[ann] = parsed(formatString(R"({ "userType": 1, "userName": "ann", "firstName": "Ann",
        "lastName": "Smith", "gender": "f", "birthday": "1988-03-14T00:00:00", "personPhotoUrl": "%s" })",
        _photoServer.url("/photos/ann")));
    _settings[bob] = parsed(R"({ "userType": 3, "userName": "bob", "firstName": "Bob", "lastName": "Jones",
        "gender": "m", "birthday": "1975-11-02T00:00:00", "personPhotoUrl": null })");
    _settings[cleo]
        = parsed(R"({ "userType": 3, "userName": "basic", "firstName": "Cleo", "lastName": "Basic",
        "gender": "f", "birthday": null, "personPhotoUrl": null })");

    // A GIF of one blue dot: its header, two colours, and a frame.
    constexpr char photo[] = "GIF89a\1\0\1\0\x80\0\0"
                             "\x40\x80\xC0\0\0\0"
                             ",\0\0\0\0\1\0\1\0\0\2\2\x44\1\0;";
    // The length is given because the bytes contain zeros, where a plain C string would end. Minus
    // one drops the terminating zero.
    _photoServer.serve("/photos/ann", std::string(photo, sizeof photo - 1));
    _server.route("POST", R"(/zeq4usage\.php|/crashreports)", [](const Request&) { return answerOf("{}"); });
    // The newest fitting route wins, so one that a test adds later through server() takes
    // precedence over these.
    addLoginRoutes();
    addWorkoutRoutes();
    addFileRoutes();
}

PKAddresses StandInService::addresses() const
{
    PKAddresses addresses;
    addresses.serviceApi = _server.url("/");
    addresses.serviceToken = _server.url("/oauth/token");
    addresses.serviceClientSecret = secret;
    addresses.usage = _server.url("/zeq4usage.php");
    addresses.crashReports = _server.url("/crashreports");
    return addresses;
}

// What tests do

void StandInService::setPassword(const std::string& userName, const std::string& password)
{
    std::lock_guard lock(_mutex);
    _users.at(userName).password = password;
}

void StandInService::setSetting(int athleteId, const std::string& member, const std::string& json)
{
    std::lock_guard lock(_mutex);
    // The value is JSON, so a string needs its own quotes. Type and names set here also show in
    // the answer of /users/v1/user.
    _settings.at(athleteId).member(member).assignValue(parsed(json));
}

void StandInService::setTotalsOfUploads(const Totals& totals)
{
    std::lock_guard lock(_mutex);
    _totalsOfUploads = totals;
}

int StandInService::addWorkout(int athleteId, const std::string& record)
{
    // Parsed before an id is taken, so bad JSON throws without leaving an empty workout behind.
    const PKJson json = parsed(record);
    std::lock_guard lock(_mutex);
    // Workouts and comments share one counter: in a new service, a first workout with two comments
    // becomes 5001 and its comments 5002 and 5003.
    Workout& workout = _workouts[++_lastId];
    workout.id = _lastId;
    workout.athleteId = athleteId;
    store(workout, json);
    return workout.id;
}

void StandInService::edit(int workoutId, const std::function<void(PKJson&)>& change)
{
    // The mutex is held from reading to storing, so no request can change the record in between.
    // The callback works on a parsed copy: if it throws, the record stays as it was. It must not
    // edit the same workout through other methods, since the store below would overwrite that.
    std::lock_guard lock(_mutex);
    Workout& workout = _workouts.at(workoutId);
    PKJson record = parsed(workout.record);
    change(record);
    store(workout, record);
}

void StandInService::set(int workoutId, const std::string& member, const std::string& json)
{
    edit(workoutId, [&](PKJson& record) { record.member(member).assignValue(parsed(json)); });
}

void StandInService::addComment(int workoutId, const std::string& text)
{
    PKJson comment
        = parsed(R"({ "firstName": "Carl", "lastName": "Coach", "commenterPersonId": 2, "isCoach": true })");
    comment.member("comment").setString(text);
    edit(workoutId, [&](PKJson& record) {
        // Dated by the workout's day, not by the clock, so the result is the same on each run.
        comment.member("dateCreated").assignValue(record.lookupMember("workoutDay"));
        record.member("workoutComments").append().assignValue(comment);
    });
}

void StandInService::attach(int workoutId, File file)
{
    std::lock_guard lock(_mutex);
    // The outer lock keeps requests from seeing the new totals without the file. The file is moved
    // only after this, because the callback still reads its totals.
    edit(workoutId, [&](PKJson& record) {
        record.member("totalTime").setDouble(file.totals.hours);
        record.member("distance").setDouble(file.totals.metres);
        record.member("energy").setDouble(file.totals.kilojoules);
        record.member("tssActual").setDouble(file.totals.stress);
        record.member("tssSource").setInt(1);
    });
    _workouts.at(workoutId).files.push_back(std::move(file));
}

void StandInService::deleteFiles(int workoutId)
{
    std::lock_guard lock(_mutex);
    edit(workoutId, [](PKJson& record) {
        for (const char* name : { "totalTime", "distance", "energy", "tssActual", "tssSource" })
            record.member(name).setNull();
    });
    _workouts.at(workoutId).files.clear();
}

void StandInService::remove(int workoutId)
{
    std::lock_guard lock(_mutex);
    // An unknown id is ignored here, whereas edit, attach and files throw std::out_of_range.
    _workouts.erase(workoutId);
}

PKJson StandInService::workout(int workoutId) const
{
    std::lock_guard lock(_mutex);
    const auto found = _workouts.find(workoutId);
    return found == _workouts.end() ? PKJson() : parsed(found->second.record);
}

std::vector<int> StandInService::workoutIds(int athleteId) const
{
    std::lock_guard lock(_mutex);
    std::vector<int> ids;
    // The map is sorted by id and ids only grow, so the result is in the order of adding.
    for (const auto& [id, workout] : _workouts)
        if (workout.athleteId == athleteId)
            ids.push_back(id);
    return ids;
}

std::vector<StandInService::File> StandInService::files(int workoutId) const
{
    std::lock_guard lock(_mutex);
    return _workouts.at(workoutId).files;
}

// Records

void StandInService::numberComments(const Workout& workout, PKJson& record)
{
    std::vector<int> known;
    const PKJson before = workout.record.empty() ? PKJson() : parsed(workout.record);
    const PKJsonMember old = before.lookupMember("workoutComments");
    for (unsigned index = 0; index < old.size(); ++index)
        known.push_back(old.at(index).lookupMember("id").intValue());
    const PKJsonMember comments = record.lookupMember("workoutComments");
    // A comment keeps its id only if the stored record has it, and erasing lets each old id be
    // used once. With 5002 and 5003 stored and the counter at 5003, the ids 5002, 5002 and 9
    // become 5002, 5004 and 5005.
    for (unsigned index = 0; index < comments.size(); ++index)
        if (!std::erase(known, comments.at(index).lookupMember("id").intValue()))
            comments.at(index).member("id").setInt(++_lastId);
}

void StandInService::store(Workout& workout, PKJson record)
{
    // Set from the workout, whatever the record says, so a client's body can't move it to another
    // id or athlete.
    record.member("workoutId").setInt(workout.id);
    record.member("athleteId").setInt(workout.athleteId);
    for (const char* name : { "tssPlanned", "totalTimePlanned", "distancePlanned", "energyPlanned",
             "tssActual", "totalTime", "distance", "energy" })
        if (const double number = record.member(name).numberValue(); !isMissingValue(number))
            setNumber(record.member(name), number);
    // A startTime of 2018-04-27T08:30:00 gives the day 2018-04-27T00:00:00.
    if (!record.hasMember("workoutDay"))
        record.member("workoutDay")
            .setString(record.lookupMember("startTime").stringValue().substr(0, 10) + "T00:00:00");
    // Has to come before workout.record is replaced below, since it reads the old comment ids from
    // there.
    numberComments(workout, record);
    // The time of change comes from a counter: the first store is at 1600000001, the next one a
    // second later. Two changes in quick succession thus still get different dates, in the right
    // order.
    constexpr int64_t firstChange = 1600000000;
    PKDateTime changed;
    changed.setFromUnixTime(firstChange + ++_changes);
    record.member("lastModifiedDate").setString(changed.isoString() + ".123");
    workout.day = record.lookupMember("workoutDay").stringValue().substr(0, 10);
    workout.record = record.stringify();
}

// Routes

const std::string* StandInService::userNameOf(const Request& request) const
{
    // The pointer returned is to the map's key, which stays valid because users are neither added
    // nor removed after construction.
    for (const auto& [name, user] : _users)
        if (request.header("authorization") == "Bearer " + std::string(tokenPrefix) + name)
            return &name;
    return nullptr;
}

void StandInService::routeForAthlete(
    const std::string& method, const std::string& path, std::function<Answer(const Request&, int)> handler)
{
    // The athlete is capture 0, so groups in path count from 1. Nine digits at most keep std::stoi
    // within int.
    _server.route(
        method, R"(/fitness/v1/athletes/(\d{1,9}))" + path, [this, handler](const Request& request) {
            std::lock_guard lock(_mutex);
            // A missing or unknown token gives 401 before the athlete is looked at; a known user
            // who may not see that athlete gets 403.
            const std::string* userName = userNameOf(request);
            if (!userName)
                return Answer { .status = unauthorized };
            const int athleteId = std::stoi(request.captures[0]);
            return std::ranges::count(_users.at(*userName).athletes, athleteId)
                ? handler(request, athleteId)
                : Answer { .status = forbidden };
        });
}

void StandInService::routeForWorkout(const std::string& method, const std::string& path,
    std::function<Answer(const Request&, Workout&)> handler)
{
    routeForAthlete(
        method, R"(/workouts/(\d{1,9}))" + path, [this, handler](const Request& request, int athleteId) {
            // Capture 0 is still the athlete and 1 the workout, so groups in path count from 2
            // here.
            const auto found = _workouts.find(std::stoi(request.captures[1]));
            // Another athlete's workout is answered like an unknown one.
            const bool isHers = found != _workouts.end() && found->second.athleteId == athleteId;
            return isHers ? handler(request, found->second) : Answer { .status = badRequest };
        });
}

void StandInService::addLoginRoutes()
{
    _server.route("POST", "/oauth/token", [this](const Request& request) {
        std::lock_guard lock(_mutex);
        const auto user = _users.find(request.parameter("username"));
        // The end of the map is ruled out first, because user->second can't be read there. Any
        // wrong field gives the same 400.
        const bool isKnown = user != _users.end() && request.parameter("password") == user->second.password
            && request.parameter("grant_type") == "password" && request.parameter("client_id") == "ZEQ"
            && request.parameter("client_secret") == secret
            && request.parameter("scope") == "fitness baseactivity users metrics software groundcontrol";
        return isKnown ? answerOf(formatString(R"({"access_token":"%s%s"})", tokenPrefix, user->first))
                       : Answer { .status = badRequest };
    });
    _server.route("GET", "/users/v1/user", [this](const Request& request) {
        std::lock_guard lock(_mutex);
        const std::string* userName = userNameOf(request);
        if (!userName)
            return Answer { .status = unauthorized };
        const User& user = _users.at(*userName);
        PKJson answer = parsed(
            formatString(R"({"userId":%d,"userType":%d,"userName":"%s","firstName":"%s","lastName":"%s"})",
                user.id, user.type, *userName, user.firstName, user.lastName));
        for (const int athleteId : user.athletes) {
            PKJsonMember athlete = answer.member("athletes").append();
            athlete.member("athleteId").setInt(athleteId);
            for (const char* name : { "userType", "userName", "firstName", "lastName" })
                athlete.member(name).assignValue(_settings.at(athleteId).lookupMember(name));
        }
        return answerOf(answer.stringify());
    });
    routeForAthlete("GET", "/settings",
        [this](const Request&, int athleteId) { return answerOf(_settings.at(athleteId).stringify()); });
}

void StandInService::addWorkoutRoutes()
{
    routeForAthlete(
        "GET", R"(/workouts/(\d+-\d+-\d+)/(\d+-\d+-\d+))", [this](const Request& request, int athleteId) {
            // Both ends count: 2018-01-01 to 2018-04-01 differ by 90, which makes 91 days and is
            // accepted; one day more is refused.
            constexpr uint32_t mostDays = 91;
            const std::string &firstText = request.captures[1], &lastText = request.captures[2];
            PKDate first, last;
            if (!first.setFromText(firstText) || !last.setFromText(lastText)
                || last.dayNumber() - first.dayNumber() >= mostDays)
                return Answer { .status = badRequest };
            std::string records;
            // Days are compared as text, which matches their order in time as long as months and
            // days have two digits. The records come by id, not by day.
            for (const auto& [id, workout] : _workouts)
                if (workout.athleteId == athleteId && workout.day >= firstText && workout.day <= lastText)
                    records += (records.empty() ? "" : ",") + workout.record;
            return answerOf('[' + records + ']');
        });
    routeForAthlete("POST", "/workouts", [this](const Request& request, int athleteId) {
        return answerOf(_workouts.at(addWorkout(athleteId, request.body)).record);
    });
    routeForWorkout("GET", {}, [](const Request&, Workout& workout) { return answerOf(workout.record); });
    routeForWorkout("PUT", {}, [this](const Request& request, Workout& workout) {
        // Replaces the whole record: members that the body leaves out are gone, except those that
        // store fills in. The files stay.
        store(workout, parsed(request.body));
        return answerOf(workout.record);
    });
    routeForWorkout("DELETE", {}, [this](const Request&, Workout& workout) {
        // The reference is dead after this, so the answer must not use the workout.
        remove(workout.id);
        return answerOf("{}");
    });
}

void StandInService::addFileRoutes()
{
    routeForWorkout("GET", "/details", [](const Request&, Workout& workout) {
        PKJson details
            = parsed(formatString(R"({ "workoutId": %d, "athleteId": %d, "workoutDeviceFileInfos": [],
            "timeInHeartRateZones": { "threshold": 160 }, "timeInPowerZones": { "threshold": 250 },
            "timeInSpeedZones": { "threshold": null } })",
                workout.id, workout.athleteId));
        for (size_t index = 0; index < workout.files.size(); ++index) {
            PKJsonMember info = details.member("workoutDeviceFileInfos").append();
            info.member("fileName").setString(workout.files[index].name);
            info.member("fileSystemId").setString(fileId(index));
        }
        return answerOf(details.stringify());
    });
    routeForWorkout("POST", "/filedata", [this](const Request& request, Workout& workout) {
        const PKJson body = parsed(request.body);
        File file { body.lookupMember("fileName").stringValue(), {}, _totalsOfUploads };
        // The bytes are kept unpacked. These checks come before attach, so a refused upload leaves
        // the workout as it was.
        if (file.name.empty() || !body.hasMember("uploadClient")
            || !gunzipString(decodeBase64(body.lookupMember("data").stringValue()), file.bytes))
            return Answer { .status = badRequest };
        attach(workout.id, std::move(file));
        return answerOf(workout.record);
    });
    routeForWorkout("GET", "/filedata/(.+)", [](const Request& request, Workout& workout) {
        std::string packed;
        // The capture is compared with the plain id, so the client has to escape it: a bare
        // question mark would begin the query, and the shortened id would get a 400.
        for (size_t index = 0; index < workout.files.size(); ++index)
            if (request.captures[2] == fileId(index)
                && gzipString(workout.files[index].bytes, packed, PackingEffort::Low))
                return answerOf(R"({"data":")" + encodeBase64(packed) + R"("})");
        return Answer { .status = badRequest };
    });
    routeForWorkout("GET", "/detaildata", [](const Request&, Workout& workout) {
        if (workout.files.empty())
            return answerOf("{}");
        // The file attached last decides, as it does for the record's totals, which each attach
        // overwrites.
        const File& file = workout.files.back();
        PKJson data;
        PKJsonMember totals = data.member("totalStats");
        setNumber(totals.member("distance"), file.totals.metres);
        setNumber(totals.member("energy"), file.totals.kilojoules);
        setNumber(totals.member("trainingStressScoreActual"), file.totals.stress);
        if (!file.flatSamples.empty())
            data.member("flatSamples").assignValue(parsed(file.flatSamples));
        return answerOf(data.stringify());
    });
}
