/*
 * Holds what all panel configurations have in common, and finds the code that builds a
 * configuration or its panel. One registry leads from a class name to a creator of configurations,
 * the other from a configuration's actual type to the creator of its widget. Encoding and decoding
 * carry the texts, tags, linked charts and preview as fields of one record. The linked charts form
 * an ordered list without duplicates as long as they are added through insertLinkedChart.
 */
#include "core/documents/PKPanelConfig.h"

#include "core/app/PKApp.h"
#include "core/encoding/storedMembers.h"

#include <algorithm>
#include <map>
#include <typeindex>

namespace {

// Created on first use, so registrations may come from static initializers in other source files.
auto& configCreators()
{
    static std::map<std::string, PKPanelConfigCreator, std::less<>> creators;
    return creators;
}

auto& panelCreators()
{
    static std::map<std::type_index, PKPanelCreator> creators;
    return creators;
}

// Unlike the lists of other documents, these are written even when they are empty.
template <class Texts> void encodePanelTexts(PKEncoder& encoder, uint32_t field, const Texts& texts)
{
    PKEncoder& list = encoder.addObject(field);
    for (const std::string& text : texts)
        list.encodeString(Field::value, text);
}

template <class Texts> void decodePanelTexts(const PKDecoder& field, Texts& texts)
{
    if (field.wireType() != WireType::Record)
        return;
    // Inserting at the end suits both a vector, which appends, and a set, which takes the position
    // as a hint. Entries of another type are skipped.
    for (PKDecoder list(field.valueSpan()); list.readNext();)
        if (list.fieldNumber() == Field::value && list.wireType() == WireType::Text)
            texts.insert(texts.end(), list.stringValue());
}

} // namespace

// The order of the linked charts counts, the preview image does not: two configurations that
// differ only in their preview are equal.
bool PKPanelConfig::compareObjects(const PKObject& other) const
{
    const auto* panel = castForCompare<PKPanelConfig>(other, "PKPanelConfig");
    return panel && name() == panel->name() && _author == panel->_author
        && _description == panel->_description && _helpUrl == panel->_helpUrl && _tags == panel->_tags
        && _linkedCharts == panel->_linkedCharts;
}

void PKPanelConfig::encode(PKEncoder& encoder) const
{
    encoder.encodeString(Field::author, _author);
    encoder.encodeString(Field::panelDescription, _description);
    encoder.encodeString(Field::helpUrl, _helpUrl);
    encodePanelTexts(encoder, Field::panelTags, _tags);
    encodeLinkedCharts(encoder);
    if (!_previewRecord.empty())
        encoder.addObject(Field::previewImage).writeRawBytes(_previewRecord.data(), _previewRecord.size());
}

void PKPanelConfig::encodeLinkedCharts(PKEncoder& encoder) const
{
    encodePanelTexts(encoder, Field::linkedCharts, _linkedCharts);
}

bool PKPanelConfig::decode(std::string_view bytes)
{
    // The lists are emptied because decoding adds to them, the preview because its field is absent
    // when there is none. Author, description and help address keep their values if the record
    // lacks them.
    _tags.clear();
    _linkedCharts.clear();
    _previewRecord.clear();
    PKDecoder record(bytes);
    while (record.readNext()) {
        switch (record.fieldNumber()) {
        case Field::author:
            _author = record.valueSpan();
            break;
        case Field::panelDescription:
            _description = record.valueSpan();
            break;
        case Field::helpUrl:
            _helpUrl = record.valueSpan();
            break;
        case Field::panelTags:
            decodePanelTexts(record, _tags);
            break;
        case Field::linkedCharts:
            decodePanelTexts(record, _linkedCharts);
            break;
        case Field::previewImage:
            _previewRecord = record.valueSpan();
            break;
        }
    }
    return true;
}

// Resets the members of this class only; a derived class has to see to its own.
void PKPanelConfig::reset()
{
    const std::string keptName = name();
    *this = PKPanelConfig();
    setName(keptName);
}

// Copies this class alone, so a derived configuration needs its own clone to keep its members.
std::unique_ptr<PKPanelConfig> PKPanelConfig::clone() const
{
    return std::make_unique<PKPanelConfig>(*this);
}

PKCustomWidget* PKPanelConfig::createPanel(PKCustomWidget& parent) const
{
    // Looks for the object's exact type: a class derived from a registered one is not found and
    // gets null.
    const auto found = panelCreators().find(typeid(*this));
    return found != panelCreators().end() ? &found->second(parent, *this) : nullptr;
}

std::string PKPanelConfig::title() const
{
    return PKApp::current()->removeExtension(name());
}

void PKPanelConfig::setPreviewImage(const PKObject* image)
{
    // Keeps the encoded bytes, so the image need not outlive the call. Null removes the preview.
    _previewRecord = image ? encodedPayload(*image) : std::string();
}

std::vector<std::string>::iterator PKPanelConfig::findLinkedChart(std::string_view name)
{
    return std::ranges::find_if(_linkedCharts,
        [&](const std::string& linked) { return PKApp::current()->comparePaths(linked, name) == 0; });
}

std::vector<std::string>::iterator PKPanelConfig::insertLinkedChart(
    std::string_view name, std::string_view after)
{
    // A chart that is linked already stays where it is, whatever place was asked for.
    if (const auto present = findLinkedChart(name); present != _linkedCharts.end())
        return present;
    const auto anchor = findLinkedChart(after);
    // With charts A, B and C, inserting X after A gives A, X, B, C. When the anchor is not linked,
    // X goes to the end, and the end iterator must not be advanced.
    return _linkedCharts.emplace(anchor == _linkedCharts.end() ? anchor : anchor + 1, name);
}

void PKPanelConfig::removeLinkedChart(std::string_view name)
{
    if (const auto found = findLinkedChart(name); found != _linkedCharts.end())
        _linkedCharts.erase(found);
}

int PKPanelConfig::indexOfLinkedChart(std::string_view name) const
{
    // Compares the exact text, whereas findLinkedChart goes by comparePaths.
    const auto found = std::ranges::find(_linkedCharts, name);
    return found != _linkedCharts.end() ? int(found - _linkedCharts.begin()) : -1;
}

void PKPanelConfig::moveLinkedChartUp(std::string_view name)
{
    if (const auto found = findLinkedChart(name);
        found != _linkedCharts.end() && found != _linkedCharts.begin())
        std::iter_swap(found, found - 1);
}

void PKPanelConfig::moveLinkedChartDown(std::string_view name)
{
    // The distance to the end covers both edge cases: 0 for a chart that is not linked, 1 for the
    // last one. The second of three has 2 and is swapped.
    if (const auto found = findLinkedChart(name); _linkedCharts.end() - found > 1)
        std::iter_swap(found, found + 1);
}

void registerPanelConfig(std::string_view className, PKPanelConfigCreator creator)
{
    // The first registration of a class name stays, as emplace does not replace.
    configCreators().emplace(className, creator);
}

std::unique_ptr<PKPanelConfig> createPanelConfig(std::string_view className)
{
    auto found = configCreators().find(className);
    return found != configCreators().end() ? found->second() : nullptr;
}

void registerPanelCreator(const std::type_info& kind, PKPanelCreator creator)
{
    panelCreators().emplace(kind, creator);
}
