/*
 * Compares, writes and reads the definition of a web page, whose record holds the address next to
 * a nested record of the base class, and turns a definition's stored preview into an image.
 */
#include "charts/definitions/panelKinds.h"

#include "core/encoding/fieldNumbers.h"
#include "core/encoding/PKDecoder.h"
#include "core/objects/PKClassRegistry.h"
#include "widgets/contents/PKImage.h"

bool PKDocumentPanelConfig::compareObjects(const PKObject& other) const
{
    const auto* page = castForCompare<PKDocumentPanelConfig>(other, "PKDocumentPanelConfig");
    return page && PKPanelConfig::compareObjects(other) && _url == page->_url;
}

void PKDocumentPanelConfig::encode(PKEncoder& encoder) const
{
    // The base class gets a nested record of its own, so its field numbers cannot clash with that
    // of the address.
    encoder.encodeString(Field::panelUrl, _url);
    PKPanelConfig::encode(encoder.addObject(Field::documentPanelRecord));
}

bool PKDocumentPanelConfig::decode(std::string_view bytes)
{
    // Without this, a record that lacks the address would leave the one from before in place.
    _url.clear();
    for (PKDecoder record(bytes); record.readNext();) {
        if (record.fieldNumber() == Field::panelUrl)
            _url = record.valueSpan();
        else if (record.fieldNumber() == Field::documentPanelRecord
            && !PKPanelConfig::decode(record.valueSpan()))
            return false;
    }
    return true;
}

std::unique_ptr<PKImage> previewImage(const PKPanelConfig& definition)
{
    auto image = definition.previewRecord().empty() ? nullptr : createByName<PKImage>("PAImage");
    if (image)
        image->decode(definition.previewRecord());
    return image;
}
