#pragma once

#include "core/documents/OpenedDocument.h"

class PKAthleteDocument;
class PKDialogPageBase;

// Shared by the three dialogs that ask whose recordings these are.

struct AthleteChoice {
    std::string uniqueName;
    std::string label; // her name, and her folder's in brackets when another has the same
};
std::vector<AthleteChoice> athleteChoices(); // in the library's order

bool requireAthletes(); // false, after telling the user, when the library has none
void fillAthletePullDown(PKDialogPageBase&); // the one named "athlete"
OpenedDocument<PKAthleteDocument> openChosenAthlete(
    std::string_view uniqueName); // tells the user of a failure

std::string lastChosenAthlete();
void rememberChosenAthlete(std::string_view uniqueName);
