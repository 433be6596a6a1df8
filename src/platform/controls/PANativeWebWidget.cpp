/*
 * Shows web pages through a browser that comes from a separate library at the first request for a
 * page. makeWindow gives an empty container; loadUrl and loadHTML both go through view(), which
 * fills it once, with the browser or with a message in its place. A refused address and a failure
 * in the browser both reach the owner as "failed".
 */
#include "platform/controls/PANativeWebWidget.h"

#include "core/text/formatString.h"
#include "platform/controls/PAWebView.h"
#include "platform/qtTexts.h"
#include "widgets/PKWidgetBase.h"

#include <QCoreApplication>
#include <QLabel>
#include <QLibrary>
#include <QUrl>
#include <QVBoxLayout>

namespace {
auto loadBrowser()
{
    QLibrary library(QCoreApplication::applicationDirPath() + "/../lib/zeq4/libzeq4_web.so");
    // Only the type of makeWebView is used here, so the program links without the browser.
    // QLibrary does not unload when it is destroyed, so the pointer stays good after the return.
    const auto make = reinterpret_cast<decltype(&makeWebView)>(library.resolve("makeWebView"));
    if (!make)
        qWarning("%s", qPrintable(library.errorString()));
    return make;
}
} // namespace

QWidget* PANativeWebWidget::makeWindow(QWidget& parent)
{
    auto* const window = new QWidget(&parent);
    (new QVBoxLayout(window))->setContentsMargins({});
    return window;
}

PAWebView* PANativeWebWidget::view()
{
    if (control() && !_view) {
        // Tried once for the whole program: a null result is kept too, and later widgets show the
        // message at once.
        static const auto make = loadBrowser();
        if (make) {
            PAWebView* const browser = make(control());
            // The browser may report after the peer has gone, so the peer is checked at each call.
            browser->onFailure = [peer = PAPeerPointer(*this)](const QString& reason) {
                if (peer)
                    peer->owner()->raise("failed", reason.toStdString());
            };
            _view = browser;
        } else {
            auto* const message = new QLabel("Web pages cannot be shown: a part of the program is missing.");
            message->setAlignment(Qt::AlignCenter);
            message->setWordWrap(true);
            _view = message;
        }
        control()->layout()->addWidget(_view);
    }
    // Null when the message is shown, as a QLabel is no PAWebView; the callers then load nothing.
    return dynamic_cast<PAWebView*>(_view.data());
}

void PANativeWebWidget::loadUrl(std::string_view address)
{
    const QUrl url(toQString(address).trimmed());
    if (url.scheme() != "http" && url.scheme() != "https")
        owner()->raise("failed",
            formatString("\"%s\" cannot be shown: an address begins with http:// or https://.", address));
    else if (PAWebView* const view = this->view())
        view->load(url);
}

void PANativeWebWidget::loadHTML(std::string_view html)
{
    if (PAWebView* const view = this->view())
        view->setHtml(toQString(html));
}
