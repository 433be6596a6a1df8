#pragma once

#include "chartlibrary/config/PKChartPage.h"

class PKAxisConfig;
class PKAxisGraphContent;

// The units for showing and typing an axis' limits: its own, if these can read what they show.
const PKUnits& unitsForLimits(const PKUnits& ofAxis);

// The settings of the x or y axis for one units key.
class PKChartAxisPage : public PKChartPage {
public:
    enum class Axis { X, Y };
    PKChartAxisPage(PKCustomWidget* parent, ConfiguredChart&, Axis, std::string_view unitsKey);

    const PKActionMap& actionMap() const override;
    void onUpdate(int noticeFlags, const PKObject* hint) override;

private:
    struct Limit {
        double PKAxisConfig::*value;
        std::string checkBox;
        std::string field;
        bool awaitsValue = false; // "Automatic" is unticked, but the field told no limit to take
    };

    const PKAxisGraphContent* shownAxis() const; // null when no chart shows it
    double effectiveValue(const Limit&, double stored) const; // missing where it gives way
    PKAxisConfig& axisOf(PKGraphConfig&) const; // made when there is none
    double currentExtent(const Limit&) const; // a stored value; missing when no chart shows it
    void updateFields(std::string_view = {});
    void showLimit(const Limit&, double stored);
    void commitAxisChange(const std::function<bool(PKAxisConfig&)>&);
    void storeCheckBox(std::string_view name, bool PKAxisConfig::*);
    void toggleAutomatic(Limit&);
    void storeTyped(Limit&, const Limit& other);

    void onLabelClicked(std::string_view);
    void onGridLinesClicked(std::string_view);
    void onInvertClicked(std::string_view);
    void onLogScaleClicked(std::string_view);
    void onAutomaticMaximum(std::string_view) { toggleAutomatic(_maximum); }
    void onAutomaticMinimum(std::string_view) { toggleAutomatic(_minimum); }
    void onMaximumCompleted(std::string_view) { storeTyped(_maximum, _minimum); }
    void onMinimumCompleted(std::string_view) { storeTyped(_minimum, _maximum); }

    const Axis _axis;
    const std::string _unitsKey;
    const PKUnits& _limitUnits;
    Limit _minimum;
    Limit _maximum;
};
