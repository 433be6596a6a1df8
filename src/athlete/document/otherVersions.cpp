#include "athlete/document/athleteContents.h"
#include "core/app/PKApp.h"
#include "core/app/PKNotices.h"

#include <algorithm>

// The same athlete as another computer has saved her

namespace {

// Joins the bookkeeping of both computers. Without the files that the other one has copied from her watch,
// rides that she has deleted would be copied again.
void joinBookkeepingOf(PKAthleteFields& fields, const PKAthleteFields& others)
{
    for (PKDevice& device : fields.devices)
        for (const PKDevice& other : others.devices)
            if (device.compareObjects(other))
                device.copiedFiles.insert(other.copiedFiles.begin(), other.copiedFiles.end());
    if (fields.serviceAthleteId != others.serviceAthleteId)
        return;
    fields.lastFullSync = std::max(fields.lastFullSync, others.lastFullSync);
    fields.lastQuickSync = std::max(fields.lastQuickSync, others.lastQuickSync);
    fields.daysToSyncAgain.insert(others.daysToSyncAgain.begin(), others.daysToSyncAgain.end());
}

// Else the next sync, or the next copy from a watch that only the other computer knows, would bring back what
// she has deleted there.
void joinDeletionsOf(PKAthleteFields& fields, const PKAthleteFields& others)
{
    for (const PKDevice& other : others.devices)
        if (std::ranges::none_of(fields.devices, [&](const auto& own) { return own.compareObjects(other); }))
            fields.devices.push_back(other);
    for (const int id : others.deletedServiceWorkoutIds)
        if (std::ranges::count(fields.deletedServiceWorkoutIds, id) == 0)
            fields.deletedServiceWorkoutIds.push_back(id);
    fields.deletionsToSend.insert(others.deletionsToSend.begin(), others.deletionsToSend.end());
}

} // namespace

void PKAthleteDocument::joinBookkeeping(const PKDocumentBase& version)
{
    const PKAthleteFields others = dynamic_cast<const PKAthleteDocument&>(version).fields();
    PKUniqueLock lock("PKAthleteDocument::joinBookkeeping", updateMutex());
    joinBookkeepingOf(_contents->fields, others);
}

void PKAthleteDocument::joinDeletions(const PKDocumentBase& version)
{
    const PKAthleteFields others = dynamic_cast<const PKAthleteDocument&>(version).fields();
    PKUniqueLock lock("PKAthleteDocument::joinDeletions", updateMutex());
    joinDeletionsOf(_contents->fields, others);
}

bool PKAthleteDocument::takeEdits(PKDocumentBase& version, const std::function<bool()>& isUntouched)
{
    Contents& edited = *dynamic_cast<PKAthleteDocument&>(version)._contents;
    bool hasOtherCharts = false;
    {
        PKUniqueLock lock("PKAthleteDocument::takeEdits", updateMutex());
        if (!isUntouched())
            return false;
        Contents& contents = *_contents;
        joinBookkeepingOf(edited.fields, contents.fields);
        contents.fields = edited.fields;
        contents.datedValues = edited.datedValues;
        // Ranges stay the same objects, as she may have a dialog of one open.
        for (auto& range : edited.ranges) {
            const auto own
                = std::ranges::find(contents.ranges, range->name(), [](auto& own) { return own->name(); });
            if (own == contents.ranges.end())
                continue;
            (*own)->takeEdits(*range);
            range = *own;
        }
        contents.ranges = edited.ranges;
        contents.nextRangeNumber = edited.nextRangeNumber;
        contents.createdBuild = edited.createdBuild;
        // The lists stay in their places, as chartNames hands them out.
        for (const auto& [view, names] : contents.chartLists)
            edited.chartLists.try_emplace(view);
        for (const auto& [view, names] : edited.chartLists)
            hasOtherCharts |= std::exchange(contents.chartLists[view], names) != names;
        contents.metricsDay = {}; // her metrics follow from her thresholds
        ++contents.stamp;
    }
    _updateNeeded = true;
    if (hasOtherCharts)
        PKApp::current()->postNotice(Notice::chartTabsChanged);
    startUpdateDocument();
    return true;
}
