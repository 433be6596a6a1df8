#pragma once

#include "athlete/library/PKAthleteCacheItem.h"
#include "athlete/library/PKChartLibraryItem.h"
#include "athlete/library/PKCobaltMeadowsAccount.h"
#include "core/documents/PKDocumentUpdates.h"
#include "core/documents/PKHomeDocumentBase.h"
#include "core/keys.h"
#include "core/text/PKStringPairs.h"

#include <mutex>

// What the windows of one kind remember, kept in the home document. A change waits for the next save of the
// document, unless that is marked modified.
class PKViewSettings {
public:
    std::string valueForKey(std::string_view key) const; // empty when there is none
    void setValueForKey(std::string_view key, std::string_view value);

private:
    friend class PKHomeDocument;
    PKViewSettings(PKMutex* mutex, PKStringPairs& pairs)
        : _mutex(mutex)
        , _pairs(pairs)
    {
    }
    PKMutex* _mutex;
    PKStringPairs& _pairs;
};

// The library: its athletes, and what holds for all of them. Every operation takes the update mutex for
// itself and answers copies or immutable items.
class PKHomeDocument : public PKHomeDocumentBase {
public:
    using Athletes = std::vector<std::shared_ptr<const PKAthleteCacheItem>>;

    PKHomeDocument();
    ~PKHomeDocument() override;

    // Choices (homeFields.cpp)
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

    // In the chosen system of units
    const PKUnits& unitsForVariable(std::string_view variable) const override;
    const PKUnits& unitsWithTag(std::string_view unitsKey) const override;
    const PKUnits& unitsByName(std::string_view label) const;

    // Athletes (homeAthletes.cpp)
    Athletes athletes() const; // by last name, first name and folder
    size_t athleteCount() const override;
    std::vector<std::string> athleteNames() const override;
    // Makes her folder, document and charts; null with the reason in the handle.
    PKAthleteDocument* addAthlete(std::string_view lastName, std::string_view firstName, std::string& handle);
    PKAthleteDocument* newAthleteDocument();
    // Puts an athlete into the list, in place of another item or of the one with the same folder. Answers
    // whether it is news.
    bool setAthlete(PKAthleteCacheItem, const PKAthleteCacheItem* replaced = nullptr);
    // The name of a folder that nobody uses, or of one that only an athlete's workouts are left in; empty
    // when there is none.
    std::string assignUniqueAthleteDirectory(std::string_view lastName, std::string_view firstName) const;
    std::string athletePathFromUniqueName(std::string_view uniqueName) const; // empty when unknown
    // The athlete whose folder holds the path, absolute or relative to the library's; or null.
    std::shared_ptr<const PKAthleteCacheItem> findAthleteByPath(std::string_view path) const;
    std::string findAthleteByDevice(
        std::string_view manufacturer, std::string_view model, std::string_view serialNumber) const override;
    PKTagSet athleteTags() const;
    // She leaves the list at once. Until moveAthleteToTrash has moved her folder, no scan brings her back.
    void safeRemoveAthleteFromCache(std::string_view relativePath);
    // Whether the flag changed. Showing an athlete sets it, a change of one of her workouts clears it.
    bool setAthleteCacheFlag(std::string_view path, bool visited);
    // Waits until nothing in her folder is open. When that fails she is back in the list.
    [[nodiscard]] bool moveAthleteToTrash(std::string_view relativePath, std::string& error);
    bool updateAthleteList(PKThread*); // whether it changed

    // Devices, accounts, links, views (homeFields.cpp)
    void addKnownDevice(const PKDevice&) override;
    bool serviceAccount(std::string_view userName, PKCobaltMeadowsAccount&) const;
    std::vector<PKCobaltMeadowsAccount> serviceAccounts() const; // by user name
    // The file keeps no password. It goes to PKApp::storePassword, once this is the application's library.
    void setServiceAccount(const PKCobaltMeadowsAccount&);
    void becameLibrary() override;
    // What the older product knew of names: "Smith, Ann" here is "Smith, A." at the online service.
    std::string athleteLink(std::string_view name) const;
    void setAthleteLink(std::string_view name, std::string_view serviceName);
    // Good while the document is open.
    PKViewSettings viewSettings(std::string_view group);

