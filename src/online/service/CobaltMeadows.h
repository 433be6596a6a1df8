#pragma once

#include "core/encoding/PKJson.h"
#include "core/network/PKAddresses.h"
#include "core/network/PKEasyWeb.h"

#include <climits>

class PKCobaltMeadowsAccount;
class PKDate;

inline constexpr const char* connectionMessage
    = "Unable to connect to CobaltMeadows. Please check your internet connection.";

// An integer that the JSON lacks reads as INT_MAX.
constexpr bool isServiceId(int id)
{
    return id != 0 && id != INT_MAX;
}

// An answer that only acknowledges a request: it holds nothing, or nothing but "workoutId".
bool isBareAnswer(const PKJsonMember&);
// Id, type and names from the record of a user.
void readUser(const PKJsonMember& user, PKCobaltMeadowsAccount&);

// The client of the online service, for one login on one thread. A call that fails says why in its last
// argument. The token is never refreshed.
class CobaltMeadows {
public:
    explicit CobaltMeadows(const PKThread& owner); // requests end when it should quit

    [[nodiscard]] bool login(std::string_view userName, std::string_view password, std::string& error);

    [[nodiscard]] bool getUser(PKJson&, std::string& error);
    [[nodiscard]] bool getAthlete(int athleteId, PKJson& settings, std::string& error);

    // An empty answer to one of these says that there is nothing. The records are null then.
    [[nodiscard]] bool discoverWorkouts(
        int athleteId, const PKDate& first, const PKDate& last, PKJson& records, std::string& error);
    [[nodiscard]] bool getWorkoutDetails(int athleteId, int workoutId, PKJson&, std::string& error);
    [[nodiscard]] bool getWorkoutDetailData(int athleteId, int workoutId, PKJson&, std::string& error);

    // The answers of these may be bare.
    [[nodiscard]] bool getWorkout(int athleteId, int workoutId, PKJson&, std::string& error);
    [[nodiscard]] bool putWorkout(int athleteId, const PKJson& record, PKJson& answer, std::string& error);
    [[nodiscard]] bool uploadWorkoutFile(int athleteId, int workoutId, std::string_view fileName,
        std::string_view bytes, PKJson& answer, std::string& error);

    [[nodiscard]] bool createWorkout(int athleteId, const PKJson& record, PKJson& answer, std::string& error);
    [[nodiscard]] bool deleteWorkout(int athleteId, int workoutId, std::string& error);
    [[nodiscard]] bool getWorkoutFileData(
        int athleteId, int workoutId, std::string_view fileId, std::string& bytes, std::string& error);

    // Any URL that the service names; the token goes only to the service itself. A failure counts as no
    // outage.
    std::string get(std::string_view url);

    // An outage is a failure that says nothing about the thing asked for, so the same request is worth
    // another try: no whole answer, one that is no JSON, 401, 408, 429 and 5xx.
    int lastStatus() const { return _lastStatus; } // 200 also where a 201 or 204 is as good
    bool wasOutage() const; // the last request
    const std::string& lastOutage() const { return _lastOutage; } // its reason; empty while there was none
    unsigned outageCount() const { return _outageCount; }
    bool hasLostConnection() const { return _requestsSinceAnswer > 0; } // the last got no whole answer
    bool isCutOff() const; // more requests are in vain
    bool wasUnauthorized() const; // the last request

private:
    enum class Verb { Get, Put, Post, Delete };
    enum class IfEmpty { Fail, Succeed, AskAgain }; // empty twice is a success
    std::string send(Verb, const std::string& url, std::string_view body, IfEmpty);
    bool call(
        Verb, const std::string& url, std::string_view body, IfEmpty, PKJson& answer, std::string& error);
    bool callForWorkout(Verb, int athleteId, int workoutId, std::string_view path, std::string_view body,
        std::string_view doing, PKJson& answer, std::string& error);
    void noteOutage(const std::string& reason);
    std::string workoutsUrl(int athleteId) const;
    std::string workoutUrl(int athleteId, int workoutId) const;

    const PKThread& _owner;
    const PKAddresses _addresses;
    std::unique_ptr<PKEasyWeb> _http;
    int _lastStatus = 0;
    bool _isReadable = true; // the last answer
    std::string _lastOutage;
    unsigned _outageCount = 0;
    unsigned _requestsSinceAnswer = 0;
    bool _hasLostLogin = false;
};
