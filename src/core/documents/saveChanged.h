#pragma once

#include "core/app/PKApp.h"

// Marks the document modified and starts its save, on a thread of its own.
inline void saveChanged(PKDocumentBase& document)
{
    document.setModified(true);
    if (std::string error; !document.saveDocument(error))
        PKApp::current()->log("Error saving %s: %s", document.path(), error);
}
