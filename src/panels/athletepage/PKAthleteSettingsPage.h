/*
 * Declares the page that shows and edits one athlete. The private overrides supply PKDetailsPage
 * with the document, the layout and the setting keys; the other methods are handlers and helpers,
 * grouped by the source file that defines them. _athlete is set in the constructor, and the
 * overrides for document, layout and keys all work on it.
 */
#pragma once

#include "athlete/document/PKAthleteDocument.h"
#include "core/documents/OpenedDocument.h"
#include "panels/details/PKDetailsPage.h"

class PKVirtualGridWidget;

// Who an athlete is, her devices and training levels, and her settings over time.
class PKAthleteSettingsPage : public PKDetailsPage {
public:
    explicit PKAthleteSettingsPage(PKCustomWidget* frame); // of the athlete that the pane shows

    const PKActionMap& actionMap() const override;
    void setVisible(bool) override;
    bool validate() override;

private:
    // PKAthleteSettingsPage.cpp
    PKDocumentBase* document() const override { return athlete(); }
    // Can be null: buildMetricRows tests for that before it asks about sports.
    PKAthleteDocument* athlete() const override { return _athlete.get(); }
    std::vector<PKAthleteMetric> buildMetricRows() const override;
    std::string layoutText() const override;
    void prepareWidgets() override;
    void prepareGroup(const std::string& name);
    void showDetails() override;
    // Needs an open athlete. The directory keeps the settings of athletes apart, and the suffix
    // keeps these apart from those under schemeSettingKey.
    std::string groupSettingKey() const override { return _athlete->relativeDirectory() + "|visible"; }
    bool movesAllColumns(const PKDialogItem&) const override { return true; }
    std::string schemeSettingKey() const override { return _athlete->relativeDirectory() + "|zones"; }
    PKDate levelsDay() const override { return PKDate::today(); }

    // personalFields.cpp
    void showEntries() override;
    void showPhoto(const std::string& fileName);
    void showServiceLink(const PKAthleteFields&);
    // The member pointer says which field to store. Value is deduced from both arguments, so their
    // types must match exactly: for a std::string field a std::string_view has to be converted
    // first.
    template <class Value> bool storeField(Value PKAthleteFields::*, const Value&);
    void storeFirstName(std::string_view);
    void storeLastName(std::string_view);
    void storeGender(std::string_view);
    void storeBirthDate(std::string_view);
    void storeTags(std::string_view);
    PKTagSet knownTags() const override;
    void linkServiceAthlete(std::string_view);
    void onPhotoClicked(std::string_view);

    // metricHistory.cpp
    void prepareMetricRow(const PKAthleteMetric&);
    void showMetricHistory(const PKAthleteMetric&);
    bool handleMetricAction(
        const PKAthleteMetric&, std::string_view sender, std::string_view action) override;
    void onMetricSelectionChanged(const PKAthleteMetric&);
    void onMetricEdited(const PKAthleteMetric&);
    void showChangedHistory(const PKAthleteMetric&);
    void addMetricValue(const PKAthleteMetric&);
    void deleteMetricValue(const PKAthleteMetric&);
    PKVirtualGridWidget& metricGrid(const PKAthleteMetric&) const;

    // devices.cpp
    void prepareDevices();
    void showDevices(const std::vector<PKDevice>&);
    void onDeleteDevice(std::string_view tag);

    // Column 0 holds the caption and column 1 the gap before the value.
    static constexpr int valueColumn = 2; // in the title row of a group

    OpenedDocument<PKAthleteDocument> _athlete;
    // Empty again after each prepareWidgets.
    std::optional<std::string> _shownPhoto; // its path, size and time
};
