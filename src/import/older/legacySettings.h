#pragma once

#include <map>
#include <string>

class PKLegacyArchiveReader;

// The settings that all three kinds of older files embed. Only the texts are used; the rest is read to get at
// what follows.

using LegacyTextMap = std::map<std::string, std::string>;

LegacyTextMap readLegacyTextMap(PKLegacyArchiveReader&); // a repeated key keeps its last value
void readLegacyRangeSpec(PKLegacyArchiveReader&);
void readLegacyConfigList(PKLegacyArchiveReader&);
