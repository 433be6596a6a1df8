/*
 * Keeps one table from class names to the functions that make their objects, built at its first
 * use. Releasing it empties the optional around it, and from then on registering does nothing and
 * look-ups answer null.
 */
#include "core/objects/PKClassRegistry.h"

#include "core/documents/PKChartDocument.h"
#include "core/objects/PAMutex.h"

#include <map>
#include <optional>

namespace {
using Creators = std::map<std::string, PKCreator, std::less<>>;

// Empty once the registry was released.
std::optional<Creators>& creators()
{
    static std::optional<Creators> map { std::in_place };
    return map;
}
} // namespace

void registerClass(std::string_view name, PKCreator creator)
{
    if (auto& map = creators())
        map->emplace(name, creator);
}

std::unique_ptr<PKObject> createObjectByName(std::string_view name)
{
    auto& map = creators();
    if (!map)
        return nullptr;
    auto found = map->find(name);
    // A name registered with a null creator counts as unknown.
    return found != map->end() && found->second ? found->second() : nullptr;
}

void releaseClassRegistry()
{
    creators().reset();
}

void registerCoreClasses()
{
    registerClass<PAMutex>("PAMutex");
    registerClass<PKChartDocument>("PAChartDocument"); // in memory, without a file
}
