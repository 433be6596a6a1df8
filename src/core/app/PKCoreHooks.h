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
        double highest; // missing when it has no end
    };
    double thresholdPower = 0;
    std::vector<Zone> zones;
};

// What the core asks of higher rooms. Each fills in its part at start-up; what nobody filled in is skipped.
struct PKCoreHooks {
    // Find out when the workout in a file began; by lower-case file extension.
    std::map<std::string, std::function<bool(PKReader&, PKDateTime&)>, std::less<>> workoutDateSniffers;
    // "Ann_Smith_2018_04_27_10_30" gives the name and the moment.
    std::function<bool(std::string_view fileName, std::string& name, PKDateTime&)> parseWorkoutFileName;

    std::function<bool(std::string_view path, PKDevice&)> readDeviceFile;
    std::function<void(std::string_view folder, const PKDevice&, std::string_view extension)>
        runDeviceImportPage;
    // Writes an athlete's training levels to her device.
    std::function<std::unique_ptr<PKThread>(std::string_view athleteUniqueName)> makeDeviceLevelsThread;
    // Writes the levels where the device looks for new settings. False with the reason.
    std::function<bool(std::string_view mountPath, const PKPowerZones&, std::string& error)>
        writeDeviceLevels;

    // For worker threads; ends early when the thread should quit.
    std::function<bool(std::string_view address, PKThread&, std::string& bytes, std::string& error)>
        downloadFile;
    std::function<bool(std::string_view fileName, std::string_view bytes, std::string& importedName)>
        importChartData;
    std::function<void(std::string_view zipPath, std::string_view mainChart)> openChartZip;
    std::function<void(std::string_view importedName, std::string_view chartFileName)> openChartFile;

    // Read a file of the older product into a cleared document.
    std::function<bool(PKDocumentBase& athlete, PKReader&, std::string& error)> loadOlderAthlete;
    std::function<bool(PKDocumentBase& home, PKReader&, std::string& error)> loadOlderHome;

    // Whether the online service lacks something that a workout linked to it has.
    std::function<bool(const PKDocumentBase& workout)> hasServiceNews;

    // Writes what the user takes out of the library. New files get the permissions that other programs give
    // theirs.
    std::function<bool(std::string_view path, std::string_view bytes, std::string& error)> exportFile;

    // Makes the call, which may ask the user, once no dialog or menu is open and nobody types.
    std::function<void(std::function<void()>)> whenWindowIsFree;

    // Sends main window panes that show something in the folder back to the library.
    std::function<void(std::string_view folder)> leaveFolder;

    // Reserves the library for this program. False when another one works in it, with the place where
    // that runs.
    std::function<bool(std::string_view folder, std::string& place)> lockLibrary;
    std::function<void()> unlockLibrary;
    // Opens the library that the settings name. Where it is in use or does not open, the user is asked; when
    // that leads to none, there is no home document afterwards.
    std::function<void()> openLibrary;
};
PKCoreHooks& coreHooks();
