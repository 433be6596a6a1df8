/*
 * Writes three older binary formats and the rows of a calendar for the tests of their readers.
 * ArchiveWriter appends numbers, texts, dates and class tags to one growing string and returns
 * itself, so that calls chain in the order of the fields. OlderWorkoutFile, OlderAthleteFile and
 * OlderApplicationFile hold defaults that a test can override, and their bytes() decides by the
 * version which fields to write and where. Each call of bytes() starts a new ArchiveWriter,
 * because class numbers count from the start of a file.
 */
#pragma once

#include "core/time/PKDateTime.h"

#include <bit>
#include <cstdlib>
#include <map>
#include <vector>

// Files of the older product, written for tests. What readers skip is filled with a number that is no
// version, no date and too large a count, so that one who is out of step fails.
class ArchiveWriter {
public:
    using Texts = std::vector<std::pair<std::string, std::string>>;
    std::string bytes;

    ArchiveWriter& raw(std::string_view more) { return bytes += more, *this; }
    // Writes the lowest byte first. The size may be at most 8, as a shift by 64 bits is undefined.
    ArchiveWriter& number(uint64_t value, size_t size)
    {
        for (size_t byte = 0; byte < size; ++byte)
            bytes += char(value >> 8 * byte);
        return *this;
    }
    ArchiveWriter& integer(int64_t value) { return number(uint64_t(value), 4); }
    ArchiveWriter& real(double value) { return number(std::bit_cast<uint64_t>(value), 8); }
    // Below 65535 two bytes are enough. 0xFFFF announces four more, so 70000 becomes FF FF 70 11
    // 01 00.
    ArchiveWriter& count(size_t n) { return n < 0xFFFF ? number(n, 2) : number(0xFFFF, 2).number(n, 4); }
    // The length has one byte, and 255 would open the long form, so a text must stay shorter than
    // that.
    ArchiveWriter& text(std::string_view value = "text") { return number(value.size(), 1).raw(value); }
    ArchiveWriter& date(PKDate day = { 2008, 2, 3 }) { return integer(day.dayNumber()); }
    // Fills n numbers of four bytes with 0x77 for fields that readers skip. A condition passed as
    // n gives one number or none. A negative n would turn into a huge size.
    ArchiveWriter& ints(int n) { return raw(std::string(size_t(4 * n), 'w')); }
    ArchiveWriter& doubles(int n) { return ints(2 * n); }
    ArchiveWriter& rangeSpec(int v) { return integer(v).ints(2).doubles(1).ints(v == 2 || v == 3); }
    // Names a class in full the first time and by its number later. A new class takes two numbers,
    // one for itself and one for its object; a known class takes one, for the object. The first
    // class is 1 and its object 2. A second object of that class is written as 0x8001 and counts
    // as 3, so the next new class is 4.
    ArchiveWriter& tag(const std::string& name)
    {
        const auto [known, isNew] = _classes.try_emplace(name, _objects + 1);
        _objects += isNew ? 2 : 1;
        return isNew ? number(0xFFFF, 2).number(1, 2).number(name.size(), 2).raw(name)
                     : number(0x8000 | known->second, 2);
    }
    ArchiveWriter& texts(const Texts& pairs)
    {
        count(pairs.size());
        for (const auto& [key, value] : pairs)
            text(key).text(value);
        return *this;
    }

