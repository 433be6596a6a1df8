#pragma once

#include "core/text/numbers.h"

#include <string>
#include <string_view>
#include <vector>

class PKAthleteDocument;
class PKDocumentBase;
class PKObject;
class PKWidgetBase;

// Where the user points, for all charts of a pane. The values are those that the axes show.
struct PKChartCursor {
    double x = missingValue;
    std::string xUnitsKey;
    double y = missingValue;
    std::string yUnitsKey;

    bool operator==(const PKChartCursor&) const = default;
};

// What charts, panels and lists ask of the pane around them. User-interface thread only.
class PKChartPane {
public:
    // The widget itself or the nearest of its ancestors that is a pane; null when there is none.
    static PKChartPane* of(const PKWidgetBase&);

    virtual PKDocumentBase* document() const = 0; // an athlete or a workout; null in an empty pane
    virtual PKAthleteDocument* currentAthleteDocument() const = 0; // that athlete, or the workout's

    // The transient range is selected when the user marks it, until he selects others.
    virtual std::vector<std::string> selectedRanges() const = 0;
    virtual void addRangeToSelection(std::string_view rangeKey) = 0;
    virtual std::vector<std::string> selectedSportTypes() const = 0; // all of hers without a filter
    // The athlete or workout, by its relative path, that is listed whatever the filter says.
    virtual void setRememberedSelection(std::string_view key) = 0;
    virtual bool isWorkedIn() const = 0; // whether keys go to a chart or a page, and not to a list

    virtual PKChartCursor cursor() const = 0;
    virtual void setCursor(const PKChartCursor&) = 0; // the caller sends Notice::cursorChanged
    void clearCursor() { setCursor({}); }
    virtual bool isCursorTracking() const = 0; // false while the cursor is pinned
    virtual void setCursorTracking(bool) = 0;

    // These three may delete the widget that calls them.
    virtual void selectChartTab(std::string_view chartFileName) = 0;
    virtual void openLink(std::string_view link) = 0; // path, name, start and end, with tabs between
    // Calls onUpdate of all the pane's widgets immediately.
    virtual void sendNotice(int flags, const PKObject* hint = nullptr) = 0;

protected:
    ~PKChartPane() = default;
};
