/*
 * Walks over the settings embedded in older files so that the archive ends up at the data behind
 * them; only the text map is returned. readLegacyConfigList reads the class and name of an object
 * and hands the archive to the matching function of a table. The chart functions first read the
 * base they share, then their own fields and, where the base says so, stored results. Nothing in
 * the stream marks where an object ends, so the counts, version tests and order here are the
 * layout itself: one value too many or too few shifts all that follows.
 */
#include "import/older/legacySettings.h"

#include "import/older/PKLegacyArchiveReader.h"

namespace {

using SkipBody = void (*)(PKLegacyArchiveReader&);

// Entries of nothing but numbers.
void skipEntries(PKLegacyArchiveReader& archive, size_t count, size_t ints, size_t doubles)
{
    // Only the total size matters, so ints and doubles can be skipped in two runs whatever their
    // order: 3 entries of 2 ints and 1 double take 24 + 24 bytes.
    archive.skipInts(count * ints);
    archive.skipDoubles(count * doubles);
}

// Answers whether the chart has stored its results.
bool skipChartBase(PKLegacyArchiveReader& archive)
{
    const uint32_t version = archive.readVersion(3);
    archive.skipString();
    archive.skipInts(1);
    archive.readDate();
    archive.readDate();
    archive.skipInts(2);
    // The stored results come after fields of the particular chart, so the caller has to keep this
    // answer until it gets there.
    const bool hasCache = archive.readInt32() != 0;
    // The comparison counts as 0 or 1, which skips the int only in versions that have it. Other
    // functions here use it the same way.
    archive.skipInts(version >= 2);
    if (version >= 3)
        archive.skipInts(archive.readInt32Count());
    return hasCache;
}

void skipCacheList(PKLegacyArchiveReader& archive, std::string_view className, SkipBody skipBody)
{
    // The class tag decides whether a body follows. For another class the next entry is read right
    // behind the tag.
    archive.repeat(archive.readCount(), [&] {
        archive.skipInts(1);
        if (archive.readClassTag() == className)
            skipBody(archive);
    });
}

void skipSeriesList(PKLegacyArchiveReader& archive, uint32_t newestVersion)
{
    archive.repeat(archive.readCount(), [&] {
        const uint32_t version = archive.readVersion(newestVersion);
        archive.skipInts(3);
        archive.skipString();
        // Seven ints in version 1, eight in version 2 and nine in version 3.
        archive.skipInts(7 + (version >= 2) + (version >= 3));
    });
}

void skipDistributionCache(PKLegacyArchiveReader& archive)
{
    // Version 0 has nothing more. Version 1 has triples of doubles behind a four-byte count,
    // version 2 pairs of ints behind a count of the shorter form.
    const uint32_t version = archive.readVersion(2);
    if (version == 0)
        return;
    archive.skipInts(3);
    if (version == 1)
        skipEntries(archive, archive.readInt32Count(), 0, 3);
    else
        skipEntries(archive, archive.readCount(), 2, 0);
}

void skipDistributionChart(PKLegacyArchiveReader& archive)
{
    const bool hasCache = skipChartBase(archive);
    const uint32_t version = archive.readVersion(2);
    archive.skipInts(3);
    readLegacyRangeSpec(archive);
    archive.skipInts(2);
    archive.skipDoubles(3);
    // Version 1 lists pairs of doubles, version 2 entries with texts. Version 0 has neither list,
    // not even a count.
    if (version == 1)
        skipEntries(archive, archive.readCount(), 0, 2);
    if (version == 2)
        archive.repeat(archive.readCount(), [&] {
            archive.skipInts(1);
            archive.skipString();
            archive.skipString();
            archive.skipDoubles(1);
        });
    if (hasCache)
        skipCacheList(archive, "CDistributionChartCache", skipDistributionCache);
}

void skipMeanMaxCache(PKLegacyArchiveReader& archive)
{
    archive.readVersion(1);
    archive.skipInts(3);
    archive.readDate();
    archive.skipDoubles(archive.readInt32Count());
}

void skipMeanMaxChart(PKLegacyArchiveReader& archive)
{
    const auto skipCache = [&] { skipCacheList(archive, "CMeanMaxChartCache", skipMeanMaxCache); };
    const auto skipItems = [&] { skipEntries(archive, archive.readCount(), 6, 1); };
    const bool hasCache = skipChartBase(archive);
    const uint32_t version = archive.readVersion(12);
    archive.skipInts(2);
    readLegacyRangeSpec(archive);
    // Unlike in the other charts, the stored results stand amid the fields, and from version 6 on
    // there are two lists of them.
    if (hasCache)
        skipCache();
    if (hasCache && version >= 6)
        skipCache();
    skipItems();
    archive.skipInts(version >= 4);
    if (version >= 5) {
        archive.readDate();
        archive.readDate();
    }
    if (version >= 3)
        skipItems();
    if (version >= 2) {
        archive.skipInts(1);
        readLegacyRangeSpec(archive);
    }
}

void skipPeriodicCache(PKLegacyArchiveReader& archive)
{
    const uint32_t version = archive.readVersion(2);
    archive.skipInts(2);
    // The count stands apart from its entries and must be kept while the fields between them are
    // read.
    const uint32_t count = archive.readInt32Count();
    archive.skipInts(version >= 2);
    archive.readDate();
    skipEntries(archive, count, 2, 2);
}

void skipPeriodicChart(PKLegacyArchiveReader& archive)
{
    const bool hasCache = skipChartBase(archive);
    archive.readVersion(7);
    archive.skipInts(1);
    skipSeriesList(archive, 2);
    if (!hasCache)
        return;
    archive.readVersion(1);
    skipCacheList(archive, "CPeriodicChartCache", skipPeriodicCache);
}

void skipTrainingManagerCache(PKLegacyArchiveReader& archive)
{
    const uint32_t version = archive.readVersion(2);
    archive.skipInts(2);
    const uint32_t count = archive.readInt32Count();
    archive.readDate();
    skipEntries(archive, count, 2, 2);
    // The int of version 2 stands behind the entries here, but before them in skipPeriodicCache.
    archive.skipInts(version >= 2);
}

void skipTrainingManagerChart(PKLegacyArchiveReader& archive)
{
    const bool hasCache = skipChartBase(archive);
    archive.skipInts(archive.readVersion(7) >= 2 ? 5 : 3);
    skipSeriesList(archive, 3);
    if (!hasCache)
        return;
    archive.readVersion(1);
    skipCacheList(archive, "CTrainMgrChartCache", skipTrainingManagerCache);
}

void skipSummaryItem(PKLegacyArchiveReader& archive)
{
    const uint32_t version = archive.readVersion(6);
    archive.skipString();
    archive.skipInts(4);
    archive.skipDoubles(2);
    // One int up to version 3, then one more with each version, so four in version 6.
    archive.skipInts(1 + (version >= 4) + (version >= 5) + (version >= 6));
    if (version >= 3)
        archive.readDate();
    if (version >= 2)
        skipEntries(archive, archive.readInt32Count(), 2, 1);
}

// There is no chart base here: a text comes first, and the version only after it.
void skipAthleteSummary(PKLegacyArchiveReader& archive)
{
    archive.skipString();
    archive.readVersion(1);
    archive.skipInts(1);
    archive.repeat(archive.readInt32Count(), [&] { skipSummaryItem(archive); });
    archive.skipString();
}

void skipSettingsPane(PKLegacyArchiveReader& archive)
{
    archive.readVersion(1);
}

void skipRidePane(PKLegacyArchiveReader& archive)
{
    archive.readVersion(1);
    archive.skipInts(1);
}

// Other classes have no body.
constexpr std::pair<std::string_view, SkipBody> configClasses[] = {
    { "CRideSettingsConfig", skipSettingsPane },
    { "CAthleteSettingsConfig", skipSettingsPane },
    { "CTrainingZonesConfig", skipSettingsPane },
    { "CRideGoalConfig", skipRidePane },
    { "CRideNotesConfig", skipRidePane },
    { "CRideSummaryConfig", skipRidePane },
    { "CAthleteSummaryConfig", skipAthleteSummary },
    { "CDistributionChartConfig", skipDistributionChart },
    { "CMeanMaxChartConfig", skipMeanMaxChart },
    { "CPeriodicChartConfig", skipPeriodicChart },
    { "CTrainMgrChartConfig", skipTrainingManagerChart },
};

} // namespace

LegacyTextMap readLegacyTextMap(PKLegacyArchiveReader& archive)
{
    LegacyTextMap texts;
    archive.repeat(archive.readCount(), [&] {
        // The key needs a statement of its own. In a single assignment C++ evaluates the right
        // side first, which would read the value before the key.
        const std::string key = archive.readTrimmedString();
        texts[key] = archive.readTrimmedString();
    });
    return texts;
}

void readLegacyRangeSpec(PKLegacyArchiveReader& archive)
{
    const uint32_t version = archive.readVersion(4);
    archive.skipInts(2);
    archive.skipDoubles(1);
    // Versions 2 and 3 have this int, but version 4 does not, so a plain "from version 2 on" would
    // be wrong.
    archive.skipInts(version == 2 || version == 3);
}

void readLegacyConfigList(PKLegacyArchiveReader& archive)
{
    archive.repeat(archive.readCount(), [&] {
        const std::string_view className = archive.readClassTag();
        if (archive.readVersion(2) == 2)
            archive.skipString(); // the object's name
        // At most one name matches, as those in the table differ. Without a match the next object
        // begins right here.
        for (const auto& [name, skipBody] : configClasses)
            if (name == className)
                skipBody(archive);
    });
}
