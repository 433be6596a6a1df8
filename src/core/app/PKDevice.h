#pragma once

#include "core/objects/PKObject.h"

#include <set>

class PKThread;

// A sport device that was connected as a drive.
class PKDevice : public PKObject {
public:
    PKDevice() = default;
    PKDevice(std::string_view manufacturer, std::string_view model, std::string_view serialNumber)
        : manufacturer(manufacturer)
        , model(model)
        , serialNumber(serialNumber)
    {
    }

    std::string manufacturer;
    std::string model;
    std::string serialNumber;
    std::string reserved; // kept for files that hold it
    std::set<std::string> copiedFiles; // full source paths

    bool supportsLevels() const;
    bool compareObjects(const PKObject& other) const override; // the copied files do not count
    void encode(PKEncoder&) const override;
    bool decode(std::string_view bytes) override;
};
