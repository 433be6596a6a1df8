#pragma once

#include "platform/controls/PANativePeer.h"

#include <QDateTimeEdit>

// Without a frame, in the user's own order of day and month.
void prepareDateField(QDateTimeEdit&);

class PANativeDateTimeWidget : public PANativePeer<PKNativeDateTimeWidget, QDateTimeEdit> {
public:
    void setMode(int) override;
    PKDateTime dateTime() const override;
    void setDateTime(const PKDateTime&) override;
    void setFont(const PKFont*) override;
    void setTextColor(const PKColor&) override;
    void setBackgroundColor(const PKColor&) override;
    void commitPending() override;

protected:
    QDateTimeEdit* makeWindow(QWidget& parent) override;
    HeightRule heightRule() const override { return HeightRule::Standard; }

private:
    bool _isEdited = false; // and no "completed" has followed
};
