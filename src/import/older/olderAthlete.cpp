/*
 * Reads an older athlete file into an athlete document, and can fetch just the names from one.
 * Zone sets are reduced to dated thresholds, which are gathered in a list while the other values
 * go into a copy of the athlete's fields. Only when finish has confirmed the whole file are the
 * fields, the thresholds and the login stored, so a damaged file changes nothing.
 */
#include "athlete/document/PKAthleteDocument.h"
#include "athlete/library/PKHomeDocument.h"
#include "core/app/PKApp.h"
#include "core/encoding/PKReader.h"
#include "import/formats/fillWorkout.h"
#include "import/older/legacySettings.h"
#include "import/older/olderFiles.h"
#include "import/older/PKLegacyArchiveReader.h"

namespace {

constexpr std::string_view olderAthleteMagic = "Marrowbright Athlete File\x1A";
constexpr uint32_t newestOlderAthlete = 10;

// The key is only a view, so its text must outlive the list.
struct LegacyThreshold {
    PKDate date;
    std::string_view key;
    double value;
};
using LegacyThresholds = std::vector<LegacyThreshold>;

// Answers from which day the zones hold. They are worked out anew from the thresholds.
PKDate readLegacyZoneSet(PKLegacyArchiveReader& archive)
{
    // This is the part that all kinds of zones share. The caller must go on with the version and
    // thresholds of its own kind, which follow directly.
    archive.readVersion(1);
    const PKDate date = archive.readDate();
    archive.repeat(archive.readCount(), [&] {
        archive.readVersion(1);
        archive.skipString();
        archive.skipString();
        archive.skipInts(1);
    });
    return date;
}

void readLegacyPowerZones(PKLegacyArchiveReader& archive, LegacyThresholds& thresholds)
{
    const PKDate date = readLegacyZoneSet(archive);
    archive.readVersion(1);
    // A threshold of zero is listed as well; storeThresholds drops it.
    thresholds.push_back({ date, AthleteSetting::sftp, double(archive.readInt32()) });
}

void readLegacyHeartrateZones(PKLegacyArchiveReader& archive, LegacyThresholds& thresholds)
{
    const PKDate date = readLegacyZoneSet(archive);
    archive.readVersion(1);
    // Two statements fix the order in which the two numbers are read.
    thresholds.push_back({ date, AthleteSetting::thr, double(archive.readInt32()) });
    thresholds.push_back({ date, AthleteSetting::mhr, double(archive.readInt32()) });
}

void readLegacyPaceZones(PKLegacyArchiveReader& archive, LegacyThresholds& thresholds)
{
    constexpr double milesPerKilometre = 0.621371;
    const PKDate date = readLegacyZoneSet(archive);
    const uint32_t version = archive.readVersion(3);
    const double thousandthsOfMph = version >= 3 ? archive.readDouble() : archive.readInt32();
    archive.skipInts(version >= 2);
    // Turns a speed into minutes per kilometre: 6000 is 6 miles per hour, thus 60 / 6000 * 1000 =
    // 10 minutes per mile, and 10 * 0.621371 = 6.21 per kilometre. The test keeps zero out of the
    // division.
    if (thousandthsOfMph > 0)
        thresholds.push_back(
            { date, AthleteSetting::tpace, outsideNumber(60 / thousandthsOfMph * 1000 * milesPerKilometre) });
}

LegacyThresholds readLegacyZoneList(PKLegacyArchiveReader& archive)
{
    LegacyThresholds thresholds;
    archive.repeat(archive.readCount(), [&] {
        // Only these three classes have a body that is read; behind any other tag the next entry
        // is expected.
        const std::string_view className = archive.readClassTag();
        if (className == "CPowerZones")
            readLegacyPowerZones(archive, thresholds);
        else if (className == "CHeartrateZones")
            readLegacyHeartrateZones(archive, thresholds);
        else if (className == "CPaceZones")
            readLegacyPaceZones(archive, thresholds);
    });
    return thresholds;
}

void storeThresholds(LegacyThresholds thresholds, PKAthleteDocument& athlete)
{
    // The defaults begin on this day, and would overrule anything earlier.
    const PKDate firstDay(1980, 1, 1);
    const PKDate today = PKDate::today();
    // Several early dates can fall together on the first day. With 1975 and 1978, both are set for
    // 1 January 1980, and sorting makes that of 1978 the later call. A stable sort keeps the
    // file's order within a day.
    std::ranges::stable_sort(thresholds, {}, &LegacyThreshold::date);
    for (const auto& [date, key, value] : thresholds)
        if (value > 0 && date <= today)
            athlete.setDatedValue(value, key, std::max(date, firstDay));
}

void skipLegacyAthleteExtraList(PKLegacyArchiveReader& archive)
{
    const uint32_t version = archive.readVersion(5);
    archive.repeat(archive.readInt32Count(), [&] {
        // One version, read before the count, holds for all entries: it adds an int before the
        // text from 2 on and one behind it from 3 on.
        archive.skipInts(version >= 2);
        archive.skipString();
        archive.skipInts(1 + (version >= 3));
    });
}

void storeLogin(const std::string& userName, const std::string& password)
{
    PKHomeDocument* home = PKApp::current()->homeDocument();
    PKCobaltMeadowsAccount account;
    // An empty password does not replace an account that is already known under this name. If the
    // name is new, the account is stored even without one.
    if (!home || userName.empty() || (password.empty() && home->serviceAccount(userName, account)))
        return;
    account.userName = userName;
    account.password = password;
    home->setServiceAccount(account);
}

} // namespace

