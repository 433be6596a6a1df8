#pragma once

#include "core/documents/PKDocumentBase.h"
#include "core/documents/PKPanelConfig.h"

// One chart or panel in a file of its own, in the chart library or in an athlete's folder. Those of the
// library are read-only: users change copies.
class PKChartDocument : public PKDocumentBase {
public:
    PKChartDocument();

    // The kind of document that the chart shows.
    std::string documentType() const override { return _documentType; }
    void setDocumentType(std::string_view type) { _documentType = type; }
    // Null until there is one.
    PKPanelConfig* configuration() const { return _configuration.get(); }
    void setConfiguration(std::unique_ptr<PKPanelConfig> configuration);

    // Remembers a state; from then on the chart counts as modified when it differs.
    void takeSnapshot(const PKPanelConfig&);
    bool isChartModified() const;
    // Gives a layout a series for each channel of the workout. The remembered state gets them, too: showing a
    // chart is no change.
    void adaptTo(PKDocumentBase* shown);

    // The charts that the chart links to, whatever the arguments.
    std::vector<std::string>* chartNames(std::string_view type, std::string_view view) override;
    bool compareObjects(const PKObject& other) const override;
    void clearDocument() override;
    bool loadDocument(PKReader&, std::string_view fileType, std::string& error) override;
    bool writeDocument(PKWriter&) override;

private:
    bool readRecord(std::string_view record, std::string_view filePath, std::string& error);
    void indexTags() const;

    std::string _documentType;
    std::unique_ptr<PKPanelConfig> _configuration;
    std::unique_ptr<PKPanelConfig> _snapshot;
    std::string _createdBuild;
    std::string _writtenBuild;
};

// A zip file that holds charts and nothing else.
bool isChartArchive(std::string_view path);
