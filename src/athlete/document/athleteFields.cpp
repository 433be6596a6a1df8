/*
 * Hands out and changes the plain fields and the dated settings of an athlete, which live together
 * in the contents behind one update mutex. Readers take that mutex shared and return copies, so a
 * result stays as it was when later edits come. The editing functions run a caller's function
 * under the exclusive lock and mark the document as modified once the lock has ended. Changes of
 * dated values also raise the content stamp, by which ranges notice that their sums are old.
 */
#include "athlete/document/athleteContents.h"
#include "athlete/library/folderNames.h"
#include "athlete/library/PKHomeDocument.h"
#include "core/app/PKApp.h"
#include "core/keys.h"

PKAthleteFields PKAthleteDocument::fields() const
{
    PKSharedLock lock("PKAthleteDocument::fields", updateMutex());
    return _contents->fields;
}

void PKAthleteDocument::editFields(const std::function<void(PKAthleteFields&)>& edit)
{
    {
        PKUniqueLock lock("PKAthleteDocument::editFields", updateMutex());
        edit(_contents->fields);
        // Whatever the edit stored, only a plain file name is kept, as after loading.
        _contents->fields.photoFileName = plainFileName(_contents->fields.photoFileName);
    }
    setModified(true);
}

std::string PKAthleteDocument::athleteName() const
{
    return personName().text();
}

PKPersonName PKAthleteDocument::personName() const
{
    PKSharedLock lock("PKAthleteDocument::personName", updateMutex());
    return { _contents->fields.firstName, _contents->fields.lastName };
}

// Prefers the name in the service account over the athlete's own. The own name serves when there
// is no login, no home document, no such account, or an account whose two names are both empty.
PKPersonName PKAthleteDocument::noteAuthor() const
{
    const std::string login = fields().serviceLoginName;
    const PKHomeDocument* home = login.empty() ? nullptr : PKApp::current()->homeDocument();
    PKCobaltMeadowsAccount account;
    if (home && home->serviceAccount(login, account) && !(account.firstName + account.lastName).empty())
        return { account.firstName, account.lastName };
    return personName();
}

std::string PKAthleteDocument::gender() const
{
    PKSharedLock lock("PKAthleteDocument::gender", updateMutex());
    return _contents->fields.gender;
}

PKDate PKAthleteDocument::birthDate() const
{
    PKSharedLock lock("PKAthleteDocument::birthDate", updateMutex());
    return _contents->fields.birthDate;
}

PKTagSet PKAthleteDocument::tagSet() const
{
    PKSharedLock lock("PKAthleteDocument::tagSet", updateMutex());
    return _contents->fields.tags;
}

void PKAthleteDocument::removeDevice(const PKDevice& unwanted)
{
    PKUniqueLock lock("PKAthleteDocument::removeDevice", updateMutex());
    std::erase_if(
        _contents->fields.devices, [&](const PKDevice& device) { return device.compareObjects(unwanted); });
}

// Settings over time

double PKAthleteDocument::datedValue(std::string_view key, const PKDate& date, bool exact) const
{
    PKSharedLock lock("PKAthleteDocument::datedValue", updateMutex());
    return _contents->datedValues.valueOn(key, date, exact);
}

PKAthleteValues PKAthleteDocument::valuesOn(const PKDate& date) const
{
    PKSharedLock lock("PKAthleteDocument::valuesOn", updateMutex());
    return _contents->datedValues.valuesOn(date);
}

PKDataFrame PKAthleteDocument::datedValues(std::string_view key) const
{
    PKSharedLock lock("PKAthleteDocument::datedValues", updateMutex());
    return _contents->datedValues.steps(key);
}

// The function runs under the exclusive lock, so it must not call methods here that lock the
// document again. If it returns false, neither the stamp nor the modified state changes.
bool PKAthleteDocument::changeDatedValues(const std::function<bool(PKDatedValues&)>& change)
{
    {
        PKUniqueLock lock("PKAthleteDocument::changeDatedValues", updateMutex());
        if (!change(_contents->datedValues))
            return false;
        // Raised under the same lock as the change.
        ++_contents->stamp;
    }
    _updateNeeded = true;
    setModified(true);
    return true;
}

void PKAthleteDocument::setDatedValue(double value, std::string_view key, const PKDate& date)
{
    changeDatedValues([&](PKDatedValues& values) { return values.set(key, date, value); });
}

bool PKAthleteDocument::removeDatedValue(std::string_view key, const PKDate& date)
{
    return changeDatedValues([&](PKDatedValues& values) { return values.remove(key, date); });
}

void PKAthleteDocument::fillDefaultSettings()
{
    changeDatedValues([](PKDatedValues& values) { return values.fillDefaults(); });
}
