#pragma once

#include "core/app/PKNotices.h"
#include "core/objects/PKThread.h"

// Brings the library's lists up to date with its files: athletes and workouts may have been copied there by
// hand, or restored from a backup.
class PKScanFilesThread : public PKThread {
public:
    PKScanFilesThread();
    void run() override;

private:
    void scanAthlete(const std::string& path);

    PKProgressHint _progress;
};

// The name by which the queue and its users know it.
class PAScanFilesThread final : public PKScanFilesThread { };
