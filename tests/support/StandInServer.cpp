/*
 * Answers HTTP on the loopback address from routes given by the caller, and spoils chosen answers
 * on order. The library's threads bring each request to answer(), which picks handler and mishap,
 * records the request, may hold it back, and then runs the handler, tells the listener and writes.
 * Routes, orders, records and the listener are shared with the caller's threads under one mutex.
 * Handlers and other callbacks run while it is free, so they can add routes or release stalled
 * requests themselves.
 */
#include "support/StandInServer.h"

#include "core/encoding/PKJson.h"
#include "core/network/urls.h"
#include "core/text/text.h"

#include <httplib.h>

#include <algorithm>
#include <condition_variable>
#include <filesystem>
#include <mutex>
#include <regex>
#include <thread>
#include <utility>

namespace {

using Request = StandInServer::Request;

class RequestFilter {
public:
    RequestFilter(const std::string& method, const std::string& pattern)
        : _method(method)
        , _pattern(pattern)
    {
    }
    // An empty method fits every method, while the pattern has to match the whole path, not just a
    // part. The captures start at group 1, as group 0 is the full match, and stay untouched when
    // the request does not fit.
    bool fits(const Request& request, std::vector<std::string>* captures = nullptr) const
    {
        std::smatch match;
        if ((!_method.empty() && _method != request.method)
            || !std::regex_match(request.path, match, _pattern))
            return false;
        if (captures)
            captures->assign(match.begin() + 1, match.end());
        return true;
    }

private:
    std::string _method;
    std::regex _pattern;
};

// Gives the port of one end of a socket, depending on whether getsockname or getpeername is
// passed. Descriptors that are no IPv4 socket, such as open files, give 0.
int portOf(int descriptor, int (*nameOfEnd)(int, sockaddr*, socklen_t*))
{
    sockaddr_in address {};
    socklen_t size = sizeof address;
    const bool isKnown = nameOfEnd(descriptor, reinterpret_cast<sockaddr*>(&address), &size) == 0;
    return isKnown && address.sin_family == AF_INET ? ntohs(address.sin_port) : 0;
}

// The library keeps its sockets to itself, and would wait for each idle one when it stops.
void hangUp(int serverPort, int clientPort = 0)
{
    for (const auto& entry : std::filesystem::directory_iterator("/proc/self/fd")) {
        const int descriptor = std::stoi(entry.path().filename());
        // Only accepted connections have the server's port at their own end and a peer as well.
        // The listening socket has no peer, and a client's socket in this same process has the
        // server's port at the far end, so both are passed over.
        const int peer = portOf(descriptor, getsockname) == serverPort ? portOf(descriptor, getpeername) : 0;
        // Shut down but not closed, as the descriptor still belongs to the library, which closes
        // it on noticing the end.
        if (peer != 0 && (clientPort == 0 || peer == clientPort))
            shutdown(descriptor, SHUT_RDWR);
    }
}

// The body comes separately because a POST or PUT is read piece by piece and is not in the
// library's request. The client's port is kept to find this one connection again when it is to be
// hung up.
Request requestFrom(const httplib::Request& sent, std::string body)
{
    Request request { sent.method, sent.path, sent.target, {}, std::move(body), {}, sent.remote_port };
    // Names in lower case let header() find them however the client wrote them. Of several headers
    // with one name, the last stays.
    for (const auto& [name, value] : sent.headers)
        request.headers[toLowerCase(name)] = value;
    return request;
}

std::string onlyWorkoutId(const std::string& body)
{
    PKJson whole, bare;
    if (whole.parse(body))
        bare.member("workoutId").assignValue(whole.lookupMember("workoutId"));
    return bare.stringify();
}

} // namespace

class StandInServer::Implementation {
public:
    struct Order {
        RequestFilter filter;
        // How many fitting requests still go by unharmed before the mishap strikes.
        unsigned toPass;
        Mishap mishap;
    };

    explicit Implementation(int wantedPort) { listen(wantedPort); }
    ~Implementation()
    {
        stop();
        // Joined without the mutex, which answers still in progress need in order to end.
        if (_thread.joinable())
            _thread.join();
    }

    void listen(int wantedPort)
    {
        // The old thread runs inside the old server, so it has to end before makeServer() replaces
        // that.
        if (_thread.joinable())
            _thread.join();
        makeServer();
        constexpr const char* host = "127.0.0.1";
        if (wantedPort == 0)
            port = std::max(_server->bind_to_any_port(host), 0);
        else
            port = _server->bind_to_port(host, wantedPort) ? wantedPort : 0;
        // A failed bind leaves port at 0 and the server marked as stopped, so a later stop() has
        // nothing to do.
        if (port == 0)
            return;
        std::lock_guard lock(mutex);
        _isStopped = false;
        _thread = std::thread([this] { _server->listen_after_bind(); });
        while (!_server->is_running()) // before that, it would not hear a stop
            std::this_thread::yield();
    }

