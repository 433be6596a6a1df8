#pragma once

class PKAthleteDocument;
class PKCustomWidget;

// Each edits the limits that colour a tile and the constant behind it, and holds the athlete open meanwhile.
void runCtlPreferencesDialog(PKCustomWidget* parent, PKAthleteDocument&);
void runAtlPreferencesDialog(PKCustomWidget* parent, PKAthleteDocument&);
void runTsbPreferencesDialog(PKCustomWidget* parent, PKAthleteDocument&);
void runRampPreferencesDialog(PKCustomWidget* parent, PKAthleteDocument&);
