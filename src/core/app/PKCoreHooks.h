#pragma once

#include "core/time/PKDateTime.h"

#include <functional>
#include <map>
#include <memory>
#include <vector>

class PKDevice;
class PKDocumentBase;
class PKReader;
class PKThread;

// An athlete's power levels as a bike computer takes them, lowest first.
struct PKPowerZones {
    struct Zone {
        std::string name;
        double highest; // W; missing when it has no end
    };
    double thresholdPower = 0; // W
    std::vector<Zone> zones;
};

// What the core asks of higher rooms. Each fills in its part at start-up; what nobody filled in is skipped.
struct PKCoreHooks {
    // By lower-case file extension: the start of the workout in a file.
    std::map<std::string, std::function<bool(PKReader&, PKDateTime&)>, std::less<>> workoutDateSniffers;
    // "Ann_Smith_2018_04_27_10_30" gives the name and the moment.
    std::function<bool(std::string_view fileName, std::string& name, PKDateTime&)> parseWorkoutFileName;

    std::function<bool(std::string_view path, PKDevice&)> readDeviceFile;
    std::function<void(std::string_view folder, const PKDevice&, std::string_view extension)>
        runDeviceImportPage;
    // Writes an athlete's training levels to her device.
    std::function<std::unique_ptr<PKThread>(std::string_view athleteUniqueName)> makeDeviceLevelsThread;
    // Writes them where the device looks for new settings. False with the reason.
    std::function<bool(std::string_view mountPath, const PKPowerZones&, std::string& error)>
        writeDeviceLevels;

    // On a worker, whose quit flag it hears.
    std::function<bool(std::string_view address, PKThread&, std::string& bytes, std::string& error)>
        downloadFile;
    std::function<bool(std::string_view fileName, std::string_view bytes, std::string& importedName)>
        importChartData;
    std::function<void(std::string_view zipPath, std::string_view mainChart)> openChartZip;
    std::function<void(std::string_view importedName, std::string_view chartFileName)> openChartFile;

    // Files of the older product, read into a cleared document.
    std::function<bool(PKDocumentBase& athlete, PKReader&, std::string& error)> loadOlderAthlete;
    std::function<bool(PKDocumentBase& home, PKReader&, std::string& error)> loadOlderHome;

    // Whether the online service lacks something that a workout linked to it has.
    std::function<bool(const PKDocumentBase& workout)> hasServiceNews;

    // Writes what the user takes out of the library: a new file there is as readable as those of other
    // programs.
    std::function<bool(std::string_view path, std::string_view bytes, std::string& error)> exportFile;

    // Panes of the main window that show something in the folder go back to the library.
    std::function<void(std::string_view folder)> leaveFolder;

    // One program at a time works in a library. False when another one does, with the name of its computer.
    std::function<bool(std::string_view folder, std::string& computer)> lockLibrary;
    std::function<void()> unlockLibrary;
    // Opens the library that the settings name. Where it is in use or does not open, the user is asked; when
    // that leads to none, there is no home document afterwards.
    std::function<void()> openLibrary;
};
PKCoreHooks& coreHooks();
