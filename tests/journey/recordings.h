#pragma once

#include <string>
#include <vector>

// Files as a device writes them, of efforts so even that their figures can be worked out by hand.

struct Stretch {
    unsigned minutes;
    double watts;
};
std::string recordRide(int daysAgo, const std::vector<Stretch>&); // at 36 km/h
std::string recordRun(int daysAgo, unsigned minutes); // at 5:00 a kilometre
