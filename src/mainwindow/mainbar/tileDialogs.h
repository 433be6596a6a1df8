#pragma once

class PKAthleteDocument;
class PKCustomWidget;

// What colours a tile, and the constant behind it. Each holds the athlete open while it runs.
void runCtlPreferencesDialog(PKCustomWidget* parent, PKAthleteDocument&);
void runAtlPreferencesDialog(PKCustomWidget* parent, PKAthleteDocument&);
void runTsbPreferencesDialog(PKCustomWidget* parent, PKAthleteDocument&);
void runRampPreferencesDialog(PKCustomWidget* parent, PKAthleteDocument&);
