/*
 * Measures the room a text takes and shares the answers through one table for the whole process. A
 * request is looked up under the lock, measured outside it with a drawing context of its own, then
 * stored under the lock again.
 */
#include "widgets/contents/textExtent.h"

#include "core/objects/PKClassRegistry.h"

#include <mutex>
#include <unordered_map>

namespace {
struct Request {
    const PKFont* font; // fonts live as long as the program
    TextWrap wrap;
    float width;
    float height;
    std::string text;
    bool operator==(const Request&) const = default;
};

struct RequestHash {
    size_t operator()(const Request& request) const
    {
        const auto mix = [](size_t a, size_t b) { return a * 31 + b; };
        const size_t font = mix(std::hash<const void*>()(request.font), size_t(request.wrap));
        const size_t limits = mix(std::hash<float>()(request.width), std::hash<float>()(request.height));
        return mix(mix(font, limits), std::hash<std::string>()(request.text));
    }
};

struct Extents {
    std::mutex mutex;
    std::unordered_map<Request, PKSize, RequestHash> known;
};
constexpr size_t mostExtents = 100000; // a list of thousands of workouts holds that many texts
} // namespace

PKSize textExtent(const PKFont* font, TextWrap wrap, PKSize maximum, std::string_view text)
{
    static Extents extents;
    if (text.empty())
        return {};
    // Without one common width here, the same unwrapped text would be stored again for each width
    // asked.
    if (wrap != TextWrap::Words)
        maximum.width = missingFloat; // limits wrapped lines only

    Request request { font, wrap, maximum.width, maximum.height, std::string(text) };
    {
        const std::lock_guard lock(extents.mutex);
        if (const auto found = extents.known.find(request); found != extents.known.end())
            return found->second;
    }
    const auto context = createByName<PKDrawingContext>("PADrawingContext");
    // A failure is not stored, so the next call tries again.
    if (!context)
        return {};
    if (font)
        context->setFont(font);
    context->setTextWrap(wrap);
    const PKSize extent = context->measureText(maximum, text).size();

    // Two threads may have measured the same text meanwhile; emplace keeps the entry that came
    // first.
    const std::lock_guard lock(extents.mutex);
    // A full table is emptied as a whole; callers hold copies of the sizes, so nothing they have
    // goes stale.
    if (extents.known.size() >= mostExtents)
        extents.known.clear();
    extents.known.emplace(std::move(request), extent);
    return extent;
}
