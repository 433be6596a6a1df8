#pragma once

#include "athlete/document/PKAthleteDocument.h"
#include "athlete/library/PKHomeDocument.h"
#include "athlete/library/PKSettingsDocument.h"
#include "support/TestApp.h"

// The program's own documents: settings and an empty library, in a folder that goes with the test.
class TestLibrary {
public:
    TestLibrary();
    ~TestLibrary();

    std::string path(std::string_view name) const; // below the library's folder
    void restart(); // as if the program had ended and started again
    // Opened by a handle that the library closes at its end.
    PKAthleteDocument* addAthlete(std::string_view lastName, std::string_view firstName);

    PKSettingsDocument* settings;
    PKHomeDocument* home;

private:
    void open();
    void close();

    TestFolder _folder;
    std::vector<std::pair<PKDocumentBase*, std::string>> _opened;
};