    // An object of every class, in versions that follow from the variant.
    ArchiveWriter& configList(int variant, bool withCaches)
    {
        _variant = variant;
        _withCaches = withCaches;
        // Has to equal the objects written below, without their caches: three, three, the unknown
        // one, the summary, one distribution chart, one mean max chart and two series charts.
        count(12);
        for (const char* name : { "CRideSettingsConfig", "CAthleteSettingsConfig", "CTrainingZonesConfig" })
            object(name).integer(1);
        for (const char* name : { "CRideGoalConfig", "CRideNotesConfig", "CRideSummaryConfig" })
            object(name).integer(1).ints(1);
        object("CUnknownConfig");
        const int s = upTo(6);
        object("CAthleteSummaryConfig").text().integer(1).ints(1).integer(1);
        // Without max, versions before 3 would pass a negative count to ints.
        integer(s).text().ints(4).doubles(2).ints(1).ints(std::max(s - 3, 0));
        if (s >= 3)
            date();
        if (s >= 2)
            integer(1).ints(2).doubles(1);
        text();
        distributionChart();
        meanMaxChart();
        seriesCharts();
        return *this;
    }

private:
    // Spreads the versions of the nested parts over the variants. Variant 31 gives 5 for upTo(12),
    // 7 for upTo(7) and 3 for upTo(6), and newest + 1 variants in a row reach each version once.
    int upTo(int newest) const { return _variant % (newest + 1); }
    ArchiveWriter& object(const char* name)
    {
        return tag(name).integer(upTo(2)), upTo(2) == 2 ? text() : *this;
    }
    // The part that the charts share. The flag for caches goes into the file, so the same flag
    // must decide later whether a chart writes its cache.
    ArchiveWriter& chart(const char* name)
    {
        const int b = upTo(3);
        object(name).integer(b).text().ints(1).date().date().ints(2).integer(_withCaches).ints(b >= 2);
        return b >= 3 ? integer(2).ints(2) : *this;
    }
    // Announces two caches, of which the first is a tag without content. The caller must go on
    // with the fields of the second.
    ArchiveWriter& cache(const char* name) { return count(2).ints(1).tag("COtherCache").ints(1).tag(name); }
    void distributionChart()
    {
        const int v = upTo(2);
        chart("CDistributionChartConfig").integer(v).ints(3).rangeSpec(upTo(4)).ints(2).doubles(3);
        if (v == 1)
            count(2).doubles(4);
        if (v == 2)
            count(1).ints(1).text().text().doubles(1);
        if (!_withCaches)
            return;
        cache("CDistributionChartCache").integer(v);
        if (v == 1)
            ints(3).integer(2).doubles(6);
        if (v == 2)
            ints(3).count(2).ints(4);
    }
    void meanMaxChart()
    {
        const int v = upTo(12);
        chart("CMeanMaxChartConfig").integer(v).ints(2).rangeSpec(upTo(4));
        // From version 6 on there are two lists of caches, before that one, and with caches
        // switched off none.
        for (int list = 0; _withCaches && list < (v >= 6 ? 2 : 1); ++list)
            cache("CMeanMaxChartCache").integer(1).ints(3).date().integer(2).doubles(2);
        count(1).ints(4).doubles(1).ints(2).ints(v >= 4);
        if (v >= 5)
            date().date();
        if (v >= 3)
            count(1).ints(4).doubles(1).ints(2);
        if (v >= 2)
            ints(1).rangeSpec(upTo(4));
    }
    void seriesCharts()
    {
        // c is the version of the entries in the first chart and of both caches, v that of both
        // charts, and s that of the entries in the second chart.
        const int c = upTo(2), v = upTo(7), s = upTo(3);
        chart("CPeriodicChartConfig")
            .integer(v)
            .ints(1)
            .count(1)
            .integer(c)
            .ints(3)
            .text()
            .ints(7)
            .ints(c >= 2);
        if (_withCaches) {
            integer(1).cache("CPeriodicChartCache").integer(c).ints(2).integer(1).ints(c >= 2);
            date().doubles(2).ints(2);
        }
        chart("CTrainMgrChartConfig").integer(v).ints(3).ints(v >= 2 ? 2 : 0);
        count(1).integer(s).ints(3).text().ints(7).ints(s >= 2).ints(s >= 3);
        if (_withCaches) {
            integer(1).cache("CTrainMgrChartCache").integer(c).ints(2).integer(1);
            date().doubles(2).ints(2).ints(c >= 2);
        }
    }

    std::map<std::string, unsigned> _classes;
    unsigned _objects = 0;
    int _variant = 0;
    bool _withCaches = false;
};

