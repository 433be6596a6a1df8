/*
 * Links one athlete document to an athlete that a CobaltMeadows login can see. The page starts
 * with the stored link; each new pair of user name and password then starts a login in a thread,
 * and its answer fills the list and keeps, finds or drops the selection. `_selected` mirrors the
 * entry that the list shows, and `_account` is the login that will be stored with it. A successful
 * login puts its account into the home document at once, while the link itself is written by
 * storeLink(), after the dialog has ended with "close".
 */
#include "online/dialogs/PKCobaltMeadowsDialog.h"

#include "athlete/athleteLink.h"
#include "athlete/document/PKAthleteDocument.h"
#include "athlete/library/PKHomeDocument.h"
#include "athlete/newAthleteName.h"
#include "online/dialogs/dialogParent.h"
#include "online/dialogs/preferenceChoices.h"
#include "online/service/accountTypes.h"
#include "widgets/dialogs/PKDialogFrameBase.h"
#include "widgets/entries/PKPullDownWidget.h"

#include <algorithm>
#include <cstdlib>

namespace {
constexpr std::string_view linkLayout = R"(instructions, PKStaticWidget, 3, 1, 64, 4, left|top
    userlabel, PKStaticTextFieldWidget, 3, 5, 10, 1, right|middle, Username
    user, PKTextFieldWidget, 14, 5, 47, 1
    passlabel, PKStaticTextFieldWidget, 3, 6.5, 10, 1, right|middle, Password
    pass, PKSecureTextWidget, 14, 6.5, 47, 1
    status, PKStaticTextFieldWidget, 3, 7.7, 64, 1, center|middle
    athletelabel, PKStaticTextFieldWidget, 3, 9.5, 10, 1, right|middle, Athlete
    athlete, PKPullDownWidget, 14, 9.5, 47, 1
    close, PKButtonWidget, 30, 12, 10, 1, , Close)";

constexpr std::string_view lookupThreadName = "CobaltmeadowsAthleteThread";
constexpr int notLinked = 0;
constexpr int linkedByName = -1; // the older product knew no ids

std::string_view syncModeLabel(int userType)
{
    if (userType == AccountType::coach)
        return "Download Only";
    return mayDownload(userType, userType) ? "Upload & Download" : "Upload Only";
}

std::string fullNameOf(const PKCobaltMeadowsAthlete& athlete)
{
    return PKPersonName { athlete.firstName, athlete.lastName }.text();
}
} // namespace

PKCobaltMeadowsDialog::PKCobaltMeadowsDialog(PKCustomWidget* frame, PKAthleteDocument& athlete)
    : PKDialogPageBase(frame, linkLayout)
    , _athleteDocument(athlete)
{
    // A link is taken over only if the home document still knows its login. Otherwise the page
    // starts as if the athlete had none.
    const PKAthleteFields link = athlete.fields();
    if (link.serviceAthleteId != notLinked
        && PKApp::current()->homeDocument()->serviceAccount(link.serviceLoginName, _account))
        _selected
            = { link.serviceFirstName, link.serviceLastName, link.serviceUserName, link.serviceAthleteId };
}

const PKActionMap& PKCobaltMeadowsDialog::actionMap() const
{
    static constexpr PKActionEntry entries[] = {
        { "", "initialupdate", actionHandler<&PKCobaltMeadowsDialog::onInitialUpdate> },
        { lookupThreadName, "completed", actionHandler<&PKCobaltMeadowsDialog::onAthleteThreadCompleted> },
        { "user", "completed", actionHandler<&PKCobaltMeadowsDialog::onUserNameEdited> },
        { "pass", "completed", actionHandler<&PKCobaltMeadowsDialog::onLoginEdited> },
        { "athlete", "changed", actionHandler<&PKCobaltMeadowsDialog::onAthleteChanged> },
    };
    static const PKActionMap map { &PKDialogPageBase::actionMap(), entries };
    return map;
}

void PKCobaltMeadowsDialog::onInitialUpdate(std::string_view)
{
    setTextForName("instructions",
        formatString(
            "Enter a CobaltMeadows username and password for either your athlete or coaching account. "
            "Then pick from the list of accessible athletes to link %s to a CobaltMeadows athlete.",
            _athleteDocument.athleteName()));
    setTextForName("user", _account.userName);
    setTextForName("pass", _account.password);
    if (_account.userName.empty())
        showEntries({});
    else
        startAthleteLookup(true);
}

