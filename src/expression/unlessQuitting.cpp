/*
 * Copies a vector's elements out while asking the parser whether to quit, so a result can be
 * shorter than its vector and its length must not be relied on after such a request.
 */
#include "expression/unlessQuitting.h"

#include "core/samples/PKVectorReader.h"
#include "expression/PKExpressionParser.h"

std::vector<double> valuesUnlessQuitting(const PKExpressionParser& parser, const PKVector& vector)
{
    std::vector<double> values;
    values.reserve(vector.count());
    // The callback cannot end the walk, so the remaining blocks are still visited, but not copied.
    forEachBlock(vector, [&](const double* block, uint32_t number) {
        if (!parser.shouldQuit())
            values.insert(values.end(), block, block + number);
    });
    return values;
}

std::vector<std::string> textsUnlessQuitting(const PKExpressionParser& parser, const PKVector& vector)
{
    if (!vector.isText())
        return vector.texts();
    std::vector<std::string> texts;
    texts.reserve(vector.count());
    const PKVectorLock lock(vector);
    const PKTextReader reader(vector);
    for (uint32_t i = 0; i < vector.count() && !parser.shouldQuit(); ++i)
        texts.push_back(reader[i]);
    return texts;
}
