#pragma once

// What the service's "userType" allows, as the type of a login and as that of an athlete whom it sees.
namespace AccountType {
inline constexpr int unknown = 0;
inline constexpr int premium = 1;
inline constexpr int coach = 2;
inline constexpr int coachedPremium = 4;
inline constexpr int sponsored = 6;
} // namespace AccountType

constexpr bool isPremiumAthlete(int athleteType)
{
    return athleteType == AccountType::premium || athleteType == AccountType::coachedPremium;
}

// Only an athlete's own login may upload.
constexpr bool mayUpload(int loginType)
{
    return loginType != AccountType::unknown && loginType != AccountType::coach;
}

constexpr bool mayDownload(int loginType, int athleteType)
{
    return isPremiumAthlete(athleteType) || athleteType == AccountType::sponsored
        || loginType == AccountType::coach;
}
