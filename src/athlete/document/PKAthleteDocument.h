#pragma once

#include "athlete/PKAthleteRangeItem.h"
#include "athlete/PKWorkoutList.h"
#include "core/app/PKDevice.h"
#include "core/documents/PKDocumentUpdates.h"
#include "expression/PKAthleteDocumentBase.h"

#include <functional>
#include <mutex>
#include <set>

class PKChartDocument;
class PKDatedValues;
class PKExprCacheDocument;
class PKPanelConfig;
class PKProgressHint;

struct PKAlertLimits {
    double alertLow = missingValue;
    double alertHigh = missingValue;
    double warningLow = missingValue;
    double warningHigh = missingValue;
};

// The plain fields of an athlete.
struct PKAthleteFields {
    std::string firstName;
    std::string lastName;
    std::string gender = "male";
    PKDate birthDate;
    PKTagSet tags;
    std::string photoFileName; // inside her folder

    std::string serviceLoginName; // whose account sees her
    int serviceAthleteId = 0; // 0 none, -1 by name
    std::string serviceFirstName;
    std::string serviceLastName;
    std::string serviceUserName;
    int serviceUserType = 0;
    // As the service last had them, for finding out which side changed.
    std::string serviceFirstNameSeen, serviceLastNameSeen, serviceGenderSeen, serviceBirthdaySeen,
        servicePhotoUrlSeen;
    PKDateTime lastFullSync;
    PKDateTime lastQuickSync;
    std::set<PKDate> daysToSyncAgain; // of workouts that the last sync had to leave
    std::vector<int> deletedServiceWorkoutIds;
    // Records that are still to be deleted on the service, with the last modification that was known here;
    // empty when none was.
    std::map<int, std::string> deletionsToSend;

    double ctlConstant = 42;
    double atlConstant = 7;
    double rampConstant = 21;
    PKAlertLimits ctlLimits { 25, 145, 40, 130 };
    PKAlertLimits atlLimits { 10, 100, 20, 90 };
    PKAlertLimits tsbLimits { -30, 30, -25, 25 };
    PKAlertLimits rampLimits { 0, 5, 1, 4 };
    std::vector<PKDevice> devices;
};

// Daily fitness and fatigue from the first workout to 90 days ahead.
struct PKLoadTable {
    uint32_t firstDay = 0;
    std::vector<double> ctl;
    std::vector<double> atl;
};

// An athlete: her settings over time, the list of her workouts, her ranges, charts and metrics. Every
// operation takes the update mutex for itself and answers copies or immutable items.
class PKAthleteDocument : public PKAthleteDocumentBase {
public:
    using Ranges = std::vector<std::shared_ptr<PKAthleteRangeItem>>;

    PKAthleteDocument();
    ~PKAthleteDocument() override;

    // Fields (athleteFields.cpp)
    PKAthleteFields fields() const;
    void editFields(const std::function<void(PKAthleteFields&)>&); // marks the document modified
    std::string athleteName() const;
    PKPersonName personName() const override;
    PKPersonName noteAuthor() const override;
    std::string gender() const override;
    PKDate birthDate() const override;
    PKTagSet tagSet() const;
    void removeDevice(const PKDevice&); // the caller marks the document modified

    // Settings over time (athleteFields.cpp)
    double datedValue(std::string_view key, const PKDate&, bool exact = false) const override;
    void setDatedValue(double value, std::string_view key, const PKDate&);
    bool removeDatedValue(std::string_view key, const PKDate&);
    PKDataFrame datedValues(std::string_view key) const; // "date" and the variable
    PKAthleteValues valuesOn(const PKDate&) const;
    void fillDefaultSettings();

    // Workouts (cachedWorkouts.cpp)
    PKWorkouts workouts() const;
    size_t countWorkouts() const;
    PKDate firstWorkoutDate() const override;
    PKDate lastWorkoutDate() const override;
    std::shared_ptr<const PKWorkoutCacheItem> findWorkoutByDateTime(const PKDateTime&) const;
    std::shared_ptr<const PKWorkoutCacheItem> findWorkoutByPath(std::string_view relativePath) const;
    void visitWorkouts(
        const PKRangeItemBase*, const std::function<void(const PKListedWorkout&)>&) const override;
    // Changes whenever a workout or a dated value does: what was derived under another stamp is stale.
    uint64_t contentStamp() const;
    uint64_t levelsStamp(const PKDate&) const override;
    void safeRemoveWorkoutFromCache(std::string_view relativePath);
    uint32_t setWorkoutRead(std::string_view relativePath); // all when empty; how many changed
    std::vector<std::string> sportTypesInUse() const;
    bool isSportTypeInUse(std::string_view) const;
    PKTagSet workoutTags() const;
    PKWorkoutDocument* newWorkoutDocument(const PKDateTime& start);
    // Brings the list up to date with the files in her folder; whether it changed.
    enum class FilesToRead { NewOrChanged, New };
    bool updateWorkoutCache(PKThread*, PKProgressHint&, FilesToRead = FilesToRead::NewOrChanged);
    void forceRecalculate();

