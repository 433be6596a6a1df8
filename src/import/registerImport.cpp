#include "import/registerImport.h"

#include "core/PKCoreHooks.h"
#include "core/PKDevice.h"
#include "import/dateSniffers.h"
#include "import/fitFiles.h"
#include "workout/PKWorkoutDocument.h"

void registerImport()
{
    registerWorkoutReader("fit", &PKWorkoutDocument::loadFIT);
    registerWorkoutReader("pwx", &PKWorkoutDocument::loadPWX);
    registerWorkoutReader("tcx", &PKWorkoutDocument::loadTCX);

    PKCoreHooks& hooks = coreHooks();
    hooks.workoutDateSniffers["fit"] = garminWorkoutDateTime;
    hooks.workoutDateSniffers["pwx"] = pwxWorkoutDateTime;
    hooks.workoutDateSniffers["tcx"] = tcxWorkoutDateTime;
    hooks.readDeviceFile = [](std::string_view path, PKDevice& device) {
        const auto identity = garminDeviceinfo(path);
        if (identity)
            device = PKDevice(identity->make, identity->model, identity->serialNumber);
        return identity.has_value();
    };
}