bool zeqAthleteNames(std::string_view path, std::string& lastName, std::string& firstName)
{
    PKFileReader file(path);
    PKLegacyArchiveReader archive(file);
    archive.matchMagic(olderAthleteMagic);
    archive.readVersion(newestOlderAthlete);
    // The names stay untrimmed, unlike in loadZEQ3Athlete, so they can be compared with those of
    // the application file's list.
    lastName = archive.readString();
    firstName = archive.readString();
    return !archive.hasFailed();
}

bool loadZEQ3Athlete(PKAthleteDocument& athlete, PKReader& reader, std::string& error)
{
    PKLegacyArchiveReader archive(reader);
    archive.matchMagic(olderAthleteMagic);
    const uint32_t version = archive.readVersion(newestOlderAthlete);
    // Starting from the present fields keeps the values that the file does not have.
    PKAthleteFields fields = athlete.fields();
    fields.lastName = archive.readTrimmedString();
    fields.firstName = archive.readTrimmedString();
    if (version >= 9)
        archive.repeat(archive.readInt32Count(), [&] { fields.tags.insert(archive.readTrimmedString()); });
    // Before version 3 the file has no such number; the && then leaves the stream untouched and
    // the result is female.
    fields.gender = version >= 3 && archive.readInt32() ? Setting::male : Setting::female;
    archive.skipInts(1);
    archive.readDate();
    archive.readDate();
    archive.skipInts(1);
    LegacyThresholds thresholds = readLegacyZoneList(archive);
    readLegacyConfigList(archive);
    LegacyTextMap texts = readLegacyTextMap(archive);
    if (version >= 5)
        skipLegacyAthleteExtraList(archive);
    // Version 7 has two of these ints, version 10 has five.
    archive.skipInts((version >= 6) + (version >= 7) + (version >= 8) + 2 * (version >= 10));
    if (!archive.finish(error))
        return false;

    fields.serviceLoginName = texts["USERNAME"];
    athlete.editFields([&](PKAthleteFields& hers) { hers = fields; });
    storeThresholds(std::move(thresholds), athlete);
    storeLogin(fields.serviceLoginName, texts["PASSWORD"]);
    return true;
}
