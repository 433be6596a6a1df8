#pragma once

#include "core/samples/PKVector.h"

// Element by element, into a new vector. A single element pairs with every element of the other side.
PKVector vectorAnd(const PKVector& a, const PKVector& b);
PKVector vectorOr(const PKVector& a, const PKVector& b);
PKVector vectorEqual(const PKVector& a, const PKVector& b);
PKVector vectorNotEqual(const PKVector& a, const PKVector& b);
PKVector vectorLess(const PKVector& a, const PKVector& b);
PKVector vectorLessOrEqual(const PKVector& a, const PKVector& b);
PKVector vectorGreater(const PKVector& a, const PKVector& b);
PKVector vectorGreaterOrEqual(const PKVector& a, const PKVector& b);
PKVector vectorAdd(const PKVector& a, const PKVector& b); // texts are joined
PKVector vectorSubtract(const PKVector& a, const PKVector& b);
PKVector vectorMultiply(const PKVector& a, const PKVector& b);
PKVector vectorDivide(const PKVector& a, const PKVector& b);
PKVector vectorPower(const PKVector& a, const PKVector& b);
PKVector vectorLog(const PKVector& value, const PKVector& base);
PKVector vectorHas(const PKVector& text, const PKVector& part);
PKVector vectorNegate(const PKVector&);
PKVector vectorNot(const PKVector&);
