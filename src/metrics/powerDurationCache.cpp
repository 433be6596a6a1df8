#include "metrics/PKPowerDuration.h"

#include <algorithm>
#include <mutex>
#include <vector>

namespace {
struct SharedFit {
    std::once_flag once;
    PKFittedPowerDuration model;
    uint64_t lastUse = 0;
};

// Charts over ten years ask for a model of every day, and again after each new workout, which changes the
// last ones only.
constexpr size_t keptFits = 4096;

// A map of points takes three times the room.
using FlatPoints = std::vector<std::pair<uint32_t, double>>;
} // namespace

PKFittedPowerDuration fittedPowerDuration(const PKPowerDuration::Points& points)
{
    static std::mutex mutex;
    static std::map<FlatPoints, std::shared_ptr<SharedFit>> fits;
    static uint64_t uses = 0;

    std::shared_ptr<SharedFit> fit;
    {
        std::lock_guard lock(mutex);
        auto& kept = fits[FlatPoints(points.begin(), points.end())];
        if (!kept)
            kept = std::make_shared<SharedFit>();
        kept->lastUse = ++uses;
        fit = kept;
        if (fits.size() > keptFits)
            fits.erase(std::ranges::min_element(fits, {}, [](auto& entry) { return entry.second->lastUse; }));
    }
    // Outside the lock: others wait for their own points only.
    std::call_once(fit->once, [&] {
        auto model = std::make_shared<PKPowerDuration>(points);
        if (!model->fitModel())
            return;
        model->forgetPoints();
        fit->model = std::move(model);
    });
    return fit->model;
}