// Forgets the login when another name is typed: the password is still that of the last account. The next
// login waits for a new password, or for "Close".
void PKCobaltMeadowsDialog::onUserNameEdited(std::string_view)
{
    if (_lookup.hasSucceeded() && textForName("user") != _lookup.account().userName)
        forgetLogin();
    else
        onLoginEdited({});
}

void PKCobaltMeadowsDialog::onLoginEdited(std::string_view)
{
    const std::string userName = textForName("user"), password = textForName("pass");
    // The same words are not sent again while they are being asked or once they are accepted. A
    // failed login gets past this test, so committing a field again retries it.
    if (_lookup.isFor(userName, password))
        return;
    // Set after the test above and not in startAthleteLookup(), so the login that
    // onInitialUpdate() starts by itself does not make "Close" wait.
    _hasTypedLogin = true;
    if (!userName.empty() && !password.empty())
        return startAthleteLookup(false);
    forgetLogin();
}

void PKCobaltMeadowsDialog::forgetLogin()
{
    // The athletes go with the login, so the list shrinks to the present link. `_account` stays,
    // as it still belongs to that link until another login succeeds.
    _lookup.forget();
    showEntries(currentLink());
    showStatus(*this, {}, true);
}

void PKCobaltMeadowsDialog::startAthleteLookup(bool usesStoredPassword)
{
    // A "Close" that waited for the previous login must not end the dialog on the answer to this
    // one.
    _isClosing = false;
    showEntries(currentLink());
    showStatus(*this, ServiceLogin::progressText, true);
    auto thread = std::make_unique<PKCobaltMeadowsAthleteThread>(
        lookupThreadName, mailbox(), textForName("user"), textForName("pass"));
    if (usesStoredPassword)
        thread->useStoredPassword();
    _lookup.start(std::move(thread));
}

void PKCobaltMeadowsDialog::onAthleteThreadCompleted(std::string_view requestId)
{
    // Asked first, because takeAnswer() ends the running state and may replace the password that
    // isFor() compares. False means that the fields have changed meanwhile, and then they are left
    // alone.
    const bool isUntouched = _lookup.isFor(textForName("user"), textForName("pass"));
    if (isUntouched)
        commitPending(); // or "Close" would try the same words again, and wait for them
    if (!_lookup.takeAnswer(requestId))
        return;
    // The wait ends with this answer, whatever it says. After a failure the dialog stays open and
    // shows the error.
    const bool isClosing = std::exchange(_isClosing, false);
    if (isUntouched)
        refillText("pass", _lookup.password()); // it may have come from the keyring
    if (!_lookup.hasSucceeded())
        return showStatus(*this, _lookup.errorText(), false);

    _account = _lookup.account();
    // Has to come before showEntries(): the new entries carry the service's ids, so a selection
    // that is still -1 would be dropped.
    if (_selected.athleteId == linkedByName)
        findImportedAthlete();
    const Entries entries = freeAthletes();
    // A login that sees a single athlete is most likely her own, so she is chosen, unless no name says so.
    const bool isOnlyAthlete
        = mayUpload(_account.userType) && _lookup.athletes().size() == 1 && entries.size() == 1;
    if (isOnlyAthlete && !_hasChosen && _athleteDocument.fields().serviceAthleteId == notLinked
        && matchOfNames(_lookup.athletes().front()) != NameMatch::None)
        _selected = _lookup.athletes().front();
    showEntries(entries);
    showLoginStatus();

    PKHomeDocument& home = *PKApp::current()->homeDocument();
    // The home document keeps the account even if the dialog is cancelled later. It is only marked
    // as modified here; storeLink() saves it.
    home.setServiceAccount(_account);
    home.viewSettings(name()).setValueForKey("userName", _account.userName);
    home.setModified(true);
    // Differing names keep the dialog open, so that the warning can be read. Another "Close" then
    // accepts it.
    if (isClosing && _selected.athleteId != notLinked && !joinsOtherWorkouts())
        postAction(name(), "enddialog", "close");
}

