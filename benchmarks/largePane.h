#pragma once

#include "mainwindow/root/PKRootWidget.h"

// A pane of 1280 x 800 that lists all workouts of the large library, and shows the newest. The first two rows
// are rides of 6 h.
PKRootWidget& largePane();
