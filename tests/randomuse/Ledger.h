#pragma once

#include <fstream>
#include <map>
#include <string>

// What a person may have edited in a document, as texts by name
using Facts = std::map<std::string, std::string>;

// Writes down when each fact of the open documents changed, a line at a time, so that it outlives a kill.
class Ledger {
public:
    explicit Ledger(const std::string& path);
    bool takeStock(); // whether anything was edited since the last call

private:
    void write(const std::string& document, const std::string& name, const std::string& value);

    std::ofstream _file;
    std::map<std::string, Facts> _known; // by path
};

// Opens every document of the library and prints what does not load, and each fact whose file still has a
// value that was gone at this moment. Answers whether all is well.
bool checkLibrary(const std::string& ledgerPath, double secondsSince1970);
