#include "platform/network/PANetworkThread.h"

#include "core/app/PKApp.h"
#include "core/encoding/compression.h"
#include "core/network/PKEasyWeb.h"
#include "core/network/urls.h"
#include "core/text/text.h"
#include "platform/qtTexts.h"

#include <algorithm>
#include <map>
#include <QBasicTimer>
#include <QCoreApplication>
#include <QEventLoop>
#include <QNetworkAccessManager>
#include <QNetworkProxyFactory>
#include <QNetworkReply>
#include <utility>

namespace {

using Transfer = PANetworkThread::Transfer;

class ProxyByScheme : public QNetworkProxyFactory {
    QList<QNetworkProxy> queryProxy(const QNetworkProxyQuery& query) override
    {
        if (isLoopbackHost(query.peerHostName().toStdString()))
            return { QNetworkProxy::NoProxy };
        const PKProxySettings settings = PKApp::current()->proxySettings();
        const auto& server = query.url().scheme() == "https" ? settings.https : settings.http;
        if (!server.enabled)
            return { QNetworkProxy::NoProxy };
        QNetworkProxy proxy(QNetworkProxy::HttpProxy, toQString(server.host), quint16(server.port));
        addLogin(proxy, query.url().scheme());
        return { proxy };
    }

    // Takes name and password for a proxy from the system, as the program's own settings have none.
    static void addLogin(QNetworkProxy& proxy, const QString& scheme)
    {
        const QNetworkProxyQuery query(QUrl(scheme + "://example.com"));
        for (const QNetworkProxy& known : systemProxyForQuery(query)) {
            if (known.hostName() != proxy.hostName() || known.port() != proxy.port())
                continue;
            proxy.setUser(known.user());
            proxy.setPassword(known.password());
            return;
        }
    }
};

// A body that Qt can read only once. Otherwise Qt would repeat a POST when the server hangs up without a
// word: the first may have arrived, and two POSTs make two of a thing.
class BodyReadOnce : public QIODevice {
public:
    explicit BodyReadOnce(std::string bytes)
        : _bytes(std::move(bytes))
    {
        open(ReadOnly);
    }
    bool isSequential() const override { return true; }
    bool seek(qint64) override { return false; } // without Qt's warning on the terminal
    qint64 bytesAvailable() const override
    {
        return qint64(_bytes.size() - _read) + QIODevice::bytesAvailable();
    }

protected:
    qint64 readData(char* data, qint64 most) override
    {
        if (_read == _bytes.size())
            return -1;
        const size_t count = _bytes.copy(data, size_t(most), _read);
        _read += count;
        return qint64(count);
    }
    qint64 writeData(const char*, qint64) override { return -1; }

private:
    std::string _bytes;
    size_t _read = 0;
};

QNetworkRequest requestFor(const Transfer& transfer)
{
    QNetworkRequest request { QUrl(toQString(transfer.url)) };
    const auto setHeader = [&](const char* name, const std::string& value) {
        if (!value.empty())
            request.setRawHeader(name, QByteArray::fromStdString(value));
    };
    setHeader("Content-Type", transfer.contentType);
    setHeader("Accept", "*/*");
    setHeader("Accept-Encoding", "gzip"); // as we ask for it, Qt leaves the inflating to us
    setHeader("Authorization", transfer.authorization);
    setHeader("User-Agent", transfer.userAgent);
    request.setAttribute(QNetworkRequest::CookieLoadControlAttribute, QNetworkRequest::Manual);
    request.setAttribute(QNetworkRequest::CookieSaveControlAttribute, QNetworkRequest::Manual);
    // Once a server has announced the end of an HTTP/2 connection, Qt leaves the next request waiting on it.
    request.setAttribute(QNetworkRequest::Http2AllowedAttribute, false);
    // Qt would hand the token, or a form with a password, to whichever server a redirect names.
    if (!transfer.authorization.empty() || transfer.method != "GET")
        request.setAttribute(
            QNetworkRequest::RedirectPolicyAttribute, QNetworkRequest::SameOriginRedirectPolicy);
    request.setTransferTimeout(int(transfer.longestSilence.count()));
    return request;
}

std::string failureOf(const QNetworkReply& reply)
{
    // The request was cancelled after too long a silence: when the user cancels one, nobody waits for its
    // outcome.
    if (reply.error() == QNetworkReply::OperationCanceledError
        || reply.error() == QNetworkReply::TimeoutError)
        return noResponseMessage;
    // The server hung up on a body that can be sent only once. Qt calls that "Unknown error".
    if (reply.error() == QNetworkReply::ContentReSendError)
        return "Connection closed";
    constexpr unsigned longestText = 63;
    std::string text = leftCharacters(reply.errorString().toStdString(), longestText);
    trimText(text);
    return text;
}

bool isTooLarge(const QNetworkReply& reply)
{
    return size_t(reply.bytesAvailable()) > largestInflatedSize;
}

PANetworkThread::Outcome outcomeOf(QNetworkReply& reply)
{
    if (isTooLarge(reply))
        return { 0, {}, "The answer is too large." };
    int status = reply.attribute(QNetworkRequest::HttpStatusCodeAttribute).toInt();
    // The public tile server answers whom it blocks with a 200 and a picture that says so.
    if (status == 200 && reply.hasRawHeader("X-Blocked"))
        status = 403;
    // Qt reports an error for a refusal, too. It counts only without a status, or with a 200 whose body was
    // cut.
    if (status == 0 || (status == 200 && reply.error() != QNetworkReply::NoError))
        return { 0, {}, failureOf(reply) };
    return { status, status == 200 ? reply.readAll().toStdString() : std::string(), {} };
}

} // namespace

