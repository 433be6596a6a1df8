#pragma once

#include "core/documents/PKPanelConfig.h"
#include "core/time/PKDateTime.h"

#include <map>

// What a chart library knows of one chart file without opening it.
class PKChartLibraryItem : public PKObject {
public:
    std::string digest; // MD5, hexadecimal
    PKDateTime modified; // of the file, when the item was last refreshed
    PKDateTime added; // to the cloud library, universal
    PKDateTime updated;
    PKTagSet tags;
    std::string author;
    PKDateTime lastUsed; // local
    uint32_t useCount = 0;

    void encode(PKEncoder&) const override;
    bool decode(std::string_view bytes) override;
};

// The items of one library, by document kind and file name.
class PKChartLibraryItems {
public:
    PKChartLibraryItem item(std::string_view documentKind, std::string_view fileName) const;
    // Answers whether the item has changed.
    bool setItem(std::string_view documentKind, std::string_view fileName, const PKChartLibraryItem&);

    void encode(PKEncoder&) const;
    void decode(std::string_view bytes);

private:
    std::map<std::string, std::map<std::string, PKChartLibraryItem, std::less<>>, std::less<>> _items;
};

// Where a folder of charts has those for one kind of document: the folder itself for any other kind.
std::string chartFolderForKind(std::string_view folder, std::string_view documentKind);
