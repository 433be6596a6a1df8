#pragma once

#include "widgets/PKCustomWidget.h"

class PKAthleteDocument;
struct PKAlertLimits;

enum class TileState { Normal, Warning, Alert };
TileState tileState(double value, const PKAlertLimits&); // a value on a limit is within it

// An athlete's name and her figures of today, on one baseline. A press on one of the first four tiles posts
// its "clicked".
class PKAthleteInfoWidget : public PKCustomWidget {
public:
    struct Tile {
        PKContent* value = nullptr;
        PKContent* caption = nullptr;
        PKContent* separator = nullptr; // before the first of a group
        TileState state = TileState::Normal;
    };

    explicit PKAthleteInfoWidget(PKCustomWidget* parent);

    void showAthlete(const PKAthleteDocument&);
    void clearTiles();
    const std::vector<Tile>& tiles() const { return _tiles; } // none without an athlete

    void refresh() override;
    void layoutContent() override;
    void highlightContent(PKContent&) override;
    void unhighlightContent(PKContent&) override;
    void contentMouseDown(PKPoint, unsigned modifiers, PKContent&) override;

private:
    void makeTiles();

    PKContent* _athleteName = nullptr;
    std::vector<Tile> _tiles;
    const PKContent* _highlighted = nullptr;
};
