#pragma once

#include <string>

class PKJsonMember;

// Which of the files that are attached to a workout on the service to take.
struct DeviceFileChoice {
    std::string id; // empty when there is none
    std::string name; // without ".gz"
    // There are files, but none of a kind that is sure to be read: the service's own samples serve instead.
    bool needsDetailData = false;
    std::string log;
};

DeviceFileChoice chooseDeviceFile(const PKJsonMember& fileInfos);
