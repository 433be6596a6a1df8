#pragma once

#include "core/objects/PKObject.h"

class PKThread;

inline constexpr const char* noResponseMessage
    = "No response. Please check your internet connection, then try again.";
// The error of a request that ended early, as its thread should quit
inline constexpr const char* cancelledMessage = "Cancelled.";

// The HTTP client, for the thread that made it. A request waits for its end, and answers the body when the
// status is 200. Every failure is a JSON object whose one member "error" tells the reason, "HTTP error 404"
// for instance. A URL that is neither http nor https answers nothing.
class PKEasyWeb : public PKObject {
public:
    static std::unique_ptr<PKEasyWeb> make(); // the platform's; null when there is none

    std::string get(std::string_view url) { return send({ "GET", url, {}, {} }); }
    std::string postForm(std::string_view url, std::string_view encodedForm);
    std::string postJson(std::string_view url, std::string_view body);
    std::string putJson(std::string_view url, std::string_view body);
    std::string deleteJson(std::string_view url, std::string_view body);

    // Of the last request; 0 when no whole answer came. Only with 200 is the answer the server's own.
    int lastStatus() const { return _lastStatus; }

    void setBearerToken(std::string_view token) { _authorization = "Bearer " + std::string(token); }
    // From now on a request ends as soon as this thread should quit.
    void abortWith(const PKThread& thread) { _thread = &thread; }

    static std::string urlEncode(std::string_view); // leaves only letters, digits and "-._~"
    static std::string urlDecode(std::string_view);

protected:
    struct Request {
        std::string_view method;
        std::string_view url;
        std::string_view contentType;
        std::string_view body;
    };
    struct Answer {
        int status = 0;
        std::string body; // as it came, perhaps compressed
        std::string failure; // why there is no status
    };
    virtual Answer exchange(const Request&) = 0;

    const std::string& authorization() const { return _authorization; }
    bool shouldAbort() const;

private:
    std::string send(const Request&);

    std::string _authorization;
    const PKThread* _thread = nullptr;
    int _lastStatus = 0;
};
