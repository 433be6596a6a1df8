#include "metrics/PKPowerDuration.h"

#include <algorithm>
#include <mutex>

namespace {
struct SharedFit {
    std::once_flag once;
    PKFittedPowerDuration model;
    uint64_t lastUse = 0;
};

// A screen full of charts asks for a few curves over and over, while years of rolling thresholds pass
// through.
constexpr size_t keptFits = 256;
} // namespace

PKFittedPowerDuration fittedPowerDuration(const PKPowerDuration::Points& points)
{
    static std::mutex mutex;
    static std::map<PKPowerDuration::Points, std::shared_ptr<SharedFit>> fits;
    static uint64_t uses = 0;

    std::shared_ptr<SharedFit> fit;
    {
        std::lock_guard lock(mutex);
        auto& kept = fits[points];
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
        if (model->fitModel())
            fit->model = std::move(model);
    });
    return fit->model;
}
