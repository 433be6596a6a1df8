#pragma once

#include "widgets/dialogs/PKDialogPageBase.h"

#include <optional>

class PKAthleteDocument;
struct TileSettings;

// The limits of one tile and the constant behind it. Each field is stored when its edit ends.
class PKTileDialogPage : public PKDialogPageBase {
public:
    PKTileDialogPage(PKCustomWidget* parent, const TileSettings&, PKAthleteDocument&);
    const PKActionMap& actionMap() const override;

private:
    void showStored(std::string_view = {});
    std::optional<double> typedNumber(std::string_view field) const;
    void onConstantCompleted(std::string_view);
    template <size_t field> void onLimitCompleted(std::string_view);

    const TileSettings& _tile;
    PKAthleteDocument& _athlete;
};
