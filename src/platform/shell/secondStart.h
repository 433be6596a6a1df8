#pragma once

#include <cstdint>
#include <deque>
#include <functional>
#include <QDeadlineTimer>
#include <QLocalServer>
#include <string>
#include <vector>

// Holds the desktop's permission to come to the front. On Wayland Qt uses it up when it raises a window.
inline constexpr const char* activationTokenVariable = "XDG_ACTIVATION_TOKEN";

// What another process hands to the running program. The README has its form on the socket.
struct HandedMessage {
    static constexpr uint32_t deviceAgentFiles = 0x1972;
    static constexpr uint32_t moreDeviceAgentFiles = 0x1973;
    static constexpr uint32_t arguments = 0x1974;
    static constexpr uint32_t activationToken = 0x1975;
    static constexpr size_t longestText = 1 << 20;

    uint32_t code;
    std::string text;
};

// One message, unless they are too many for one. Without arguments it only raises the window. The activation
// token goes before it, if this start has one.
std::deque<HandedMessage> messagesWithArguments(const std::vector<std::string>&);
std::vector<std::string> argumentsIn(const HandedMessage&);

// Hands over the messages, and takes those off the list that the running program has acknowledged. Answers
// whether that was all. Returns early when nobody listens or an exit signal comes.
bool handToFirstStart(std::deque<HandedMessage>&, const QDeadlineTimer&);

// Ends the busy pointer with which a desktop on X11 waits for the window of this start, as there will be
// none.
void endBusyPointer();

// Listens for later starts with the same data folder and on the same X11 display. Only for the process that
// has the folder's lock.
class PAFirstStartServer {
public:
    explicit PAFirstStartServer(std::function<void(const HandedMessage&)> receive);

private:
    void readMessages(QLocalSocket&);
    void take(const HandedMessage&);

    std::function<void(const HandedMessage&)> _receive;
    QLocalServer _server;
};

// Depends on the X11 display, too: a start on a remote desktop must not raise the window at home, where
// nobody sees it, and end without a word.
QString firstStartSocketPath();
