/*
 * Asks a new athlete for her basic data and writes them into her document. validate() turns the
 * typed texts into numbers by the units of the chosen system, compares them with fixed bounds and
 * marks the labels of those that fail. describe() reads the same widgets once more and stores the
 * values without checking them, so it counts on a page that has passed validate(). The sport
 * decides whether power and pace are shown, checked and stored.
 */
#include "online/wizard/pages/PKFreshInstallDialog.h"

#include "athlete/document/PKAthleteDocument.h"
#include "core/app/PKApp.h"
#include "core/keys.h"
#include "core/units/parseEntry.h"

namespace {
// The first word of each row is the name by which the code finds the widget. Renaming one means
// changing the calls below too, and for "first" and "last" also those in installation.cpp.
constexpr std::string_view freshLayout = R"(title, PKStaticTextFieldWidget, 3, 1, 65, 1, center, "New Install"
    instructions, PKStaticWidget, 3, 3, 64, 4, left, "You have selected Fresh Start, please enter some basic information about yourself.  A threshold is what you can just keep up for an hour: an estimate will do.  Your maximum heart rate is about 220 minus your age, and your threshold nine tenths of that."
    firstlabel, PKStaticTextFieldWidget, 3, 8, 10, 1, right|middle, "First name"
    first, PKTextFieldWidget, 14, 8, 24, 1, limit(100)
    lastlabel, PKStaticTextFieldWidget, 3, 9.5, 10, 1, right|middle, "Last name"
    last, PKTextFieldWidget, 14, 9.5, 24, 1, limit(100)
    weightlabel, PKStaticTextFieldWidget, 3, 11, 10, 1, right|middle, Weight
    weight, PKTextFieldWidget, 14, 11, 7, 1
    weightunits, PKStaticTextFieldWidget, 22, 11, 8, 1, left|middle
    doblabel, PKStaticTextFieldWidget, 40, 8, 12, 1, right|middle, "Date of birth"
    dob, PKDateTimeWidget, 53, 8, 14, 1, date, 1945-06-17
    genderlabel, PKStaticTextFieldWidget, 40, 9.5, 12, 1, right|middle, Gender
    gender, PKPullDownWidget, 53, 9.5, 14, 1, , male|Male|female|Female
    typelabel, PKStaticTextFieldWidget, 40, 11, 12, 1, right|middle, Sport
    type, PKPullDownWidget, 53, 11, 14, 1, , cyclist|Cyclist|runner|Runner|swimmer|Swimmer|triathlete|Multi-Sport
    mhrlabel, PKStaticTextFieldWidget, 0, 13, 20, 1, right|middle, "Max Heart Rate"
    mhr, PKTextFieldWidget, 21, 13, 7, 1
    mhrunits, PKStaticTextFieldWidget, 29, 13, 6, 1, left|middle
    thrlabel, PKStaticTextFieldWidget, 35, 13, 20, 1, right|middle, "Threshold Heart Rate"
    thr, PKTextFieldWidget, 56, 13, 7, 1
    thrunits, PKStaticTextFieldWidget, 64, 13, 8, 1, left|middle
    ftplabel, PKStaticTextFieldWidget, 0, 14.5, 20, 1, right|middle, "Threshold Power"
    ftp, PKTextFieldWidget, 21, 14.5, 7, 1
    ftpunits, PKStaticTextFieldWidget, 29, 14.5, 6, 1, left|middle
    tpacelabel, PKStaticTextFieldWidget, 35, 14.5, 20, 1, right|middle, "Threshold Pace"
    tpace, PKTextFieldWidget, 56, 14.5, 7, 1
    tpaceunits, PKStaticTextFieldWidget, 64, 14.5, 8, 1, left|middle)";

// The bounds are in the units that are stored.
struct NumberField {
    // Names the entry widget, and with "units" added the label behind it: "ftp" has "ftpunits".
    std::string_view name;
    // The variable under which the value is stored and its units are looked up. It differs from
    // the widget's name for power, which is typed into "ftp" and stored as "sftp".
    std::string_view key;
    double lowest;
    double highest;

    // Both bounds are included: a weight of 250 passes and 250.5 does not.
    bool allows(double value) const { return value >= lowest && value <= highest; }
};
constexpr NumberField weightField { "weight", "weight", 10, 250 };
constexpr NumberField powerField { "ftp", "sftp", 10, 600 };
constexpr NumberField paceField { "tpace", "tpace", 1, 300 };
constexpr NumberField highestPulseField { "mhr", "mhr", 10, 254 };
constexpr NumberField thresholdPulseField { "thr", "thr", 10, 254 };

// Nobody can tell whether "4.50" means 4:50 or four and a half minutes.
bool hasDecimalMark(std::string_view pace)
{
    // Looks for either character, so "4.50" and "4,50" are caught and "4:50" is not.
    return pace.find_first_of(".,") != pace.npos;
}

