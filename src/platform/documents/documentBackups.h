#pragma once

#include <string>
#include <string_view>

class PKDocumentBase;

// Keeps the bytes of a file that loaded, at most once a day.
void keepBackup(const std::string& file, std::string_view bytes);
// Makes these bytes the newest backup; the older ones move up.
[[nodiscard]] bool addBackup(const std::string& file, std::string_view bytes, std::string& error);

// Gives a damaged file a second name, so that a good copy may take the first one.
[[nodiscard]] bool keepAside(const std::string& file, std::string& keptAs, std::string& error);

// Writes a document that cannot be saved where it belongs into the data folder: under a free name, or over an
// earlier copy.
[[nodiscard]] bool writeRescueCopy(PKDocumentBase&, std::string& copy, std::string& error);
