#include "import/registerImport.h"

#include "core/PKCoreHooks.h"
#include "core/PKDevice.h"
#include "import/dateSniffers.h"
#include "import/fitFiles.h"
#include "workout/PKWorkoutDocument.h"

void registerImport()
{
    registerWorkoutReader("fit", &PKWorkoutDocument::loadFIT);
    registerWorkoutReader("csv", &PKWorkoutDocument::loadCSV);
    registerWorkoutReader("json", &PKWorkoutDocument::loadJSON);
    registerWorkoutReader("log", &PKWorkoutDocument::loadFactorLog);
    registerWorkoutReader("pwx", &PKWorkoutDocument::loadPWX);
    registerWorkoutReader("srm", &PKWorkoutDocument::loadSRM);
    registerWorkoutReader("tcx", &PKWorkoutDocument::loadTCX);

    PKCoreHooks& hooks = coreHooks();
    hooks.workoutDateSniffers["fit"] = garminWorkoutDateTime;
    hooks.workoutDateSniffers["json"] = jsonWorkoutDateTime;
    hooks.workoutDateSniffers["log"] = factorLogWorkoutDateTime;
    hooks.workoutDateSniffers["pwx"] = pwxWorkoutDateTime;
    hooks.workoutDateSniffers["srm"] = srmWorkoutDateTime;
    hooks.workoutDateSniffers["tcx"] = tcxWorkoutDateTime;
    hooks.readDeviceFile = [](std::string_view path, PKDevice& device) {
        const auto identity = garminDeviceinfo(path);
        if (identity)
            device = PKDevice(identity->make, identity->model, identity->serialNumber);
        return identity.has_value();
    };
    hooks.writeDeviceLevels = writePowerZones;
}
