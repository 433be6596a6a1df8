#pragma once

class PKUnits;

// Rounds a value that would show seven decimals, as its units have no precision, to four digits of the
// largest one beside it, unless the user has chosen a precision.
double readableValue(double value, double largest, const PKUnits&, int precision);