struct OlderWorkoutFile {
    struct Sample {
        uint64_t interval; // ms
        // Needs a value for each entry of widths, in the same order.
        std::vector<int64_t> fields;
    };
    struct Range {
        std::string name;
        int start, end;
        int kind = 0, isUsers = 0, linkedId = 0;
    };
    int version = 31;
    bool withCaches = true;
    PKDateTime start { 2009, 5, 1, 10, 30, 0 };
    int sport = 2, milliseconds = 3600000, centimetres = 3000000, threshold = 250, weight = 7250, device = 3;
    double stress = -1;
    std::string letters = "HC";
    // Not written to the file, so they have to match what the reader expects for these letters in
    // this version.
    std::vector<int> widths { 8, 8 };
    std::vector<Sample> samples { { 1000, { 120, 90 } }, { 1000, { 121, 91 } }, { 2000, { 122, 92 } } };
    std::vector<Range> ranges { { "Lap 1", 1, 2 } };
    std::string description = " Hills ";

    // Packs from the lowest bit of each byte upward, with no padding between samples. A 0 bit
    // announces an interval, which holds until the next one, and a 1 bit announces the fields of a
    // sample. The defaults take 43 + 17 + 17 + 43 + 17 = 137 bits, so 18 bytes.
    std::string packedSamples() const
    {
        std::string packed;
        size_t used = 0;
        const auto put = [&](uint64_t value, int width) {
            for (int bit = 0; bit < std::abs(width); ++bit, ++used) {
                // Adds a zero byte when used reaches a multiple of 8 and otherwise keeps the size,
                // so back() is the byte to fill.
                packed.resize(used / 8 + 1);
                packed.back() = char(packed.back() | (value >> bit & 1) << used % 8);
            }
        };
        // Because this starts at 0, a first sample with the interval 0 has no interval written
        // before it.
        uint64_t interval = 0;
        for (const Sample& sample : samples) {
            if (sample.interval != interval) {
                put(0, 1);
                put(interval = sample.interval, version <= 2 ? 31 : 42);
            }
            put(1, 1);
            for (size_t field = 0; field < widths.size(); ++field)
                put(uint64_t(sample.fields[field]), widths[field]);
        }
        return packed;
    }

    std::string bytes() const
    {
        const int v = version;
        ArchiveWriter file;
        file.raw("ZEQ\x1A").integer(v).date(start.date).text(description).text("Windy").text(letters);
        // From version 5 on the sport stands here, in versions 2 to 4 behind the samples, and
        // before that nowhere. The duration changes its place in the same way with version 6.
        if (v >= 5)
            file.integer(sport).text("E2");
        if (v >= 6)
            file.integer(milliseconds);
        file.text("Smith").text("Ann").integer(start.time.millisecondsOfDay() / 10);
        if (v < 6)
            file.integer(milliseconds);
        file.integer(centimetres)
            .ints(3)
            .integer(threshold)
            .doubles(v == 15)
            .doubles(v >= 15)
            .integer(weight);
        file.ints(6).ints(v >= 7).ints(1).integer(device);

        // The version of the blocks also sets how many there are: 31 % 5 is 1, which means 8
        // blocks.
        file.integer(v % 5);
        for (int block = 0; block < std::vector { 8, 8, 11, 14, 16 }[size_t(v % 5)]; ++block)
            file.integer(1).rangeSpec(block % 5).ints(5).count(1).ints(2);
        file.count(ranges.size());
        for (const Range& range : ranges) {
            // Gives 3, 4 or 5. A record of version 3 does not state its version and starts with
            // the kind.
            const int recordVersion = 3 + v % 3;
            if (recordVersion >= 4)
                file.integer(recordVersion);
            file.integer(range.kind).ints(1).text(range.name).text().integer(range.isUsers);
            file.integer(range.start).integer(range.end).integer(range.linkedId).ints(recordVersion - 3);
        }
        file.texts({ { "a", "b" } }).configList(v, withCaches);
        const std::string packed = packedSamples();
        // Adds the bytes as unsigned numbers, of which the file keeps the low 16 bits.
        uint64_t sum = 0;
        for (const char byte : packed)
            sum += uint8_t(byte);
        file.count(samples.size()).count(packed.size()).raw(packed).number(sum, 2);

        if (v >= 2 && v <= 4)
            file.integer(sport);
        if (v >= 14)
            file.date().ints(1);
        if (v >= 13)
            file.text();
        if (v >= 17)
            file.integer(1).integer(1).ints(5).doubles(1);
        if (v >= 29)
            file.real(stress).doubles(v >= 30);
        if (v >= 31)
            file.integer(77);
        return file.bytes;
    }
};

