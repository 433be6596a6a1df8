/*
 * Turns the words of the command line into a CommandLine: files and chart links to open, or a text
 * to print instead. An argument is tried as a chart link first, then as a file address, and
 * otherwise taken as a path. The first word that calls for an answer ends the parse and drops what
 * was gathered before it.
 */
#include "platform/shell/commandLine.h"

#include "core/app/chartLinks.h"

#include <filesystem>
#include <QByteArray>

namespace {

constexpr std::string_view usage = R"(Usage: zeq4 [options] [FILE…]
Analyses the workouts of endurance athletes.

Options:
  -h, --help     Shows this text.
  -v, --version  Shows the program's build.

Arguments:
  FILE           A workout or a chart to import: a path, a file:// address or a zeq4:// link.)";

std::string argumentFrom(std::string_view word)
{
    if (isChartLink(word))
        return std::string(word);
    if (std::string path = pathOfFileAddress(word); !path.empty())
        return path;
    // The path becomes absolute, as it may be handed to a program that runs in another folder.
    std::error_code error;
    const std::filesystem::path absolute = std::filesystem::absolute(word, error);
    return error ? std::string(word) : absolute.string();
}

} // namespace

std::string pathOfFileAddress(std::string_view address)
{
    for (const std::string_view start : { "file:///", "file://localhost/" }) {
        if (!address.starts_with(start))
            continue;
        const std::string encoded(address.substr(start.size() - 1));
        const std::string path
            = QByteArray::fromPercentEncoding(QByteArray::fromStdString(encoded)).toStdString();
        // A decoded %00 would cut the name short in C calls.
        return path.find('\0') == std::string::npos ? path : std::string();
    }
    return {};
}

CommandLine parseCommandLine(std::span<const char* const> words)
{
    CommandLine line;
    bool takesOptions = true;
    for (size_t index = 0; index < words.size(); ++index) {
        const std::string_view word = words[index];
        if (word.empty())
            continue;
        // After "--" a name may begin with a dash; before it, a lone "-" is an unknown option.
        if (!takesOptions || !word.starts_with('-'))
            line.arguments.push_back(argumentFrom(word));
        else if (word == "--")
            takesOptions = false;
        else if (word == "-session" && index + 1 < words.size())
            line.session = words[++index];
        else if (word == "--help" || word == "-h")
            return { {}, std::string(usage) };
        else if (word == "--version" || word == "-v")
            return { {}, "ZEQ4 " ZEQ_BUILD };
        else
            return { {}, "Unknown option " + std::string(word) + ". Try --help.", true };
    }
    return line;
}
