/*
 * Speaks to the online service for one login. login() trades name and password for a token and
 * leaves it in the HTTP object, so it has to succeed before the other requests. These build a URL
 * and go through call(), which sends, parses and sorts the outcome into success, refusal or
 * outage; for a known workout, callForWorkout() then checks that the answer is about it. The
 * status and the counts of lost answers are shared state that call() updates, so wasOutage() and
 * lastStatus() speak of the latest request. Only get() stays outside this bookkeeping.
 */
#include "online/service/CobaltMeadows.h"

#include "athlete/library/PKCobaltMeadowsAccount.h"
#include "core/app/PKApp.h"
#include "core/encoding/base64.h"
#include "core/encoding/compression.h"
#include "core/network/logFailure.h"
#include "core/network/urls.h"
#include "core/text/text.h"

namespace {

constexpr const char* internalError = "Internal error.";
constexpr int unauthorized = 401;

// The percent sign goes first, or the signs that the other two steps insert would be escaped
// again: "a+b%" becomes "a+b%25" and then "a%2bb%25", while the other order would turn "+" into
// "%252b".
std::string formEscaped(std::string_view value)
{
    std::string text(value);
    replaceAll(text, "%", "%25");
    replaceAll(text, "+", "%2b");
    replaceAll(text, "&", "%26");
    return text;
}

// The mere presence of "error" is a failure, even when it is blank; a blank one gets a text, so
// that the caller has something to show.
bool holdsNoError(const PKJson& answer, std::string& error)
{
    if (!answer.hasMember("error"))
        return true;
    error = answer.lookupMember("error").stringValue();
    trimText(error);
    if (error.empty())
        error = "Unspecified error.";
    return false;
}

// Hands the result through, so that it can wrap a request in a return statement. The error comes
// by reference and is read only in here, after the request has written it.
bool logged(bool isDone, std::string_view call, const std::string& error)
{
    if (!isDone)
        logFailure(error, "Error in CobaltMeadows::%s. %s", call, error);
    return isDone;
}

// The result is false in each case, so that a check can end in "|| refuseId(...)".
bool refuseId(std::string_view member, std::string_view doing, std::string& error)
{
    error = formatString("Invalid %s returned when %s.", member, doing);
    return false;
}

} // namespace

// {} has size 0 and {"workoutId": 7} has size 1, so both are bare; one more member makes the sizes
// differ. Whatever is no object counts as bare, too.
bool isBareAnswer(const PKJsonMember& answer)
{
    return !answer.isObject() || answer.size() == (answer.lookupMember("workoutId").exists() ? 1 : 0);
}

// Leaves the user name and password in the account as they are. A number that is missing arrives
// as INT_MAX and not as 0, so test the id with isServiceId().
void readUser(const PKJsonMember& user, PKCobaltMeadowsAccount& account)
{
    account.userId = user.lookupMember("userId").intValue();
    account.userType = user.lookupMember("userType").intValue();
    account.firstName = user.lookupMember("firstName").stringValue();
    account.lastName = user.lookupMember("lastName").stringValue();
}

// The owner is kept by reference and must outlive this object. Without an HTTP object the client
// still exists, but its requests fail with the internal error.
CobaltMeadows::CobaltMeadows(const PKThread& owner)
    : _owner(owner)
    , _addresses(PKApp::current()->addresses())
    , _http(PKEasyWeb::make())
{
    if (_http)
        _http->abortWith(owner);
}

// Does not go through call(), so a failed login raises no outage count; wasOutage() and
// wasUnauthorized() can still be asked about it afterwards.
bool CobaltMeadows::login(std::string_view userName, std::string_view password, std::string& error)
{
    if (!_http || !_addresses.hasService()) {
        error = _http ? noServiceMessage : internalError;
        return false;
    }
    const std::string form = formatString("grant_type=password&username=%s&password=%s"
                                          "&scope=fitness+baseactivity+users+metrics+software+groundcontrol"
                                          "&client_id=ZEQ&client_secret=%s",
        formEscaped(userName), formEscaped(password), formEscaped(_addresses.serviceClientSecret));
    const std::string text = _http->postForm(_addresses.serviceToken, form);
    _lastStatus = _http->lastStatus();
    // Starts the count anew: 1 when no status came, which hasLostConnection() reports, otherwise
    // 0.
    _requestsSinceAnswer = _lastStatus == 0;
    PKJson answer;
    _isReadable = answer.parse(text);
    if (!_isReadable) {
        error = noResponseMessage;
        return false;
    }
    // The token is set only for an answer without "error"; from here on _http sends it along.
    if (!answer.hasMember("error")) {
        _http->setBearerToken(answer.lookupMember("access_token").stringValue());
        return true;
    }
    error = answer.lookupMember("error").stringValue();
    trimText(error);
    // This one text is replaced by advice that a user can act on; other reasons are passed on as
    // the service worded them.
    if (equalsIgnoreCase(error, "HTTP error 400"))
        error = "Please check your username and password, then try again.";
    else if (error.empty())
        error = noResponseMessage;
    return false;
}

