#pragma once

#include "core/objects/PKThread.h"
#include "panels/details/PKAthleteMetric.h"
#include "widgets/dialogs/PKDialogPageBase.h"

#include <map>
#include <optional>
#include <set>

class PKAthleteDocument;
class PKDocumentBase;

// What the pages of an athlete and of a workout have in common. Each shows a document that a sync or an
// import may change at any time, and stores an entry when it completes. Only what the user changed is stored,
// and only what he is not typing in is refilled. Without a document a page shows its widgets and does
// nothing.
class PKDetailsPage : public PKDialogPageBase {
public:
    const PKActionMap& actionMap() const override;
    bool sendAction(std::string_view sender, std::string_view action, std::string_view argument) override;
    void onUpdate(int noticeFlags, const PKObject* hint) override;

protected:
    struct Lines {
        int fewest;
        int most;
    };
    struct Look {
        int arrowColumn; // in the title row of a group
        Lines levels;
    };
    PKDetailsPage(PKCustomWidget* frame, Look);

    // Following the document (PKDetailsPage.cpp)
    virtual PKDocumentBase* document() const = 0;
    virtual PKAthleteDocument* athlete() const = 0; // null for a workout on its own
    virtual std::vector<PKAthleteMetric> buildMetricRows() const = 0; // those that the document calls for now
    virtual std::string layoutText() const = 0;
    virtual void prepareWidgets() = 0; // after they were built
    virtual void showEntries() = 0; // also when an edit has ended
    virtual void showDetails() = 0; // all the rest
    // Answers whether it was an action of that row.
    virtual bool handleMetricAction(const PKAthleteMetric&, std::string_view sender, std::string_view action)
        = 0;
    void refreshFromDocument();
    const std::vector<PKAthleteMetric>& metricRows() const { return _metricRows; }
    static std::string paneDocumentPath(const PKWidgetBase&); // empty outside a pane
    static void setViewSetting(std::string_view group, std::string_view key, std::string_view value);
    // The widget of that name in the layout.
    template <class Widget> Widget& widgetNamed(std::string_view name) const
    {
        return dynamic_cast<Widget&>(*childNamed(name));
    }

    // The field "tags" (PKDetailsPage.cpp)
    virtual PKTagSet knownTags() const = 0;
    void showTags(const PKTagSet&);
    // The document's tags with what the user added and removed; nothing when they are the same.
    std::optional<PKTagSet> takeEditedTags(const PKTagSet& stored);

    // Heights and groups (placing.cpp). The action "clicked" of a group opens or closes it.
    virtual std::string groupSettingKey() const = 0;
    virtual bool movesAllColumns(const PKDialogItem&) const = 0; // else only what lies right below it
    void sizeToContent(std::string_view name, Lines);
    void setGroupExpanded(std::string_view group, bool);

    // "zonespulldown" and "zones" (trainingLevels.cpp)
    virtual std::string schemeSettingKey() const = 0;
    virtual PKDate levelsDay() const = 0;
    virtual void setLevelsVisible(bool);
    void calculateLevels();

private:
    void parseLayout() override;
    void rebuild();
    void onInitialUpdate(std::string_view);
    void onRowsChanged(std::string_view) { refreshFromDocument(); }
    bool dispatch(std::string_view sender, std::string_view action, std::string_view argument);
    template <class Operation> void show(Operation);
    void catchUp();
    void suggestTags(std::string_view typed);
    void sizeTagsToContent(std::string_view = {});

    const PKDialogItem* groupAround(const PKDialogItem&) const;
    float growthOf(const PKDialogItem&) const;
    void placeWidgets();
    void fitPageHeight();

    void showLevelsSchemes();
    void chooseLevelsScheme(std::string_view scheme);
    void showLevels(std::string_view answer);

    const Look _look;
    std::vector<PKAthleteMetric> _metricRows; // those on the page
    bool _isShowing = false;
    std::set<std::string, std::less<>>
        _unstored; // entries that the user has changed since they last completed
    PKTagSet _shownTags;

    std::map<std::string, float, std::less<>> _heights; // of widgets whose height is no longer the layout's
    std::map<std::string, bool, std::less<>> _expanded; // by group

    std::string _listedSchemesKey;
    unsigned _levelsRequest = 0;
    PKRunningThread _levelsThread;
};
