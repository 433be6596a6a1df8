#pragma once

#include "core/documents/PKRangeItemBase.h"
#include "core/time/PKDateRange.h"

#include <map>
#include <optional>

class PKAthleteDocument;

struct PKAthleteRangeMetrics {
    uint32_t count = 0;
    double stress = 0;
    double duration = 0;
    double distance = 0;
    bool operator==(const PKAthleteRangeMetrics&) const = default;
};

// A span of dates of an athlete. Handed out as shared_ptr, and safe from any thread.
class PKAthleteRangeItem : public PKRangeItemBase {
public:
    PKAthleteRangeItem() = default;
    PKAthleteRangeItem(
        std::string_view displayName, std::string_view identifier, const PKDateRange&, bool isUser);
    PKAthleteRangeItem(const PKAthleteRangeItem&);

    std::unique_ptr<PKRangeItemBase> clone() const override;
    PKDateRange dateRange() const;
    void setDateRange(const PKDateRange&);
    double start() const override; // fractional day number
    double length() const override; // days
    void setStart(double) override;
    void setLength(double) override;
    std::string_view unitsKey() const override;
    std::string sortKey() const override;
    bool hasTag(std::string_view) const override; // the tag itself or its display name, ignoring case
    bool contains(const PKDateTime&) const;
    bool isUser() const { return _isUser; }
    bool shown() const; // whether lists show it
    void setShown(bool);

    // Expressions, "today - 6" for instance. A date becomes 2018-04-27 whatever the language, so that it
    // still means that day in another one.
    std::string fromText() const;
    std::string toText() const;
    void setFromText(std::string_view);
    void setToText(std::string_view);
    // Whether the text is a date. Both may open workouts, so the caller holds no lock.
    bool evaluateFromText(const PKAthleteDocument&);
    bool evaluateToText(const PKAthleteDocument&);
    // Follows the texts as far as that opens no workout; answers whether the dates changed.
    bool updateDates(const PKAthleteDocument&);

    double metricValue(std::string_view metric) const override; // over all sports
    std::map<std::string, PKAthleteRangeMetrics> metricsBySport() const;
    void setMetricsBySport(std::map<std::string, PKAthleteRangeMetrics>);
    bool isStale() const;
    void markStale();

    // Takes over what was edited in another version of this range, of the same identifier.
    void takeEdits(const PKAthleteRangeItem& version);

    void encode(PKEncoder&) const override;
    bool decode(std::string_view bytes) override;

private:
    struct Boundary {
        std::string text;
        std::optional<PKDateTime> moment; // empty until the text has been evaluated, or when it is no date
    };
    enum class Workouts { StayClosed, MayOpen };
    bool evaluate(Boundary PKAthleteRangeItem::*, const PKAthleteDocument&, Workouts);
    void setText(Boundary PKAthleteRangeItem::*, std::string_view);
    // The caller holds the mutexes.
    void adoptDates(const PKDateRange&);
    void copyDates(const PKAthleteRangeItem&);

    PKDateRange _dates;
    bool _isUser = false;
    bool _shown = false;
    bool _stale = true;
    bool _followsTexts = false; // a text gives another date than before
    Boundary _from;
    Boundary _to;
    std::map<std::string, PKAthleteRangeMetrics> _metrics; // by sport
};

std::string rangeTagDisplayName(std::string_view tag); // as workoutRangeTagDisplayName, for dates
