#pragma once

#include <optional>
#include <string>
#include <string_view>

class PKDialogPageBase;

// What the wizard and the Preferences both ask. A choice is stored as its place in one of these.
inline constexpr std::string_view appearanceNames[] = { "dark", "light", "native" };
inline constexpr std::string_view unitSystemNames[] = { "english", "metric" };
std::optional<int> chosenAppearance(const PKDialogPageBase&);
std::optional<int> chosenUnitSystem(const PKDialogPageBase&);
int chosenWeekStart(const PKDialogPageBase&);
// Grey and "No" while there is no address to send anything to. Then there is no choice.
void showUsageReporting(PKDialogPageBase&, bool isAllowed);
std::optional<bool> chosenUsageReporting(const PKDialogPageBase&);
// Adds the third segment where the hidden setting asks for it, and answers whether it did.
bool offerNativeAppearance(PKDialogPageBase&);

// Whether a folder will do, and the sentence that says so.
struct LocationVerdict {
    bool isValid;
    std::string_view text;
};
// The location that the wizard takes for a folder that the user picks: the library there, or a new one in it.
std::string libraryLocationIn(const std::string& folder);
LocationVerdict judgeNewLibraryLocation(std::string_view folder); // one with a library is valid, too
LocationVerdict judgeExistingLibraryLocation(std::string_view folder);

// In the label "status". An invalid one makes the page invalid.
void showStatus(PKDialogPageBase&, std::string_view text, bool isValid);
