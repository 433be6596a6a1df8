#include "metrics/PKPowerDuration.h"

#include <algorithm>
#include <list>
#include <mutex>

namespace {
struct SharedFit {
    PKPowerDuration::Points points;
    std::once_flag once;
    PKFittedPowerDuration model;
};

// A screen full of charts asks for a few curves over and over; a year of rolling thresholds passes through.
constexpr size_t keptFits = 256;
} // namespace

PKFittedPowerDuration fittedPowerDuration(const PKPowerDuration::Points& points)
{
    static std::mutex mutex;
    static std::list<std::shared_ptr<SharedFit>> latestFirst;

    std::shared_ptr<SharedFit> fit;
    {
        std::lock_guard lock(mutex);
        auto known = std::ranges::find_if(latestFirst, [&](auto& kept) { return kept->points == points; });
        if (known != latestFirst.end()) {
            latestFirst.splice(latestFirst.begin(), latestFirst, known);
        } else {
            latestFirst.push_front(std::make_shared<SharedFit>());
            latestFirst.front()->points = points;
            if (latestFirst.size() > keptFits)
                latestFirst.pop_back();
        }
        fit = latestFirst.front();
    }
    // Outside the lock: others wait for their own points only.
    std::call_once(fit->once, [&] {
        auto model = std::make_shared<PKPowerDuration>(fit->points);
        if (model->fitModel())
            fit->model = std::move(model);
    });
    return fit->model;
}
