/*
 * Asks the desktop's file manager over the session bus to show an item, without waiting for the
 * answer. If there is no bus, or the call comes back with an error, it opens the parent folder
 * with the desktop's usual program instead.
 */
#include "platform/window/showInFileManager.h"

#include "core/app/PKApp.h"
#include "platform/qtTexts.h"

#include <QCoreApplication>
#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusPendingCallWatcher>
#include <QDesktopServices>
#include <QUrl>

void showInFileManager(std::string_view path)
{
    const QString service = "org.freedesktop.FileManager1";
    auto request
        = QDBusMessage::createMethodCall(service, "/org/freedesktop/FileManager1", service, "ShowItems");
    request << QStringList(QUrl::fromLocalFile(toQString(path)).toString(QUrl::FullyEncoded)) << QString();

    const QUrl folder = QUrl::fromLocalFile(toQString(PKApp::current()->parentFolder(path)));
    const QDBusConnection bus = QDBusConnection::sessionBus();
    if (!bus.isConnected()) {
        QDesktopServices::openUrl(folder);
        return;
    }
    // Outlives this function to receive the answer, then deletes itself; qApp owns it until then.
    auto* const call = new QDBusPendingCallWatcher(bus.asyncCall(request), qApp);
    QObject::connect(call, &QDBusPendingCallWatcher::finished, [call, folder] {
        if (call->isError())
            QDesktopServices::openUrl(folder);
        call->deleteLater();
    });
}
