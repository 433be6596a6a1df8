/*
 * Ties an athlete document to one of the athletes that a service user can see, then copies that
 * athlete's settings and photo into the document. linkAthlete has to come first, as
 * syncAthleteInfo asks the service for the id that it stores. Both take a copy of the fields to
 * compare with and write through editFields. What the service last said is kept in the fields
 * ending in Seen, apart from the values shown, and news is judged against these.
 */
#include "online/sync/athleteInfo.h"

#include "athlete/document/PKAthleteDocument.h"
#include "core/app/PKApp.h"
#include "online/service/accountTypes.h"
#include "online/service/CobaltMeadows.h"
#include "widgets/contents/PKImage.h"

namespace {

// Held in serviceAthleteId until linkAthlete puts the id it has found there. From then on the id
// decides, and a new name on the service does no harm.
constexpr int linkedByName = -1;

std::string textOf(const PKJsonMember& object, std::string_view name)
{
    return object.lookupMember(name).stringValue();
}

PKJsonMember findServiceAthlete(const PKAthleteFields& fields, const PKJsonMember& user)
{
    const auto& app = *PKApp::current();
    const PKJsonMember athletes = user.lookupMember("athletes");
    const bool isByName = fields.serviceAthleteId == linkedByName;
    // With no name to go by, the sole athlete of a user who may upload is taken. With two athletes
    // that would be a guess, so the names have to match.
    const bool isHerOwnLogin = mayUpload(user.lookupMember("userType").intValue()) && athletes.size() == 1;
    if (isByName && isHerOwnLogin && fields.serviceFirstName.empty() && fields.serviceLastName.empty())
        return athletes.at(0);
    for (unsigned index = 0; index < athletes.size(); ++index) {
        const PKJsonMember athlete = athletes.at(index);
        if (isByName ? app.compareNoCase(textOf(athlete, "firstName"), fields.serviceFirstName) == 0
                    && app.compareNoCase(textOf(athlete, "lastName"), fields.serviceLastName) == 0
                     : athlete.lookupMember("athleteId").intValue() == fields.serviceAthleteId)
            return athlete;
    }
    return {};
}

// Empty for what is no picture: the text of an error, for instance.
std::string_view pictureExtension(std::string_view bytes)
{
    return bytes.starts_with("\x89PNG\r\n\x1A\n")                    ? "png"
        : bytes.starts_with("\xFF\xD8\xFF")                          ? "jpg"
        : bytes.starts_with("GIF87a") || bytes.starts_with("GIF89a") ? "gif"
                                                                     : "";
}

// Answers the name of its file, or nothing.
std::string fetchPhoto(CobaltMeadows& client, const std::string& url, const std::string& folder)
{
    const auto& app = *PKApp::current();
    const std::string bytes = client.get(url);
    const std::string_view extension = pictureExtension(bytes);
    const std::string name = "Profile Photo." + std::string(extension);
    std::string error;
    // The order matters: nothing is written to the folder until the bytes have passed both checks.
    const bool isKept
        = !extension.empty() && isPicture(bytes) && app.writeFile(app.joinPath(folder, name), bytes, error);
    return isKept ? name : std::string();
}

void takeChangedSettings(PKAthleteFields& fields, const PKJsonMember& settings)
{
    // Stores the service's text as seen and tells whether it differs from the one before. If "Ann"
    // was seen and the user has made it "Anna" here, another "Ann" is no news and "Anna" stays;
    // "Anne" would replace it.
    const auto isNews = [&](std::string_view name, std::string& seen) {
        const std::string text = textOf(settings, name);
        return std::exchange(seen, text) != text;
    };
    if (const int type = settings.lookupMember("userType").intValue(); type != INT_MAX)
        fields.serviceUserType = type;
    if (isNews("firstName", fields.serviceFirstNameSeen))
        fields.firstName = fields.serviceFirstNameSeen;
    if (isNews("lastName", fields.serviceLastNameSeen))
        fields.lastName = fields.serviceLastNameSeen;
    if (isNews("gender", fields.serviceGenderSeen))
        fields.gender = fields.serviceGenderSeen == "f" ? "female" : "male";
    // isNews has to run first, as it stores the text that is parsed next. A text that does not
    // parse leaves the birth date alone, and is not tried again until it changes.
    if (PKDateTime birth; isNews("birthday", fields.serviceBirthdaySeen)
        && birth.parseISO8601(fields.serviceBirthdaySeen, false))
        fields.birthDate = birth.date;
}

} // namespace

bool linkAthlete(PKAthleteDocument& athlete, const PKJsonMember& user, std::string& error)
{
    // The message below needs the login name, which the edit clears when nobody is found.
    const PKAthleteFields before = athlete.fields();
    const PKJsonMember found = findServiceAthlete(before, user);
    athlete.editFields([&](PKAthleteFields& fields) {
        fields.serviceAthleteId = found.exists() ? found.lookupMember("athleteId").intValue() : 0;
        fields.serviceUserType = found.exists() ? found.lookupMember("userType").intValue() : 0;
        fields.serviceFirstName = textOf(found, "firstName");
        fields.serviceLastName = textOf(found, "lastName");
        fields.serviceUserName = textOf(found, "userName");
        if (!found.exists())
            fields.serviceLoginName.clear();
    });
    if (!found.exists()) {
        error = formatString("User name %s does not have permission to access athlete %s.",
            before.serviceLoginName, athlete.athleteName());
        PKApp::current()->log("[SYNC]%s", error);
    }
    return found.exists();
}

bool syncAthleteInfo(CobaltMeadows& client, PKAthleteDocument& athlete, std::string& error)
{
    auto& app = *PKApp::current();
    const PKAthleteFields before = athlete.fields();
    app.log("[SYNC]    Syncing info for athlete %s (%s:%d)", athlete.athleteName(), before.serviceUserName,
        before.serviceAthleteId);
    PKJson settings;
    if (!client.getAthlete(before.serviceAthleteId, settings, error))
        return false;
    if (isBareAnswer(settings)) { // it would empty her names
        error = noResponseMessage;
        return false;
    }
    const std::string photoUrl = textOf(settings, "personPhotoUrl");
    // An empty name means no new photo, whether the address is unchanged or the download failed.
    const std::string photo = photoUrl == before.servicePhotoUrlSeen
        ? std::string()
        : fetchPhoto(client, photoUrl, athlete.folderPath());
    athlete.editFields([&](PKAthleteFields& fields) {
        takeChangedSettings(fields, settings);
        // File name and address change together. After a failed download the old address stays, so
        // the next sync tries again.
        if (!photo.empty()) {
            fields.photoFileName = photo;
            fields.servicePhotoUrlSeen = photoUrl;
        }
    });
    const PKAthleteFields after = athlete.fields();
    app.log(
        "[SYNC]        Athlete is %s type.", isPremiumAthlete(after.serviceUserType) ? "premium" : "basic");

    // A new name or photo is shown at once: the workouts that follow may take minutes.
    const auto shown = [](const PKAthleteFields& of) {
        return std::tie(of.firstName, of.lastName, of.gender, of.birthDate);
    };
    // The photo is tested by itself because a new one may get the same file name as the last, such
    // as "Profile Photo.jpg".
    if (shown(after) == shown(before) && photo.empty())
        return true;
    // A failed save is only logged: the sync still succeeds, and the notice still goes out for the
    // values already edited.
    if (std::string reason; !athlete.saveDocument(reason))
        app.log("Error saving %s: %s", athlete.path(), reason);
    athlete.postDocumentChanged();
    return true;
}
