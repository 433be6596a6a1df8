#pragma once

#include "core/encoding/PKJson.h"
#include "core/network/PKAddresses.h"
#include "support/StandInServer.h"

#include <mutex>

// The online service on a StandInServer, with usage records and crash reports. It reads no recording.
// Its users have their name as password:
//     "ann"    type 1, sees Ann Smith (premium): uploads and downloads
//     "coach"  type 2, sees Ann Smith and Bob Jones: only downloads
//     "basic"  type 3, sees Cleo Basic: only uploads
//     "guest"  type 0, which is unknown, sees Ann Smith: only downloads
class StandInService {
public:
    static constexpr int ann = 101, bob = 102, cleo = 103; // athletes
    static constexpr const char* secret = "s3cret+of&the%client";
    // Patterns for the server's orders and lists
    static constexpr const char* listPath = R"(.*/workouts/\d+-\d+-\d+/\d+-\d+-\d+)";
    static constexpr const char* workoutPath = R"(.*/workouts/\d+)";

    // What the service makes of a file.
    struct Totals {
        double hours = 1, metres = 30000, kilojoules = 700, stress = 60;
    };
    struct File {
        std::string name;
        std::string bytes;
        Totals totals = {};
        std::string flatSamples = {}; // JSON
    };

    explicit StandInService(int port = 0);
    StandInServer& server() { return _server; }
    StandInServer& photoServer() { return _photoServer; }
    PKAddresses addresses() const; // of the service, usage and crash reports

    void setPassword(const std::string& userName, const std::string& password);
    void setSetting(int athleteId, const std::string& member, const std::string& json);
    void setTotalsOfUploads(const Totals&);

    // Workouts, from any thread. Values are JSON texts.
    int addWorkout(int athleteId, const std::string& record);
    void set(int workoutId, const std::string& member, const std::string& json);
    void edit(int workoutId, const std::function<void(PKJson&)>&);
    void addComment(int workoutId, const std::string& text); // the coach's
    void attach(int workoutId, File); // sets the record's totals
    void deleteFiles(int workoutId); // and the record's totals
    void remove(int workoutId);
    PKJson workout(int workoutId) const; // null when there is none
    std::vector<int> workoutIds(int athleteId) const;
    std::vector<File> files(int workoutId) const;

private:
    using Request = StandInServer::Request;
    using Answer = StandInServer::Answer;
    struct User {
        int id;
        int type;
        std::string firstName, lastName, password;
        std::vector<int> athletes;
    };
    struct Workout {
        int id = 0;
        int athleteId = 0;
        std::string day; // 2018-04-27
        std::string record;
        std::vector<File> files;
    };

    void addLoginRoutes();
    void addWorkoutRoutes();
    void addFileRoutes();
    // The handlers of these run with the mutex held, for those who may see the athlete.
    void routeForAthlete(
        const std::string& method, const std::string& path, std::function<Answer(const Request&, int)>);
    void routeForWorkout(
        const std::string& method, const std::string& path, std::function<Answer(const Request&, Workout&)>);
    const std::string* userNameOf(const Request&) const;
    void store(Workout&, PKJson record);
    void numberComments(const Workout&, PKJson& record);

    mutable std::recursive_mutex _mutex;
    std::map<std::string, User> _users;
    std::map<int, PKJson> _settings; // by athlete
    std::map<int, Workout> _workouts;
    Totals _totalsOfUploads;
    int _lastId = 5000; // of workouts and comments
    int _changes = 0;
    StandInServer _photoServer;
    StandInServer _server;
};
