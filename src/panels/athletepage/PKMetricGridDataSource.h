#pragma once

#include "panels/details/PKAthleteMetric.h"
#include "widgets/grids/PKGridDataSource.h"

class PKAthleteDocument;

// The values of one setting, newest first, in the columns "date" and the setting's key. A row's tag is its
// day number. The athlete outlives the source.
class PKMetricGridDataSource : public PKGridDataSource {
public:
    PKMetricGridDataSource(PKAthleteDocument&, const PKAthleteMetric&);

    int rowCount() const override { return int(_rows.size()); }
    std::string rowValue(int row, std::string_view column) const override;
    std::string cellText(int row, std::string_view column) const override;
    bool isCellEditable(int row, std::string_view column) const override;
    bool setCellValue(int row, std::string_view column, std::string_view text) override;
    void reload() override;
    const PKDate& editedDay() const { return _editedDay; } // where the value is that was edited last

private:
    struct Row {
        PKDate day;
        double value;
    };
    bool hasRow(int row) const { return row >= 0 && row < rowCount(); }
    PKDate shownDay(int row) const;
    bool moveValue(const PKDate& from, const PKDate& to);
    bool changeValue(const PKDate&, std::string_view text);

    PKAthleteDocument& _athlete;
    const PKAthleteMetric _metric;
    std::vector<Row> _rows;
    PKDate _editedDay;
};
