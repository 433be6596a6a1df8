#pragma once

#include "core/PKDateTime.h"
#include "core/PKPanelConfig.h"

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

// By document kind and file name.
using PKChartLibraryItems
    = std::map<std::string, std::map<std::string, PKChartLibraryItem, std::less<>>, std::less<>>;
void encodeLibraryItems(const PKChartLibraryItems&, PKEncoder&, uint32_t field);
void decodeLibraryItems(std::string_view bytes, PKChartLibraryItems&);