// Lives on the network thread.
class PANetworkThread::Carrier : public QEventLoop {
public:
    explicit Carrier(PANetworkThread& owner)
        : _owner(owner)
    {
        _manager.setProxyFactory(new ProxyByScheme); // the manager owns it
        // Nothing is connected to a reply itself: Qt's own thread may clear such connections away, in a way
        // that the thread sanitizer cannot follow.
        connect(&_manager, &QNetworkAccessManager::finished, this,
            [this](QNetworkReply* reply) { finish(*reply); });
    }

    // The event only wakes the thread: what is handed over inside of Qt looks unguarded to the thread
    // sanitizer.
    void wake() { QCoreApplication::postEvent(this, new QEvent(QEvent::User)); }

    void start(const std::shared_ptr<Transfer>& transfer)
    {
        _running[send(*transfer)] = transfer;
        if (!_sizeWatch.isActive())
            _sizeWatch.start(100, this);
    }

    void abort(const Transfer& transfer)
    {
        const auto found = std::ranges::find_if(
            _running, [&](const auto& entry) { return entry.second.get() == &transfer; });
        if (found != _running.end())
            found->first->abort();
    }

protected:
    void customEvent(QEvent*) override { _owner.runErrands(*this); }

    // Ends an answer that would fill the memory.
    void timerEvent(QTimerEvent*) override
    {
        if (_running.empty())
            _sizeWatch.stop();
        const auto found
            = std::ranges::find_if(_running, [](const auto& entry) { return isTooLarge(*entry.first); });
        if (found == _running.end())
            return;
        QNetworkReply* const reply = found->first;
        finish(*reply);
        reply->abort();
    }

private:
    QNetworkReply* send(Transfer& transfer)
    {
        QNetworkRequest request = requestFor(transfer);
        if (transfer.method == "GET")
            return _manager.get(request);
        request.setHeader(QNetworkRequest::ContentLengthHeader, qint64(transfer.body.size()));
        if (transfer.method != "POST")
            return _manager.sendCustomRequest(request, QByteArray::fromStdString(transfer.method),
                QByteArray::fromStdString(transfer.body));
        request.setAttribute(QNetworkRequest::DoNotBufferUploadDataAttribute, true);
        auto body = std::make_unique<BodyReadOnce>(std::move(transfer.body));
        QNetworkReply* const reply = _manager.post(request, body.get());
        body.release()->setParent(reply);
        return reply;
    }

    void finish(QNetworkReply& reply)
    {
        if (const auto running = _running.extract(&reply)) {
            running.mapped()->outcome.set_value(outcomeOf(reply));
            reply.deleteLater();
        }
    }

    PANetworkThread& _owner;
    std::map<QNetworkReply*, std::shared_ptr<Transfer>> _running;
    QBasicTimer _sizeWatch;
    QNetworkAccessManager _manager; // last, to go first: its replies may still report as they go
};

PANetworkThread::~PANetworkThread()
{
    if (!_thread.joinable())
        return;
    post([](Carrier& carrier) { carrier.quit(); });
    _thread.join();
}

void PANetworkThread::start(std::shared_ptr<Transfer> transfer)
{
    post([transfer = std::move(transfer)](Carrier& carrier) { carrier.start(transfer); });
}

void PANetworkThread::abort(std::shared_ptr<Transfer> transfer)
{
    post([transfer = std::move(transfer)](Carrier& carrier) { carrier.abort(*transfer); });
}

void PANetworkThread::post(Errand errand)
{
    std::lock_guard lock(_mutex);
    _errands.push_back(std::move(errand));
    if (_carrier)
        _carrier->wake();
    else if (!_thread.joinable())
        _thread = std::thread([this] { run(); });
}

void PANetworkThread::run()
{
    Carrier carrier(*this);
    {
        std::lock_guard lock(_mutex);
        _carrier = &carrier;
    }
    carrier.wake();
    carrier.exec();
}

void PANetworkThread::runErrands(Carrier& carrier)
{
    std::unique_lock lock(_mutex);
    const auto errands = std::exchange(_errands, {});
    lock.unlock();
    for (const Errand& errand : errands)
        errand(carrier);
}
