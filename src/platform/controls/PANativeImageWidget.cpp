/*
 * Fetches a person's picture over the network and paints it, scaled and centred, on a plain
 * background. loadAvatar asks avatarUrl where to look, ends the requests still under way and
 * starts a new one; the reply is decoded and handed to the window, which repaints. When a request
 * fails or brings too much, the window keeps what it showed before.
 */
#include "platform/controls/PANativeImageWidget.h"

#include "core/app/PKApp.h"
#include "platform/drawing/PADrawingContext.h"
#include "platform/qtTexts.h"

#include <QCryptographicHash>
#include <QNetworkAccessManager>
#include <QNetworkReply>
#include <QPainter>
#include <QUrlQuery>

namespace {
constexpr int timeoutMilliseconds = 15000;
// 1,048,576 bytes, checked while the data arrives and once more at the end.
constexpr qint64 mostBytes = 1 << 20;
} // namespace

void PAImageWindow::setBackgroundColor(const QColor& color)
{
    _backgroundColor = color;
    update();
}

void PAImageWindow::setPicture(QImage picture)
{
    _picture = std::move(picture);
    update();
}

void PAImageWindow::paintEvent(QPaintEvent*)
{
    QPainter painter(this);
    painter.fillRect(rect(), _backgroundColor);
    // Also the case when the data received could not be decoded as an image.
    if (_picture.isNull())
        return;
    // A picture of 40 by 20 in a window of 20 by 20 becomes 20 by 10 and starts 5 pixels down.
    QRect place(QPoint(), _picture.size().scaled(size(), Qt::KeepAspectRatio));
    place.moveCenter(rect().center());
    painter.setRenderHint(QPainter::SmoothPixmapTransform);
    painter.drawImage(place, _picture);
}

PAImageWindow* PANativeImageWidget::makeWindow(QWidget& parent)
{
    auto* window = new PAImageWindow(&parent);
    window->resize(20, 20);
    return window;
}

void PANativeImageWidget::setBackgroundColor(const PKColor& color)
{
    if (control())
        control()->setBackgroundColor(qtColor(color));
}

QUrl PANativeImageWidget::avatarUrl(std::string_view email, int size)
{
    const std::string avatars = PKApp::current()->addresses().avatars;
    if (avatars.empty())
        return {};
    // Blanks around the address and capitals in it must not change the hash, or the same person
    // would get different pictures.
    const QByteArray address = toQString(email).trimmed().toLower().toUtf8();
    QUrl url(toQString(avatars));
    url.setPath(url.path() + "/avatar/" + QCryptographicHash::hash(address, QCryptographicHash::Md5).toHex());
    // The service draws a pattern for an address that has no picture.
    url.setQuery(QString("s=%1&d=identicon").arg(size));
    return url;
}

void PANativeImageWidget::loadAvatar(std::string_view email, int size)
{
    const QUrl url = avatarUrl(email, size);
    if (!control() || url.isEmpty())
        return;
    auto* network = control()->findChild<QNetworkAccessManager*>();
    if (!network)
        network = new QNetworkAccessManager(control()); // ends its requests when the window goes
    // Aborting emits finished at once; the handler below then sees an error and sets no picture.
    for (auto* earlier : network->findChildren<QNetworkReply*>())
        earlier->abort(); // it might come last, and show somebody else
    QNetworkRequest request(url);
    request.setTransferTimeout(timeoutMilliseconds);
    QNetworkReply* const reply = network->get(request);
    // Nothing is read before the end, so bytesAvailable is all that has come so far.
    QObject::connect(reply, &QNetworkReply::readyRead, reply, [reply] {
        if (reply->bytesAvailable() > mostBytes)
            reply->abort();
    });
    // With context() as the receiver the handler no longer runs once the peer has gone, as it uses
    // the peer.
    QObject::connect(reply, &QNetworkReply::finished, context(), [this, reply] {
        reply->deleteLater();
        if (reply->error() == QNetworkReply::NoError && reply->bytesAvailable() <= mostBytes && control())
            control()->setPicture(QImage::fromData(reply->readAll()));
    });
}
