#pragma once

#include <QFontMetrics>
#include <QStringList>

// The label of a tab on one or two lines, broken where the wider line is shortest. What does not fit on the
// second ends in an ellipsis.
QStringList breakTabLabel(const QString& label, const QFontMetrics&);
