#pragma once

#include "core/app/PKDevice.h"
#include "core/documents/PKPanelConfig.h"
#include "core/text/numbers.h"
#include "core/time/PKDateTime.h"

#include <map>
#include <vector>

class PKAthleteDocument;

// What the home document knows of an athlete without opening her document. Handed out as
// std::shared_ptr<const PKAthleteCacheItem>: an update puts a new item in place, nobody changes one.
class PKAthleteCacheItem : public PKObject {
public:
    std::string relativePath; // "Ann_Smith/Ann_Smith.zeq4athlete"
    std::string firstName;
    std::string lastName;
    PKDate birthDate;
    PKTagSet tags;
    std::vector<std::string> sports;
    std::vector<PKDevice> devices; // identities only
    std::string serviceLoginName;
    int serviceAthleteId = 0;
    PKDateTime lastFullSync;
    PKDateTime lastQuickSync;
    std::map<std::string, double, std::less<>> metrics; // "metric_ctl" ...
    PKDate metricsDay;
    double weight = missingValue; // today's
    double height = missingValue;
    double thresholdPower = missingValue;
    uint32_t unreadCount = 0;
    std::string complianceKey;
    bool visited = false;
    PKDateTime fileTime; // universal

    std::string athleteName() const;
    std::string uniqueName() const; // the folder
    std::string path() const;
    PKDateTime lastSync() const;
    double metricValue(std::string_view metric) const;
    void updateFromDocument(const PKAthleteDocument&, const PKDateTime& fileTime);

    void encode(PKEncoder&) const override;
    bool decode(std::string_view bytes) override;
};
