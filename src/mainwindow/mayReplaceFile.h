/*
 * Asks whether to overwrite, without looking for the file itself. Only the answer 0, "Replace",
 * gives true.
 */
#pragma once

#include "core/app/PKApp.h"

inline bool mayReplaceFile(std::string_view fileName)
{
    return PKApp::current()->alert(
               formatString("\"%s\" already exists. Do you want to replace it?", fileName),
               "A file or folder with the same name already exists. Replacing it will overwrite its current "
               "contents.",
               "Replace|Cancel")
        == 0;
}
