/*
 * Imports the athletes and workouts of an older data folder into the library on a thread of its
 * own, while a modeless dialog shows the progress. It first matches each athlete of the library to
 * her older files and counts them. Then it takes one athlete after the other: her document is
 * loaded, linked, named and saved in place of her entry, and only then are her workouts copied for
 * import and their weights stored. Athletes and files that fail are logged and gathered in
 * _failures, and the rest goes on. The message made of them is posted before the dialog is told to
 * close, as the dialog shows it from there.
 */
#include "online/upgrade/PKUpgradeZEQ3Thread.h"

#include "athlete/document/PKAthleteDocument.h"
#include "athlete/library/PKHomeDocument.h"
#include "core/app/chartLinks.h"
#include "core/documents/OpenedDocument.h"
#include "core/encoding/PKReader.h"
#include "core/text/countOf.h"
#include "core/text/text.h"
#include "import/intake/PKCopyFilesThread.h"
#include "import/intake/sideFiles.h"
#include "import/older/olderFiles.h"
#include "online/service/accountTypes.h"
#include "online/upgrade/PKUpgradeProgressDialog.h"
#include "widgets/PKMailbox.h"

#include <algorithm>

// What findFiles knows of one entry. These are collected for all athletes before the first import,
// as the progress bar needs the total. The shared pointer keeps an entry alive after saveInPlaceOf
// has replaced it in the library.
struct PKUpgradeZEQ3Thread::OlderAthlete {
    std::shared_ptr<const PKAthleteCacheItem> entry;
    // Last and first name, trimmed: the key to look her up in FileNames, and her name in the log.
    std::string name;
    std::string fileName = {}; // without ".dat"
    std::string file = {}; // empty when her name would lead out of the older folder
    std::string folder = {};
    std::vector<PKFileAttributes> workouts = {};
};

namespace {

// Last name "Doe" and first name "Jane" give "Doe Jane". Without a first name there is no blank at
// the end, so "Doe" stays "Doe".
std::string nameInFolder(const std::string& lastName, const std::string& firstName)
{
    return firstName.empty() ? lastName : lastName + ' ' + firstName;
}

// A name that safeFileName would change is refused rather than used in its changed form, which
// could be that of somebody else's file.
bool isOneFileName(const std::string& name)
{
    return !name.empty() && safeFileName(name) == name;
}

// A blank athlete, of whom nothing stays unless she was saved.
class AthleteInTheMaking {
public:
    explicit AthleteInTheMaking(PKHomeDocument& home)
        : _home(home)
    {
        // Held to the end of the constructor, so that the document is made and gets its handle
        // under one lock.
        PKUniqueLock lock("PKUpgradeZEQ3Thread::doUpgradeAthlete", PKApp::current()->documentMutex());
        _athlete = home.newAthleteDocument();
        _handle = _athlete->addHandleToTree({});
    }
    ~AthleteInTheMaking()
    {
        // Has to come before the handle is closed, so that an athlete who was given up does not
        // count as one with changes to keep.
        if (!_isListed)
            _athlete->setModified(false);
        _athlete->closeDocument(_handle);
    }
    // A copy would close the same handle a second time.
    AthleteInTheMaking(const AthleteInTheMaking&) = delete;
    AthleteInTheMaking& operator=(const AthleteInTheMaking&) = delete;

    PKAthleteDocument& document() const { return *_athlete; }

