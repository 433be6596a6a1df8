#include "import/intake/importReport.h"

#include <mutex>

namespace {
std::mutex listenerMutex;
std::function<void(const PKImportReport&)> listener;
} // namespace

void setImportListener(std::function<void(const PKImportReport&)> newListener)
{
    std::lock_guard lock(listenerMutex);
    listener = std::move(newListener);
}

void reportImport(const PKImportReport& report)
{
    std::lock_guard lock(listenerMutex);
    if (listener)
        listener(report);
}
