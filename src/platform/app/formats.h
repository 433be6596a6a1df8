#pragma once

#include "core/text/formatString.h"

#include <QLocale>

// How the user writes dates and numbers: what the system says, or plain American English where it says
// nothing. Read once; a change of the system's settings shows at the next start.
struct UserFormats {
    UserFormats();

    QLocale locale;
    PKNumberMarks marks;
    QString shortDate;
    QString dateOrder; // "dMy"
    QString longDate;
    QString dayAndMonth; // "d. MMMM"
    QString shortTime;
    QString longTime;
};
const UserFormats& userFormats();