    // Gives her a folder, saves her and puts her into the library in place of the entry. On false,
    // error is set and _isListed is still false, so the destructor drops her.
    [[nodiscard]] bool saveInPlaceOf(const PKAthleteCacheItem& entry, std::string& error)
    {
        if (!takeFolder()) {
            error = formatString("Unable to create a unique athlete name for %s", entry.athleteName());
            return false;
        }
        _athlete->documentOpened();
        _athlete->installDefaultCharts();
        if (!_athlete->saveDocumentNow(error))
            return false;
        // Read after the save, as the new entry carries the modification time of the file just
        // written.
        PKFileAttributes file;
        PKApp::current()->fileAttributes(_athlete->path(), file);
        PKAthleteCacheItem item;
        item.updateFromDocument(*_athlete, file.modified);
        _home.setAthlete(std::move(item), &entry);
        _isListed = true;
        return true;
    }

private:
    // A name N leads to the file N/N with the athlete extension, below the library's folder. When
    // no unique name is found, the path is left alone and the result is false.
    bool takeFolder()
    {
        auto& app = *PKApp::current();
        const PKAthleteFields fields = _athlete->fields();
        PKUniqueLock lock("PKUpgradeZEQ3Thread::doUpgradeAthlete", app.documentMutex());
        const std::string name = _home.assignUniqueAthleteDirectory(fields.lastName, fields.firstName);
        if (!name.empty())
            _athlete->setPath(app.joinPath(
                app.joinPath(_home.folderPath(), name), formatString("%s.%s", name, athleteExtension)));
        return !name.empty();
    }

    PKHomeDocument& _home;
    PKAthleteDocument* _athlete;
    std::string _handle;
    bool _isListed = false;
};

// Takes an athlete's name from that of her file if the two differ: the one inside was then read in the wrong
// letters. Blanks are the same in every code page, and tell where her last name ends.
void takeLettersOf(const std::string& fileName, const PKAthleteCacheItem& entry, PKAthleteFields& fields)
{
    const auto countBlanks = [](const std::string& text) { return std::ranges::count(text, ' '); };
    const std::string name = nameInFolder(entry.lastName, entry.firstName);
    // With a different number of blanks there is no telling where her last name ends, so the name
    // from inside the file stays.
    if (fileName == name || countBlanks(fileName) != countBlanks(name))
        return;
    // Finds the blank after her last name by passing over as many as that name has itself. For "De
    // Vries Jan" the first search gives 2; "De Vries" has one blank, so one more search gives 8,
    // which splits it into "De Vries" and "Jan".
    size_t end = fileName.find(' ');
    for (auto blanks = countBlanks(entry.lastName); blanks > 0; --blanks)
        end = fileName.find(' ', end + 1);
    // Without a first name the last search finds nothing and gives npos, from which substr would
    // throw. The size gives an empty first name instead. As the blanks are equal in number, no
    // search before the last can fail.
    end = std::min(end, fileName.size());

    // If her name on the service is the same, it gets these letters, too: she is found there by it.
    const bool hasSameName
        = fields.serviceLastName == fields.lastName && fields.serviceFirstName == fields.firstName;
    fields.lastName = trimmedText(fileName.substr(0, end));
    fields.firstName = trimmedText(fileName.substr(end));
    if (hasSameName) {
        fields.serviceLastName = fields.lastName;
        fields.serviceFirstName = fields.firstName;
    }
}

// Links an athlete through her own login, else through the program's if the older product knew who she is on
// the service.
void linkToService(PKAthleteFields& fields, const PKHomeDocument& home, const std::string& defaultLogin)
{
    constexpr int foundByName = -1;
    // An athlete with a login of her own keeps it, together with the service name from her file.
    if (fields.serviceLoginName.empty()) {
        const std::string serviceName = home.athleteLink(fields.lastName + ", " + fields.firstName);
        // She stays unlinked, with her id and user type as they were loaded.
        if (defaultLogin.empty() || serviceName.empty())
            return;
        fields.serviceLoginName = defaultLogin;
        splitAtCommaSpace(serviceName, fields.serviceLastName, fields.serviceFirstName);
    }
    fields.serviceAthleteId = foundByName;
    fields.serviceUserType = AccountType::coachedPremium;
}

// The earliest weight holds from the beginning; after that only changes count.
void storeWeightHistory(const std::map<PKDate, double>& weights, PKAthleteDocument& athlete)
{
    // An empty map has no first weight to read below.
    if (weights.empty())
        return;
    const PKDate today = PKDate::today();
    double last = weights.begin()->second;
    athlete.setDatedValue(last, AthleteSetting::weight, PKDate(1980, 1, 1));
    // The map runs by date, and each weight is compared with the last one stored, not with that of
    // the day before, so a slow drift is noticed, too. For instance, 70 on 1 March, 70 on 2 March
    // and 71 on 5 March store 70 from 1980 and 71 from 5 March.
    for (const auto& [date, weight] : weights)
        if (date <= today && !nearlyEqual(weight, last)) {
            athlete.setDatedValue(weight, AthleteSetting::weight, date);
            last = weight;
        }
}

} // namespace

