#pragma once

#include "core/documents/PKDocumentBase.h"

// What the core asks of the settings document. PKSettingsDocument, in the athlete room, implements it.
class PKSettingsDocumentBase : public PKDocumentBase {
public:
    virtual std::string dataLocation() const = 0; // the folder of the data store
    virtual bool isInDataStore(std::string_view path) const = 0;
    virtual unsigned crashCounter() const = 0;
    virtual void setCrashCounter(unsigned) = 0;
    virtual int appearance() const = 0; // 0 dark, 1 light, 2 native
};
