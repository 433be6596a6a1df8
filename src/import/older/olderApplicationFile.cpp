/*
 * Fills the home document from the older program's application file: the list of athletes, the
 * login and the links between athletes and names at the service. loadZEQApplicationFile follows
 * the layout from top to bottom, with version tests for parts that came later, and the helpers
 * read or skip one part each. Failures are not tested on the way, because the archive keeps the
 * first one for finish. The document is filled while reading, so it may already hold entries when
 * the answer is false.
 */
#include "athlete/library/PKHomeDocument.h"
#include "import/older/legacySettings.h"
#include "import/older/olderFiles.h"
#include "import/older/PKLegacyArchiveReader.h"

namespace {

void readLegacyAthleteEntry(PKLegacyArchiveReader& archive, uint32_t version, PKHomeDocument& home)
{
    PKAthleteCacheItem athlete;
    athlete.lastName = archive.readString();
    athlete.firstName = archive.readString();
    if (version >= 8)
        archive.repeat(archive.readInt32Count(), [&] { athlete.tags.insert(archive.readTrimmedString()); });
    archive.skipInts(1);
    home.setAthlete(std::move(athlete));
}

void readLegacyLogin(PKLegacyArchiveReader& archive, PKHomeDocument& home)
{
    constexpr const char* usesLogin = "3204";
    constexpr int coachsLogin = 2;
    // Looking up an absent key yields an empty text, so a missing setting fails the test below
    // just like an empty one. The account is stored only if the switch is "1" and both name and
    // password are there.
    LegacyTextMap settings = readLegacyTextMap(archive);
    PKCobaltMeadowsAccount account;
    account.userName = settings["USERNAME"];
    account.password = settings["PASSWORD"];
    account.userType = coachsLogin;
    if (settings[usesLogin] == "1" && !account.userName.empty() && !account.password.empty())
        home.setServiceAccount(account);
}

void skipLegacyNumberedTexts(PKLegacyArchiveReader& archive)
{
    archive.readVersion(1);
    archive.repeat(archive.readCount(), [&] {
        archive.skipInts(1);
        archive.skipString();
    });
}

void skipLegacyWqaUnits(PKLegacyArchiveReader& archive)
{
    archive.repeat(archive.readInt32Count(), [&] {
        const uint32_t version = archive.readVersion(3);
        archive.skipString();
        archive.skipString();
        archive.skipInts(1);
        archive.repeat(archive.readInt32Count(), [&] {
            // An entry of version 1 has three ints; later ones have a text and two ints.
            if (version >= 2)
                archive.skipString();
            archive.skipInts(2 + (version == 1));
        });
    });
}

void skipLegacyWqaList(PKLegacyArchiveReader& archive)
{
    archive.repeat(archive.readInt32Count(), [&] {
        // An item of another kind has an unknown layout and no length to skip it by, so reading
        // cannot go on. The failure also ends the loops around it.
        if (archive.readTrimmedString() != "WQA")
            archive.fail();
        archive.readVersion(1);
        archive.skipString();
        skipLegacyWqaUnits(archive);
    });
}

void readLegacyAthleteLinks(PKLegacyArchiveReader& archive, PKHomeDocument& home)
{
    constexpr std::string_view nobody = "---";
    archive.repeat(archive.readCount(), [&] {
        // Both names are read before the test, as an entry without a link takes up its place in
        // the stream, too.
        const std::string name = archive.readTrimmedString();
        const std::string serviceName = archive.readTrimmedString();
        if (!serviceName.empty() && serviceName != nobody)
            home.setAthleteLink(name, serviceName);
    });
}

} // namespace

bool loadZEQApplicationFile(PKHomeDocument& home, PKReader& reader, std::string& error)
{
    PKLegacyArchiveReader archive(reader);
    archive.matchMagic("Marrowbright Application File\x1A");
    const uint32_t version = archive.readVersion(11);
    if (version >= 4)
        archive.skipString();
    // The serial port, by name or by number.
    if (version >= 2)
        archive.skipString();
    else
        archive.skipInts(1);
    archive.skipInts(1);
    archive.skipString();
    archive.skipInts(4);
    if (version >= 5)
        archive.readDate();
    archive.repeat(archive.readInt32Count(), [&] { readLegacyAthleteEntry(archive, version, home); });
    if (version >= 4)
        archive.readDate();
    if (version >= 2) {
        // Two lists stand one behind the other, and both must be passed to reach the login.
        readLegacyConfigList(archive);
        readLegacyConfigList(archive);
    }
    if (version >= 3)
        readLegacyLogin(archive, home);
    if (version >= 6)
        archive.skipString();
    if (version >= 7)
        skipLegacyNumberedTexts(archive);
    if (version >= 9)
        skipLegacyWqaList(archive);
    if (version >= 10)
        readLegacyAthleteLinks(archive, home);
    home.setSyncMode("manualsync");
    return archive.finish(error);
}
