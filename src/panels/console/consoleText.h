#pragma once

#include <string>

class PKDataFrame;
class PKDocumentBase;

// The value of an expression as lines with tabs. An athlete's numbers are rounded as their units say, and a
// single one stands alone with its label; a workout's keep their decimals, and always make a table.
std::string consoleText(const PKDataFrame& result, const PKDocumentBase&);