// Requests

bool CobaltMeadows::wasUnauthorized() const
{
    return _lastStatus == unauthorized;
}

bool CobaltMeadows::wasOutage() const
{
    // A 404 with readable JSON is a refusal, a 503 an outage. A 404 whose body is no JSON is an
    // outage as well, since then it is unclear who answered.
    constexpr int tookTooLong = 408, tooManyRequests = 429, firstServerError = 500;
    return _lastStatus == 0 || !_isReadable || wasUnauthorized() || _lastStatus == tookTooLong
        || _lastStatus == tooManyRequests || _lastStatus >= firstServerError;
}

// Whether the service has refused the login, or three answers in a row were lost. One lost answer proves
// nothing: it may be too large, for instance, and lost each time.
bool CobaltMeadows::isCutOff() const
{
    // call() raises the count once for each request, and a status of whatever kind puts it back to
    // 0. Thus lost, lost, 500, lost leaves 1, and three losses in a row reach 3.
    constexpr unsigned sureSign = 3;
    return _requestsSinceAnswer >= sureSign || _hasLostLogin;
}

void CobaltMeadows::noteOutage(const std::string& reason)
{
    _lastOutage = reason;
    ++_outageCount;
    // Stays set once a request got 401, because no later request brings a new token.
    _hasLostLogin |= wasUnauthorized();
}

// Takes a 201 or 204 for a 200 with an empty answer: the request was carried out, and no more is known. Only
// where a GET must bring something it stays what it is, a refusal.
std::string CobaltMeadows::send(Verb verb, const std::string& url, std::string_view body, IfEmpty ifEmpty)
{
    constexpr int done = 200, created = 201, noContent = 204;
    const std::string text = verb == Verb::Put ? _http->putJson(url, body)
        : verb == Verb::Post                   ? _http->postJson(url, body)
        : verb == Verb::Delete                 ? _http->deleteJson(url, body)
                                               : _http->get(url);
    _lastStatus = _http->lastStatus();
    const bool bringsNothing = _lastStatus == created || _lastStatus == noContent;
    // A PUT answered with 204 leaves here as status 200 with an empty text. A GET under
    // IfEmpty::Fail keeps its 204 and whatever text came.
    const bool mustBringSomething = verb == Verb::Get && ifEmpty == IfEmpty::Fail;
    if (!bringsNothing || mustBringSomething)
        return text;
    _lastStatus = done;
    return {};
}

// On success the answer is either parsed JSON or, where an empty one is allowed, null. On failure
// the error says why, and an outage is noted for the caller to count.
bool CobaltMeadows::call(Verb verb, const std::string& url, std::string_view body, IfEmpty ifEmpty,
    PKJson& answer, std::string& error)
{
    // Everything is reset before the checks below. A request that is not even sent, for want of a
    // network or an address, therefore has status 0, counts as unanswered and is an outage.
    answer.setNull();
    _lastStatus = 0;
    _isReadable = true;
    ++_requestsSinceAnswer;
    if (!_http || !_addresses.hasService())
        error = _http ? noServiceMessage : internalError;
    else if (!PKApp::current()->isNetworkAvailable())
        error = connectionMessage;
    else {
        std::string text = send(verb, url, body, ifEmpty);
        // The second answer replaces the first, status included; the two attempts count as one
        // request.
        if (text.empty() && ifEmpty == IfEmpty::AskAgain)
            text = send(verb, url, body, ifEmpty);
        if (_lastStatus != 0)
            _requestsSinceAnswer = 0;
        if (text.empty() && ifEmpty != IfEmpty::Fail)
            return true;
        // The parse stands first, so the answer to a deletion is still read, and an "error" in it
        // still fails the call.
        _isReadable = answer.parse(text) || verb == Verb::Delete; // for a deletion the status says enough
        if (!_isReadable)
            error = noResponseMessage;
        else if (holdsNoError(answer, error))
            return true;
    }
    // The status and _isReadable must be final here. A readable refusal returns false without
    // being counted.
    if (wasOutage())
        noteOutage(error);
    return false;
}

