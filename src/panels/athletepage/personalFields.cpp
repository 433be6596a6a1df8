/*
 * Moves the athlete's personal fields between the document and the settings page. showEntries()
 * fills the widgets and validate() marks the labels of entries that are missing or out of range.
 * The store methods each write one field back, most of them through storeField(), which does
 * nothing if the value is the same. Photo, service link and tags have their own ways: the photo is
 * loaded again only when its file changes, and tags are saved without an update of the document.
 */
#include "athlete/library/PKHomeDocument.h"
#include "charts/PKChartPane.h"
#include "core/app/PKNotices.h"
#include "core/documents/saveChanged.h"
#include "core/graphics/colorConstants.h"
#include "panels/athletepage/PKAthleteSettingsPage.h"
#include "panels/athletepage/serviceLinkText.h"
#include "widgets/dialogs/PKDialogHooks.h"
#include "widgets/PKStaticWidget.h"

void PKAthleteSettingsPage::showEntries()
{
    const PKAthleteFields fields = _athlete->fields();
    refillText("first", fields.firstName);
    refillText("last", fields.lastName);
    refillText("gender", fields.gender);
    refillDateTime("dob", { fields.birthDate, {} });
    showTags(fields.tags);
    validate();
}

bool PKAthleteSettingsPage::validate()
{
    constexpr uint32_t oldestAgeInDays = 36500;
    PKDetailsPage::validate();
    for (const std::string name : { "last", "first", "gender" })
        setLabelValid(name + "label", !textForName(name).empty());
    const PKDate birth = dateForName("dob");
    const PKDate today = PKDate::today();
    // The order of the two tests matters: the difference of day numbers means an age only when the
    // birth date is before today. The limit is 100 times 365 days, so with leap days it is reached
    // some weeks before the 100th birthday.
    if (birth.isSet() || !hasPendingEdit("dob")) // half a date is not wrong yet
        setLabelValid("doblabel", birth < today && today.dayNumber() - birth.dayNumber() <= oldestAgeInDays);
    return _valid;
}

void PKAthleteSettingsPage::showPhoto(const std::string& fileName)
{
    const PKApp& app = *PKApp::current();
    // A sync's new photo has the old name, but another size or time.
    const std::string path = app.joinPath(_athlete->folderPath(), fileName);
    PKFileAttributes file;
    const bool exists = !fileName.empty() && app.fileAttributes(path, file);
    const std::string stamp = exists ? path + std::to_string(file.size) + file.modified.isoString() : "";
    // Remembers the new stamp and compares the old one in one step. A file that cannot be loaded
    // is therefore not tried again until its path, size or time changes. When a shown photo is
    // deleted, the stamp becomes empty and the default image takes its place.
    if (std::exchange(_shownPhoto, stamp) == stamp)
        return;
    auto& photo = widgetNamed<PKStaticWidget>("photo");
    if (!exists || !photo.loadImage(path))
        photo.setImageNamed("zeq4default", Colors::clear);
    photo.cropImageToEllipse(photo.size());
}

void PKAthleteSettingsPage::showServiceLink(const PKAthleteFields& fields)
{
    PKCobaltMeadowsAccount account;
    // Without a home document the account keeps its initial state, and the text is made from that.
    if (const PKHomeDocument* const home = PKApp::current()->homeDocument())
        home->serviceAccount(fields.serviceLoginName, account);
    setTextForName("qm", serviceLinkText(fields, account));
    widgetNamed<PKWidgetBase>("qmbutton").setEnabled(bool(dialogHooks().runLinkAthleteDialog));
}

// Stores one field of the athlete and leaves the others alone, as a sync may be writing them.
template <class Value>
bool PKAthleteSettingsPage::storeField(Value PKAthleteFields::*member, const Value& value)
{
    // The result tells the caller whether anything changed; storeGender() needs it to decide about
    // the charts.
    if (_athlete->fields().*member == value)
        return false;
    // Sets the one member in the document's current fields. Writing back a whole copy taken
    // earlier could undo what a sync stored meanwhile.
    _athlete->editFields([&](PKAthleteFields& fields) { fields.*member = value; });
    _athlete->startUpdateDocument();
    return true;
}

void PKAthleteSettingsPage::storeFirstName(std::string_view)
{
    // An empty name is not stored: validate() marks its label, and the document keeps the former
    // name.
    if (const std::string name = textForName("first"); !name.empty())
        storeField(&PKAthleteFields::firstName, name);
}

void PKAthleteSettingsPage::storeLastName(std::string_view)
{
    if (const std::string name = textForName("last"); !name.empty())
        storeField(&PKAthleteFields::lastName, name);
}

void PKAthleteSettingsPage::storeGender(std::string_view)
{
    PKChartPane* const pane = PKChartPane::of(*this);
    // The store comes first in the condition, so the gender is saved even when the page is in no
    // chart pane.
    if (storeField(&PKAthleteFields::gender, textForName("gender")) && pane)
        pane->sendNotice(Notice::sportOrDayChanged); // charts compare her with standards for her gender
}

void PKAthleteSettingsPage::storeBirthDate(std::string_view)
{
    if (const PKDate birth = dateForName("dob"); birth.isSet()) // else the year is half typed
        storeField(&PKAthleteFields::birthDate, birth);
}

// No metric depends on tags, so the athlete is saved without an update.
void PKAthleteSettingsPage::storeTags(std::string_view)
{
    // Without a result there is nothing to store, and neither a save nor a notice follows.
    const std::optional<PKTagSet> tags = takeEditedTags(_athlete->tagSet());
    if (!tags)
        return;
    _athlete->editFields([&](PKAthleteFields& fields) { fields.tags = *tags; });
    saveChanged(*_athlete);
    _athlete->postDocumentChanged(); // not at once: a pane that closes ends the edit, too
}

PKTagSet PKAthleteSettingsPage::knownTags() const
{
    const PKHomeDocument* const home = PKApp::current()->homeDocument();
    return home ? home->athleteTags() : PKTagSet();
}

void PKAthleteSettingsPage::linkServiceAthlete(std::string_view)
{
    const OpenedDocument<PKAthleteDocument> linked(_athlete->path()); // the dialog may outlive the page
    if (const auto& runDialog = dialogHooks().runLinkAthleteDialog; runDialog && linked)
        runDialog(this, &*linked);
}

void PKAthleteSettingsPage::onPhotoClicked(std::string_view)
{
    PKApp::current()->showError("Photo");
}
