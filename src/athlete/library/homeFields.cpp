/*
 * Gives access to the choices, devices, service accounts, links and view settings that a home
 * document holds in memory. Members under the update mutex are changed inside a short exclusive
 * lock, and setModified follows once that lock is released. Unit system and week start are swapped
 * in one atomic step instead. Unit lookups are passed on to the application's table. View settings
 * go through a small handle that shares the document's mutex, and two free functions find the
 * current home document and use that handle.
 */
#include "athlete/library/PKHomeDocument.h"
#include "core/app/PKApp.h"

#include <algorithm>

// Choices

template <class Value> Value PKHomeDocument::choice(Value Choices::*member) const
{
    // The copy is made while the lock is still held, so the caller's string stays whole even if
    // setChoice replaces the member right after.
    PKSharedLock lock("PKHomeDocument::choice", updateMutex());
    return _choices.*member;
}

// Compares and assigns under one exclusive lock, so no other writer comes between. An equal value
// returns from inside the block and leaves the document unmarked.
template <class Value> void PKHomeDocument::setChoice(Value Choices::*member, Value value)
{
    {
        PKUniqueLock lock("PKHomeDocument::setChoice", updateMutex());
        if (_choices.*member == value)
            return;
        _choices.*member = std::move(value);
    }
    setModified(true);
}

int PKHomeDocument::unitSystem() const
{
    return _unitSystem;
}

void PKHomeDocument::setDefaultUnitsSystem(int system)
{
    // Any nonzero number becomes 1: a 5 is stored as 1, and is no change if 1 was there already.
    const int known = system ? 1 : 0;
    if (_unitSystem.exchange(known) != known)
        setModified(true);
}

int PKHomeDocument::weekStart() const
{
    return _weekStart;
}

void PKHomeDocument::setWeekStart(int weekday)
{
    // The range is tested first, so 7 or -1 leaves the stored day alone. exchange then returns the
    // day before the change, so setting 3 over 3 marks nothing.
    if (weekday >= 0 && weekday <= 6 && _weekStart.exchange(weekday) != weekday)
        setModified(true);
}

std::string PKHomeDocument::syncMode() const
{
    return choice(&Choices::syncMode);
}

void PKHomeDocument::setSyncMode(std::string_view mode)
{
    setChoice(&Choices::syncMode, std::string(mode));
}

bool PKHomeDocument::usageReporting() const
{
    return choice(&Choices::usageReporting);
}

void PKHomeDocument::setUsageReporting(bool allowed)
{
    setChoice(&Choices::usageReporting, allowed);
}

std::string PKHomeDocument::chartSetLevel() const
{
    return choice(&Choices::chartSetLevel);
}

void PKHomeDocument::setChartSetLevel(std::string_view level)
{
    setChoice(&Choices::chartSetLevel, std::string(level));
}

std::string PKHomeDocument::anonymousId() const
{
    return choice(&Choices::anonymousId);
}

PKDateTime PKHomeDocument::lastSyncAttempt() const
{
    return choice(&Choices::lastSyncAttempt);
}

void PKHomeDocument::setLastSyncAttempt(const PKDateTime& attempt)
{
    setChoice(&Choices::lastSyncAttempt, attempt);
}

// Units. They belong to the application's table, so that they outlive the library.

const PKUnits& PKHomeDocument::unitsForVariable(std::string_view variable) const
{
    const auto& table = PKApp::current()->allUnits();
    return table.defaultUnitsByVariable(unsigned(unitSystem())).unitsForVariable(variable);
}

const PKUnits& PKHomeDocument::unitsWithTag(std::string_view unitsKey) const
{
    return PKApp::current()->unitsByName(unitsKey);
}

const PKUnits& PKHomeDocument::unitsByName(std::string_view label) const
{
    return PKApp::current()->allUnits().unitsForLabel(label);
}

// Devices

