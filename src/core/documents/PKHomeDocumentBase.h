#pragma once

#include "core/documents/PKDocumentBase.h"
#include "core/documents/PKPanelConfig.h"

class PKDevice;

// What the core asks of the home document. PKHomeDocument, in the athlete room, implements it.
class PKHomeDocumentBase : public PKDocumentBase {
public:
    virtual void becameLibrary() { } // the application has taken it as its library
    virtual std::string importFolder() = 0;
    virtual std::string chartLibraryFolder(std::string_view documentKind) = 0; // empty: the library itself
    virtual void addKnownDevice(const PKDevice&) = 0;
    // The athlete's unique name, or empty.
    virtual std::string findAthleteByDevice(
        std::string_view manufacturer, std::string_view model, std::string_view serialNumber) const = 0;
    virtual size_t athleteCount() const = 0;
    virtual int weekStart() const { return 1; } // 0 is Sunday, 1 Monday
    virtual std::vector<std::string> athleteNames() const { return {}; } // display names, in the list's order
    virtual std::string anonymousId() const = 0;
    // Writes into the running session's usage record, if there is one.
    virtual void setRunRecordValue(std::string_view key, std::string_view value) = 0;
    // The index of chart tags. The caller holds the update mutex.
    virtual void setChartTags(std::string_view documentKind, std::string_view fileName, const PKTagSet&) = 0;
};
