#pragma once

#include "core/PKDateRange.h"
#include "core/PKRangeItemBase.h"

#include <map>

class PKAthleteDocument;

struct PKAthleteRangeMetrics {
    uint32_t count = 0;
    double stress = 0;
    double duration = 0;
    double distance = 0;
};

// A span of dates of an athlete.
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
    bool hasTag(std::string_view) const override;
    bool contains(const PKDateTime&) const;
    bool isUser() const { return _isUser; }
    bool shown() const; // whether lists show it
    void setShown(bool);

    // Expressions; dates in them are written as 2018-04-27 in every language.
    std::string fromText() const;
    std::string toText() const;
    void setFromText(std::string_view);
    void setToText(std::string_view);
    bool evaluateFromText(const PKAthleteDocument&);
    bool evaluateToText(const PKAthleteDocument&);

    double metricValue(std::string_view metric) const override;
    std::map<std::string, PKAthleteRangeMetrics> metricsBySport() const;
    void setMetricsBySport(std::map<std::string, PKAthleteRangeMetrics>);
    bool isStale() const;
    void markStale();

    void encode(PKEncoder&) const override;
    bool decode(std::string_view bytes) override;

private:
    PKDateRange _dates;
    bool _isUser = false;
    bool _shown = false;
    bool _stale = true;
    std::string _fromText;
    std::string _toText;
    std::map<std::string, PKAthleteRangeMetrics> _metrics;
};

std::string athleteRangeTagDisplayName(std::string_view tag);
