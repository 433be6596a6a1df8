#pragma once

#include "core/app/PKDevice.h"
#include "core/app/PKNotices.h"
#include "core/objects/PKThread.h"
#include "core/time/PKDateTime.h"

class PKAthleteDocument;

// Copies recordings into the library's Import folder under dated names that begin with the athlete's, and has
// them imported. Of a device's files only those that it has not copied before: her document remembers them.
class PKCopyFilesThread final : public PKThread {
public:
    // The name is that of the athlete's folder.
    PKCopyFilesThread(std::string_view athleteName, std::set<std::string> paths);
    PKCopyFilesThread(
        std::string_view athleteName, const PKDevice&, std::string_view folder, std::string_view extension);
    void run() override;

private:
    bool isForDevice() const { return !_device.compareObjects(PKDevice()); }
    std::string deviceText() const;
    bool listDevice(); // false where there is nothing to copy
    // Takes the files that were copied from the device before out of the paths, and answers them.
    std::set<std::string> removeKnownFiles(const PKAthleteDocument&);
    bool copyFile(const std::string& source);

    std::string _athleteName;
    std::set<std::string> _paths;
    PKDevice _device;
    std::string _folder, _extension; // of the device's recordings
    PKProgressHint _progress;
};

// Copies a recording of that start into the Import folder. The file appears there whole, and never replaces
// another.
[[nodiscard]] bool copyToImportFolder(std::string_view source, std::string_view athleteName,
    const PKDateTime& start, std::string& destination, std::string& error);
