#pragma once

#include "import/intake/plans.h"
#include "import/intake/RecordingSummary.h"

#include <deque>
#include <map>

// In which order an athlete's files come in: the newest first. But of a day its plans come before the
// recordings that may fill them. Where it has an open plan, the recording nearest to it comes next; otherwise
// one that nobody planned might fill it. Finished ZEQ4 workouts come before the plans beside them: in a
// backup each has had its own plan, and would fill one that she has missed. Their day is the one for which
// they were planned. Of several files of one ride the one that tells more comes first (RecordingSummary.h).
class ImportOrder {
public:
    // The names are sorted, the newest first.
    ImportOrder(const PKAthleteDocument&, std::string folder, const std::vector<std::string>& names);
    bool isEmpty() const { return _files.empty(); }
    std::string takeNext();

private:
    struct File {
        std::string name;
        PKDateTime start; // to the minute, by the name
        PKDate day;
        std::optional<RecordingSummary> summary = {}; // once asked
    };
    using Files = std::deque<File>;
    enum class Kind { FinishedWorkout, Plan, Recording }; // in their order within a day
    PKDate dayOf(const std::string& name, const PKDate& named);
    Kind kindOf(const std::string& name);
    PlanDistance distanceToPlan(const std::string& name);
    const RecordingSummary& summaryOf(File&);
    Files::iterator findBetter(File&); // or the end

    const PKAthleteDocument& _athlete;
    const std::string _folder;
    Files _files;
    std::map<std::string, Kind> _kinds; // by name, as far as asked
    std::map<std::string, std::optional<DoneWorkout>> _opened; // by name; nothing for what does not open
};
