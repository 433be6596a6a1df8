#pragma once

#include "core/objects/PKObject.h"
#include "core/text/text.h"

#include <set>
#include <typeinfo>
#include <vector>

class PKCustomWidget;
class PKDocumentBase;

struct NoCaseOrder {
    using is_transparent = void;
    bool operator()(std::string_view a, std::string_view b) const { return compareNoCase(a, b) < 0; }
};
using PKTagSet = std::set<std::string, NoCaseOrder>;

// A stored chart or panel. Chart files hold one by class name; the kinds live in src/charts/definitions.
// The name is the file name of the chart document, which sets it after reading.
class PKPanelConfig : public PKObject {
public:
    PKPanelConfig() = default;
    PKPanelConfig(const PKPanelConfig&) = default;
    PKPanelConfig& operator=(const PKPanelConfig&) = default;

    bool compareObjects(const PKObject& other) const override; // all but the preview
    void encode(PKEncoder&) const override;
    bool decode(std::string_view bytes) override;

    virtual void reset(); // all but the name
    virtual bool isDashboard() const { return false; }
    virtual std::string defaultName() const { return "New Chart"; }
    virtual std::string typeKey() const { return "basicmain"; } // which settings page edits it
    virtual std::unique_ptr<PKPanelConfig> clone() const;
    // A child of the parent that shows a copy of this definition. Null for a kind without a creator.
    PKCustomWidget* createPanel(PKCustomWidget& parent) const;
    virtual void updateFromDocument(PKDocumentBase*) { }

    std::string title() const;
    const std::string& author() const { return _author; }
    void setAuthor(std::string_view author) { _author = author; }
    const std::string& description() const { return _description; }
    void setDescription(std::string_view description) { _description = description; }
    const std::string& helpUrl() const { return _helpUrl; }
    void setHelpUrl(std::string_view url) { _helpUrl = url; }
    virtual PKTagSet tagSet() const { return _tags; }
    void setTagSet(PKTagSet tags) { _tags = std::move(tags); }

    // The preview stays the bytes of its record until somebody looks at it: see previewImage, panelKinds.h.
    const std::string& previewRecord() const { return _previewRecord; }
    void setPreviewImage(const PKObject* image); // a PKImage, or null for none

    // The file names of a dashboard's charts, in the order shown
    std::vector<std::string>& linkedCharts() { return _linkedCharts; }
    const std::vector<std::string>& linkedCharts() const { return _linkedCharts; }
    std::vector<std::string>::iterator findLinkedChart(std::string_view name);
    // Inserts a chart after another one, or last when that is not there. A chart linked already stays where
    // it is.
    std::vector<std::string>::iterator insertLinkedChart(std::string_view name, std::string_view after);
    void removeLinkedChart(std::string_view name);
    int indexOfLinkedChart(std::string_view name) const; // byte for byte; -1 when absent
    void moveLinkedChartUp(std::string_view name);
    void moveLinkedChartDown(std::string_view name);

protected:
    void encodeLinkedCharts(PKEncoder&) const;

private:
    std::vector<std::string> _linkedCharts;
    std::string _author;
    std::string _description;
    std::string _helpUrl;
    PKTagSet _tags;
    std::string _previewRecord;
};

// Only classes registered here are ever made from a chart file: it names the class of what it holds, and may
// come from anywhere. The first registration of a name stays.
using PKPanelConfigCreator = std::unique_ptr<PKPanelConfig> (*)();
void registerPanelConfig(std::string_view className, PKPanelConfigCreator);
template <class Config> void registerPanelConfig(std::string_view className)
{
    registerPanelConfig(
        className, []() -> std::unique_ptr<PKPanelConfig> { return std::make_unique<Config>(); });
}
// Null for an unregistered name.
std::unique_ptr<PKPanelConfig> createPanelConfig(std::string_view className);

// Makes a kind's widget as a child of the parent, and hands it the definition with setPanelConfig. The room
// that owns the widget registers this, mostly by registerPanel of panelKinds.h.
using PKPanelCreator = PKCustomWidget& (*)(PKCustomWidget& parent, const PKPanelConfig&);
void registerPanelCreator(const std::type_info& kind, PKPanelCreator);
template <class Config> void registerPanelCreator(PKPanelCreator creator)
{
    registerPanelCreator(typeid(Config), creator);
}
