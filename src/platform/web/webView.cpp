#include "platform/controls/PAWebView.h"

#include <QCoreApplication>
#include <QElapsedTimer>
#include <QLoggingCategory>
#include <QPointer>
#include <QVBoxLayout>
#include <QWebEngineLoadingInfo>
#include <QWebEngineNewWindowRequest>
#include <QWebEnginePage>
#include <QWebEngineSettings>
#include <QWebEngineView>

#include <unistd.h>

namespace {
// Shows a page's message, unless it is one too many: while one is open, nothing else can be clicked, not even
// what closes the page. After five, each opened within a second of the last one's closing, further ones are
// left out until none has come for three seconds. The messages of all pages count together, as the user meets
// them one after another.
bool showMessage(const std::function<bool()>& show)
{
    constexpr int mostInARow = 5;
    static int inARow = 0, open = 0;
    static QElapsedTimer sinceLast;
    if (open == 0 && (!sinceLast.isValid() || sinceLast.hasExpired(inARow > mostInARow ? 3000 : 1000)))
        inARow = 0;
    ++open;
    const bool answer = ++inARow <= mostInARow && show();
    --open;
    sinceLast.start();
    return answer;
}

class Page : public QWebEnginePage {
public:
    explicit Page(QObject* parent)
        : QWebEnginePage(parent)
    {
        connect(this, &QWebEnginePage::newWindowRequested, this,
            [this](const QWebEngineNewWindowRequest& request) { setUrl(request.requestedUrl()); });
    }
    void showText(const QString& html)
    {
        _isOwnText = true;
        setHtml(html);
    }

protected:
    // Qt turns the program's own texts into "data" addresses, to which no page must lead.
    bool acceptNavigationRequest(const QUrl& url, NavigationType, bool isMainFrame) override
    {
        if (url.scheme() == "http" || url.scheme() == "https" || (!isMainFrame && url.scheme() == "about"))
            return true;
        return url.scheme() == "data" && isMainFrame && std::exchange(_isOwnText, false);
    }

    void javaScriptAlert(const QUrl& origin, const QString& text) override
    {
        showMessage([&] { return QWebEnginePage::javaScriptAlert(origin, text), true; });
    }
    bool javaScriptConfirm(const QUrl& origin, const QString& text) override
    {
        return showMessage([&] { return QWebEnginePage::javaScriptConfirm(origin, text); });
    }
    bool javaScriptPrompt(
        const QUrl& origin, const QString& text, const QString& suggestion, QString* answer) override
    {
        return showMessage(
            [&] { return QWebEnginePage::javaScriptPrompt(origin, text, suggestion, answer); });
    }

private:
    bool _isOwnText = false;
};

class WebView : public PAWebView {
public:
    explicit WebView(QWidget* parent)
        : PAWebView(parent)
        , _view(*new QWebEngineView(this))
    {
        _view.setContextMenuPolicy(Qt::NoContextMenu);
        auto* const layout = new QVBoxLayout(this);
        layout->setContentsMargins({});
        layout->addWidget(&_view);
        openPage();
        // The browser's own data end with the program, and no page may outlive them.
        connect(qApp, &QCoreApplication::aboutToQuit, this, [this] { delete _page; });
    }
    void load(const QUrl& url) override
    {
        if (!_page)
            return;
        if (url != std::exchange(_address, url))
            openPage();
        _page->setUrl(url);
    }
    void setHtml(const QString& html) override
    {
        if (!_page)
            return;
        _address.clear();
        openPage();
        _page->showText(html);
    }

private:
    // Another address and each text get a page of their own: the old one may refuse to be left, or be busy
    // forever.
    void openPage()
    {
        delete _page;
        _page = new Page(&_view);
        _view.setPage(_page);
        _page->settings()->setAttribute(QWebEngineSettings::ErrorPageEnabled, false);
        // Queued: the answer to a failure is another page, and the browser is not done with this one.
        connect(_page, &QWebEnginePage::loadingChanged, this, &WebView::reportFailure, Qt::QueuedConnection);
    }
    void reportFailure(const QWebEngineLoadingInfo& load)
    {
        const bool isOfWeb = load.url().scheme().startsWith("http");
        if (load.status() == QWebEngineLoadingInfo::LoadFailedStatus && isOfWeb && onFailure)
            onFailure(QString("%1 could not be loaded. %2").arg(load.url().toString(), load.errorString()));
    }

    QWebEngineView& _view;
    QPointer<Page> _page;
    QUrl _address;
};
} // namespace

PAWebView* makeWebView(QWidget* parent)
{
    // The browser's sandbox refuses to work for root.
    if (geteuid() == 0)
        qputenv("QTWEBENGINE_DISABLE_SANDBOX", "1");
    // The browser would print a page of its settings on the terminal.
    QLoggingCategory::setFilterRules("qt.webenginecontext.info=false");
    return new WebView(parent);
}
