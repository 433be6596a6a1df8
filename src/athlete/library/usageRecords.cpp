/*
 * Collects a usage record for the current run and hands stored ones out as JSON for posting.
 * usageInfoJson notes how many it gave out, and purgeUsageInfo later removes just that many.
 */
#include "athlete/library/PKHomeDocument.h"
#include "core/app/PKApp.h"
#include "core/documents/saveChanged.h"
#include "core/encoding/PKJson.h"
#include "core/objects/PKClassRegistry.h"

void PKHomeDocument::addUsageRecord()
{
    auto& app = *PKApp::current();
    if (!usageReporting())
        return;
    PKStringPairs record;
    for (const auto& [key, value] : app.usageRecord())
        record.setValueForKey(key, value);
    record.setValueForKey("Date", app.utcNow().isoString());
    {
        PKUniqueLock lock("PKHomeDocument::addUsageRecord", updateMutex());
        _runRecord = std::move(record);
    }
    saveChanged(*this);

    // createByName may give null, and then no thread is started.
    _usageThread.reset(createByName<PKThread>("PKPostUsageThread").release());
    if (_usageThread)
        _usageThread->start();
}

void PKHomeDocument::setRunRecordValue(std::string_view key, std::string_view value)
{
    PKUniqueLock lock("PKHomeDocument::setRunRecordValue", updateMutex());
    // An empty record means that addUsageRecord has not filled it, as when reporting is off. The
    // value is then dropped, so writeDocument adds no stray record.
    if (!_runRecord.pairs().empty())
        _runRecord.setValueForKey(key, value);
}

std::string PKHomeDocument::usageInfoJson()
{
    PKUniqueLock lock("PKHomeDocument::usageInfoJson", updateMutex());
    // With three stored records this becomes 3, and purgeUsageInfo erases the first three. With
    // reporting off it is 0, and purging does nothing.
    _postedRecords = _choices.usageReporting ? _usageRecords.size() : 0;
    if (!_postedRecords)
        return {};
    PKJson records;
    for (const PKStringPairs& record : _usageRecords) {
        PKJsonMember object = records.append();
        for (const auto& [key, value] : record.pairs())
            object.member(key).setString(value);
    }
    return records.stringify();
}

void PKHomeDocument::purgeUsageInfo()
{
    {
        PKUniqueLock lock("PKHomeDocument::purgeUsageInfo", updateMutex());
        if (!_postedRecords)
            return;
        _usageRecords.erase(_usageRecords.begin(), _usageRecords.begin() + std::ptrdiff_t(_postedRecords));
        // Back to zero, so a second purge without a new usageInfoJson erases nothing.
        _postedRecords = 0;
    }
    setModified(true);
}