struct OlderAthleteFile {
    struct Zones {
        std::string className;
        PKDate date;
        int value;
    };
    std::string lastName = "Smith", firstName = "Ann";
    ArchiveWriter::Texts texts = {};
    int version = 10;
    bool withCaches = true;
    std::vector<Zones> zones { { "CPowerZones", {}, 300 }, { "COtherZones", {}, 0 },
        { "CHeartrateZones", { 2008, 1, 1 }, 165 }, { "CPaceZones", { 2008, 1, 1 }, 10000 } };

    std::string bytes() const
    {
        const int v = version;
        ArchiveWriter file;
        file.raw("Marrowbright Athlete File\x1A").integer(v).text(lastName).text(firstName);
        if (v >= 9)
            file.integer(1).text("Own");
        if (v >= 3)
            file.integer(1);
        file.ints(1).date().date().ints(1).count(zones.size());
        for (const auto& [className, date, value] : zones) {
            file.tag(className);
            // An object of this class is its tag alone, though it counts among the zones.
            if (className == "COtherZones")
                continue;
            file.integer(1).date(date).count(1).integer(1).text().text().ints(1);
            // Heart rate has a second value 20 above the first. The pace is a double where v % 4
            // is 3, and otherwise an integer.
            if (className == "CPowerZones")
                file.integer(1).integer(value);
            else if (className == "CHeartrateZones")
                file.integer(1).integer(value).integer(value + 20);
            else if (v % 4 == 3)
                file.integer(3).real(value).ints(1);
            else
                file.integer(v % 4).integer(value).ints(v % 4 == 2);
        }
        file.configList(v, withCaches).texts(texts);
        if (v >= 5)
            file.integer(v - 5).integer(1).ints(v - 5 >= 2).text().ints(1).ints(v - 5 >= 3);
        return file.ints(v >= 6).ints(v >= 7).ints(v >= 8).ints(v >= 10 ? 2 : 0).bytes;
    }
};

struct OlderApplicationFile {
    ArchiveWriter::Texts athletes { { "Smith", "Ann" }, { "adams ", "" } };
    ArchiveWriter::Texts settings { { "USERNAME", "coach" }, { "PASSWORD", "open sesame" }, { "3204", "1" } };
    // The key of an athlete without a first name still ends in a comma and a space. The value ---
    // means no link.
    ArchiveWriter::Texts links { { "Smith, Ann", "Smith, A." }, { "adams, ", "---" } };
    int version = 11;
    bool withCaches = true;

    std::string bytes() const
    {
        const int v = version;
        ArchiveWriter file;
        file.raw("Marrowbright Application File\x1A").integer(v);
        if (v >= 4)
            file.text();
        (v >= 2 ? file.text("COM1") : file.ints(1)).ints(1).text().ints(4);
        if (v >= 5)
            file.date();
        file.integer(std::ssize(athletes));
        for (const auto& [lastName, firstName] : athletes) {
            file.text(lastName).text(firstName);
            if (v >= 8)
                file.integer(1).text("Team");
            file.ints(1);
        }
        if (v >= 4)
            file.date();
        // Both lists share one numbering, so the second refers to classes that the first has
        // named. With v + 1 its parts come in other versions.
        if (v >= 2)
            file.configList(v, withCaches).configList(v + 1, withCaches);
        if (v >= 3)
            file.texts(settings);
        if (v >= 6)
            file.text();
        if (v >= 7)
            file.integer(1).count(1).ints(1).text();
        if (v >= 9) {
            // The 4 counts the entries that follow, which have the versions 0 to 3.
            file.integer(1).text("WQA").integer(1).text().integer(4);
            for (int unit = 0; unit <= 3; ++unit) {
                file.integer(unit).text().text().ints(1).integer(1);
                (unit >= 2 ? file.text() : file).ints(2).ints(unit == 1);
            }
        }
        if (v >= 10)
            file.texts(links);
        return file.bytes;
    }
};

// The comma behind the a is escaped, so a reader that splits there finds each later column one
// place off. The name is the third column, and 13 commas further the stress is the sixteenth.
inline std::string calendarRow(const std::string& fileName, const std::string& stress)
{
    return "1,a\\,b," + fileName + std::string(13, ',') + stress + ",\r\n";
}
