#pragma once

#include "core/objects/PKThread.h"
#include "core/time/PKDate.h"

#include <map>
#include <memory>
#include <vector>

class PKAthleteCacheItem;
class PKDocumentBase;
class PKHomeDocument;
class PKMailbox;

// Fills a blank document from an older athlete or application file. It gets the bytes and never the path, so
// that no save can reach the older folder.
[[nodiscard]] bool loadOlderFile(PKDocumentBase&, std::string_view path, std::string& error);

struct UpgradeFailures {
    std::vector<std::string> athletes;
    unsigned files = 0;

    std::string message(std::string_view olderFolder) const; // empty when all went well
};

// For a library that has just been opened; empty unless the program was killed during its upgrade.
std::string interruptedUpgradeMessage(const PKHomeDocument&);

// Makes an athlete of each one whom the home document lists from the older product, and copies her workouts
// into the Import folder. The older folder is only ever read. It does not quit midway: nothing would bring
// the rest later.
class PKUpgradeZEQ3Thread final : public PKThread {
public:
    // On the thread of the user interface: shows the progress dialog.
    explicit PKUpgradeZEQ3Thread(std::string_view olderFolder);
    void run() override;

private:
    struct OlderAthlete;
    using FileNames = std::map<std::string, std::string>; // without ".dat", by the names that stand in them
    using Weights = std::map<PKDate, double>;

    FileNames namesOfAthleteFiles() const;
    OlderAthlete findFiles(std::shared_ptr<const PKAthleteCacheItem>, const FileNames&) const;
    void upgradeAllAthletes(PKHomeDocument&);
    [[nodiscard]] bool doUpgradeAthlete(PKHomeDocument&, const OlderAthlete&, std::string& error);
    Weights copyWorkouts(const OlderAthlete&, std::string_view uniqueName);
    void noteFailedFile(std::string_view path, std::string_view reason);
    void setFilesDone(size_t);

    std::string _olderFolder;
    std::shared_ptr<PKMailbox> _page;
    std::string _defaultLogin;
    size_t _filesDone = 0;
    UpgradeFailures _failures;
};
