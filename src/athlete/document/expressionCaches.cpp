#include "athlete/document/athleteContents.h"
#include "athlete/expressions/sampledResults.h"
#include "core/app/PKApp.h"
#include "core/documents/PKExprCacheDocument.h"

#include <algorithm>
#include <thread>

// Every athlete's metrics and most charts ask for these.
static constexpr std::string_view standardCurves[]
    = { "meanmax(power)", "meanmax(bikepower)", "meanmax(_rapower4)" };

namespace {

// A quit flag for work that nobody waits for and that holds up saves and imports. It rises after a second, or
// with that of the thread that does the work.
class ShortWork : public PKThread {
public:
    explicit ShortWork(const PKThread* worker)
        : _watch([this, worker](std::stop_token stop) { watch(worker, stop); })
    {
    }
    bool isOverdue() const { return _isOverdue; }

private:
    void watch(const PKThread* worker, std::stop_token stop)
    {
        using namespace std::chrono_literals;
        const auto deadline = std::chrono::steady_clock::now() + 1s;
        std::mutex mutex;
        std::unique_lock lock(mutex);
        std::condition_variable_any stopped;
        while (!_isOverdue && !(worker && worker->shouldQuit())) {
            if (stopped.wait_for(lock, stop, 20ms, [&] { return stop.stop_requested(); }))
                return;
            _isOverdue = std::chrono::steady_clock::now() > deadline;
        }
        requestQuit();
    }

    std::atomic<bool> _isOverdue { false };
    std::jthread _watch;
};

} // namespace

PKExprCacheDocument* PKAthleteDocument::getExprCache(std::string_view expression, std::string& handle)
{
    auto& app = *PKApp::current();
    const std::string folder = app.joinPath(folderPath(), "Cache");
    const std::string path = app.joinPath(folder, exprCacheFileName(expression));
    std::string error;
    if (!app.findOpenDocument(path) && !app.fileExists(path)) {
        const std::string older = app.joinPath(folder, exprCacheFileNameBase32(expression));
        if (app.fileExists(older) && !app.moveFile(older, path, error))
            app.log("Error moving %s to %s. %s", older, path, error);
    }
    handle.clear();
    PKDocumentBase* document = nullptr;
    if (app.findOpenDocument(path) || app.fileExists(path))
        document = app.openDocument(path, handle);

    PKUniqueLock lock("PKAthleteDocument::getExprCache", app.documentMutex());
    if (!document) {
        handle.clear();
        document = app.findOpenDocument(path); // somebody was faster
        if (!document) {
            // A cache that does not open can go: everything in it can be worked out again.
            if (app.fileExists(path))
                app.deleteFile(path, error);
            document = app.newDocument(cacheExtension);
            document->setPath(path);
            addChildDocument(*document);
        }
        handle = document->addHandleToTree({});
    }
    auto* cache = dynamic_cast<PKExprCacheDocument*>(document);
    if (cache && cache->expression().empty()) {
        cache->setExpression(expression);
        cache->setVersion(PKExprCacheDocument::currentVersion);
    }
    if (!std::ranges::count(_contents->keptDocuments, document, &Contents::KeptDocument::document))
        keepOpen(*document, document->addHandleToTree({}));
    return cache;
}

void PKAthleteDocument::keepSampledResults(PKWorkoutDocument& workout, PKThread* thread)
{
    const auto item = findWorkoutByPath(workout.relativePath());
    if (!item || item->channels.empty())
        return;
    // Fills open caches, too: charts on the screen ask for this workout at once.
    std::vector<std::string> expressions(std::begin(standardCurves), std::end(standardCurves));
    {
        PKSharedLock lock("PKAthleteDocument::keepSampledResults", PKApp::current()->documentMutex());
        for (const auto& kept : _contents->keptDocuments)
            if (const auto* cache = dynamic_cast<const PKExprCacheDocument*>(kept.document)) {
                PKSharedLock items("PKAthleteDocument::keepSampledResults", cache->updateMutex());
                // The caches of rolling models hold no results of workouts, and their texts are no
                // expressions.
                if (!cache->items().empty() && !std::ranges::count(expressions, cache->expression()))
                    expressions.push_back(cache->expression());
            }
    }
    for (const std::string& expression : expressions) {
        SampledResults results(*this, expression);
        if (_contents->slowExpressions.contains(expression)) {
            results.forget(*item);
            continue;
        }
        ShortWork work(thread ? thread : PKThread::current());
        results.keep(workout, *item, &work);
        if (work.shouldQuit())
            results.forget(*item);
        if (work.isOverdue())
            _contents->slowExpressions.add(expression);
    }
}
