#pragma once

#include <sys/inotify.h>
#include <unistd.h>

#include <map>
#include <string>

// How often each file of a folder got its new contents.
class SaveCounter {
public:
    explicit SaveCounter(const std::string& folder)
        : _events(inotify_init1(IN_NONBLOCK | IN_CLOEXEC))
    {
        inotify_add_watch(_events, folder.c_str(), IN_MOVED_TO); // a save renames a new file over the old one
    }
    ~SaveCounter() { close(_events); }
    SaveCounter(const SaveCounter&) = delete;
    SaveCounter& operator=(const SaveCounter&) = delete;

    int count(const std::string& fileName)
    {
        alignas(inotify_event) char buffer[4096];
        for (ssize_t size; (size = read(_events, buffer, sizeof buffer)) > 0;)
            for (ssize_t position = 0; position < size;) {
                const auto* event = reinterpret_cast<const inotify_event*>(buffer + position);
                ++_counts[event->name];
                position += ssize_t(sizeof *event + event->len);
            }
        return _counts[fileName];
    }

private:
    int _events;
    std::map<std::string, int> _counts;
};
