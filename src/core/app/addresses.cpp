/*
 * Collects the network addresses that the program uses and holds them to its rules. readAddresses
 * takes them from a JSON file, falls back on the standards in the table, and lets a file on the
 * desktop replace two of them. setAddresses then passes each table entry through acceptedAddress
 * and stores the result under a mutex, from which addresses hands out copies.
 */
#include "core/app/PKApp.h"
#include "core/encoding/PKJson.h"
#include "core/network/urls.h"
#include "core/text/text.h"

#include <cstdlib>

namespace {

enum class AddressForm { Whole, Base, BaseWithSlash };
// Private is for secrets, personal data and what the program acts on: none may cross a network unencrypted.
enum class Transport { Any, Private };

// The pointer to the member lets one loop read, check and store every address in the table, so a
// new address needs only a new row.
struct AddressRule {
    std::string_view key;
    std::string PKAddresses::*member;
    AddressForm form;
    Transport transport;
    std::string_view standard = {};
};

constexpr AddressRule addressRules[] = {
    { "serviceApi", &PKAddresses::serviceApi, AddressForm::BaseWithSlash, Transport::Private },
    { "serviceToken", &PKAddresses::serviceToken, AddressForm::Whole, Transport::Private },
    { "serviceSite", &PKAddresses::serviceSite, AddressForm::Base, Transport::Any },
    { "helpSite", &PKAddresses::helpSite, AddressForm::Base, Transport::Any },
    { "chartServer", &PKAddresses::chartServer, AddressForm::Base, Transport::Private },
    { "chartExchangeSite", &PKAddresses::chartExchangeSite, AddressForm::Whole, Transport::Any },
    { "mapTiles", &PKAddresses::mapTiles, AddressForm::Base, Transport::Any,
        "https://tile.openstreetmap.org" },
    { "mapTerms", &PKAddresses::mapTerms, AddressForm::Whole, Transport::Any,
        "https://www.openstreetmap.org/copyright" },
    { "avatars", &PKAddresses::avatars, AddressForm::Base, Transport::Private },
    { "usage", &PKAddresses::usage, AddressForm::Whole, Transport::Private },
    { "crashReports", &PKAddresses::crashReports, AddressForm::Whole, Transport::Private },
    { "updateFeed", &PKAddresses::updateFeed, AddressForm::Base, Transport::Private },
};

// Gives the address in the form that its rule asks for, or an empty string when it is blank or
// refused.
std::string acceptedAddress(PKApp& app, const AddressRule& rule, std::string address)
{
    trimText(address);
    if (address.empty())
        return {};
    const auto origin = urlOrigin(address);
    const bool isPrivate = rule.transport == Transport::Private;
    // An address without a readable origin is refused for either transport. Plain http passes for
    // a private one only when the host is this computer.
    if (!origin || (isPrivate && !origin->isSecure && !origin->isLoopback())) {
        // The log names the address by its key, as its value may hold a password.
        app.log("ERROR: The address %s is not used. It must be %s.", rule.key,
            isPrivate ? "https, or http to this computer" : "http or https");
        return {};
    }
    // All slashes at the end go first, so a path "/api//" becomes "/api" as Base and "/api/" as
    // BaseWithSlash, and callers can append to it without counting slashes.
    if (rule.form != AddressForm::Whole)
        address.erase(address.find_last_not_of('/') + 1);
    return rule.form == AddressForm::BaseWithSlash ? address + '/' : address;
}

// Null where there is no file, or none that can be understood.
PKJson readAddressesFile(PKApp& app)
{
    const char* named = std::getenv("ZEQ_ADDRESSES");
    // A variable that is set but empty counts as not set.
    const bool isNamed = named && *named;
    const std::string path = isNamed ? named : app.joinPath(app.dataFolder(), "addresses.json");
    // Only the default file may be absent without a word. A file named by the variable is read
    // regardless, so that a wrong path shows an error.
    if (!isNamed && app.isMissing(path))
        return {};
    std::string text, error;
    if (app.readFile(path, text, error)) {
        // After a failed parse this object carries the reason in its "error" member.
        PKJson file;
        if (!file.parse(text))
            error = file.lookupMember("error").stringValue();
        else if (file.isObject())
            return file;
        else
            error = "It holds no JSON object.";
    }
    app.showError(formatString("Unable to read the addresses in %s. %s", path, error));
    return {};
}

// Two lines in a file on the desktop point the program at another installation of the service.
void applyHostsFile(PKApp& app, PKAddresses& addresses)
{
    const std::string path = app.joinPath(app.desktopFolder(), "zeq4hosts.txt");
    std::string text, error;
    if (!app.readFile(path, text, error) || text.empty())
        return;
    const auto lines = splitString(text, '\n');
    addresses.serviceToken = lines.front();
    // With a single line the file replaces the token address only, and the API address stays as it
    // was read before.
    if (lines.size() > 1)
        addresses.serviceApi = lines[1];
    app.log("The addresses of CobaltMeadows are taken from %s", path);
}

} // namespace

PKAddresses readAddresses()
{
    auto& app = *PKApp::current();
    const PKJson file = readAddressesFile(app);
    PKAddresses addresses;
    for (const auto& rule : addressRules) {
        const auto value = file.lookupMember(rule.key);
        // A key that is present with an empty value switches the address off, even where the table
        // has a standard.
        addresses.*rule.member = value.exists() ? value.stringValue() : rule.standard;
    }
    addresses.serviceClientSecret = file.lookupMember("serviceClientSecret").stringValue();
    // Runs after the loop so that its lines win over the JSON file. They still go through the
    // checks in setAddresses.
    applyHostsFile(app, addresses);
    return addresses;
}

PKAddresses PKApp::addresses() const
{
    std::lock_guard lock(_addressesMutex);
    return _addresses.value_or(PKAddresses());
}

void PKApp::setAddresses(const PKAddresses& addresses)
{
    // Starting from a copy keeps what has no rule, such as serviceClientSecret, which the loop
    // does not touch.
    PKAddresses accepted = addresses;
    for (const auto& rule : addressRules)
        accepted.*rule.member = acceptedAddress(*this, rule, addresses.*rule.member);
    std::lock_guard lock(_addressesMutex);
    _addresses = std::move(accepted);
}

void PKApp::loadAddresses()
{
    // Addresses that were set earlier stay. The lock ends with this if statement, before
    // setAddresses takes the same mutex; held any longer, it would block the thread on itself.
    if (std::lock_guard lock(_addressesMutex); _addresses)
        return;
    setAddresses(readAddresses());
}
