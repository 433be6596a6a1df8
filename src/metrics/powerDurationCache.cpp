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

// Enough for a chart over ten years, which needs a model of every day. After each new workout it asks for all
// of them again, though only the last ones have changed.
constexpr size_t keptFits = 4096;

// The keys of the cache: maps of points would take three times the room.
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
    // Fits outside the lock, so that a thread waits only for the points that it has asked for.
    std::call_once(fit->once, [&] {
        auto model = std::make_shared<PKPowerDuration>(points);
        if (!model->fitModel())
            return;
        model->forgetPoints();
        fit->model = std::move(model);
    });
    return fit->model;
}
