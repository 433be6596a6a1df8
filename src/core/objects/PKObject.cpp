/*
 * Compares objects by name and offers helpers that depend on an object's run-time type: equality,
 * a readable class name and the log line for a failed cast.
 */
#include "core/objects/PKObject.h"

#include "core/app/PKApp.h"

#include <cxxabi.h>

#include <cstdlib>
#include <typeinfo>

bool PKObject::compareObjects(const PKObject& other) const
{
    return _name == other._name;
}

bool objectsEqual(const PKObject& first, const PKObject& second)
{
    // The types are compared first, so compareObjects only gets an object of the same class here.
    return typeid(first) == typeid(second) && first.compareObjects(second);
}

std::string objectClassName(const PKObject& object)
{
    if (!PKApp::current())
        return "<unknown>";
    const char* encodedName = typeid(object).name();
    // The readable name comes from malloc, so free releases it; null means that the encoded name
    // must do.
    const std::unique_ptr<char, decltype(&std::free)> name(
        abi::__cxa_demangle(encodedName, nullptr, nullptr, nullptr), &std::free);
    std::string_view className = name ? name.get() : encodedName;
    constexpr std::string_view fileLocal = "(anonymous namespace)::";
    if (className.starts_with(fileLocal))
        className.remove_prefix(fileLocal.size());
    return std::string(className);
}

void logBadCast(std::string_view className, const PKObject& other)
{
    if (auto* app = PKApp::current())
        app->log("BAD CAST in %s::compareObjects(%s) %s", className, objectClassName(other),
            std::bad_cast().what());
}
