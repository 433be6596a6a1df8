#pragma once

#include "widgets/entries/PKEntryWidget.h"

// A date, a time of day, or both.
class PKDateTimeWidget : public PKEntryWidget {
public:
    static constexpr int date = 1;
    static constexpr int time = 2;

    explicit PKDateTimeWidget(PKCustomWidget* parent);

    PKNativeDateTimeWidget* nativeWidget() const { return peerAs<PKNativeDateTimeWidget>(); }
    void setMode(int);
    int mode() const { return _mode; }
    PKDateTime dateTime() const;
    void setDateTime(const PKDateTime&); // raises "changed" when it is another moment
    void refresh() override;

private:
    int _mode = date;
};
