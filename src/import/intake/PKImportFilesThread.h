#pragma once

#include "core/app/PKNotices.h"
#include "core/objects/PKThread.h"
#include "import/intake/importReport.h"

#include <map>
#include <optional>
#include <set>

class PKAthleteDocument;

// Empties the library's Import folder: each file becomes a workout of the athlete whose name it bears, or
// goes into its folder "fail". A recording leaves its place only when its workout is on the disk. Where that
// cannot be saved, as the disk is full, it waits for the next run: a device would not give it out again.
class PKImportFilesThread : public PKThread {
public:
    PKImportFilesThread();
    void run() override;

private:
    bool importNextBatch(); // false when nothing is left to try
    std::vector<std::string> remainingFiles() const;
    void importBatch(PKAthleteDocument&, const std::vector<std::string>& names);
    void finishFile(const PKImportReport&);
    void tellOfWaitingFiles();
    // Nothing when a request to quit came in between: the file waits for the next run (importWorkout.cpp).
    std::optional<PKImportReport> importWorkoutFile(PKAthleteDocument&, const std::string& name);
    std::string moveToFailFolder(const std::string& path, std::string_view reason); // answers where it is now

    std::string _importFolder;
    std::set<std::string> _tried; // names; what cannot leave the folder is not tried for ever
    PKProgressHint _progress;
    std::map<PKImportReport::Result, unsigned> _counts; // of files
    unsigned _updated = 0; // duplicates whose words were new, which are not in the counts
    bool _hasOlderWorkout = false; // among those imported, one that she may not find in her list
    std::string _reasonForWaiting; // of the first that waits
};

// The name by which the queue and its users know it.
class PAImportFilesThread final : public PKImportFilesThread { };
