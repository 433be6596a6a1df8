#pragma once

#include <functional>
#include <map>
#include <memory>
#include <string>
#include <vector>

// A real HTTP server on 127.0.0.1 that stands in for one outside. It answers 404 until it is given routes:
//     StandInServer server;
//     server.route("GET", R"(/(\d+)/(\d+)/(\d+)\.png)", [](const auto& request) {
//         return StandInServer::Answer { .body = tile(request.captures[0]) };
//     });
//     addresses.mapTiles = server.url();
// Patterns are regular expressions for the whole path. Handlers run on the server's threads, several at once;
// declare the server after what they use.
class StandInServer {
public:
    struct Request {
        std::string method;
        std::string path; // decoded, without the query
        std::string target; // path and query as they were sent
        std::map<std::string, std::string> headers; // names in lower case
        std::string body;
        std::vector<std::string> captures; // the groups of the route's pattern
        int connection = 0; // the client's port

        std::string header(const std::string& lowerCaseName) const;
        std::string parameter(const std::string& name) const; // of the query or of a form, decoded
    };
    struct Answer {
        int status = 200;
        std::string body = {};
        std::string contentType = "application/octet-stream";
        std::map<std::string, std::string> headers = {};
    };
    using Handler = std::function<Answer(const Request&)>;

    // What becomes of the answer after the request was carried out.
    enum class Damage { None, Empty, Half, Cut, OnlyWorkoutId, HangUp }; // half comes as if it were all
    // What happens to a request, in this order.
    struct Mishap {
        std::function<void()> meanwhile = {}; // runs while the client waits
        bool stalls = false; // until release
        int status = 0; // the answer; the request is carried out only when that is 2xx
        Damage damage = Damage::None;
        bool lasts = false; // for all that follow, until forgetMishaps
    };

    explicit StandInServer(int port = 0); // 0 is any free one
    ~StandInServer();
    int port() const; // 0 when it could not listen
    std::string url(const std::string& path = {}) const; // "http://127.0.0.1:4711" and the path

    // The newest route that fits is taken.
    void route(const std::string& method, const std::string& pattern, Handler);
    void serve(const std::string& pattern, std::string body); // a GET that always answers the same

    // For the n-th request that fits, counted from now and from 1.
    void order(const std::string& method, const std::string& pattern, unsigned nth, Mishap);
    void forgetMishaps();
    void release(); // the requests that stall now go on

    // Hangs up on everybody and refuses connections; a handler may call it.
    void stop();
    void startAgain(); // on the same port

    // As they arrived. An empty method fits all.
    std::vector<Request> requests(const std::string& method = {}, const std::string& pattern = ".*") const;
    size_t count(const std::string& method = {}, const std::string& pattern = ".*") const;
    void forgetRequests();
    void setListener(std::function<void(const Request&, int status)>); // hears of every answer

private:
    class Implementation;
    std::unique_ptr<Implementation> _implementation;
};
