#pragma once

#include "support/StandInServer.h"

class PKPanelConfig;

std::string athleteChartBytes(const PKPanelConfig&);

// Stands in for the chart server, and is the program's one for as long as it lives.
class ChartServer : public StandInServer {
public:
    using Files = std::map<std::string, std::string>; // bytes, by a path like "Athlete/x.zeq4chart"

    ChartServer();
    ~ChartServer();

    static std::string element(const std::string& path, std::string_view bytes); // of the list, in JSON
    void becomeChartServer() const; // again, after somebody else has set the addresses
    void setList(std::string json);
    void publish(const Files&); // lists and serves these alone
    static void exchange(); // returns when the run is over and saved
};
