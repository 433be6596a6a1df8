#pragma once

#include "chartlibrary/config/series/UnitsFollower.h"
#include "core/documents/OpenedDocument.h"
#include "core/documents/PKChartDocument.h"
#include "widgets/PKWidgetBase.h"

class PKAthleteDocument;
class PKGraphConfig;

// The chart that a dialog edits, with the documents that must stay open meanwhile. Its widget may be deleted
// at any time, and the user may close the chart elsewhere.
class ConfiguredChart {
public:
    // Answers whether it changed anything.
    using Edit = std::function<bool(PKPanelConfig&)>;

    ConfiguredChart(PKWidgetBase& dialog, PKWidgetBase* chartWidget, const PKChartDocument&);
    ~ConfiguredChart();

    PKChartDocument& document() const { return *_chart; }
    PKAthleteDocument* athlete() const { return _athlete.get(); } // these three may be null
    PKDocumentBase* shownDocument() const { return _shown.get(); }
    PKWidgetBase* widget() const { return _widget.get(); }
    std::string sportGroup() const; // empty for an athlete's chart
    UnitsFollower& units() { return _units; }

    // A copy as the widget draws it: with the units keys of the user's system.
    std::unique_ptr<PKPanelConfig> definition() const;
    std::unique_ptr<PKGraphConfig> graph() const; // null if it is no chart

    // False once somebody has deleted the chart's file: the dialog is about to end then, and stores nothing.
    [[nodiscard]] bool isStillOpen();
    // Lets the edit change a copy of the definition, which then takes its place and is saved. A widget that
    // hears the notices may end the dialog, and this object with it.
    bool change(const Edit&, int furtherNotice = 0);
    void notify(int notice, std::unique_ptr<PKObject> hint) const;
    // From now on notices are posted, not sent: the widgets around the dialog are half destroyed.
    void postNotices() { _postsNotices = true; }

    void saveChanges();
    bool renewPicture(); // of a chart that was changed; false when the old one stays

private:
    PKWidgetBase& _dialog;
    PKWeakPointer<PKWidgetBase> _widget;
    OpenedDocument<PKAthleteDocument> _athlete;
    OpenedDocument<PKDocumentBase> _shown;
    OpenedDocument<PKChartDocument> _chart;
    UnitsFollower _units;
    bool _wasChanged = false;
    bool _postsNotices = false;
};