    // Ranges (athleteRanges.cpp)
    Ranges ranges() const;
    std::string newRangeId();
    std::string uniqueRangeName() const;
    bool addAthleteRange(std::shared_ptr<PKAthleteRangeItem>);
    bool deleteRangeByTag(std::string_view id);
    void deleteAllRanges();
    void addDefaultAthleteRanges();
    std::vector<std::string> rangeTags() const;
    std::shared_ptr<PKRangeItemBase> findRange(std::string_view id) const override;
    std::shared_ptr<PKAthleteRangeItem> findRangeByName(std::string_view displayName) const;
    std::shared_ptr<PKRangeItemBase> transientRange() const override;
    void setTransientRange(double start, double length) override;
    std::unique_ptr<PKRangeItemBase> makeRange(double start, double length) const override;
    void calculateRangeMetrics(PKAthleteRangeItem&) const;
    void invalidateRangesContaining(const PKDateTime&);

    // Metrics (athleteMetrics.cpp)
    double metricValue(std::string_view metric) const; // today's
    std::map<std::string, double, std::less<>> metrics() const;
    PKDate metricsDay() const;
    std::shared_ptr<const PKLoadTable> loadTable() const;
    double loadConstant(std::string_view name) const override;
    double dailyValue(std::string_view name, const PKDate&) const override;

    // Charts (athleteCharts.cpp)
    std::vector<std::string>* chartNames(std::string_view kind, std::string_view sportGroup) override;
    std::string chartsFolder(std::string_view kind, std::string_view sportGroup) const;
    // Whether the file of her chart is missing although her disk is there
    bool isChartDeleted(std::string_view path) const;
    PKChartDocument* openChartDocument(
        std::string_view kind, std::string_view sportGroup, std::string_view file);
    // The charts, those that they link, and so on; each once, as they may link in circles. The links of one
    // chart can be left out.
    std::vector<std::string> withLinkedCharts(std::string_view kind, std::string_view sportGroup,
        const std::vector<std::string>& charts, std::string_view chartWithoutLinks = {});
    bool checkoutChartTop(std::string_view kind, std::string_view sportGroup, std::string_view file);
    PKChartDocument* addChartDocument(std::string_view kind, std::string_view sportGroup,
        std::string_view name, const PKPanelConfig& definition, std::string_view anchor);
    bool deleteChartDocument(
        std::string_view kind, std::string_view sportGroup, std::string_view file, bool force);
    [[nodiscard]] bool renameChart(std::string_view kind, std::string_view sportGroup,
        std::string_view oldName, std::string_view newName);
    void installDefaultCharts();

    // Results of expressions over sampled data, kept from run to run (expressionCaches.cpp).
    PKExprCacheDocument* getExprCache(std::string_view expression, std::string& handle);

    std::string documentType() const override;
    std::string documentTitle() const override;
    std::string documentKey() const override;
    void documentOpened() override;
    void closeDocument(std::string_view handle, const PKOpener& = {}) override;
    void clearDocument() override;
    bool loadDocument(PKReader&, std::string_view fileType, std::string& error) override;
    bool writeDocument(PKWriter&) override;
    bool takeEdits(PKDocumentBase& version, const std::function<bool()>& isUntouched) override;
    void joinBookkeeping(const PKDocumentBase& version) override;
    void joinDeletions(const PKDocumentBase& version) override;
    void startUpdateDocument() override;
    void updateDocument(PKThread*) override;
    void updateFromChildDocument(PKDocumentBase&) override;
    bool quitThreadsNoWait() override;
    bool isUpdating() const { return !_updates.isIdle(); }

    std::unique_ptr<PKDataFrame> evaluateExpression(PKThread*, const PKRangeItemBase*,
        const std::vector<std::string>& selection, std::string_view text) override;

private:
    struct Contents; // athleteContents.h
    using Metrics = std::map<std::string, double, std::less<>>;

    bool changeDatedValues(const std::function<bool(PKDatedValues&)>&);
    uint32_t changeWorkouts(const std::function<PKWorkouts::Item(const PKWorkouts::Item&)>&);
    std::map<std::string, PKFileAttributes> workoutFiles(PKThread*) const;
    bool cacheWorkout(const PKWorkoutDocument&, bool isSaved = true);
    void startUpdateForWorkouts(); // mostly waits while updates are held
    bool hasWaitedLong();
    // Works out what charts and metrics ask of its samples while the workout is in memory
    // (expressionCaches.cpp).
    void keepSampledResults(PKWorkoutDocument&, PKThread* = nullptr);
    void refreshLoads();
    void refreshSports();
    void refreshRanges();
    bool refreshMetrics(PKThread*); // whether they have changed
    // Metrics of the power-duration model and of the best powers, over her sampled workouts
    // (powerMetrics.cpp). Without an answer the old ones stay.
    void computePowerMetrics(PKThread*, Metrics&);
    bool decodeRecord(std::string_view record);
    // Charts and caches stay open as long as anything but charts and caches has the athlete open.
    void keepOpen(PKDocumentBase&, std::string_view handle);

    std::unique_ptr<Contents> _contents;
    std::mutex _listingTurn; // taken before every other
    PKDocumentUpdates _updates { *this };
};

// Called at start-up, so that the document store can open athletes.
void registerAthleteDocumentKind();
