#pragma once

class PKUnits;

// Rounds a value that would show seven decimals, as its units have no precision, to four digits of the
// largest one beside it, unless the user has chosen a precision.
double readableValue(double value, double largest, const PKUnits&, int precision);

// The same for a value on an x axis, by its own size. A moment of a recording stays as it is: those of two
// samples in one second must not look alike.
double readableX(double x, const PKUnits&, int precision);