    // Folders and charts (homeFolders.cpp)
    std::string importFolder() override; // empty when it cannot be made
    std::string chartLibraryFolder(std::string_view documentKind) override;
    void copyDefaultChartLibrary();
    // Gives the default charts to a library that is older than these or whose copying was cut short, and to
    // each athlete who has none.
    void fillEmptyChartLibrary();
    // An empty item when there is none yet.
    PKChartLibraryItem libraryItem(std::string_view documentKind, std::string_view fileName) const;
    void setLibraryItem(std::string_view documentKind, std::string_view fileName, const PKChartLibraryItem&);
    void setChartTags(std::string_view documentKind, std::string_view fileName, const PKTagSet&) override;

    // Records of how the program runs, for its maker, when the user allows it (usageRecords.cpp)
    void addUsageRecord(); // of this run; then those of earlier ones are posted
    void setRunRecordValue(std::string_view key, std::string_view value) override;
    std::string usageInfoJson(); // without this run; empty when there is nothing to post
    void purgeUsageInfo(); // exactly the records last asked for

    // The file (homeFile.cpp)
    std::string documentType() const override;
    void clearDocument() override;
    bool loadDocument(PKReader&, std::string_view fileType, std::string& error) override;
    bool writeDocument(PKWriter&) override;
    bool takeEdits(PKDocumentBase& version, const std::function<bool()>& isUntouched) override;

    // Updates (homeAthletes.cpp)
    void startUpdateDocument() override;
    void updateDocument(PKThread*) override;
    void updateFromChildDocument(PKDocumentBase&) override;
    bool quitThreadsNoWait() override;

private:
    struct Choices {
        std::string syncMode = "manualsync";
        bool usageReporting = true;
        std::string chartSetLevel = std::string(Setting::beginner);
        std::string anonymousId;
        PKDateTime lastSyncAttempt;
    };
    template <class Value> Value choice(Value Choices::*member) const;
    template <class Value> void setChoice(Value Choices::*member, Value value);
    bool decodeRecord(std::string_view record);
    std::string folderNameOf(std::string_view path) const;
    bool cacheAthlete(const PKAthleteDocument&);
    bool isLeaving(std::string_view relativePath) const;
    [[nodiscard]] bool moveFolderToTrash(const std::string& folder, std::string& error) const;

    // Atomic, as every shown number asks for them, also under the locks of other documents.
    std::atomic<int> _unitSystem;
    std::atomic<int> _weekStart;
    Choices _choices;
    Athletes _athletes;
    Athletes _leavingAthletes; // on their way to the trash
    std::mutex _listingTurn; // taken before every other
    std::vector<PKDevice> _knownDevices;
    std::map<std::string, PKCobaltMeadowsAccount, std::less<>> _accounts; // by user name
    PKStringPairs _athleteLinks;
    std::map<std::string, PKStringPairs> _viewSettings; // entries stay where they are
    PKChartLibraryItems _libraryItems;
    std::vector<PKStringPairs> _usageRecords; // of earlier runs
    PKStringPairs _runRecord; // empty unless this run is recorded
    size_t _postedRecords = 0;
    std::string _createdBuild;
    PKRunningThread _usageThread;
    PKDocumentUpdates _updates { *this };
};

// The view settings of the open library. Without one nothing is stored.
std::string storedViewSetting(std::string_view group, std::string_view key);
// Stores a view setting of the open library, which is saved only when the value is a new one.
void storeViewSetting(std::string_view group, std::string_view key, std::string_view value);

std::string trashFolderForDocument(const PKDocumentBase&); // whether it is there or not

// Called at start-up, so that the document store can open libraries.
void registerHomeDocumentKind();
