#pragma once

#include "online/wizard/pages/PKWizardPage.h"

class PKAthleteDocument;
class PKUnits;

// The first athlete of a new library.
class PKFreshInstallDialog : public PKWizardPage {
public:
    explicit PKFreshInstallDialog(PKCustomWidget* frame);
    bool validate() override;
    void setUnitSystem(int system) { _unitSystem = system; }
    void describe(PKAthleteDocument&) const; // all but her names

private:
    void onVisible() override;
    const PKUnits& unitsOf(std::string_view key) const;
    // As it is stored; missing for a text that is no number.
    double valueOf(std::string_view key, std::string_view text) const;
    bool asksForPower() const;
    bool asksForPace() const;

    int _unitSystem = 1;
};
