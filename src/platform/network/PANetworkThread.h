#pragma once

#include <chrono>
#include <deque>
#include <functional>
#include <future>
#include <memory>
#include <mutex>
#include <string>
#include <thread>

// One thread with one access manager carries the requests of all clients, so that they share connections. It
// starts with the first request.
class PANetworkThread {
public:
    struct Outcome {
        int status = 0; // 0 without a whole answer
        std::string body;
        std::string failure;
    };
    struct Transfer {
        std::string method;
        std::string url;
        std::string body;
        std::string contentType;
        std::string authorization;
        std::string userAgent;
        std::chrono::milliseconds longestSilence {};
        std::promise<Outcome> outcome;
    };

    ~PANetworkThread();
    // From any thread.
    void start(std::shared_ptr<Transfer>);
    void abort(std::shared_ptr<Transfer>);

private:
    class Carrier;
    using Errand = std::function<void(Carrier&)>;
    void post(Errand);
    void run();
    void runErrands(Carrier&);

    std::mutex _mutex;
    std::deque<Errand> _errands;
    Carrier* _carrier = nullptr; // once the thread is ready to be woken
    std::thread _thread;
};