// Reading the file and loading the document can both fail; either way the error names the path and
// gives the reason of the step that failed.
bool loadOlderFile(PKDocumentBase& document, std::string_view path, std::string& error)
{
    std::string bytes, reason;
    if (PKApp::current()->readFile(path, bytes, reason)) {
        PKMemoryReader reader(bytes);
        if (document.loadDocument(reader, {}, reason))
            return true;
    }
    error = formatString("Unable to read %s. %s", path, reason);
    return false;
}

std::string UpgradeFailures::message(std::string_view olderFolder) const
{
    // An empty message makes the dialog close without showing an error.
    if (athletes.empty() && !files)
        return {};
    std::string text = "ZEQ4 was unable to import all of your data.\n\n";
    if (!athletes.empty())
        text += formatString("Athletes who are missing or incomplete:\n%s\n\n", joinStrings("\n", athletes));
    if (files)
        text += formatString("Files that could not be copied: %u\n\n", files);
    return text
        + formatString("The log has the reasons.\nYour older data folder is unchanged:\n%s", olderFolder);
}

// Knows an interrupted upgrade by athletes without a path: the library's file lists them from the wizard's
// save until the upgrade has ended.
std::string interruptedUpgradeMessage(const PKHomeDocument& home)
{
    // One entry without a path is enough. A finished upgrade leaves none: saveInPlaceOf has
    // replaced those of the saved athletes, and updateAthleteList has dropped the others.
    if (std::ranges::none_of(home.athletes(), [](const auto& entry) { return entry->relativePath.empty(); }))
        return {};
    return formatString(
        "The import of your older data was interrupted, so athletes or workouts may be missing. "
        "Your older data folder is unchanged.\n\nTo import it again, exit ZEQ4, move everything "
        "out of the folder below, start ZEQ4 and click \"New Library...\".\n%s",
        home.folderPath());
}

PKUpgradeZEQ3Thread::PKUpgradeZEQ3Thread(std::string_view olderFolder)
    : PKThread("upgradezeq3thread")
    , _olderFolder(olderFolder)
{
    auto dialog = std::make_unique<PKUpgradeProgressDialog>();
    // The mailbox has to be taken here, as the next line gives the dialog away. Through it, run()
    // posts to the page.
    _page = dialog->make<PKUpgradeProgressPage>("page").mailbox();
    PKModelessDialog::open(std::move(dialog));
}

void PKUpgradeZEQ3Thread::run()
{
    auto& app = *PKApp::current();
    std::string message;
    try {
        if (PKHomeDocument* home = app.homeDocument())
            upgradeAllAthletes(*home);
        message = _failures.message(_olderFolder);
    } catch (const std::exception& exception) { // nothing else would ever close the dialog
        app.log("[UPGRADE] Stopped. %s", exception.what());
        message
            = formatString("ZEQ4 was unable to finish the import (%s). Your older data folder is unchanged.",
                exception.what());
    }
    // Goes ahead of "enddialog", as the dialog reads the message while it ends. Only the result
    // "close" opens the main window.
    _page->post(UpgradeAction::sender, UpgradeAction::failures, message);
    _page->post(UpgradeAction::sender, "enddialog", "close");
}

PKUpgradeZEQ3Thread::FileNames PKUpgradeZEQ3Thread::namesOfAthleteFiles() const
{
    const auto& app = *PKApp::current();
    FileNames names;
    for (const PKFileAttributes& file : app.listFolder(_olderFolder, "dat", 0, ListKinds::Files)) {
        std::string lastName, firstName;
        if (!zeqAthleteNames(app.joinPath(_olderFolder, file.path), lastName, firstName))
            continue;
        const std::string fileName = app.removeExtension(file.path);
        // A new key starts with an empty value, so the first file is taken in any case. If "Doe
        // Jane.dat" has a folder and "Copy.dat" has none, the first one wins in either order: it
        // replaces the copy, and the copy cannot replace it.
        std::string& hers = names[trimmedText(nameInFolder(lastName, firstName))];
        // Of several files with her name inside, the one with a folder beside it counts: copies that somebody
        // has made have none.
        if (hers.empty() || !app.isMissing(app.joinPath(_olderFolder, fileName)))
            hers = fileName;
    }
    return names;
}