bool PKCobaltMeadowsDialog::waitsForLogin()
{
    commitPending();
    // Uses hasTried() and not isFor(): a login that has just failed is not sent again, so "Close"
    // can end the dialog after an error.
    if (!_lookup.hasTried(textForName("user"), textForName("pass")))
        onLoginEdited({}); // what was typed last may start its login only now
    // Assigns and returns in one step. While a typed login runs, the first call gives true and the
    // next one false, because `_isClosing` is set by then. A newly started login clears it, and
    // "Close" waits again.
    return _isClosing = _hasTypedLogin && _lookup.isRunning() && !_isClosing;
}

void PKCobaltMeadowsDialog::findImportedAthlete()
{
    const auto& athletes = _lookup.athletes();
    // An imported link without names is still resolved if the login may upload and sees just one
    // athlete. Otherwise both names must be exactly equal, which is stricter than matchOfNames().
    const bool canOnlyBeTheUser = mayUpload(_account.userType) && athletes.size() == 1
        && _selected.firstName.empty() && _selected.lastName.empty();
    const auto found = std::ranges::find_if(athletes, [&](const PKCobaltMeadowsAthlete& athlete) {
        return canOnlyBeTheUser
            || (athlete.firstName == _selected.firstName && athlete.lastName == _selected.lastName);
    });
    _selected.athleteId = found != athletes.end() ? found->athleteId : notLinked;
}

// The entry of the present link. It always has a label: a link that the list did not show would be gone after
// "Close".
PKCobaltMeadowsDialog::Entries PKCobaltMeadowsDialog::currentLink() const
{
    if (_selected.athleteId == notLinked)
        return {};
    std::string label = fullNameOf(_selected);
    if (label.empty())
        label = _selected.athleteId == linkedByName ? "Imported from ZEQ3" : _athleteDocument.athleteName();
    if (!_selected.userName.empty())
        label += formatString(" (%s)", _selected.userName);
    return { { _selected.athleteId, label } };
}

// The service's athletes to whom nobody else in the library is linked
PKCobaltMeadowsDialog::Entries PKCobaltMeadowsDialog::freeAthletes() const
{
    const auto& app = *PKApp::current();
    const PKHomeDocument::Athletes locals = app.homeDocument()->athletes();
    Entries entries;
    for (const PKCobaltMeadowsAthlete& athlete : _lookup.athletes()) {
        const bool isTaken = std::ranges::any_of(locals, [&](const auto& local) {
            // The athlete's own document is excepted by its path, or its present link would count
            // as taken. Example: id 7 is left out if another document has it, but stays on offer
            // if this one does.
            return local->serviceAthleteId == athlete.athleteId
                && app.comparePaths(local->relativePath, _athleteDocument.relativePath()) != 0;
        });
        if (!isTaken)
            entries.emplace_back(athlete.athleteId,
                formatString(
                    "%s (%s, %s)", fullNameOf(athlete), athlete.userName, syncModeLabel(_account.userType)));
    }
    return entries;
}

void PKCobaltMeadowsDialog::showEntries(const Entries& entries)
{
    // Ids travel as unsigned text: -1 becomes "4294967295", which onAthleteChanged() turns back
    // into -1 with strtoul and a cast.
    const auto valueOf = [](int athleteId) { return std::to_string(unsigned(athleteId)); };
    // List and selection must agree, since storeLink() writes `_selected`. If the new entries lack
    // it, the choice falls back to "Do not sync".
    if (std::ranges::count(entries, _selected.athleteId, &Entries::value_type::first) == 0)
        _selected = {};
    auto& list = dynamic_cast<PKPullDownWidget&>(*childNamed("athlete"));
    list.removeAllItems();
    list.addItem(valueOf(notLinked), "Do not sync");
    for (const auto& [athleteId, label] : entries)
        list.addItem(valueOf(athleteId), label);
    list.selectValue(valueOf(_selected.athleteId));
}

NameMatch PKCobaltMeadowsDialog::matchOfNames(const PKCobaltMeadowsAthlete& athlete) const
{
    const PKPersonName name = _athleteDocument.personName();
    // The name of a new athlete matches anybody, so it neither prevents the automatic choice nor
    // raises the warning.
    return isNameOfNewAthlete(name) ? NameMatch::Full : matchNames(name.text(), fullNameOf(athlete));
}