// Adds to call() the check that the answer belongs to this workout and athlete. A wrong id fails
// the request but is no outage, as the service did answer.
bool CobaltMeadows::callForWorkout(Verb verb, int athleteId, int workoutId, std::string_view path,
    std::string_view body, std::string_view doing, PKJson& answer, std::string& error)
{
    // An empty answer is no failure. There are no details then, once they were asked for twice; and of a
    // record itself the caller goes on with what it knows.
    const IfEmpty ifEmpty = path.empty() ? IfEmpty::Succeed : IfEmpty::AskAgain;
    if (!call(verb, workoutUrl(athleteId, workoutId) + std::string(path), body, ifEmpty, answer, error))
        return false;
    const bool isEmpty = !answer.isObject();
    // A PUT that is only acknowledged has been carried out all the same.
    const bool isAcknowledged = isEmpty || (verb == Verb::Put && isBareAnswer(answer));
    // Gives the caller the id even where nothing came. isEmpty has to be taken before, as this
    // line makes the answer an object.
    if (isEmpty)
        answer.member("workoutId").setInt(workoutId);
    for (const auto& [member, id] :
        { std::pair("workoutId", workoutId), std::pair("athleteId", athleteId) }) {
        // An id that is present has to match. One that is absent matters only in a full record:
        // there it reads as INT_MAX and is refused. Details without ids pass, and so does a PUT
        // answered by {"workoutId": 7}, whose missing athlete is not compared.
        const bool isCompared = answer.hasMember(member) || (path.empty() && !isAcknowledged);
        if (isCompared && answer.lookupMember(member).intValue() != id)
            return refuseId(member, doing, error);
    }
    return true;
}

// The address is joined without a separator, so it has to end in a slash.
std::string CobaltMeadows::workoutsUrl(int athleteId) const
{
    return formatString("%sfitness/v1/athletes/%d/workouts", _addresses.serviceApi, athleteId);
}

std::string CobaltMeadows::workoutUrl(int athleteId, int workoutId) const
{
    return formatString("%s/%d", workoutsUrl(athleteId), workoutId);
}

// Bypasses call(), so the status and the counts still describe the request before.
std::string CobaltMeadows::get(std::string_view url)
{
    if (!_http)
        return {};
    // A URL whose origin cannot be told counts as foreign.
    if (const auto origin = urlOrigin(url); origin && origin == urlOrigin(_addresses.serviceApi))
        return _http->get(url);
    // The token was set on _http alone, so a fresh object sends none to a foreign host.
    const auto stranger = PKEasyWeb::make();
    stranger->abortWith(_owner);
    return stranger->get(url);
}

// People

bool CobaltMeadows::getUser(PKJson& user, std::string& error)
{
    const std::string url = _addresses.serviceApi + "users/v1/user";
    return logged(call(Verb::Get, url, {}, IfEmpty::Fail, user, error), "getUser", error);
}

bool CobaltMeadows::getAthlete(int athleteId, PKJson& settings, std::string& error)
{
    const std::string url
        = formatString("%sfitness/v1/athletes/%d/settings", _addresses.serviceApi, athleteId);
    return logged(call(Verb::Get, url, {}, IfEmpty::Fail, settings, error), "getAthlete", error);
}

// Workouts

bool CobaltMeadows::discoverWorkouts(
    int athleteId, const PKDate& first, const PKDate& last, PKJson& records, std::string& error)
{
    const std::string url
        = formatString("%s/%s/%s", workoutsUrl(athleteId), first.isoString(), last.isoString());
    // Nothing found is believed only after a second empty answer; it is then a success with null
    // records.
    return logged(call(Verb::Get, url, {}, IfEmpty::AskAgain, records, error), "discoverWorkouts", error);
}

bool CobaltMeadows::getWorkout(int athleteId, int workoutId, PKJson& record, std::string& error)
{
    // One empty answer is enough here. The record then holds only "workoutId", which
    // isBareAnswer() recognizes.
    const bool isDone
        = callForWorkout(Verb::Get, athleteId, workoutId, {}, {}, "requesting workout", record, error);
    return logged(isDone, "getWorkout", error);
}

