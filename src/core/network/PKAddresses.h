#pragma once

#include <string>

// Every address outside the program; no other code holds one. Where one is empty, its command is disabled or
// says so, and nothing is sent. The application hands out bases without a final "/", but serviceApi with one.
struct PKAddresses {
    std::string serviceApi;
    std::string serviceToken; // the whole URL
    std::string serviceClientSecret; // never for the log
    std::string serviceSite;
    std::string helpSite; // base of "/hc/en-us/…"
    std::string chartServer; // base of "/zeq4charts.php" and "/zeq4charts/…"
    std::string chartExchangeSite; // a page for the browser
    std::string mapTiles; // base of "/z/x/y.png"
    std::string mapTerms; // a page for the browser
    std::string avatars; // base of "/avatar/…"
    std::string usage; // the whole URL
    std::string crashReports; // the whole URL
    std::string updateFeed; // a base

    bool hasService() const { return !serviceApi.empty() && !serviceToken.empty(); }
};

// What "addresses.json" in the data folder says, or the file that ZEQ_ADDRESSES names; not yet checked.
PKAddresses readAddresses();

inline constexpr const char* noServiceMessage
    = "ZEQ4 has no address of CobaltMeadows. The user's guide (F1) tells where to write it.";
