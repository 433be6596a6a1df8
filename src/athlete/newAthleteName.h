#pragma once

#include "core/text/text.h"
#include "expression/PKAthleteDocumentBase.h"

// What an athlete is called until she gets her own name: "New Athlete", "New Athlete #2" and so on.
inline constexpr std::string_view newFirstName = "New";
inline constexpr std::string_view newLastName = "Athlete";

inline bool isNameOfNewAthlete(const PKPersonName& name)
{
    return name.first == newFirstName && stripNumberSuffix(name.last) == newLastName;
}
