#pragma once

#include "panels/map/MapTile.h"
#include "widgets/PKLifeToken.h"

#include <chrono>
#include <functional>
#include <map>
#include <optional>
#include <set>
#include <vector>

class PKWidgetBase;

// Fetches tiles into the cache and announces each with Notice::mapTileFetched. Donations pay for the server,
// so this asks for little, and leaves it alone when it fails. User-interface thread only.
class TileQueue : public std::enable_shared_from_this<TileQueue> {
public:
    using Clock = std::chrono::steady_clock;

    static TileQueue& ofProgram();

    // Replaces what the map wanted before. Its tiles are asked for only while it can be seen.
    void setWanted(PKWidgetBase& map, std::vector<MapTile>);

    bool isIdle() const { return _running.empty(); }

    std::function<Clock::time_point()> now = Clock::now;

private:
    enum class Outcome { Fetched, Failed, Aborted };
    struct Wish {
        PKWeakPointer<PKWidgetBase> map;
        std::vector<MapTile> tiles;
    };

    void startRequests();
    std::optional<MapTile> nextTile() const;
    void finish(const MapTile&, Outcome);
    void countFailure(const MapTile&);

    std::vector<Wish> _wishes;
    std::set<MapTile> _running;
    std::map<MapTile, Clock::time_point> _failedUntil;
    int _failuresInARow = 0;
    Clock::time_point _pausedUntil;
};