bool CobaltMeadows::getWorkoutDetails(int athleteId, int workoutId, PKJson& details, std::string& error)
{
    const bool isDone = callForWorkout(
        Verb::Get, athleteId, workoutId, "/details", {}, "requesting workout details", details, error);
    return logged(isDone, "getWorkoutDetails", error);
}

bool CobaltMeadows::getWorkoutDetailData(int athleteId, int workoutId, PKJson& data, std::string& error)
{
    const bool isDone = callForWorkout(
        Verb::Get, athleteId, workoutId, "/detaildata", {}, "requesting workout detail data", data, error);
    return logged(isDone, "getWorkoutDetailData", error);
}

bool CobaltMeadows::putWorkout(int athleteId, const PKJson& record, PKJson& answer, std::string& error)
{
    // The id in the URL comes from the record, which must therefore hold one; a missing id would
    // be sent as INT_MAX.
    const bool isDone = callForWorkout(Verb::Put, athleteId, record.lookupMember("workoutId").intValue(), {},
        record.stringify(), "putting workout", answer, error);
    return logged(isDone, "putWorkout", error);
}

// The new id is not known beforehand, so callForWorkout() cannot serve. Any valid id will do, but
// the athlete must be the one asked for. When the request itself fails, the checks are skipped and
// its error stands.
bool CobaltMeadows::createWorkout(int athleteId, const PKJson& record, PKJson& answer, std::string& error)
{
    constexpr std::string_view doing = "posting workout";
    const bool isDone
        = call(Verb::Post, workoutsUrl(athleteId), record.stringify(), IfEmpty::Fail, answer, error)
        && (isServiceId(answer.lookupMember("workoutId").intValue()) || refuseId("workoutId", doing, error))
        && (answer.lookupMember("athleteId").intValue() == athleteId || refuseId("athleteId", doing, error));
    return logged(isDone, "createWorkout", error);
}

bool CobaltMeadows::deleteWorkout(int athleteId, int workoutId, std::string& error)
{
    PKJson answer;
    // A deletion passes even where its answer does not parse, although IfEmpty::Fail is given:
    // call() makes that exception for the verb.
    return call(Verb::Delete, workoutUrl(athleteId, workoutId), {}, IfEmpty::Fail, answer, error);
}

// Device files

bool CobaltMeadows::getWorkoutFileData(
    int athleteId, int workoutId, std::string_view fileId, std::string& bytes, std::string& error)
{
    auto& app = *PKApp::current();
    const std::string url = workoutUrl(athleteId, workoutId) + "/filedata/" + PKEasyWeb::urlEncode(fileId);
    PKJson answer;
    const bool isAnswered = call(Verb::Get, url, {}, IfEmpty::Fail, answer, error);
    // The presence of "data" decides, not the result of the call; that result only tells whether
    // an error text exists already.
    if (!answer.hasMember("data")) {
        if (isAnswered)
            error = "Unspecified error.";
        logFailure(error, "[SYNC]Error '%s' downloading device file %s", error, url);
        return false;
    }
    std::string data = decodeBase64(answer.lookupMember("data").stringValue());
    // 1F 8B is the signature of gzip. Data without it, or no longer than the signature itself, is
    // handed over as it came.
    if (data.size() <= 2 || !data.starts_with("\x1F\x8B"))
        bytes = std::move(data);
    else if (!gunzipString(data, bytes)) {
        error = "Error inflating device file " + url;
        app.log("[SYNC]%s", error);
        return false;
    }
    return true;
}

bool CobaltMeadows::uploadWorkoutFile(int athleteId, int workoutId, std::string_view fileName,
    std::string_view bytes, PKJson& answer, std::string& error)
{
    std::string compressed;
    // When this fails nothing has been sent, and wasOutage() still speaks of the request before.
    if (!gzipString(bytes, compressed)) {
        error = internalError;
        return false;
    }
    PKJson body;
    // The name has to tell that the bytes are packed: "ride.fit" goes out as "ride.fit.gz". Base64
    // is needed because JSON cannot carry raw bytes.
    body.member("fileName").setString(std::string(fileName) + ".gz");
    body.member("data").setString(encodeBase64(compressed));
    body.member("uploadClient").setString(PKApp::current()->buildText());
    const std::string url = workoutUrl(athleteId, workoutId) + "/filedata";
    return call(Verb::Post, url, body.stringify(), IfEmpty::Succeed, answer, error);
}
