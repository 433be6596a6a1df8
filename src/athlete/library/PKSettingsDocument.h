#pragma once

#include "athlete/library/PKChartLibraryItem.h"
#include "core/documents/PKSettingsDocumentBase.h"
#include "core/time/PKDateTime.h"

// The settings of this machine: where the data store is, how the program looks, the cloud charts it has
// fetched.
class PKSettingsDocument : public PKSettingsDocumentBase {
public:
    PKSettingsDocument();

    std::string dataLocation() const override;
    void setDataLocation(std::string_view);
    // For the next start. The library that is open stays where it is, and so does dataLocation.
    std::string nextDataLocation() const;
    void setNextDataLocation(std::string_view);
    std::string homeDocumentPath() const;
    bool isInDataStore(std::string_view path) const override;
    unsigned crashCounter() const override;
    void setCrashCounter(unsigned) override;
    bool hasCrashedOften() const; // as it was at load
    int appearance() const override;
    void setAppearance(int);
    bool nativeAppearance() const;
    void setNativeAppearance(bool);
    PKDateTime lastUpdateCheck() const; // universal
    void setLastUpdateCheck(const PKDateTime&);
    std::string lastOpenFolder() const; // where files were chosen last; empty at first
    void setLastOpenFolder(std::string_view);

    // An empty item when there is none yet.
    PKChartLibraryItem libraryItem(std::string_view documentKind, std::string_view fileName) const;
    void setLibraryItem(std::string_view documentKind, std::string_view fileName, const PKChartLibraryItem&);
    std::string cloudLibraryFolder(std::string_view documentKind) const;
    // New and changed cloud charts that nobody has looked at yet. Counting does not mark the document
    // modified.
    uint32_t newLibraryChartCount(std::string_view documentKind) const;
    void setNewLibraryChartCount(std::string_view documentKind, uint32_t);

    // The main window's place, in the platform's own form; null at first.
    std::unique_ptr<PKObject> windowState() const;
    void setWindowState(const PKObject&);

    void clearDocument() override;
    bool loadDocument(PKReader&, std::string_view fileType, std::string& error) override;
    bool writeDocument(PKWriter&) override;
    bool takeEdits(PKDocumentBase& version, const std::function<bool()>& isUntouched) override;

private:
    template <class Value> Value value(Value PKSettingsDocument::*member) const;
    template <class Value> void setValue(Value PKSettingsDocument::*member, Value value);
    bool decodeRecord(std::string_view record);

    std::string _dataLocation;
    std::string _nextDataLocation; // the one in the file
    unsigned _crashCounter = 0;
    bool _hasCrashedOften = false;
    int _appearance = 0;
    bool _nativeAppearance = false;
    PKDateTime _lastUpdateCheck;
    std::string _lastOpenFolder;
    std::atomic<uint32_t> _newAthleteCharts { 0 };
    std::atomic<uint32_t> _newWorkoutCharts { 0 };
    PKChartLibraryItems _libraryItems;
    std::string _windowState; // encoded
    std::string _createdBuild;
};

// Called at start-up, so that the document store can open settings.
void registerSettingsDocumentKind();
