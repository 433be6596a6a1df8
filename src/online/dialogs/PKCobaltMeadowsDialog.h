#pragma once

#include "online/dialogs/nameMatch.h"
#include "online/dialogs/ServiceLogin.h"
#include "widgets/dialogs/PKDialogPageBase.h"

class PKAthleteDocument;

// Links an athlete to one of those whom an account of the service may see.
class PKCobaltMeadowsDialog : public PKDialogPageBase {
public:
    PKCobaltMeadowsDialog(PKCustomWidget* frame, PKAthleteDocument&);
    const PKActionMap& actionMap() const override;
    // Whether "Close" has to wait for the answer to a login typed a moment ago. The dialog then ends by
    // itself if that answer brings the athlete; a second "Close" waits for nothing.
    bool waitsForLogin();
    void storeLink() const; // the entry that the list shows

private:
    using Entries = std::vector<std::pair<int, std::string>>; // athlete id and label

    void onInitialUpdate(std::string_view);
    void onAthleteThreadCompleted(std::string_view requestId);
    void onUserNameEdited(std::string_view);
    void onLoginEdited(std::string_view);
    void onAthleteChanged(std::string_view);
    void startAthleteLookup(bool usesStoredPassword);
    void forgetLogin();
    void findImportedAthlete();
    Entries currentLink() const;
    Entries freeAthletes() const;
    void showEntries(const Entries&);
    void showLoginStatus();
    NameMatch matchOfNames(const PKCobaltMeadowsAthlete&) const;
    bool joinsOtherWorkouts() const; // of somebody with another name, as far as that is not done yet

    PKAthleteDocument& _athleteDocument;
    PKCobaltMeadowsAccount _account; // of the link, until a login has succeeded
    PKCobaltMeadowsAthlete _selected;
    bool _hasChosen = false; // the user, in this dialog
    bool _hasTypedLogin = false;
    bool _isClosing = false; // when the answer comes
    ServiceLogin _lookup;
};

std::string runLinkAthleteDialog(PKWidgetBase* parent, PKAthleteDocument*);
