#pragma once

#include <span>
#include <string>
#include <string_view>
#include <vector>

// What the program was started with. Everything stays the bytes that it is: a file's name need not be UTF-8.
struct CommandLine {
    std::vector<std::string> arguments; // absolute paths and links to charts
    std::string answer; // when not empty, the program only prints this text
    bool isWrong = false; // the answer is a complaint
    std::string session = {}; // by which the desktop's session manager knows the program that it starts again
};
CommandLine parseCommandLine(std::span<const char* const> words); // without the program's name

// Empty for anything but a "file://" address of this machine.
std::string pathOfFileAddress(std::string_view address);
