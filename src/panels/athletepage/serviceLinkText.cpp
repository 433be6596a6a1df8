/*
 * Builds the line that describes an athlete's link to the online service. An id of 0 means no
 * link; otherwise the line has her name there, the account and the sync directions, for instance
 * "Imported from ZEQ3 (via user, Download Only)" for id -1, no name and user type 2.
 */
#include "panels/athletepage/serviceLinkText.h"

#include "athlete/document/PKAthleteDocument.h"
#include "athlete/library/PKCobaltMeadowsAccount.h"
#include "core/text/formatString.h"

namespace {
std::string_view syncDirections(int userType)
{
    constexpr std::pair<int, std::string_view> directions[] = { { 1, "Upload & Download" },
        { 4, "Upload & Download" }, { 6, "Upload & Download" }, { 2, "Download Only" } };
    for (const auto& [type, text] : directions) {
        if (type == userType)
            return text;
    }
    return "Upload Only";
}
} // namespace

std::string serviceLinkText(const PKAthleteFields& fields, const PKCobaltMeadowsAccount& account)
{
    constexpr int linkedByName = -1;
    if (fields.serviceAthleteId == 0)
        return "Do not sync";
    std::string name = fields.serviceFirstName + ' ' + fields.serviceLastName;
    // With both names empty, only the space between them is left, which would not count as empty
    // below.
    trimText(name);
    if (name.empty() && fields.serviceAthleteId == linkedByName)
        name = "Imported from ZEQ3";
    if (!name.empty())
        name += ' ';
    return formatString("%s(via %s, %s)", name, account.userName, syncDirections(account.userType));
}
