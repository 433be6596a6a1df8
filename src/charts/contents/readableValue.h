#pragma once

class PKUnits;

// Units without a precision would show seven decimals. Such a value is rounded to four digits of the largest
// that stands beside it, unless the user has chosen the places.
double readableValue(double value, double largest, const PKUnits&, int places);
