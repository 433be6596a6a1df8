#pragma once

#include <functional>
#include <string>
#include <string_view>

// Copying and importing, as PKProgressHint::recurringTask
inline constexpr std::string_view importTask = "importfiles";

// What became of a file on its way into the library: one report tells when it has come into the Import
// folder, one when it has left.
struct PKImportReport {
    // What waits stays in the Import folder: nothing is wrong with it, but it could not be saved just now.
    enum class Result { Copied, NotCopied, Imported, Duplicate, Failed, Waiting };
    Result result;
    std::string source = {}; // where it was copied from; empty in the second report
    std::string importName = {}; // its name in the Import folder
    std::string reason = {};
    std::string path = {}; // of the workout, or of the file where it lies now
    // For the user: why a file does not open, or what is wrong with the workout that a duplicate repeats
    std::string cause = {};
    std::string original = {}; // the workout that a duplicate repeats
    bool hasNewWords = false; // what was written on a duplicate, and has joined the original
};

// The listener is called on the threads that copy and import, one call at a time. Null takes it away.
void setImportListener(std::function<void(const PKImportReport&)>);
void reportImport(const PKImportReport&);

// Why the reader refuses a file; empty when it does not. Opening a damaged file as a document tells only that
// it does not load.
std::string reasonOfReader(std::string_view path);
