#include "core/documents/PKPanelConfig.h"

#include <map>

namespace {

auto& creators()
{
    static std::map<std::string, PKPanelConfigCreator, std::less<>> creators;
    return creators;
}

} // namespace

void registerPanelConfig(std::string_view className, PKPanelConfigCreator creator)
{
    creators().emplace(className, creator);
}

std::unique_ptr<PKPanelConfig> createPanelConfig(std::string_view className)
{
    auto found = creators().find(className);
    return found != creators().end() ? found->second() : nullptr;
}
