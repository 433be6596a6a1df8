/*
 * Compares, writes and reads the settings of one axis as numbered fields. Decoding takes the
 * fields in the order they come and overwrites only the members it meets. A member whose field is
 * absent keeps what it had before the call, so a caller who wants the defaults must start from a
 * fresh axis.
 */
#include "charts/definitions/PKAxisConfig.h"

#include "core/encoding/fieldNumbers.h"
#include "core/encoding/PKDecoder.h"
#include "core/graphics/colorConstants.h"

bool PKAxisConfig::compareObjects(const PKObject& other) const
{
    const auto* axis = castForCompare<PKAxisConfig>(other, "PKAxisConfig");
    return axis && minimum == axis->minimum && maximum == axis->maximum && scaleType == axis->scaleType
        && objectsEqual(color, axis->color) && showsGridLines == axis->showsGridLines
        && showsLabel == axis->showsLabel && isInverted == axis->isInverted;
}

void PKAxisConfig::encode(PKEncoder& encoder) const
{
    encoder.encodeDouble(Field::axisMinimum, minimum);
    encoder.encodeDouble(Field::axisMaximum, maximum);
    encoder.encodeInt(Field::axisScaleType, int32_t(scaleType));
    encoder.encodeBool(Field::axisGridLines, showsGridLines);
    encoder.encodeBool(Field::axisLabel, showsLabel);
    encoder.encodeBool(Field::axisInverted, isInverted);
    color.encode(encoder.addObject(Field::color));
}

bool PKAxisConfig::decode(std::string_view bytes)
{
    for (PKDecoder record(bytes); record.readNext();) {
        switch (record.fieldNumber()) {
        case Field::axisMinimum:
            minimum = record.doubleValue();
            break;
        case Field::axisMaximum:
            maximum = record.doubleValue();
            break;
        case Field::axisScaleType:
            // A number that the enum does not name is kept as it is, and encode writes the same
            // number again.
            scaleType = ScaleType(record.intValue());
            break;
        case Field::axisGridLines:
            showsGridLines = record.boolValue();
            break;
        case Field::axisLabel:
            showsLabel = record.boolValue();
            break;
        case Field::axisInverted:
            isInverted = record.boolValue();
            break;
        }
    }
    // The switch passes over a stored colour, and this line also drops one that the object had
    // before.
    color = Colors::clear;
    return true;
}
