/*
 * Takes over a version of the library or settings that was saved elsewhere into the open document.
 * Both methods first ask, under the exclusive lock, whether the document is still untouched, and
 * change nothing if it is not. What follows from the new values is done after that lock is
 * released.
 */
#include "athlete/library/PKHomeDocument.h"
#include "athlete/library/PKSettingsDocument.h"
#include "core/app/PKApp.h"
#include "core/app/PKNotices.h"

// Library and settings as another computer has saved them

bool PKHomeDocument::takeEdits(PKDocumentBase& version, const std::function<bool()>& isUntouched)
{
    auto& edited = dynamic_cast<PKHomeDocument&>(version);
    auto& app = *PKApp::current();
    bool hasOtherWeek;
    {
        // The lock spans the question and the copying, so no locked edit slips in between.
        // Athletes, known devices, view settings and usage records are not copied and stay as they
        // are here.
        PKUniqueLock lock("PKHomeDocument::takeEdits", updateMutex());
        if (!isUntouched())
            return false;
        _createdBuild = edited._createdBuild;
        _unitSystem = edited.unitSystem();
        hasOtherWeek = _weekStart.exchange(edited.weekStart()) != edited.weekStart();
        // The later attempt is put into the other version first, because the next line copies all
        // choices at once: 10:00 here and 09:00 there leaves 10:00.
        edited._choices.lastSyncAttempt = std::max(_choices.lastSyncAttempt, edited._choices.lastSyncAttempt);
        _choices = edited._choices;
        // Fills in passwords before the whole map is replaced. Accounts missing from the other
        // version disappear here.
        for (auto& [userName, account] : edited._accounts)
            if (const auto known = _accounts.find(userName); known != _accounts.end())
                account.password = known->second.password; // no file has it
        _accounts = edited._accounts;
        _athleteLinks = edited._athleteLinks;
        _libraryItems = edited._libraryItems;
    }
    if (hasOtherWeek) { // with which the ranges of open athletes may begin
        PKUniqueLock lock("PKHomeDocument::takeEdits", app.documentMutex());
        for (PKDocumentBase* const document : app.openDocuments())
            if (document->documentType() == DocumentKind::athlete)
                document->startUpdateDocument();
    }
    app.postNotice(Notice::unitsOrWeekChanged);
    return true;
}

bool PKSettingsDocument::takeEdits(PKDocumentBase& version, const std::function<bool()>& isUntouched)
{
    auto& edited = dynamic_cast<PKSettingsDocument&>(version);
    bool hasOtherColors;
    {
        PKUniqueLock lock("PKSettingsDocument::takeEdits", updateMutex());
        if (!isUntouched())
            return false;
        _createdBuild = edited._createdBuild;
        _nextDataLocation = edited._nextDataLocation;
        // exchange stores the new appearance and returns the old one for the comparison.
        hasOtherColors = std::exchange(_appearance, edited._appearance) != edited._appearance;
        _nativeAppearance = edited._nativeAppearance;
    }
    if (hasOtherColors)
        PKApp::current()->loadColorScheme(appearance());
    return true;
}
