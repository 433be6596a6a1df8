/*
 * Hands import reports to one shared listener, and loads a refused file again to get the reader's
 * own reason.
 */
#include "import/intake/importReport.h"

#include "core/encoding/PKReader.h"
#include "workout/document/PKWorkoutDocument.h"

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
    // Held during the call too, so once setImportListener() returns, the former listener is no
    // longer running. A listener must call neither function itself, as the mutex is not recursive.
    std::lock_guard lock(listenerMutex);
    if (listener)
        listener(report);
}

std::string reasonOfReader(std::string_view path)
{
    PKFileReader file(path);
    if (!file.isOpen())
        return {};
    try {
        std::string bytes, reason;
        file.readAll(bytes);
        PKMemoryReader reader(bytes, path);
        return PKWorkoutDocument().loadDocument(reader, {}, reason) ? "" : reason;
    } catch (const std::exception& exception) {
        return exception.what();
    }
}
