#pragma once

#include "charts/PKChartPane.h"
#include "support/TestWindowApp.h"

// A window that is a pane and nothing more: a test sets what the lists would have selected, and reads what
// charts and panels asked for. The document must stay open while the pane shows it.
class TestPane : public ShownWindow, public PKChartPane {
public:
    explicit TestPane(PKDocumentBase* = nullptr, PKSize = { 800, 500 });
    ~TestPane() override;

    // Makes the panel as a view does, as large as the pane, and tells it to build. Null for a kind whose room
    // is not registered.
    PKCustomWidget* show(const PKPanelConfig&);

    PKDocumentBase* document() const override { return shownDocument; }
    PKAthleteDocument* currentAthleteDocument() const override;
    std::vector<std::string> selectedRanges() const override;
    void addRangeToSelection(std::string_view key) override;
    std::vector<std::string> selectedSportTypes() const override;
    void setRememberedSelection(std::string_view key) override { rememberedSelection = key; }
    bool isWorkedIn() const override { return false; }
    PKChartCursor cursor() const override { return _cursor; }
    void setCursor(const PKChartCursor& cursor) override { _cursor = cursor; }
    bool isCursorTracking() const override { return _isCursorTracking; }
    void setCursorTracking(bool isTracking) override { _isCursorTracking = isTracking; }
    void selectChartTab(std::string_view fileName) override { selectedTab = fileName; }
    void openLink(std::string_view link) override { openedLinks.emplace_back(link); }
    void sendNotice(int flags, const PKObject* hint = nullptr) override;

    PKDocumentBase* shownDocument;
    std::vector<std::string> ranges; // at first "all" of a workout, the last 90 days of an athlete
    std::vector<std::string> sportFilter; // empty: none

    std::string rememberedSelection;
    std::string selectedTab;
    std::vector<std::string> openedLinks;
    TestApp::Notices notices; // with the text of a PKStringObject, or the value of a PKStringPair

private:
    PKChartCursor _cursor;
    bool _isCursorTracking = true;
};
