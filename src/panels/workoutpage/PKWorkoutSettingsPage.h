#pragma once

#include "core/documents/OpenedDocument.h"
#include "panels/details/PKDetailsPage.h"
#include "workout/document/PKWorkoutDocument.h"

// What a workout was and what was planned, what people wrote about it, and the athlete as of its day.
class PKWorkoutSettingsPage : public PKDetailsPage {
public:
    explicit PKWorkoutSettingsPage(PKCustomWidget* frame); // of the workout that the pane shows
    ~PKWorkoutSettingsPage() override;

    const PKActionMap& actionMap() const override;

private:
    // PKWorkoutSettingsPage.cpp
    PKDocumentBase* document() const override { return _workout.get(); }
    PKAthleteDocument* athlete() const override { return _workout->athleteDocument(); }
    std::vector<PKAthleteMetric> buildMetricRows() const override;
    std::string layoutText() const override;
    void prepareWidgets() override;
    void showEntries() override;
    void showDetails() override;
    std::string groupSettingKey() const override { return "visible"; }
    bool movesAllColumns(const PKDialogItem&) const override;
    void sizeDescriptionToContent(std::string_view = {});
    void sizeNotesToContent(std::string_view = {});

    // descriptiveFields.cpp
    void showSportType();
    void showSportMenu(std::string_view);
    void setSportFromMenu(std::string_view sport);
    void setDateRefused(bool);
    void storeDate(std::string_view);
    void storeText(std::string_view name, std::string PKWorkoutFields::*);
    void showTitle(const std::string&);
    void storeTitle(std::string_view);
    void storeCode(std::string_view) { storeText("code", &PKWorkoutFields::code); }
    void storeDescription(std::string_view);
    void storeTags(std::string_view);
    PKTagSet knownTags() const override;

    // totals.cpp
    enum class Total { Stress, Duration, Distance, Work };
    void showTotals(const PKWorkoutFields&);
    void showTotalHints();
    void storeTotal(Total, PKWorkoutTotals PKWorkoutFields::*);
    template <Total total> void storePlanned(std::string_view)
    {
        storeTotal(total, &PKWorkoutFields::planned);
    }
    template <Total total> void storeCompleted(std::string_view)
    {
        storeTotal(total, &PKWorkoutFields::completed);
    }
    void showValue(std::string_view name, double value, const PKUnits&, int precision = ownPrecision);
    void showHint(std::string_view name, double value, const PKUnits&, int precision = ownPrecision);

    // notes.cpp
    struct ShownNote {
        std::string id;
        std::string header; // the user's own note may have none
        std::string text;
        bool operator==(const ShownNote&) const = default;
    };
    std::vector<ShownNote> notesToShow() const; // the user's own comes last, also when he has none yet
    void showNotes();
    void storeNotes(std::string_view);
    void removeEmptyNotes();

    // athleteValues.cpp
    void showMetricRow(const PKAthleteMetric&);
    bool handleMetricAction(
        const PKAthleteMetric&, std::string_view sender, std::string_view action) override;
    void storeMetric(const PKAthleteMetric&);
    std::string schemeSettingKey() const override;
    PKDate levelsDay() const override { return _workout->startDateTime().date; }
    void setLevelsVisible(bool) override;

    OpenedDocument<PKWorkoutDocument> _workout;
    bool _isDateRefused = false;
    // What the user is editing, as it was last shown or stored
    PKDateTime _startBefore;
    std::string _descriptionBefore;
    const std::string _ownNoteId = PKApp::current()->newUUID();
    std::vector<ShownNote> _shownNotes;
    std::vector<std::string> _noteBodies; // the notes' texts in the edit, as last shown or stored
};