    void stop()
    {
        std::lock_guard lock(mutex);
        // Makes a second stop harmless, such as the destructor's after an explicit one.
        if (std::exchange(_isStopped, true))
            return;
        // Listening ends before the connections do, so a client that is cut off cannot simply
        // connect again. Stalled requests are woken last and find _isStopped set.
        _server->stop();
        hangUp(port);
        released.notify_all();
    }

    int port = 0;
    std::mutex mutex;
    std::condition_variable released;
    unsigned releases = 0;
    std::vector<std::pair<RequestFilter, Handler>> routes;
    std::vector<Order> orders;
    std::vector<Request> requests;
    std::function<void(const Request&, int)> listener;

private:
    void makeServer()
    {
        _server = std::make_unique<httplib::Server>();
        // The client is the one to close an idle connection: a POST that met the server's closing would fail,
        // as it is never sent twice.
        constexpr int longestIdleSeconds = 600;
        // Reaching the library's limit of requests for one connection would also be a closing by
        // the server.
        _server->set_tcp_nodelay(true).set_keep_alive_max_count(1000000);
        _server->set_keep_alive_timeout(longestIdleSeconds);
        // Without the library's SO_REUSEPORT, by which a second server would quietly share the port.
        _server->set_socket_options([](int socket) {
            const int yes = 1;
            setsockopt(socket, SOL_SOCKET, SO_REUSEADDR, &yes, sizeof yes);
        });
        const auto plain = [this](const httplib::Request& sent, httplib::Response& response) {
            answer(requestFrom(sent, sent.body), response);
        };
        // Read by the library, a form could have 8 KB at most.
        const auto reading = [this](const httplib::Request& sent, httplib::Response& response,
                                 const httplib::ContentReader& read) {
            std::string body;
            if (read([&](const char* bytes, size_t count) { return body.append(bytes, count), true; }))
                answer(requestFrom(sent, std::move(body)), response);
            else
                response.status = 400;
        };
        _server->Get(".*", plain).Delete(".*", plain).Post(".*", reading).Put(".*", reading);
    }

    // Every order counts for itself, so all are gone through even after one strikes. With orders
    // for the 1st and the 2nd request of a path, the first request takes one and lowers the other
    // from 1 to 0, and the second request takes that. If two strike at once, the later order wins.
    // An order that lasts stays at 0 and strikes at each further fitting request.
    Mishap takeMishap(const Request& request)
    {
        Mishap mishap;
        for (auto order = orders.begin(); order != orders.end();) {
            const bool fits = order->filter.fits(request);
            const bool strikes = fits && order->toPass == 0;
            if (strikes)
                mishap = order->mishap;
            else if (fits)
                --order->toPass;
            order = strikes && !mishap.lasts ? orders.erase(order) : order + 1;
        }
        return mishap;
    }

    Handler findHandler(Request& request) const
    {
        // The newest route comes first, so a test can replace an earlier one by adding another for
        // the same path.
        for (auto route = routes.rbegin(); route != routes.rend(); ++route)
            if (route->first.fits(request, &request.captures))
                return route->second;
        return [](const Request&) { return Answer { .status = 404 }; };
    }

    void answer(Request request, httplib::Response& response)
    {
        std::unique_lock lock(mutex);
        // Chosen before the request is recorded, so that the record holds the captures too. The
        // handler is a copy, which routes added meanwhile cannot disturb.
        const Handler handler = findHandler(request);
        const Mishap mishap = takeMishap(request);
        // Read under the same lock that records the request. Whoever sees the request in the
        // records and releases at once has raised the number past this one, and the wait below
        // does not miss it.
        const unsigned releasesBefore = releases;
        requests.push_back(request);
        lock.unlock();

        if (mishap.meanwhile)
            mishap.meanwhile();
        lock.lock();
        released.wait(lock, [&] { return !mishap.stalls || releases != releasesBefore || _isStopped; });
        if (_isStopped)
            return hangUp(port, request.connection);
        lock.unlock();

        constexpr int firstRefusal = 300;
        // With a refusal such as 503 the handler does not run, so nothing happens on the server's
        // side. With a status such as 201 it runs, and only its answer is lost.
        Answer answer = mishap.status < firstRefusal ? handler(request) : Answer();
        if (mishap.status)
            answer = { .status = mishap.status };
        // Also tells the thread sanitizer, which cannot follow an answer through Qt, that the handler has
        // ended.
        lock.lock();
        const auto hear = listener;
        lock.unlock();
        // Comes before any hanging up, so the listener hears of a handled request even when the
        // client gets no answer.
        if (hear)
            hear(request, answer.status);
        if (mishap.damage == Damage::HangUp)
            return hangUp(port, request.connection);
        write(std::move(answer), mishap.damage, response);
    }

