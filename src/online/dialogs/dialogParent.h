#pragma once

#include "core/app/PKApp.h"
#include "mainwindow/root/PKRootWidget.h"

// The widget that was named, else the main window's. Null when there is neither.
inline PKCustomWidget* dialogParent(PKWidgetBase* named)
{
    auto* const parent = dynamic_cast<PKCustomWidget*>(named);
    return parent ? parent : PKApp::current()->rootWidget();
}
