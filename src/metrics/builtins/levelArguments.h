#pragma once

#include "expression/PKExpressionParser.h"
#include "metrics/PKTrainingLevelCalculatorBase.h"

// The scheme that an argument names, in capitals or not; null when it names none.
std::unique_ptr<PKTrainingLevelCalculatorBase> trainingLevelScheme(const PKDataFrame& key);
