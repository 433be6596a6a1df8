/*
 * Tells which devices take power levels, compares devices, and stores them as numbered fields.
 * encode and decode mirror each other: what one writes under a field number the other reads back,
 * with the copied files as a nested object that has one entry per path.
 */
#include "core/app/PKDevice.h"

#include "core/encoding/fieldNumbers.h"
#include "core/encoding/PKDecoder.h"
#include "core/text/text.h"

#include <algorithm>

bool PKDevice::supportsLevels() const
{
    static constexpr std::string_view models[]
        = { "EDGE520", "EDGE1000", "EDGE_820", "EDGE820", "EDGE_EXPLORE_820" };
    // The list holds beginnings, compared without regard to case, so a model "Edge520 Plus"
    // matches through "EDGE520".
    return std::ranges::any_of(models, [this](auto prefix) { return startsWithNoCase(model, prefix); });
}

bool PKDevice::compareObjects(const PKObject& other) const
{
    auto* device = castForCompare<PKDevice>(other, "PKDevice");
    // The test for null comes first because the cast may give none. The reserved text does not
    // count either, so two devices that differ only there are equal.
    return device && name() == device->name() && manufacturer == device->manufacturer
        && model == device->model && serialNumber == device->serialNumber;
}

void PKDevice::encode(PKEncoder& encoder) const
{
    encoder.encodeString(Field::deviceManufacturer, manufacturer);
    encoder.encodeString(Field::deviceModel, model);
    encoder.encodeString(Field::deviceSerialNumber, serialNumber);
    encoder.encodeString(Field::deviceReserved, reserved);
    auto& files = encoder.addObject(Field::deviceCopiedFiles);
    for (const auto& file : copiedFiles)
        files.encodeString(Field::value, file);
}

bool PKDevice::decode(std::string_view bytes)
{
    // A field that is absent from the bytes leaves its member untouched, and paths are only ever
    // inserted below, so without this a reused object would keep old values.
    manufacturer.clear();
    model.clear();
    serialNumber.clear();
    reserved.clear();
    copiedFiles.clear();

    PKDecoder decoder(bytes);
    while (decoder.readNext()) {
        switch (decoder.fieldNumber()) {
        case Field::deviceManufacturer:
            manufacturer = decoder.stringValue();
            break;
        case Field::deviceModel:
            model = decoder.stringValue();
            break;
        case Field::deviceSerialNumber:
            serialNumber = decoder.stringValue();
            break;
        case Field::deviceReserved:
            reserved = decoder.stringValue();
            break;
        case Field::deviceCopiedFiles:
            for (PKDecoder files(decoder.valueSpan()); files.readNext();) {
                if (files.fieldNumber() == Field::value)
                    copiedFiles.insert(files.stringValue());
            }
            break;
        }
    }
    return true;
}