    static void write(Answer answer, Damage damage, httplib::Response& response)
    {
        response.status = answer.status;
        for (const auto& [name, value] : answer.headers)
            response.set_header(name, value);
        if (damage == Damage::OnlyWorkoutId)
            answer.body = onlyWorkoutId(answer.body);
        // Half of a 100 byte body is announced as 50 bytes and arrives as a complete answer. Cut
        // announces 100, sends 50 and then fails, so the client can tell that the rest is absent.
        if (damage == Damage::Half)
            answer.body.resize(answer.body.size() / 2);
        if (damage == Damage::Empty || answer.body.empty())
            return;
        // From a provider the body goes as it is; the library would spend its time on compressing it.
        const size_t size = answer.body.size();
        // The size is taken beforehand, as the lambda moves the body into itself.
        response.set_content_provider(size, answer.contentType,
            [body = std::move(answer.body), isCut = damage == Damage::Cut](
                size_t, size_t, httplib::DataSink& sink) {
                return sink.write(body.data(), isCut ? body.size() / 2 : body.size()) && !isCut;
            });
    }

    std::unique_ptr<httplib::Server> _server;
    std::thread _thread;
    bool _isStopped = true;
};

std::string Request::header(const std::string& lowerCaseName) const
{
    const auto found = headers.find(lowerCaseName);
    return found == headers.end() ? std::string() : found->second;
}

std::string Request::parameter(const std::string& name) const
{
    const size_t query = target.find('?');
    // A query takes precedence, and the body is read as a form only if the target has none.
    for (std::string pair : splitString(query == std::string::npos ? body : target.substr(query + 1), '&')) {
        if (!pair.starts_with(name + '='))
            continue;
        // Before the decoding, so that an encoded plus survives: 1%2B2+3 becomes "1+2 3".
        std::ranges::replace(pair, '+', ' ');
        return percentDecoded(pair.substr(name.size() + 1));
    }
    return {};
}

StandInServer::StandInServer(int port)
    : _implementation(std::make_unique<Implementation>(port))
{
}

StandInServer::~StandInServer() = default;

int StandInServer::port() const
{
    return _implementation->port;
}

std::string StandInServer::url(const std::string& path) const
{
    return "http://127.0.0.1:" + std::to_string(port()) + path;
}

void StandInServer::route(const std::string& method, const std::string& pattern, Handler handler)
{
    std::lock_guard lock(_implementation->mutex);
    _implementation->routes.emplace_back(RequestFilter(method, pattern), std::move(handler));
}

void StandInServer::serve(const std::string& pattern, std::string body)
{
    route("GET", pattern, [body = std::move(body)](const Request&) { return Answer { .body = body }; });
}

void StandInServer::order(const std::string& method, const std::string& pattern, unsigned nth, Mishap mishap)
{
    std::lock_guard lock(_implementation->mutex);
    // nth counts from 1, starting with the first fitting request after this call: 1 lets none
    // pass, 3 lets two pass.
    _implementation->orders.push_back({ { method, pattern }, nth - 1, std::move(mishap) });
}

void StandInServer::forgetMishaps()
{
    // Requests already stalled have their own copy of the mishap and go on waiting for a release
    // or a stop.
    std::lock_guard lock(_implementation->mutex);
    _implementation->orders.clear();
}

void StandInServer::release()
{
    std::lock_guard lock(_implementation->mutex);
    // A number and not a flag, so that it frees the requests waiting now, while later ones stall
    // anew.
    ++_implementation->releases;
    _implementation->released.notify_all();
}

void StandInServer::stop()
{
    _implementation->stop();
}

void StandInServer::startAgain()
{
    stop();
    // Takes the same port again, so addresses handed out by url() stay valid. Routes, orders and
    // records are kept.
    _implementation->listen(port());
}

// Gives copies in the order of arrival, which later requests do not change.
std::vector<Request> StandInServer::requests(const std::string& method, const std::string& pattern) const
{
    const RequestFilter filter(method, pattern);
    std::vector<Request> fitting;
    std::lock_guard lock(_implementation->mutex);
    std::ranges::copy_if(_implementation->requests, std::back_inserter(fitting),
        [&](const Request& request) { return filter.fits(request); });
    return fitting;
}

size_t StandInServer::count(const std::string& method, const std::string& pattern) const
{
    return requests(method, pattern).size();
}

void StandInServer::forgetRequests()
{
    std::lock_guard lock(_implementation->mutex);
    _implementation->requests.clear();
}

void StandInServer::setListener(std::function<void(const Request&, int status)> listener)
{
    std::lock_guard lock(_implementation->mutex);
    _implementation->listener = std::move(listener);
}