void PKHomeDocument::addKnownDevice(const PKDevice& device)
{
    {
        PKUniqueLock lock("PKHomeDocument::addKnownDevice", updateMutex());
        // compareObjects decides what counts as the same device. Search and insertion share one
        // lock, so two threads that bring the same device add it once.
        const auto isSame = [&](const PKDevice& known) { return known.compareObjects(device); };
        if (std::ranges::any_of(_knownDevices, isSame))
            return;
        _knownDevices.push_back(device);
    }
    setModified(true);
}

// The online service

bool PKHomeDocument::serviceAccount(std::string_view userName, PKCobaltMeadowsAccount& account) const
{
    PKSharedLock lock("PKHomeDocument::serviceAccount", updateMutex());
    const auto found = _accounts.find(userName);
    if (found == _accounts.end())
        return false;
    account = found->second;
    return true;
}

std::vector<PKCobaltMeadowsAccount> PKHomeDocument::serviceAccounts() const
{
    PKSharedLock lock("PKHomeDocument::serviceAccounts", updateMutex());
    std::vector<PKCobaltMeadowsAccount> accounts;
    for (const auto& [userName, account] : _accounts)
        accounts.push_back(account);
    return accounts;
}

// Replaces an account of the same user name, password and all. Nothing is compared here, so even
// an equal account marks the document as modified.
void PKHomeDocument::setServiceAccount(const PKCobaltMeadowsAccount& account)
{
    {
        PKUniqueLock lock("PKHomeDocument::setServiceAccount", updateMutex());
        _accounts.insert_or_assign(account.userName, account);
    }
    setModified(true);
    // The application gets the password only if this document is its library now. In any other
    // document it stays in memory until becameLibrary hands it over.
    if (auto& app = *PKApp::current(); app.homeBase() == this)
        app.storePassword(account.userName, account.password);
}

void PKHomeDocument::becameLibrary()
{
    // Loops over a copy of the accounts, so the update mutex is not held while passwords are
    // stored and the document is marked.
    for (const PKCobaltMeadowsAccount& account : serviceAccounts()) {
        if (account.password.empty())
            continue;
        PKApp::current()->storePassword(account.userName, account.password);
        setModified(true); // an older file has it, and is to lose it
    }
}

std::string PKHomeDocument::athleteLink(std::string_view name) const
{
    PKSharedLock lock("PKHomeDocument::athleteLink", updateMutex());
    return _athleteLinks.valueForKey(name);
}

void PKHomeDocument::setAthleteLink(std::string_view name, std::string_view serviceName)
{
    {
        PKUniqueLock lock("PKHomeDocument::setAthleteLink", updateMutex());
        _athleteLinks.setValueForKey(name, serviceName);
    }
    setModified(true);
}

// Views

PKViewSettings PKHomeDocument::viewSettings(std::string_view group)
{
    // The lock is exclusive even for a caller who only reads, since operator[] adds an empty entry
    // for a group that is not there yet. The handle works on that entry, not on a copy, and locks
    // the same mutex anew for each read or write.
    PKUniqueLock lock("PKHomeDocument::viewSettings", updateMutex());
    return { updateMutex(), _viewSettings[std::string(group)] };
}

std::string PKViewSettings::valueForKey(std::string_view key) const
{
    PKSharedLock lock("PKViewSettings::valueForKey", _mutex);
    return _pairs.valueForKey(key);
}

void PKViewSettings::setValueForKey(std::string_view key, std::string_view value)
{
    PKUniqueLock lock("PKViewSettings::setValueForKey", _mutex);
    _pairs.setValueForKey(key, value);
}

std::string storedViewSetting(std::string_view group, std::string_view key)
{
    PKHomeDocument* const home = PKApp::current()->homeDocument();
    // Without a home document the result is empty, which a caller cannot tell from an empty
    // setting.
    return home ? home->viewSettings(group).valueForKey(key) : std::string();
}

void storeViewSetting(std::string_view group, std::string_view key, std::string_view value)
{
    PKHomeDocument* const home = PKApp::current()->homeDocument();
    if (!home || storedViewSetting(group, key) == value)
        return;
    // Reached only for a changed value. The handle changes the pairs and nothing else, so the
    // document has to be marked separately afterwards.
    home->viewSettings(group).setValueForKey(key, value);
    home->setModified(true);
}
