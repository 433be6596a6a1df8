/*
 * Turns the wishes of the maps into a few background downloads and writes what arrives to the tile
 * cache. setWanted calls startRequests, which takes tiles from nextTile until the limit of running
 * requests is reached. The worker handles copies only and hands its outcome to finish through
 * callLater, so it touches none of the queue's lists. Unless the request was aborted, finish then
 * starts the next ones.
 */
#include "panels/map/TileQueue.h"

#include "core/app/PKApp.h"
#include "core/app/PKNotices.h"
#include "core/network/PKEasyWeb.h"
#include "widgets/contents/PKImage.h"
#include "widgets/PKWidgetBase.h"

namespace {
constexpr size_t mostRequests = 2;
constexpr int failuresBeforePause = 3;
constexpr std::chrono::seconds restAfterFailure { 60 };
constexpr std::string_view pngSignature = "\x89PNG\r\n\x1A\n";

bool fetchTile(const MapTile& tile, const std::string& url, const PKThread& thread)
{
    PKApp& app = *PKApp::current();
    const auto web = PKEasyWeb::make();
    if (!web)
        return false;
    web->abortWith(thread);
    const std::string body = web->get(url);
    if (body.empty() || thread.shouldQuit())
        return false;

    // A body that fails either test must not reach the cache, where it would stand for the tile.
    if (!body.starts_with(pngSignature) || !isPicture(body)) {
        app.log("Received invalid PNG %s.", url);
        return false;
    }
    const std::string path = tile.cachePath();
    std::string error;
    if (const std::string folder = app.parentFolder(path); !app.makeFolder(folder, error)) {
        app.log("Unable to create %s. %s", folder, error);
        return false;
    }
    if (!app.writeFile(path, body, error)) {
        app.log("Error writing to %s. %s", path, error);
        return false;
    }
    return true;
}
} // namespace

TileQueue& TileQueue::ofProgram()
{
    static const auto queue = std::make_shared<TileQueue>();
    return *queue;
}

void TileQueue::setWanted(PKWidgetBase& map, std::vector<MapTile> tiles)
{
    // The map's new wish goes to the back, so a map that asks often is served after the others.
    std::erase_if(_wishes, [&](const Wish& wish) { return !wish.map || wish.map.get() == &map; });
    _wishes.push_back({ &map, std::move(tiles) });
    startRequests();
}

void TileQueue::startRequests()
{
    PKApp& app = *PKApp::current();
    const std::string server = app.addresses().mapTiles;
    // Nothing here waits for a pause to end: the first setWanted or finish after it starts
    // requests again.
    if (server.empty() || now() < _pausedUntil)
        return;
    // nextTile looks only at whether a tile has an entry, not at its time, so expired ones must go
    // first.
    std::erase_if(_failedUntil, [&](const auto& failure) { return failure.second <= now(); });

    for (auto tile = nextTile(); tile && _running.size() < mostRequests; tile = nextTile()) {
        // Entered before the loop asks nextTile again, which would otherwise return the same tile.
        _running.insert(*tile);
        app.runInBackground("tile", [queue = weak_from_this(), tile = *tile, server](PKThread& thread) {
            const Outcome outcome = fetchTile(tile, tile.url(server), thread) ? Outcome::Fetched
                : thread.shouldQuit()                                         ? Outcome::Aborted
                                                                              : Outcome::Failed;
            PKApp::current()->callLater([queue, tile, outcome] {
                if (const auto alive = queue.lock())
                    alive->finish(tile, outcome);
            });
        });
    }
}

std::optional<MapTile> TileQueue::nextTile() const
{
    for (const Wish& wish : _wishes) {
        if (!wish.map || !wish.map->isVisibleInTree())
            continue;
        for (const MapTile& tile : wish.tiles) {
            if (!_running.contains(tile) && !_failedUntil.contains(tile))
                return tile;
        }
    }
    return std::nullopt;
}

void TileQueue::finish(const MapTile& tile, Outcome outcome)
{
    _running.erase(tile);
    if (outcome == Outcome::Aborted)
        return; // the program ends
    if (outcome == Outcome::Failed)
        countFailure(tile);
    else {
        _failuresInARow = 0;
        // The tile has already left _running, so a wish that still held it would have it fetched
        // again.
        for (Wish& wish : _wishes)
            std::erase(wish.tiles, tile);
        PKApp::current()->postStringNotification(Notice::mapTileFetched, tile.cachePath());
    }
    startRequests();
}

void TileQueue::countFailure(const MapTile& tile)
{
    _failedUntil[tile] = now() + restAfterFailure;
    // The third failure in a row starts the pause. A request still running then may fail during
    // it, and does not count towards the next one.
    if (now() < _pausedUntil || ++_failuresInARow < failuresBeforePause)
        return;
    _failuresInARow = 0;
    _pausedUntil = now() + restAfterFailure;
    PKApp::current()->log("Map tiles keep failing. None is asked for during the next minute.");
}
