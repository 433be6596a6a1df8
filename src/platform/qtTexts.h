/*
 * Decodes UTF-8 text for Qt by length, needing no terminator.
 */
#pragma once

#include <QString>
#include <string_view>

inline QString toQString(std::string_view text)
{
    return QString::fromUtf8(text.data(), qsizetype(text.size()));
}
