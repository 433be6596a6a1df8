#pragma once

#include "core/app/PKNotices.h"
#include "core/objects/PKActionTarget.h"
#include "core/time/PKDateTime.h"
#include "widgets/PKLifeToken.h"

#include <map>
#include <set>
#include <utility>
#include <vector>

struct PKImportReport;
struct PKThreadControl;
class PKRootWidget;

// Follows every file on its way into the library, so that none is lost silently. Each gets a line in the log,
// those that failed a status line, and the newest ride that the user brought is shown.
class PKIncomingFiles : public PKActionTarget {
public:
    explicit PKIncomingFiles(PKRootWidget&);
    ~PKIncomingFiles() override;

    void await(const std::vector<std::string>& paths); // the user's own, just queued for copying
    void fail(std::string_view path, std::string_view reason, std::string_view keptAs = {});
    // Tells what is left in the Import folder, once the job has ended that the user has stopped.
    void tellOfRestAfter(std::shared_ptr<PKThreadControl> stoppedJob);

    const PKActionMap& actionMap() const override;

private:
    struct Copy {
        std::string source;
        bool isAwaited;
    };
    struct Failure {
        std::string path, keptAs; // the user may drop either to try again
        std::string text;
    };
    void takeReport(const PKImportReport&);
    void takeLastReport(const PKImportReport&);
    void showFailures();
    void forgetFailureOf(std::string_view path);
    void showNewestWorkout();
    void watchQueue();
    void lookAtQueue(std::string_view);
    void endRun();
    void tellOfRest();

    PKRootWidget& _root;
    std::multiset<std::string> _awaited; // not copied yet
    std::map<std::string, Copy> _copies; // by name in the Import folder
    std::pair<bool, PKDateTime> _newestRank; // whether it brings anything new, and its start
    std::string _newestWorkout;
    unsigned _dropCount = 0;
    unsigned _movesBefore = 0;
    bool _hadDocument = false; // when the user brought the files
    std::vector<Failure> _failures; // in the newest line
    PKProgressHint _failureLine; // each run of the queue has its own
    bool _isRunOver = false;
    std::shared_ptr<PKThreadControl> _stoppedJob;
    PKLifeToken _life;
};
