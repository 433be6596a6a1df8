#pragma once

#include "athlete/PKAthleteCacheItem.h"
#include "athlete/PKChartLibraryItem.h"
#include "athlete/PKCobaltMeadowsAccount.h"
#include "core/PKAllUnits.h"
#include "core/PKDocumentUpdates.h"
#include "core/PKHomeDocumentBase.h"
#include "core/PKStringPairs.h"

// The library: its athletes, and what holds for all of them. Every operation takes the update mutex for
// itself and answers copies or immutable items.
class PKHomeDocument : public PKHomeDocumentBase {
public:
    using Athletes = std::vector<std::shared_ptr<const PKAthleteCacheItem>>;

    PKHomeDocument();
    ~PKHomeDocument() override;

    // Choices (fields.cpp)
    int unitSystem() const; // 0 English, 1 metric
    void setDefaultUnitsSystem(int);
    int weekStart() const override; // 0 is Sunday
    void setWeekStart(int);
    std::string syncMode() const;
    void setSyncMode(std::string_view);
    bool usageReporting() const;
    void setUsageReporting(bool);
    std::string chartSetLevel() const;
    void setChartSetLevel(std::string_view);
    std::string anonymousId() const override;
    PKDateTime lastSyncAttempt() const; // universal
    void setLastSyncAttempt(const PKDateTime&);

    // Units
    void resetUnitsByVariable() override;
    const PKUnits& unitsForVariable(std::string_view variable) const override;
    const PKUnits& unitsWithTag(std::string_view unitsKey) const override;
    const PKUnits& unitsByName(std::string_view label) const;

    // Athletes (athletes.cpp)
    Athletes athletes() const;
    size_t athleteCount() const override;
    std::vector<std::string> athleteNames() const override;
    // Makes her folder, document and charts; null with the reason in the handle.
    PKAthleteDocument* addAthlete(std::string_view lastName, std::string_view firstName, std::string& handle);
    PKAthleteDocument* newAthleteDocument();
    std::string assignUniqueAthleteDirectory(std::string_view lastName, std::string_view firstName) const;
    std::string athletePathFromUniqueName(std::string_view uniqueName) const; // empty when unknown
    std::shared_ptr<const PKAthleteCacheItem> findAthleteByPath(std::string_view path) const;
    std::string findAthleteByDevice(
        std::string_view manufacturer, std::string_view model, std::string_view serialNumber) const override;
    PKTagSet athleteTags() const;
    void safeRemoveAthleteFromCache(std::string_view relativePath);
    bool setAthleteCacheFlag(std::string_view path, bool visited); // whether it changed
    [[nodiscard]] bool moveAthleteToTrash(std::string_view relativePath, std::string& error);
    bool updateAthleteList(PKThread*); // whether it changed

    // Devices, accounts, views
    void addKnownDevice(const PKDevice&) override;
    std::vector<PKDevice> knownDevices() const;
    bool serviceAccount(std::string_view userName, PKCobaltMeadowsAccount&) const;
    void setServiceAccount(const PKCobaltMeadowsAccount&);
    // Created empty. Never removed while the document is open; its own thread-safety is the caller's.
    PKStringPairs& viewSettings(std::string_view group);
    std::string viewSetting(std::string_view group, std::string_view key) const;
    void setViewSetting(std::string_view group, std::string_view key, std::string_view value);

    // Folders and charts
    std::string importFolder() override;
    std::string chartLibraryFolder(std::string_view documentKind) override;
    void copyDefaultChartLibrary();
    PKChartLibraryItem libraryItem(std::string_view documentKind, std::string_view fileName);
    void setLibraryItem(std::string_view documentKind, std::string_view fileName, const PKChartLibraryItem&);
    void setChartTags(std::string_view documentKind, std::string_view fileName, const PKTagSet&) override;

    // Usage records
    void addUsageRecord();
    void setRunRecordValue(std::string_view key, std::string_view value) override;
    std::string usageInfoJson() const; // without the running session
    void purgeUsageInfo(); // exactly the records last asked for

    std::string documentType() const override;
    void clearDocument() override;
    bool loadDocument(PKReader&, std::string_view fileType, std::string& error) override;
    bool writeDocument(PKWriter&) override;
    // The older product's data file, read by the import room.
    bool loadZEQApplicationFile(PKReader&, std::string& error);
    void startUpdateDocument() override;
    void updateDocument(PKThread*) override;
    void updateFromChildDocument(PKDocumentBase&) override;
    bool quitThreadsNoWait() override;

private:
    struct Fields;
    std::unique_ptr<Fields> _fields;
    PKAllUnits _units;
    PKUnitsByVariable _unitsByVariable;
    PKDocumentUpdates _updates { *this };
};

// A folder name made of a person's name: letters, digits and "-"; never empty.
std::string makeFileNameStem(std::string_view lastName, std::string_view firstName);
std::string trashFolderForDocument(const PKDocumentBase&);
