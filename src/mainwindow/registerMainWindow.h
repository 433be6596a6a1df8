#pragma once

// Called at start-up: gives lower rooms what they ask of the main window.
void registerMainWindow();