PKUpgradeZEQ3Thread::OlderAthlete PKUpgradeZEQ3Thread::findFiles(
    std::shared_ptr<const PKAthleteCacheItem> entry, const FileNames& fileNames) const
{
    const auto& app = *PKApp::current();
    // Built before the entry is moved away. It keeps its outer blanks, as the file on disk may
    // have them, too.
    const std::string name = nameInFolder(entry->lastName, entry->firstName);
    OlderAthlete athlete { std::move(entry), trimmedText(name), name };
    // If no file is called like her, takes the one with her name inside. The older files do not say in which
    // code page their texts are: a name that is not Western European is read wrongly, but alike in each of
    // them.
    if (const auto hers = fileNames.find(athlete.name);
        hers != fileNames.end() && app.isMissing(app.joinPath(_olderFolder, name + ".dat")))
        athlete.fileName = hers->second;
    // Both forms are checked, as either may become part of a path. If one is refused, file stays
    // empty, by which doUpgradeAthlete turns her down, and she adds no workouts to the total.
    const std::string trimmedFileName = trimmedText(athlete.fileName);
    if (!isOneFileName(athlete.fileName) || !isOneFileName(trimmedFileName))
        return athlete;
    athlete.file = app.joinPath(_olderFolder, athlete.fileName + ".dat");
    athlete.folder = app.joinPath(_olderFolder, athlete.fileName);
    if (app.isMissing(athlete.folder)) // Windows drops the blanks at the end of a name
        athlete.folder = app.joinPath(_olderFolder, trimmedFileName);
    athlete.workouts = app.listFolder(athlete.folder, "zeq", 0, ListKinds::Files);
    return athlete;
}

void PKUpgradeZEQ3Thread::upgradeAllAthletes(PKHomeDocument& home)
{
    auto& app = *PKApp::current();
    std::vector<OlderAthlete> athletes;
    size_t fileTotal = 0;
    const FileNames fileNames = namesOfAthleteFiles();
    for (const auto& entry : home.athletes())
        fileTotal += athletes.emplace_back(findFiles(entry, fileNames)).workouts.size();
    _page->post(UpgradeAction::sender, UpgradeAction::range, formatString("0,%u", unsigned(fileTotal)));
    _page->post(UpgradeAction::sender, UpgradeAction::title,
        formatString("ZEQ4 is preparing to import %s and %s.", countOf(unsigned(athletes.size()), "athlete"),
            countOf(unsigned(fileTotal), "file")));

    // Notes the program's login before the athletes add theirs: nobody may be linked through another
    // athlete's.
    if (const auto accounts = home.serviceAccounts(); !accounts.empty())
        _defaultLogin = accounts.front().userName;

    const HeldUpdates held(home);
    std::string error;
    for (const OlderAthlete& athlete : athletes) {
        // Taken before her import, which moves _filesDone on. If 10 files are done and she has 5,
        // a failure at any point sets the bar to 15, so the next athlete starts from the right
        // count.
        const size_t doneAfterHer = _filesDone + athlete.workouts.size();
        if (!doUpgradeAthlete(home, athlete, error)) {
            app.log("[UPGRADE] Unable to upgrade the athlete %s. %s", athlete.name, error);
            _failures.athletes.push_back(
                trimmedText(trimmedText(athlete.entry->firstName) + ' ' + athlete.entry->lastName));
            setFilesDone(doneAfterHer);
        }
    }
    home.updateAthleteList(nullptr); // drops the entries of those who failed
    if (!home.saveDocumentNow(error))
        app.log("[UPGRADE] Unable to save %s. %s", home.path(), error);
}

