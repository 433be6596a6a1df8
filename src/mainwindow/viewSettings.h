/*
 * Reads and writes a widget's settings as strings in the home document, which must be there
 * already, as neither function tests it for null; a setting is found by widget name and key.
 */
#pragma once

#include "athlete/library/PKHomeDocument.h"
#include "core/app/PKApp.h"

inline std::string storedViewSetting(std::string_view widgetName, std::string_view key)
{
    return PKApp::current()->homeDocument()->viewSettings(widgetName).valueForKey(key);
}

// Only a new value makes the library be saved.
inline void storeViewSetting(std::string_view widgetName, std::string_view key, std::string_view value)
{
    if (storedViewSetting(widgetName, key) == value)
        return;
    PKHomeDocument& home = *PKApp::current()->homeDocument();
    home.viewSettings(widgetName).setValueForKey(key, value);
    home.setModified(true);
}
