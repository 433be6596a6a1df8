#pragma once

#include <string>
#include <vector>

class PKExpressionParser;
class PKVector;

// PKVector::values and texts for a loop that polls. At ten million elements the copy alone can outlast a
// request to quit, since every page of it is new to the process. After such a request they are cut short.
std::vector<double> valuesUnlessQuitting(const PKExpressionParser&, const PKVector&);
std::vector<std::string> textsUnlessQuitting(const PKExpressionParser&, const PKVector&);
