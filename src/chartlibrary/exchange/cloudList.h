#pragma once

#include <string>
#include <vector>

class PKJsonMember;

struct CloudChart {
    std::string folder;
    std::string fileName;
    std::string digest; // MD5, in lower case

    std::string path() const { return folder + '/' + fileName; }
    std::string_view documentKind() const; // empty for a folder that is neither "Athlete" nor "Workout"
};

struct CloudList {
    std::vector<CloudChart> charts; // by path, each path once
    bool isWhole = true; // false when an element was skipped, which may have stood for any chart
};

// The server's list is outside input: only elements that name a chart file inside one folder count.
CloudList readCloudList(const PKJsonMember&);
