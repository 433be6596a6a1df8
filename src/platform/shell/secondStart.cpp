/*
 * Carries the arguments of a later start to the running program over a local socket. The later
 * start packs them into messages and sends one at a time, each as a header and its text, and waits
 * for a one-byte acknowledgement before the next. The running program reads whole messages, acts
 * on each and then acknowledges it. Both sides derive the socket's path from the data folder and
 * the X11 display, so they must do it in the same way.
 */
#include "platform/shell/secondStart.h"

#include "core/app/PKApp.h"
#include "core/text/text.h"
#include "platform/shell/PAExitSignals.h"

#include <filesystem>
#include <QGuiApplication>
#include <QLocalSocket>
#include <QRegularExpression>
#include <QStandardPaths>
#include <QtEndian>
#include <QWindow>

namespace {

// Eight bytes on the socket, little-endian on any machine; the length counts only the text that
// follows.
struct MessageHeader {
    quint32_le code;
    quint32_le length;
};
constexpr char acknowledgement = 0x06;
constexpr char endOfArgument = '\0'; // the one byte that no path holds

bool isAcknowledged(QLocalSocket& socket, const QDeadlineTimer& deadline)
{
    constexpr int millisecondsBetweenLooks = 50;
    // Waits in slices of 50 ms, so that an exit signal is noticed between them; a closed
    // connection ends the wait, too.
    while (!socket.bytesAvailable() && socket.state() == QLocalSocket::ConnectedState
        && !deadline.hasExpired() && !hasExitSignalCome())
        socket.waitForReadyRead(millisecondsBetweenLooks);
    char answer = 0;
    return socket.bytesAvailable() && socket.getChar(&answer) && answer == acknowledgement;
}

// What DISPLAY names, in one spelling: ":0.1" and "unix:0" are ":0". Empty on Wayland, where some starts know
// that variable and others do not.
std::string x11Display()
{
    if (qEnvironmentVariableIsSet("WAYLAND_DISPLAY"))
        return {};
    // The colon is only looked at and stays: "localhost:10.0" becomes "localhost:10".
    static const QRegularExpression wordForHere("^unix(?=:)"), screen("\\.\\d+$");
    return qEnvironmentVariable("DISPLAY").remove(wordForHere).remove(screen).toStdString();
}

} // namespace

QString firstStartSocketPath()
{
    // However the folder is spelled, it has one lock, and so one socket.
    const PKApp& app = *PKApp::current();
    std::error_code error;
    const std::string folder = std::filesystem::canonical(app.dataFolder(), error);
    constexpr size_t hashBytes = 8; // a socket's whole path must fit into some 100 bytes
    const QByteArray hash
        = QByteArray::fromStdString(app.digest(folder + x11Display()).substr(0, hashBytes)).toHex();
    return QStandardPaths::writableLocation(QStandardPaths::RuntimeLocation) + "/zeq4-" + hash;
}

std::deque<HandedMessage> messagesWithArguments(const std::vector<std::string>& arguments)
{
    std::deque<HandedMessage> messages;
    if (qEnvironmentVariableIsSet(activationTokenVariable))
        messages.push_back(
            { HandedMessage::activationToken, qgetenv(activationTokenVariable).toStdString() });
    messages.push_back({ HandedMessage::arguments, {} });
    for (const std::string& argument : arguments) {
        // Leaves room for the closing zero byte: with 1,048,570 bytes gathered, an argument of 5
        // still fits exactly, and one of 6 begins a new message.
        if (messages.back().text.size() + argument.size() >= HandedMessage::longestText)
            messages.push_back({ HandedMessage::arguments, {} });
        messages.back().text += argument + endOfArgument;
    }
    return messages;
}

std::vector<std::string> argumentsIn(const HandedMessage& message)
{
    return splitString(message.text, endOfArgument);
}

bool handToFirstStart(std::deque<HandedMessage>& messages, const QDeadlineTimer& deadline)
{
    QLocalSocket socket;
    socket.connectToServer(firstStartSocketPath());
    if (socket.state() != QLocalSocket::ConnectedState)
        return false;
    // A message leaves the list only once it is acknowledged, so a caller that tries again with
    // the same list goes on where this call stopped.
    for (; !messages.empty(); messages.pop_front()) {
        const HandedMessage& message = messages.front();
        const MessageHeader header { quint32_le(message.code), quint32_le(quint32(message.text.size())) };
        socket.write(reinterpret_cast<const char*>(&header), sizeof header);
        socket.write(message.text.data(), qint64(message.text.size()));
        if (!isAcknowledged(socket, deadline))
            return false;
    }
    return true;
}

void endBusyPointer()
{
    if (QGuiApplication::platformName() != "xcb")
        return;
    QWindow unseen; // with the first window, Qt tells the desktop that the start is over
    unseen.setFlags(Qt::BypassWindowManagerHint);
    unseen.setGeometry(-1, -1, 1, 1);
    unseen.show();
}

PAFirstStartServer::PAFirstStartServer(std::function<void(const HandedMessage&)> receive)
    : _receive(std::move(receive))
{
    QObject::connect(&_server, &QLocalServer::newConnection, [this] {
        while (QLocalSocket* const socket = _server.nextPendingConnection()) {
            QObject::connect(
                socket, &QLocalSocket::readyRead, &_server, [this, socket] { readMessages(*socket); });
            QObject::connect(socket, &QLocalSocket::disconnected, socket, &QObject::deleteLater);
        }
    });
    const QString path = firstStartSocketPath();
    // The old socket file would make listen fail. The folder's lock rules out that a running
    // program still uses it.
    QLocalServer::removeServer(path); // left by a program that was killed
    _server.setSocketOptions(QLocalServer::UserAccessOption);
    if (!_server.listen(path))
        PKApp::current()->log(
            "ERROR: Unable to listen at %s. %s", path.toStdString(), _server.errorString().toStdString());
}

void PAFirstStartServer::readMessages(QLocalSocket& socket)
{
    // Data may arrive in pieces. The header is only peeked at until the whole message is there, so
    // the next readyRead starts at it again: with a length of 5, nothing is taken before 13 bytes
    // have come.
    MessageHeader header;
    // Answering a start that has given up closes the socket.
    while (socket.isOpen() && socket.peek(reinterpret_cast<char*>(&header), sizeof header) == sizeof header) {
        // Checked before waiting for the text, which could otherwise pile up in memory to the 4 GB
        // that the field can express.
        if (header.length > HandedMessage::longestText) {
            socket.abort();
            return;
        }
        if (size_t(socket.bytesAvailable()) < sizeof header + header.length)
            return;
        socket.skip(sizeof header);
        take({ header.code, socket.read(header.length).toStdString() });
        socket.putChar(acknowledgement);
        socket.flush();
    }
}

void PAFirstStartServer::take(const HandedMessage& message)
{
    constexpr size_t longestToken = 1 << 10; // Wayland hangs up on a program whose message is too long
    // A token does not reach _receive. It waits in the environment for the arguments that follow,
    // whose handling raises the window. One that is too long is dropped, yet acknowledged.
    if (message.code != HandedMessage::activationToken)
        _receive(message);
    else if (message.text.size() <= longestToken)
        qputenv(activationTokenVariable, QByteArray::fromStdString(message.text));
}
