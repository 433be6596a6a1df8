// watchScreen FILE: watches the screen that "Xvfb -fbdir" keeps in that file. It prints "watching" once it
// has seen it. When it has changed and come to rest, it prints the time of the last change, in microseconds
// since 1970. It fails when the screen never changes, or never stops.

#include <chrono>
#include <cstdio>
#include <fcntl.h>
#include <optional>
#include <string>
#include <sys/mman.h>
#include <thread>
#include <unistd.h>

using namespace std::chrono_literals;
using Clock = std::chrono::system_clock; // the one that a shell can read

constexpr auto betweenLooks = 4ms;
constexpr auto rest = 2s;
constexpr auto patience = 30s;

int main(int argc, char** argv)
{
    const int file = argc == 2 ? open(argv[1], O_RDONLY) : -1;
    const auto size = size_t(lseek(file, 0, SEEK_END));
    const void* bytes = mmap(nullptr, size, PROT_READ, MAP_SHARED, file, 0);
    if (bytes == MAP_FAILED) {
        std::fputs("usage: watchScreen FILE\n", stderr);
        return 2;
    }
    const std::string_view screen(static_cast<const char*>(bytes), size);
    std::string seen(screen);
    std::puts("watching");
    std::fflush(stdout);

    const auto start = Clock::now();
    std::optional<Clock::time_point> lastChange;
    while (!lastChange || Clock::now() < *lastChange + rest) {
        if (Clock::now() > start + patience)
            return 1;
        std::this_thread::sleep_for(betweenLooks);
        if (seen != screen) {
            seen = screen;
            lastChange = Clock::now();
        }
    }
    std::puts(std::to_string(lastChange->time_since_epoch() / 1us).c_str());
}
