#pragma once

#include "core/documents/OpenedDocument.h"
#include "core/samples/PKVector.h"
#include "widgets/grids/PKGridDataSource.h"
#include "workout/rows.h"

class PKWorkoutDocument;

// The samples of a workout as they were at the last reload: a row for every time in any of its recordings.
class PKSensorDataSource : public PKGridDataSource {
public:
    explicit PKSensorDataSource(OpenedDocument<PKWorkoutDocument>);
    ~PKSensorDataSource() override;

    void reload() override;
    int rowCount() const override { return int(_rowTimes.count()); }
    std::string rowValue(int row, std::string_view column) const override;
    bool isCellEditable(int row, std::string_view column) const override;
    bool setCellValue(int row, std::string_view column, std::string_view text) override;

    PKWorkoutDocument* workout() const { return _workout.get(); }
    std::vector<std::string> columns() const; // the time first; none without rows
    double timeOfRow(int row) const { return _rowTimes.valueAt(uint32_t(row)); }
    int rowForTime(double time) const { return int(_rowTimes.findFirstAtOrAbove(time)); } // -1 after the last
    int rowAfterTime(double time) const { return int(firstRowAfter(_rowTimes, time)); }

private:
    struct Column {
        std::string channel;
        const PKUnits* units;
        PKVector times;
        PKVector values;
    };
    // The first recording that has the channel at the row's time, and the sample's index there.
    std::pair<const Column*, uint32_t> findSample(int row, std::string_view channel) const;

    OpenedDocument<PKWorkoutDocument> _workout;
    std::vector<Column> _columns;
    PKVector _rowTimes;
};