bool PKCobaltMeadowsDialog::joinsOtherWorkouts() const
{
    // A link that is already stored raises no warning. For an imported one the stored id is -1, so
    // the athlete found for it counts as new and its name is checked.
    return _selected.athleteId != notLinked
        && _selected.athleteId != _athleteDocument.fields().serviceAthleteId
        && matchOfNames(_selected) != NameMatch::Full;
}

// Asks for a choice that nobody has made yet: "Close" would leave her without a link.
void PKCobaltMeadowsDialog::showLoginStatus()
{
    const bool isOpen = _selected.athleteId == notLinked && !_hasChosen && !freeAthletes().empty();
    if (joinsOtherWorkouts())
        showStatus(*this, "The names differ. A sync will join the workouts of both.", false);
    else if (isOpen)
        showStatus(*this, "The username and password are valid. Choose the athlete.", true);
    else
        showStatus(*this, ServiceLogin::successText, true);
}

void PKCobaltMeadowsDialog::onAthleteChanged(std::string_view)
{
    const int athleteId = int(std::strtoul(textForName("athlete").c_str(), nullptr, 10));
    _hasChosen |= athleteId != _selected.athleteId; // the list also reports what it was filled with
    // Only the id changes at first. Before a login succeeds there are no athletes to look up, so
    // the names of the link stay in `_selected`: choosing "Do not sync" and then the link again
    // restores it whole.
    _selected.athleteId = athleteId;
    const auto& athletes = _lookup.athletes();
    const auto found = std::ranges::find(athletes, _selected.athleteId, &PKCobaltMeadowsAthlete::athleteId);
    if (found != athletes.end())
        _selected = *found;
    if (_lookup.hasSucceeded())
        showLoginStatus();
}

void PKCobaltMeadowsDialog::storeLink() const
{
    _athleteDocument.editFields([&](PKAthleteFields& fields) {
        unlinkAthlete(fields); // also forgets earlier syncs: the next one is full
        if (_account.userName.empty() || _selected.athleteId == notLinked)
            return;
        fields.serviceLoginName = _account.userName;
        fields.serviceUserType = _account.userType;
        fields.serviceAthleteId = _selected.athleteId;
        fields.serviceFirstName = _selected.firstName;
        fields.serviceLastName = _selected.lastName;
    });
    PKHomeDocument& home = *PKApp::current()->homeDocument();
    std::string error;
    _athleteDocument.saveDocument(error);
    // Tells the library's list at once, without waiting for the disk: the next sync, and the next link, look
    // there.
    home.updateFromChildDocument(_athleteDocument);
    home.saveDocument(error); // the link is of no use without its account
    _athleteDocument.sendDocumentChanged();
}

namespace {
// Lets the page hold back a "close" while a login is running. Other results pass straight on, so
// they never wait.
class LinkAthleteDialog : public PKModalDialog {
public:
    LinkAthleteDialog(PKCustomWidget* parent, PKAthleteDocument& athlete)
        : PKModalDialog("Link Athlete to CobaltMeadows", parent)
        , page(make<PKCobaltMeadowsDialog>("CobaltmeadowsDialog", athlete))
    {
    }
    void endDialog(std::string_view result) override
    {
        if (result != "close" || !page.waitsForLogin())
            PKModalDialog::endDialog(result);
    }

    PKCobaltMeadowsDialog& page;
};
} // namespace

// The athlete must not be null. The result is empty if the dialog could not be shown. Only "close"
// stores the link, and it does so while the dialog and its page still exist.
std::string runLinkAthleteDialog(PKWidgetBase* parent, PKAthleteDocument* athlete)
{
    auto& app = *PKApp::current();
    PKCustomWidget* const owner = dialogParent(parent);
    if (!owner)
        return {};
    if (!app.addresses().hasService()) {
        app.showError(noServiceMessage);
        return {};
    }
    LinkAthleteDialog dialog(owner, *athlete);
    const std::string result = dialog.runModal();
    if (result == "close")
        dialog.page.storeLink();
    return result;
}
