#pragma once

class PKRootWidget;
class QMainWindow;

// Fills the window's menu bar with the commands for that pane, and gives them their keys.
void addMainMenus(QMainWindow&, PKRootWidget&);