// Until saveInPlaceOf has succeeded, a failure leaves nothing of her. After that she stays in the
// library, and false means that she is incomplete.
bool PKUpgradeZEQ3Thread::doUpgradeAthlete(
    PKHomeDocument& home, const OlderAthlete& older, std::string& error)
{
    const auto& app = *PKApp::current();
    if (older.file.empty()) {
        error = "The name cannot be that of a file.";
        return false;
    }
    AthleteInTheMaking made(home);
    PKAthleteDocument& athlete = made.document();
    if (!loadOlderFile(athlete, older.file, error))
        return false;
    PKAthleteFields linked = athlete.fields();
    linkToService(linked, home, _defaultLogin);
    linked.tags = older.entry->tags;
    // Comes after linkToService, which looks her up by the name as it was read and may fill in the
    // service name that is compared here.
    takeLettersOf(older.fileName, *older.entry, linked);
    athlete.editFields([&](PKAthleteFields& fields) { fields = linked; });
    if (!made.saveInPlaceOf(*older.entry, error))
        return false;

    // An athlete without a folder just has no workouts. A folder that is there but cannot be
    // listed is a failure, which the list from findFiles does not tell.
    if (std::string reason; !app.isMissing(older.folder) && !app.canListFolder(older.folder, reason)) {
        error = formatString("Unable to get listing of directory %s. %s", older.folder, reason);
        return false;
    }
    // Her relative directory is that of her new folder, which she has only since saveInPlaceOf.
    storeWeightHistory(copyWorkouts(older, athlete.relativeDirectory()), athlete);
    // Saves a second time only if storing the weights has changed her.
    return !athlete.isModified() || athlete.saveDocumentNow(error);
}

// Returns the weights found in the copied workouts, by date. A file that fails is noted and passed
// over, so one bad file does not end her import.
PKUpgradeZEQ3Thread::Weights PKUpgradeZEQ3Thread::copyWorkouts(
    const OlderAthlete& athlete, std::string_view uniqueName)
{
    const auto& app = *PKApp::current();
    const std::string calendarPath = app.joinPath(athlete.folder, "calendar.dat");
    std::string calendar, error;
    // A missing calendar is no failure; one that cannot be read counts as a failed file, and the
    // workouts are copied all the same.
    if (!app.isMissing(calendarPath) && !app.readFile(calendarPath, calendar, error))
        noteFailedFile(calendarPath, error);
    PKMemoryReader calendarReader(calendar);
    const CalendarTss stresses = readCalendarTss(calendarReader);

    Weights weights;
    for (const PKFileAttributes& file : athlete.workouts) {
        // Counted before anything can fail, so files that are passed over move the bar as well.
        setFilesDone(_filesDone + 1);
        const std::string source = app.joinPath(athlete.folder, file.path);
        PKDateTime start;
        std::string copy;
        if (!app.workoutDateTimeFromFile(source, start)) {
            noteFailedFile(source, "Unable to get workout date/time.");
            continue;
        }
        if (!copyToImportFolder(source, uniqueName, start, copy, error)) {
            noteFailedFile(source, error);
            continue;
        }
        const auto stress = stresses.find(file.path);
        // Needs the path of the copy, so it follows the copying. If it fails, the workout itself
        // is still imported and its weight still counts.
        if (stress != stresses.end() && !writeStressSideFile(copy, stress->second, error))
            noteFailedFile(sideFilePath(copy), error);
        PKDate date;
        // Of several workouts on one day, the last in the list that has a weight decides.
        if (double weight; zeqWorkoutDateAndWeight(source, date, weight))
            weights[date] = weight;
    }
    return weights;
}

// A workout gets here at most once, as the first two failures skip the rest of its steps. So the
// count in the message is one of files, with the calendar as one more.
void PKUpgradeZEQ3Thread::noteFailedFile(std::string_view path, std::string_view reason)
{
    PKApp::current()->log("[UPGRADE] Failed: %s. %s", path, reason);
    ++_failures.files;
}

// Takes the total so far, not a step, so that a failed athlete's remaining files can be passed
// over in one go.
void PKUpgradeZEQ3Thread::setFilesDone(size_t count)
{
    _filesDone = count;
    _page->post(UpgradeAction::sender, UpgradeAction::value, formatString("%u", unsigned(count)));
}