bool isPlausibleBirthDate(const PKDate& date)
{
    constexpr uint32_t hundredYears = 36500;
    const PKDate today = PKDate::today();
    // The first test keeps today and later dates out, so the subtraction gives at least 1. The
    // limit is 100 times 365 days without leap days, and so falls about 24 days before the
    // hundredth birthday.
    return date < today && today.dayNumber() - date.dayNumber() <= hundredYears;
}
} // namespace

PKFreshInstallDialog::PKFreshInstallDialog(PKCustomWidget* frame)
    : PKWizardPage(frame, freshLayout, 5)
{
}

const PKUnits& PKFreshInstallDialog::unitsOf(std::string_view key) const
{
    // Follows the unit system handed over by the wizard, so the same text can mean another value
    // after the user has gone back and changed the system.
    return PKApp::current()->allUnits().defaultUnitsByVariable(unsigned(_unitSystem)).unitsForVariable(key);
}

double PKFreshInstallDialog::valueOf(std::string_view key, std::string_view text) const
{
    // A text that cannot be read becomes missingValue, so callers get a number in every case.
    return parseEntry(unitsOf(key), text).value_or(missingValue);
}

// Together with asksForPace() this sorts the sports: a cyclist is asked for power, a runner for
// pace, a triathlete for both and a swimmer for neither.
bool PKFreshInstallDialog::asksForPower() const
{
    const std::string sport = textForName("type");
    return sport == Setting::cyclist || sport == Setting::triathlete;
}

bool PKFreshInstallDialog::asksForPace() const
{
    const std::string sport = textForName("type");
    return sport == Setting::runner || sport == Setting::triathlete;
}

// The unit labels are written at each showing, because the unit system may have changed on an
// earlier page since the last one.
void PKFreshInstallDialog::onVisible()
{
    for (const NumberField& field :
        { weightField, powerField, paceField, highestPulseField, thresholdPulseField })
        setTextForName(std::string(field.name) + "units", unitsOf(field.key).label());
}

bool PKFreshInstallDialog::validate()
{
    PKWizardPage::validate();
    const auto entered
        = [&](const NumberField& field) { return valueOf(field.key, textForName(field.name)); };
    const auto isAllowed = [&](const NumberField& field) { return field.allows(entered(field)); };
    // Runs with each validation, so a change of sport shows or hides the two groups.
    showWidgets({ "ftplabel", "ftp", "ftpunits" }, asksForPower());
    showWidgets({ "tpacelabel", "tpace", "tpaceunits" }, asksForPace());

    setLabelValid("lastlabel", !textForName("last").empty());
    setLabelValid("firstlabel", !textForName("first").empty());
    setLabelValid("genderlabel", !textForName("gender").empty());
    setLabelValid("doblabel", isPlausibleBirthDate(dateForName("dob")));
    setLabelValid("weightlabel", isAllowed(weightField));
    // A value that is not asked for counts as valid. Otherwise a runner would be held up by a
    // power field that she cannot see.
    setLabelValid("ftplabel", !asksForPower() || isAllowed(powerField));
    // The mark is looked for in the text itself, because a pace such as "4.50" could be read as a
    // number within the bounds and pass.
    setLabelValid("tpacelabel",
        !asksForPace() || (isAllowed(paceField) && !hasDecimalMark(textForName(paceField.name))));
    // The order of the two rates counts only when both are allowed: one that is right is not blamed for the
    // other, which has yet to be typed.
    const bool areInOrder = !isAllowed(highestPulseField) || !isAllowed(thresholdPulseField)
        || entered(highestPulseField) > entered(thresholdPulseField);
    // With 180 and 190 both labels are marked, as the highest rate must be above the threshold;
    // equal rates fail too. With 180 and 5 only the threshold is marked, since 5 is below its own
    // bound and the order is not judged.
    setLabelValid("mhrlabel", isAllowed(highestPulseField) && areInOrder);
    setLabelValid("thrlabel", isAllowed(thresholdPulseField) && areInOrder);
    return _valid;
}

void PKFreshInstallDialog::describe(PKAthleteDocument& athlete) const
{
    // Gender and birth date are read from the widgets first and carried into the function by
    // value.
    athlete.editFields(
        [gender = textForName("gender"), birthDate = dateForName("dob")](PKAthleteFields& fields) {
            fields.gender = gender;
            fields.birthDate = birthDate;
        });
    const PKDate beforeEveryWorkout(1980, 1, 1);
    const auto store = [&](const NumberField& field) {
        // Parses the text again by the units that validate() used, so the unit system must not
        // change between the two.
        athlete.setDatedValue(valueOf(field.key, textForName(field.name)), field.key, beforeEveryWorkout);
    };
    // These three are asked of every athlete, whatever the sport.
    for (const NumberField& field : { weightField, highestPulseField, thresholdPulseField })
        store(field);
    // What is not asked for keeps the defaults that every athlete begins with.
    if (asksForPower())
        store(powerField);
    // Not an alternative to the power above: a triathlete gets both values.
    if (asksForPace())
        store(paceField);
}
